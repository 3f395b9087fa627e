/*
 * Projects a point onto the support of a curve, either to its foot or along a direction. The
 * directed variants share one helper, which checks the input, lets a point on the curve stand for
 * itself and otherwise collects the line crossings sorted by distance. The plain variants take the
 * first of these, the oriented ones the first that is not behind the point. S_OK from the helper
 * means that the list is not empty, and the callers rely on this when they read its front.
 */
#include "curveops/projections.h"

#include "curveops/line_crossings.h"

#include <algorithm>

using namespace sketch_solver;

namespace {

// Within this distance the point itself is returned instead of its foot, so that projecting it
// does not shift it.
bool lies_on(const curve_foot &foot, const QEBQZMathPoint &point) {
    return foot.point.DistanceTo(point) <= QEBQZTolerance::GetResolution();
}

/// All projections along a direction, the nearest first.
HRESULT project_along(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                      const QEBQZMathDirection &direction, std::vector<line_crossing> &projections) {
    if (!is_live_curve(curve) || !is_finite(point) || !is_finite(direction))
        return E_INVALIDARG;
    const std::optional<curve_window> support = support_window_of(*curve.Get());
    if (!support)
        return E_FAIL;
    // Answered before the direction is used, so a point on the curve has its projection even where
    // the direction runs along the curve. Its way is within the resolution of zero, on either
    // side.
    if (const curve_foot foot = foot_on(support->curve, point); lies_on(foot, point)) {
        projections = {{foot.param, (foot.point - point) * direction, point}};
        return S_OK;
    }
    auto crossings = line_crossings(*support, point, direction);
    if (!crossings)
        return E_FAIL;
    projections = std::move(*crossings);
    // The one place where an empty list becomes S_FALSE; a failure has already returned above.
    return projections.empty() ? S_FALSE : S_OK;
}

// Relies on the order by absolute way: of -1, 2 and 5 it takes 2, the nearest ahead. The tolerance
// keeps a point on the curve from counting as behind through rounding. The result points into
// `projections` and is valid only as long as that vector stays unchanged.
const line_crossing *first_ahead(const std::vector<line_crossing> &projections) {
    const auto found = std::ranges::find_if(projections, [](const line_crossing &projection) {
        return projection.way >= -QEBQZTolerance::GetResolution();
    });
    return found == projections.end() ? nullptr : &*found;
}

} // namespace

HRESULT EvalProjection(const QEBQZCurveH &curve, const QEBQZMathPoint &point, double *param,
                       double projected[2]) {
    if ((!param && !projected) || !is_live_curve(curve) || !is_finite(point))
        return E_INVALIDARG;
    const std::optional<curve_window> support = support_window_of(*curve.Get());
    if (!support)
        return E_FAIL;
    const curve_foot foot = foot_on(support->curve, point);
    if (param)
        *param = foot.param;
    // The parameter stays that of the foot even where the given point is returned.
    write_optional(projected, lies_on(foot, point) ? point : foot.point);
    return S_OK;
}

HRESULT EvalProjection(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                       const QEBQZMathDirection &direction, double *param, double *way, double projected[2]) {
    if (!param && !way && !projected)
        return E_INVALIDARG;
    std::vector<line_crossing> projections;
    // S_FALSE passes through here too, so the outputs are written only when there is a projection.
    if (const HRESULT status = project_along(curve, point, direction, projections); status != S_OK)
        return status;
    if (param)
        *param = projections.front().param;
    if (way)
        *way = projections.front().way;
    write_optional(projected, projections.front().point);
    return S_OK;
}

HRESULT EvalProjection2(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                        const QEBQZMathDirection &direction, double *param, double *way,
                        double projected[2]) {
    // With no output requested this test is skipped, and the call below answers E_INVALIDARG even
    // for a dead curve.
    if ((param || way || projected) && !is_live_curve(curve))
        return E_FAIL;
    return EvalProjection(curve, point, direction, param, way, projected);
}

HRESULT EvalOrientedProjection(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                               const QEBQZMathDirection &direction, double &param) {
    std::vector<line_crossing> projections;
    if (const HRESULT status = project_along(curve, point, direction, projections); status != S_OK)
        return status;
    // A point ahead with either coordinate beyond the infinite limit counts as no projection, and
    // `param` keeps its old value.
    const line_crossing *ahead = first_ahead(projections);
    if (!ahead || std::max(std::abs(ahead->point.GetX()), std::abs(ahead->point.GetY())) >
                      QEBQZTolerance::GetInfinite())
        return S_FALSE;
    param = ahead->param;
    return S_OK;
}

HRESULT EvalOrientedProjection2(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                                const QEBQZMathDirection &direction, double &param) {
    std::vector<line_crossing> projections;
    // The curve is tested first because project_along would report a dead one as E_INVALIDARG.
    if (const HRESULT status =
            is_live_curve(curve) ? project_along(curve, point, direction, projections) : E_FAIL;
        status != S_OK)
        return status;
    const line_crossing *ahead = first_ahead(projections);
    // With nothing ahead, the front is the nearest behind; it exists because the status was S_OK.
    param = ahead ? ahead->param : projections.front().param;
    return ahead ? S_OK : E_FAIL;
}
