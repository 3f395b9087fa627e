/*
 * Holds a B-spline and evaluates it without asking the application. `set_from_data` stores the
 * curve, its range and its breaks, and ends by deriving the direction, tolerance and domain from
 * them. Each evaluation first brings the parameter into the range and then names the side of a
 * knot it wants, which matters where the derivative jumps.
 */
#include "engine/nodes/shapes/solve_spline.h"

#include "engine/base/angles.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

void solve_spline::set_from_data(const bspline_curve &curve, bool periodic) {
    assert(curve.is_valid() && std::ssize(curve.points) == curve.function_count());
    curve_ = curve;
    limits = {curve_.start_parameter(), curve_.end_parameter(), !periodic};
    breaks_ = curve_.knots_with_multiplicity(curve_.degree);
    // A closed spline whose first knot is repeated at least `degree` times may have a corner at
    // its seam, so the seam becomes its first break.
    if (periodic && std::ranges::count(curve_.knots, limits.lower) >= curve_.degree)
        breaks_.insert(breaks_.begin(), limits.lower);
    break_count = static_cast<int>(breaks_.size());
    // Comes last because it evaluates the curve and reads the limits set above.
    read_from_application();
}

void solve_spline::read_from_application() {
    // A closed curve has no chord, and is turned by its first tangent.
    const curve_values start = values_on(limits.lower, GRX_DS_UPPER);
    const vector2 chord = curve_.point_at(limits.upper) - start.point;
    const vector2 heading = limits.bounded && chord.length() > epsilon ? chord : start.first;
    // If the tangent has no length either, as when all control points coincide, the x axis keeps
    // `raw_direction` a unit vector.
    raw_direction = heading.length() > epsilon ? unit_vector(heading) : vector2{1.0, 0.0};
    refresh_parameter_tolerance();
    forget_curve_function();
}

double solve_spline::in_range(double t) const {
    // The upper limit is returned unchanged, not wrapped to the lower one, so the end of a period
    // can be asked for. Over a range of 0 to 4, a bounded spline takes 5 as 4.
    if (t >= limits.lower && t <= limits.upper)
        return t;
    return limits.bounded ? std::clamp(t, limits.lower, limits.upper)
                          : wrap_periodic(t, limits.upper, limits.lower);
}

void solve_spline::derivatives_at(double t, discontinuity_side side, std::span<vector2> values) const {
    curve_.evaluate(in_range(t), side, values);
}

curve_values solve_spline::values_on(double parameter, discontinuity_side side) const {
    std::array<vector2, 3> values;
    derivatives_at(parameter, side, values);
    return {values[0], values[1], values[2]};
}

curve_discontinuity solve_spline::discontinuity_data(int index, discontinuity_side side, bool current) const {
    const double t = breaks_[index - 1];
    // What lies below the seam is the end of the period. Over a range of 0 to 4, the lower side of
    // a break at 0 is evaluated at 4 but still reported at 0.
    const bool ends_period = t == limits.lower && side == GRX_DS_LOWER;
    curve_values values = values_on(ends_period ? limits.upper : t, side);
    steady_tangent(values, side == GRX_DS_LOWER);
    return {t, mapped_values(values, current)};
}

void solve_spline::set_control_point_weight(int index, double weight) {
    if (is_rational())
        curve_.weights[index] = weight;
}

void solve_spline::transform_control_points() {
    // The transforms remain in force, so a second call would move the points again.
    for (vector2 &point : curve_.points)
        point = map_point(point);
}

bool solve_spline::same_spline(const solve_geometry &other) const {
    // Equal order and equal point count also mean equally many knots, so the loops below can index
    // both splines.
    if (other.kind != GRX_SPLINE || other.spline_order() != spline_order() ||
        other.control_point_count() != control_point_count())
        return false;
    for (int i = 0; i < control_point_count(); ++i)
        if (std::abs(other.control_point_weight(i) - control_point_weight(i)) > angular_resolution())
            return false;
    for (int i = 0; i < std::ssize(curve_.knots); ++i)
        if (std::abs(other.knot(i) - knot(i)) > parameter_tolerance())
            return false;
    return true;
}

} // namespace sketch_solver
