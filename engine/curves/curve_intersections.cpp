/*
 * Finds a crossing near the handles and moves them there only once it is known. Two curves are
 * searched in both parameters together, an ellipse and a line are solved directly, and other
 * curves with lines, and curves with circles, are searched along the curve alone.
 */
#include "engine/curves/curve_intersections.h"

#include "engine/curves/ellipse_points.h"
#include "engine/curves/foot_and_crossing_functors.h"
#include "engine/curves/root_finder.h"
#include "engine/curves/root_finder_2d.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {

namespace {

param_result ellipse_line_crossing(const solve_geometry &ellipse, vector2 near, const solve_geometry &line) {
    const ellipse_angles crossings =
        ellipse_line_crossings(ellipse, line.line_point(), line.line_direction());
    if (crossings.empty())
        return {};
    // A line can cross twice; the crossing nearest to the handle in the plane wins, not the one at
    // the nearest angle.
    const auto distance = [&](double angle) { return (ellipse.evaluate(angle).point - near).length(); };
    return param_result::at(ellipse, std::ranges::min(crossings, {}, distance));
}

} // namespace

bool curve_intersections(const solve_geometry &curve, curve_handle &on_curve, const solve_geometry &other,
                         curve_handle &on_other) {
    param_result crossing;
    if (other.is_ellipse_like()) {
        curve_pair_crossing_functor functor(curve, other);
        crossing = root_finder_2d(functor).solve(on_curve.parameter(), on_other.parameter());
    } else if (curve.kind == GRX_ELLIPSE && other.kind == GRX_LINE) {
        crossing = ellipse_line_crossing(curve, on_curve.point(), other);
    } else if (other.kind == GRX_LINE || is_circular_kind(other)) {
        crossing_functor functor(curve, other);
        crossing = root_finder(functor).solve(on_curve.parameter());
    }
    if (!crossing.found())
        return false;

    // The curve handle goes first, because a plane point on the other shape is then copied from
    // its new position.
    on_curve.set_parameter(crossing.first.value);
    if (on_other.is_plane_point())
        on_other.set_point(on_curve.point());
    else
        on_other.set_parameter(crossing.second.value);
    return true;
}

} // namespace sketch_solver
