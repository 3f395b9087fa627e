#include "model/host_curves.h"

#include "host/curve_measures.h"

void PlanePoint(const double uv[2], const QEBMathPlane &plane, QEBMathPoint &point) {
    point = plane.EvalPoint({uv[0], uv[1]});
}

void ProjectOnPlane(const QEBMathPlane &plane, const QEBMathPoint &point, double uv[2]) {
    const QEBSurParam foot = plane.Projection(point);
    uv[0] = foot.u;
    uv[1] = foot.v;
}

void ProjectArrayOnPlane(const QEBMathPlane &plane, const double xyz[3], double uv[2]) {
    ProjectOnPlane(plane, {xyz[0], xyz[1], xyz[2]}, uv);
}

HRESULT MinDistancePointCurve(const QEBMathPoint &point, const QEBPCurve *curve, double *distance,
                              double *param) {
    if (!curve || curve->IsUnusable())
        return E_INVALIDARG;
    const bool found = in_host_context([&] {
        // What is nearest to the point is nearest to its foot on the curve's plane.
        const QEBMathPlane &plane = curve->GetSurface()->GetMathPlane();
        const QEBSurParam foot = plane.Projection(point);
        const QEBPointCurveDistance nearest = QEBNearestOnCurve(*curve, foot);
        if (distance)
            *distance = std::hypot(nearest.distance, (point - plane.EvalPoint(foot)).Norm());
        if (param)
            *param = nearest.parameter;
    });
    return found ? S_OK : E_FAIL;
}

host_curve_kind ClassifyPCurve(const QEBPCurve *curve) {
    if (dynamic_cast<const QEBPSpline *>(curve))
        return HOST_CURVE_SPLINE;
    // not handled yet: the host's NURBS curves (HOST_CURVE_NURBS), and distances to their forms
    if (dynamic_cast<const QEBIForeignPCurve *>(curve))
        return HOST_CURVE_EQUATION;
    return HOST_CURVE_OTHER;
}

namespace sketch_solver {

QEBGeoFactory *result_factory(const QEBPlane *plane) { return plane ? plane->GetFactory() : nullptr; }

HRESULT host_length(const QEBPCurve *curve, double from, double to, double *length) {
    if (!length)
        return E_INVALIDARG;
    const auto measure = [&] { *length = QEBMassProperties1D(*curve).GetLengthFromParams(from, to); };
    return curve && in_host_context(measure) ? S_OK : E_FAIL;
}

HRESULT host_param_at_length(const QEBPCurve *curve, double from, double length, double *param) {
    if (!param)
        return E_INVALIDARG;
    const auto measure = [&] { *param = QEBMassProperties1D(*curve).GetParamFromLength(from, length); };
    return curve && in_host_context(measure) ? S_OK : E_FAIL;
}

} // namespace sketch_solver
