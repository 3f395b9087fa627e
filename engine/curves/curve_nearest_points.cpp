/*
 * Finds where a curve and another shape are nearest, touch or stand at a right angle, starting
 * from the present handles. The public functions choose by kind between direct ellipse formulas, a
 * search in one parameter and a search in two. A failed search is replaced by its start, so the
 * parameters can be written into the handles without a test, and the status alone tells whether a
 * root was found. The handle on the curve is set before a point on a line or circle is derived
 * from it.
 */
#include "engine/curves/curve_nearest_points.h"

#include "engine/base/angles.h"
#include "engine/curves/ellipse_points.h"
#include "engine/curves/root_finder.h"
#include "engine/curves/root_finder_2d.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <array>

namespace sketch_solver {

namespace {

/// What a search answers: the root, or else the end against which it ran, or else its start. The end of a
/// curve that runs on is no answer, since it lies far outside the drawing.
param_result or_start(const param_result &result, double first_start, double second_start = 0.0) {
    // The curve is looked at only for a parameter that stopped at an end, so one that belongs to
    // no curve passes.
    const auto is_astray = [](const searched_parameter &end) {
        return end.stopped_at != END_NONE && end.curve->runs_on();
    };
    if (result.has_end() && !is_astray(result.first) && !is_astray(result.second))
        return result;
    // The curves are kept along with the starts, since callers read the values and look them up by
    // curve even after a failure.
    return {root_status::no_descent, {result.first.curve, first_start}, {result.second.curve, second_start}};
}

param_result search_from(double first_start, double second_start, pair_functor &functor) {
    return or_start(root_finder_2d(functor).solve(first_start, second_start), first_start, second_start);
}

// Measured straight across the drawing rather than in the parameter, so that the ways on two
// differently parametrised curves can be added.
double way_along(const searched_parameter &end, double start) {
    return (end.curve->evaluate(end.value).point - end.curve->evaluate(start).point).length();
}

/// Beside an acute corner the tangent has turned so far that Newton's method makes for the next root, though
/// the corner is the solution at hand.
param_result or_corner_at_hand(param_result found, std::array<double, 2> start, pair_functor &functor) {
    // Smooth curves have no corner to offer, which spares them the further evaluations.
    if (!functor.domain(FIRST_CURVE).has_corners() && !functor.domain(SECOND_CURVE).has_corners())
        return found;
    const auto way_to = [start](const param_result &result) {
        return way_along(result.first, start[FIRST_CURVE]) + way_along(result.second, start[SECOND_CURVE]);
    };
    // A search without an end counts as infinitely far, so the first corner accepted at a finite
    // distance replaces it. If the root moved 3 on one curve and 4 on the other, a corner at 5 and
    // 1 wins with 6 against 7; at equal ways the root stays.
    double nearest = found.has_end() ? way_to(found) : INFINITY;
    for (const pair_side side : {FIRST_CURVE, SECOND_CURVE})
        for (const parameter_bound &corner : functor.domain(side).corners_beside(start[side])) {
            const pair_side other = opposite(side);
            // The corner fixes one parameter only. The functor must find the matching one on the
            // other curve, and a corner without such a partner is no solution.
            const std::optional<double> partner = functor.accepts_bound(side, corner, start[other]);
            if (!partner)
                continue;
            std::array<searched_parameter, 2> ends{searched_parameter{functor.curve(FIRST_CURVE)},
                                                   searched_parameter{functor.curve(SECOND_CURVE)}};
            ends[side].value = corner.value;
            ends[side].corner = corner;
            ends[other].value = *partner;
            // The partner may itself fall on a corner of its curve, which the result has to record
            // as well.
            ends[other].corner = functor.domain(other).corner_at(*partner);
            const param_result there{root_status::on_break, ends[FIRST_CURVE], ends[SECOND_CURVE]};
            if (const double way = way_to(there); way < nearest) {
                found = there;
                nearest = way;
            }
        }
    return found;
}

/// Puts the handle of a point, line or circle where the normal of the curve at `at` meets it.
void face_curve(const curve_values &at, const solve_geometry &other, curve_handle &on_other) {
    // On a point or line the closest point serves; if there is none, the handle goes to the curve
    // point itself.
    if (!is_circular_kind(other)) {
        on_other.set_point(closest_point(at.point, other).value_or(at.point));
        return;
    }
    const vector2 centre = other.circle_centre();
    const vector2 outwards = centre - at.point;
    // With the curve point almost at the centre the direction between them is only rounding, so
    // the normal of the curve is taken instead.
    const vector2 spoke =
        other.circle_radius() *
        unit_vector(outwards.length() < linear_resolution() ? at.first.perpendicular() : outwards);
    // The normal meets the circle twice, and the handle stays on its own half. With the centre at
    // the origin, radius 2 and the curve point at (-5, 0), the spoke is (2, 0): a handle at (1, 0)
    // goes to (2, 0), one at (-1, 0) to (-2, 0). A handle at the centre goes to the side facing
    // the curve.
    on_other.set_point(dot(on_other.point() - centre, spoke) > zero_tolerance() ? centre + spoke
                                                                                : centre - spoke);
}

/// One handle is held, and the other looks for the place whose tangent is at a right angle to its.
param_result across_held_end(const solve_geometry &held_curve, double held, const solve_geometry &curve,
                             curve_handle &on_curve) {
    // Being parallel to the normal of the held curve means being at a right angle to its tangent.
    // The answer names the searched curve only, not the held one.
    const param_result result =
        curve_line_tangent_point(curve_frame_at(held_curve, held).normal(), on_curve.parameter(), curve);
    on_curve.set_parameter(result.first.value);
    return result;
}

param_result normal_points_of_curves(const solve_geometry &curve, curve_handle &on_curve,
                                     const solve_geometry &other, curve_handle &on_other) {
    // Nothing can move, so the present parameter is answered as it stands, without testing the
    // right angle.
    if (on_curve.is_fixed() && on_other.is_fixed())
        return param_result::at(curve, on_curve.parameter());
    if (on_curve.is_fixed())
        return across_held_end(curve, on_curve.parameter(), other, on_other);
    if (on_other.is_fixed())
        return across_held_end(other, on_other.parameter(), curve, on_curve);

    // The curve that is touched must bend, which an ellipse does everywhere.
    const bool other_is_touched = has_angle_parameter(other) && !has_angle_parameter(curve);
    // curve_pair_normal takes the normal of its second curve and treats the first as touched. The
    // arguments are swapped only if other is the one with an angle parameter; two ellipses keep
    // their order.
    const param_result result =
        other_is_touched ? curve_pair_normal(other, curve, on_other.parameter(), on_curve.parameter())
                         : curve_pair_normal(curve, other, on_curve.parameter(), on_other.parameter());
    // After a possible swap first and second no longer tell which curve is meant, so each value is
    // looked up by its curve.
    on_curve.set_parameter(result.on(curve)->value);
    on_other.set_parameter(result.on(other)->value);
    return result;
}

} // namespace

param_result closest_point_on_curve(vector2 point, double start, const solve_geometry &curve) {
    foot_functor functor(curve, point);
    const param_result result = or_start(root_finder(functor).solve(start), start);
    // Only an ellipse has a direct solution to fall back on; for other curves the end or start
    // from or_start stands.
    if (result.found() || !has_angle_parameter(curve))
        return result;
    // The difference is normalised so that an angle just below a full turn counts as close to a
    // start just above zero.
    const auto turn_to = [start](double angle) { return std::abs(normalise_angle(angle - start)); };
    // The minimum needs at least one angle in the list. With a point or ellipse that is not finite
    // the angle found here is dropped and the earlier result kept.
    const double foot = std::ranges::min(ellipse_normal_angles(point, curve), {}, turn_to);
    return point.is_finite() && curve.is_finite() ? param_result::at(curve, reduce_to_full_turn(foot))
                                                  : result;
}

param_result curve_line_tangent_point(vector2 direction, double start, const solve_geometry &curve) {
    // An ellipse has a tangent in every direction, so this needs no search and is always reported
    // as a root.
    if (has_angle_parameter(curve))
        return param_result::at(curve, ellipse_tangent_angle_near(direction, start, curve));
    line_tangent_functor functor(curve, direction);
    return or_start(root_finder(functor).solve_nearby(start), start);
}

param_result curve_pair_nearest(const solve_geometry &first, const solve_geometry &second, double first_start,
                                double second_start, curve_relation relation) {
    // If the first curve has an angle parameter the normal is that of the second, otherwise that
    // of the first. Two ellipses thus use the second, two other curves the first.
    const pair_side normal_of = has_angle_parameter(first) ? SECOND_CURVE : FIRST_CURVE;
    curve_pair_relation_functor functor(first, second, relation, normal_of);
    // Corners are compared after or_start, so even a failed search brings its start as a
    // candidate, at way 0.
    param_result result = or_corner_at_hand(search_from(first_start, second_start, functor),
                                            {first_start, second_start}, functor);
    if (result.status != root_status::at_limit)
        return result;
    // Where one curve ran out, both conditions cannot be met, so its end is held and the other
    // parameter becomes the foot of that end point. If both ran out, the end of the first is held.
    // The status remains at_limit.
    if (result.first.stopped_at != END_NONE)
        result.second =
            closest_point_on_curve(first.evaluate(result.first.value).point, second_start, second).first;
    else
        result.first =
            closest_point_on_curve(second.evaluate(result.second.value).point, first_start, first).first;
    return result;
}

param_result curve_pair_normal(const solve_geometry &first, const solve_geometry &second, double first_start,
                               double second_start) {
    // The order of the arguments matters: the normal is always that of the second curve. Corners
    // and ends get no further treatment here, unlike in curve_pair_nearest.
    curve_pair_relation_functor functor(first, second, curve_relation::normal, SECOND_CURVE);
    return search_from(first_start, second_start, functor);
}

param_result curve_nearest_points(const solve_geometry &curve, curve_handle &on_curve,
                                  const solve_geometry &other, curve_handle &on_other) {
    param_result result;
    switch (other.folded_kind()) {
    case GRX_POINT:
        result = closest_point_on_curve(other.position(), on_curve.parameter(), curve);
        break;
    case GRX_LINE:
        // The distance to a line has its extremes where the curve runs parallel to it, so only the
        // direction of the line enters the search.
        result = curve_line_tangent_point(other.line_direction(), on_curve.parameter(), curve);
        break;
    case GRX_ELLIPSE:
        result = curve_pair_nearest(curve, other, on_curve.parameter(), on_other.parameter());
        on_other.set_parameter(result.second.value);
        break;
    default:
        // For any other kind both handles are left untouched.
        return result;
    }
    // The handle moves even where no root was found; the value is then the end or the start that
    // the search answered.
    on_curve.set_parameter(result.first.value);
    if (!other.is_ellipse_like())
        face_curve(curve.evaluate(result.first.value), other, on_other);
    return result;
}

param_result curve_touching_points(const solve_geometry &curve, curve_handle &on_curve,
                                   const solve_geometry &other, curve_handle &on_other) {
    // Touching is a condition of its own only between two curves; for the other kinds it comes
    // down to the nearest points.
    if (!other.is_ellipse_like())
        return curve_nearest_points(curve, on_curve, other, on_other);
    const param_result result = curve_pair_nearest(curve, other, on_curve.parameter(), on_other.parameter(),
                                                   curve_relation::touching);
    on_curve.set_parameter(result.first.value);
    on_other.set_parameter(result.second.value);
    return result;
}

param_result curve_nearest_points_alt(const solve_geometry &curve, curve_handle &on_curve,
                                      const solve_geometry &other, curve_handle &on_other) {
    if (other.is_ellipse_like())
        return normal_points_of_curves(curve, on_curve, other, on_other);

    if (is_circular_kind(other)) {
        // The circle becomes an ellipse for the length of this call, so that the search for two
        // curves serves here too. It is declared before its handle, which points to it.
        const solve_ellipse round = circle_as_ellipse(other);
        curve_handle on_round(round);
        on_round.set_point(on_other.point());
        param_result result = normal_points_of_curves(round, on_round, curve, on_curve);
        on_other.set_point(on_round.point());
        // The result must not name the stand-in.
        const searched_parameter *own = result.on(curve);
        // With the handle on the curve fixed, only the round shape was searched and the result has
        // no entry for the curve; its unchanged parameter is then answered.
        return {result.status, own ? *own : searched_parameter{&curve, on_curve.parameter()}};
    }

    if (other.kind != GRX_LINE)
        return curve_nearest_points(curve, on_curve, other, on_other);
    // The curve is to cross the line at a right angle, so its tangent is sought along the
    // perpendicular of the line. A fixed handle keeps its parameter, and only the point on the
    // line follows, by projection.
    const param_result result =
        on_curve.is_fixed()
            ? param_result::at(curve, on_curve.parameter())
            : curve_line_tangent_point(other.line_direction().perpendicular(), on_curve.parameter(), curve);
    on_curve.set_parameter(result.first.value);
    on_other.set_point(project_point_on_line(on_curve.point(), other));
    return result;
}

} // namespace sketch_solver
