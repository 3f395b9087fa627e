/*
 * Finds where the line through a point along a direction meets the curve of a window. Straight
 * lines and ellipses are solved directly, other kinds go to the body intersection with a line
 * built in the host. The three helpers return bare parameters, which the last function turns into
 * points, checks against the line and sorts. An empty list means no crossing, while nullopt means
 * a failure.
 */
#include "curveops/line_crossings.h"

#include "curveops/body_intersections.h"
#include "model/QEBQZEllipse.h"
#include "model/QEBQZLine.h"
#include "model/analytic_intersections.h"

#include <algorithm>

namespace sketch_solver {
namespace {

std::vector<double> on_line(const QEBQZLine &line, const QEBQZMathPoint &origin,
                            const QEBQZMathDirection &direction) {
    double param = 0, way = 0;
    if (ProjectPointOnLine(line.GetOrigin(), line.GetDirection(), origin, direction, param, way) != 1)
        return {};
    return {own_parameter(line, param)};
}

std::vector<double> on_ellipse(const QEBQZEllipse &ellipse, const QEBQZMathPoint &origin,
                               const QEBQZMathDirection &direction) {
    // Across the line, the ellipse swings by `reach` about its centre.
    const double major = ellipse.GetMajorRadius() * (direction ^ ellipse.GetDirection());
    const double minor = ellipse.GetMinorRadius() * (direction * ellipse.GetDirection());
    // At angle t the ellipse lies major * cos(t) + minor * sin(t) = reach * cos(t - peak) to the
    // side of its centre, so the line is met where this equals `aside`.
    const double reach = std::hypot(major, minor), peak = std::atan2(minor, major);
    const double aside = direction ^ (origin - ellipse.GetCenter());
    const auto own = [&](double angle) { return own_parameter(ellipse, within_turn(angle)); };
    // The negated comparison also turns away a NaN.
    if (!(std::abs(aside) <= reach + QEBQZTolerance::GetResolution()))
        return {};
    // One point of contact. Leaving here also keeps acos within its domain and avoids dividing by
    // a zero reach.
    if (std::abs(aside) >= reach)
        return {own(aside > 0 ? peak : peak + QEBPI)};
    // For a circle of radius 2 about (0, 0) with direction (1, 0), the line through (0, 1) along
    // (1, 0) has reach 2, peak 90° and aside 1; acos(1/2) is 60°, which gives 30° and 150°.
    return {own(peak - std::acos(aside / reach)), own(peak + std::acos(aside / reach))};
}

std::optional<std::vector<double>> on_any_curve(const curve_window &window, const QEBQZMathPoint &origin,
                                                const QEBQZMathDirection &direction) {
    std::optional<QEBPLine> line;
    if (!in_host_context([&] { line.emplace(to_host(origin), to_host(origin + direction)); }))
        return std::nullopt;
    // The line was built from two points one direction apart; widened limits let it meet the curve
    // beyond them.
    line->SetLimits(line->GetMaxLimits());
    const auto found = EvalIntersectionBodies(window, *line, QEBQZTolerance::GetResolution());
    if (!found)
        return std::nullopt;
    std::vector<double> params;
    for (const auto &[start, end] : *found) {
        params.push_back(start[0]);
        if (end)
            params.push_back((*end)[0]);
    }
    return params;
}

} // namespace

std::optional<std::vector<line_crossing>> line_crossings(const curve_window &window,
                                                         const QEBQZMathPoint &origin,
                                                         const QEBQZMathDirection &direction) {
    std::optional<std::vector<double>> params;
    if (window.curve.IsKindOf(QEBQZLine_Type))
        params = on_line(static_cast<const QEBQZLine &>(window.curve), origin, direction);
    else if (window.curve.IsKindOf(QEBQZEllipse_Type))
        params = on_ellipse(static_cast<const QEBQZEllipse &>(window.curve), origin, direction);
    else
        params = on_any_curve(window, origin, direction);
    if (!params)
        return std::nullopt;

    std::vector<line_crossing> crossings;
    for (const double param : *params) {
        // An external curve may end before its line or circle does.
        const QEBQZMathPoint point = window.curve.PointAt(param);
        // A touch is accepted up to one resolution beyond `reach`, so its point may be that far
        // off the line; twice the resolution leaves room for it.
        if (std::abs(direction ^ (point - origin)) <= 2 * QEBQZTolerance::GetResolution())
            crossings.push_back({param, (point - origin) * direction, point});
    }
    // Ways of 3 and -2 come out as -2, 3.
    std::ranges::stable_sort(crossings, {},
                             [](const line_crossing &crossing) { return std::abs(crossing.way); });
    return crossings;
}

} // namespace sketch_solver
