/*
 * Moves a point or a line that has two connections, at least one of them to a curve, and lays a
 * curve on its twin. Where two conditions must hold at once, a functor states them in one or two
 * curve parameters and `solve_condition` looks for a zero, starting from the help or the drawn
 * contact. The root gives the move, and its parameters go back to the connections' help. A failure
 * leaves `motion` as it was. The last functions only compare curves and directions, for recording.
 */
#include "engine/placement/cases/curve_placement.h"

#include "engine/base/angles.h"
#include "engine/curves/curve_nearest_points.h"
#include "engine/curves/curve_scans.h"
#include "engine/curves/offset_curve_functors.h"
#include "engine/curves/root_finder.h"
#include "engine/curves/root_finder_2d.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/curve_cases.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/move_to_transforms.h"
#include "engine/placement/sides/dimension_end_parameters.h"

#include <algorithm>
#include <limits>

namespace sketch_solver {

namespace {

// ---- Roots, and double roots ----

struct curve_root {
    parameter_pair at{};
    placement_level level = LEVEL_NOT_PLACED;
};

// Keeps the parameters even of a failed search, since `solve_condition` goes on from where it
// stopped.
curve_root root_of(const param_result &search) {
    const bool is_exact = search.status == root_status::converged || search.status == root_status::on_break;
    const placement_level if_found = is_exact ? LEVEL_EXACT : LEVEL_APPROXIMATE;
    return {{search.first.value, search.second.value}, search.found() ? if_found : LEVEL_NOT_PLACED};
}

/// Half-way between two parameters, on a closed curve the short way round.
double half_way(const solve_geometry &curve, double from, double to) {
    // With a period of 6.28, going from 6.0 to 0.2 is a step of 0.48 and not of -5.8, so the
    // middle is 6.24. The result is not wrapped and may lie past the period.
    return from + 0.5 * (curve.is_bounded() ? to - from : std::remainder(to - from, curve.period()));
}

/// Where a condition only touches zero, Newton's method stops anywhere within the root of the resolution, or
/// finds nothing. The zero of `extremum`, at which the condition turns back, is that place exactly.
curve_root solve_condition(curve_functor &condition, curve_functor &&extremum, double start) {
    const param_result search = root_finder(condition).solve_nearby(start);
    const curve_root root = root_of(search);
    const curve_point there(condition.curve(), root.at.first);
    const std::optional<function_value> at_root = condition.evaluate(there);
    // The slope is measured against the speed of the curve, so the verdict does not depend on how
    // fast the parameter runs. A steep crossing fixes the root sharply and is returned as it is,
    // and so is a root at a corner.
    const bool crosses = at_root && std::abs(at_root->slope) >= grazing_slope * there.first.length();
    if (search.first.corner || (root.level == LEVEL_EXACT && crosses))
        return root;

    const param_result turn = root_finder(extremum).solve(root.at.first);
    const auto holds_at = [&](double t) {
        const std::optional<function_value> at = condition.evaluate(t);
        return at && condition.accepts(at->value);
    };
    // The turn replaces a root only if the condition also holds half-way between them. If it fails
    // there, the curve has left zero in between and the turn belongs to another contact.
    if (!turn.found() || !holds_at(turn.first.value) ||
        (root.level && !holds_at(half_way(condition.curve(), root.at.first, turn.first.value))))
        return root;
    const bool is_exact = condition.converged(condition.evaluate(turn.first.value)->value);
    return {{turn.first.value, 0.0}, is_exact ? LEVEL_EXACT : LEVEL_APPROXIMATE};
}

double nearer_end(const solve_geometry &curve, double t) {
    const parameter_range range = curve.parameter_limits();
    return t - range.lower < range.upper - t ? range.lower : range.upper;
}

/// Whether the curve is all but straight between the two parameters, as it is around a double root.
bool are_close_on(const solve_geometry &curve, double from, double to) {
    const vector2 on_chord = interpolate(curve.evaluate(from).point, curve.evaluate(to).point, 0.5);
    return (curve.evaluate(half_way(curve, from, to)).point - on_chord).length() <
           linear_resolution() / grazing_slope;
}

/// The same for two curves, whose double roots lie on a common normal, often where they join end to end.
curve_root solve_condition(offset_pair_functor &condition, parameter_pair start) {
    const solve_geometry &first = *condition.curve(FIRST_CURVE);
    const solve_geometry &second = *condition.curve(SECOND_CURVE);
    const param_result search = root_finder_2d(condition).solve(start.first, start.second);
    const curve_root root = root_of(search);
    // A zero is final on a break, or where the two curves cross at a clear angle. Otherwise the
    // search may have stopped anywhere along a near-contact, and better places are tried below.
    if (search.status == root_status::on_break ||
        (root.level == LEVEL_EXACT &&
         !condition.is_grazing(curve_frame_at(first, root.at.first), curve_frame_at(second, root.at.second))))
        return root;

    small_array<parameter_pair, 2> turns;
    if (first.is_bounded() && second.is_bounded())
        turns.push_back({nearer_end(first, root.at.first), nearer_end(second, root.at.second)});
    if (const param_result normal = curve_pair_nearest(first, second, root.at.first, root.at.second);
        normal.found())
        turns.push_back({normal.first.value, normal.second.value});
    for (const parameter_pair turn : turns) {
        const std::optional<pair_function_value> at = condition.evaluate(turn.first, turn.second);
        // Once a root is found, a candidate must lie on the same almost straight stretch of both
        // curves, or the result would jump to another solution. Without a root, meeting the
        // condition within tolerance is enough.
        if (at && condition.accepts(at->value) &&
            (!root.level || (are_close_on(first, root.at.first, turn.first) &&
                             are_close_on(second, root.at.second, turn.second))))
            return {turn, condition.converged(at->value) ? LEVEL_EXACT : LEVEL_APPROXIMATE};
    }
    return root;
}

// ---- What the cases share ----

end_parameter start_of(const pair_move &to_curve) {
    const bool has_help = to_curve.value_object && to_curve.value_object->has_help(*to_curve.second);
    const std::optional<double> drawn = has_help ? std::nullopt : to_curve.contact_start();
    return drawn ? end_parameter{*drawn, true}
                 : dimension_end_parameter(*to_curve.second, to_curve.value_object, *to_curve.first);
}

void pass_parameter(const pair_move &to_curve, double t) {
    pass_help_parameter(*to_curve.second, to_curve.value_object, t);
}

/// From the moving geometry of `to` to that of `from`.
vector2 body_offset(const pair_move &from, const pair_move &to) {
    return from.first->position() - to.first->position();
}

placement_level move_point_to_root(const offset_point_functor &condition, curve_root root,
                                   const pair_move &to_curve, transform &motion) {
    if (root.level) {
        // The move is measured from the point of `to_curve`, so the callers must have stated the
        // condition for that point and not for the one of the other connection.
        motion.translate(condition.solution_at(root.at.first) - to_curve.first->position());
        pass_parameter(to_curve, root.at.first);
    }
    return root.level;
}

/// How far to the right of `line` the curve of `to_curve` must touch, when its own line is a parallel of the
/// same body. Empty when the two are not parallel.
std::optional<double> curve_offset_from(const solve_geometry &line, const pair_move &to_curve) {
    const solve_geometry &own = *to_curve.first;
    if (!(std::abs(cross(line.line_direction(), own.line_direction())) < angular_resolution()))
        return std::nullopt;
    const double sense = dot(line.line_direction(), own.line_direction()) < 0.0 ? -1.0 : 1.0;
    // If the curve's own line runs 3 to the right and has a signed value of 2, the curve touches
    // at 1. Were the two lines opposed, right and left would change places for the signed value,
    // and the result would be 5.
    return offset_from_line(own.line_point(), line) - sense * to_curve.signed_value();
}

void move_line_onto(const solve_geometry &line, vector2 point, vector2 direction, transform &motion) {
    // The turn is about the line's own point, which therefore stays where it is, and the shift can
    // still be measured from it. The shift runs only across `direction`, which must have unit
    // length for the product to be right.
    turn_onto(line.line_direction(), direction, line.line_point(), motion);
    motion.translate(cross(point - line.line_point(), direction) * direction.perpendicular());
}

/// Whether the distance of `point` from the curve is greatest at `t`, and not least.
bool lies_beyond_curvature(vector2 point, double t, const solve_geometry &curve) {
    foot_functor condition(curve, point);
    return condition.evaluate(t).value_or(function_value{}).slope > 0.0;
}

/// The foot of `point` at which the distance stops falling on the way from `start`.
param_result foot_downhill(vector2 point, double start, const solve_geometry &curve) {
    foot_functor condition(curve, point);
    const std::optional<function_value> at_start = condition.evaluate(start);
    const param_result foot = closest_point_on_curve(point, start, curve);
    const auto distance_at = [&](double t) { return (curve.evaluate(t).point - point).length(); };
    // A foot can also be a place where the distance is greatest. Only a corner, an end or a foot
    // without a rising slope counts as a valley, and going downhill it must not be farther away
    // than the start.
    const bool is_valley =
        foot.first.corner || foot.first.stopped_at != END_NONE ||
        (foot.found() && condition.evaluate(foot.first.value).value_or(function_value{}).slope <= 0.0);
    if (!at_start || (is_valley && distance_at(foot.first.value) <= distance_at(start) + linear_resolution()))
        return foot;

    // The point lies beyond the centre of curvature, from where Newton's method climbs.
    const curve_end_tag heading = at_start->value > 0.0 ? END_UPPER : END_LOWER;
    double shortest = std::numeric_limits<double>::infinity();
    // Takes the nearest scanned place ahead in the falling direction. Heading down from 1 to a
    // place at 5, the way is -4, which a period of 6.28 wraps to 2.28. On an open curve that place
    // lies behind and is skipped.
    for (const double t : scan_curve(condition)) {
        const double way = sense_of(heading) * (t - start);
        if (const double ahead = curve.is_bounded() ? way : wrap_periodic(way, curve.period(), 0.0);
            ahead >= 0.0)
            shortest = std::min(shortest, ahead);
    }
    if (std::isfinite(shortest))
        return closest_point_on_curve(point, start + sense_of(heading) * shortest, curve);
    // Nothing lies ahead, so the distance falls all the way to the end. The result carries the
    // starting parameter and names the end only by `heading`, so a caller must look at
    // `stopped_at` before using the value.
    return {root_status::at_limit, {&curve, start, heading}};
}

} // namespace

// ---- A point ----

placement_level place_point_by_point_and_curve(const pair_move &to_point, const pair_move &to_curve,
                                               transform &motion) {
    const solve_geometry &curve = *to_curve.second;
    // Both moving points belong to one body that is only shifted, so the target can be shifted
    // instead. If the other point sits 3 to the right of this one and its target is at 10, this
    // one keeps its distance from 7.
    const vector2 centre = to_point.position() - body_offset(to_point, to_curve);
    offset_distance_functor condition(curve, offset_along_normal(to_curve), centre, to_point.value,
                                      to_curve.first->position());
    // The distance from the centre to the offset curve turns back at a foot of the centre, so the
    // foot functor serves as the extremum.
    const curve_root root = solve_condition(condition, foot_functor(curve, centre), start_of(to_curve).value);
    return move_point_to_root(condition, root, to_curve, motion);
}

placement_level place_point_by_line_and_curve(const pair_move &to_line, const pair_move &to_curve,
                                              transform &motion) {
    const solve_geometry &curve = *to_curve.second;
    const std::optional<double> start = to_curve.contact_start();
    if (!start)
        return LEVEL_NOT_PLACED;
    const vector2 along = to_line.direction();
    const vector2 on_track = to_line.line_point() + to_line.signed_value() * along.perpendicular() -
                             body_offset(to_line, to_curve);
    offset_line_functor condition(curve, offset_along_normal(to_curve), on_track, along,
                                  to_curve.first->position());
    // Where the curve runs parallel to the track, its gap to the track turns back, and a double
    // root can only sit there.
    const curve_root root = solve_condition(condition, line_tangent_functor(curve, along), *start);
    return move_point_to_root(condition, root, to_curve, motion);
}

placement_level place_point_by_two_curves(const pair_move &first, const pair_move &second,
                                          transform &motion) {
    // The second curve is shifted as if its connection hung on the first point, which leaves one
    // unknown point on two offset curves. Parameters found on the copy are passed on for the
    // original, as a shift does not change them.
    const solve_geometry_copy shifted =
        moved_copy(*second.second, transform().set_translation(body_offset(first, second)));
    offset_intersection_functor_2d condition(*first.second,
                                             first.first == second.first ? *second.second : shifted,
                                             {offset_along_normal(first), offset_along_normal(second)});
    const curve_root root = solve_condition(condition, {start_of(first).value, start_of(second).value});
    if (root.level) {
        motion.translate(condition.solution_at(root.at.first) - first.first->position());
        pass_parameter(first, root.at.first);
        pass_parameter(second, root.at.second);
    }
    return root.level;
}

// Puts the point on the offset curve, at the foot of the place where `target` would have it. Only
// the position of `target` is read, so the exact level speaks for the curve connection and not for
// the target.
placement_level place_point_on_offset_curve(const pair_move &to_curve, const pair_move &target,
                                            transform &motion) {
    const solve_geometry &curve = *to_curve.second;
    const vector2 wanted = target.position() + body_offset(to_curve, target);
    const bool has_help = to_curve.value_object && to_curve.value_object->has_help(curve);
    const end_parameter start =
        has_help ? start_of(to_curve) : searched_end_parameter(curve, nullptr, solve_point(wanted));
    // With help, a point that lies beyond the centre of curvature belongs to a foot of greatest
    // distance. Going downhill would leave that foot for another one, so the plain search from the
    // help is used.
    const bool is_farthest =
        has_help && lies_beyond_curvature(to_curve.first->position(), start.value, curve);
    const param_result foot = is_farthest ? closest_point_on_curve(wanted, start.value, curve)
                                          : foot_downhill(wanted, start.value, curve);

    // Just short of an end, the point still has a foot after rounding.
    constexpr double end_margin = 1e-5;
    const parameter_range range = curve.parameter_limits();
    end_parameter end{foot.first.value, true, foot.first.corner};
    // On a range from 0 to 2 the upper end becomes 1.99998. Asked before `found`, so that a search
    // that ran into an end is not refused.
    if (foot.first.stopped_at != END_NONE)
        end.value = std::lerp(range.lower, range.upper,
                              foot.first.stopped_at == END_LOWER ? end_margin : 1.0 - end_margin);
    else if (!foot.found())
        return LEVEL_NOT_PLACED;

    const curve_frame frame = end.frame_on(curve);
    vector2 normal = frame.normal();
    // At a corner the point may lie anywhere in the wedge, so the normal is aimed at the wanted
    // place. It keeps the sense of the frame's normal, or the offset would change sides.
    if (const vector2 away = unit_vector(wanted - frame.point); end.corner && !wanted.equals(frame.point))
        normal = dot(away, normal) < 0.0 ? -away : away;
    motion.translate(frame.point + offset_along_normal(to_curve) * normal - to_curve.first->position());
    pass_parameter(to_curve, end.value);
    return LEVEL_EXACT;
}

// ---- A line ----

placement_level place_line_by_point_and_curve(const pair_move &to_point, const pair_move &to_curve,
                                              int orientation, transform &motion) {
    const solve_geometry &line = *to_point.first;
    const solve_geometry &curve = *to_curve.second;
    const std::optional<double> curve_offset = curve_offset_from(line, to_curve);
    if (!curve_offset)
        return LEVEL_NOT_PLACED;

    const double sense = orientation == SIDE_NEGATIVE ? -1.0 : 1.0;
    const vector2 point = to_point.position();
    // The curve's offset less the point's is how far from the point the tangent must pass: 5 and 2
    // give 3. A negative sense flips distance and direction together, and the direction found is
    // flipped back further down.
    tangent_line_distance_functor condition(curve, point, sense * (*curve_offset - to_point.signed_value()),
                                            sense * line.line_direction());
    curve_root root;
    if (to_curve.value_object && to_curve.value_object->has_help(curve) && curve.kind != GRX_ELLIPSE)
        root = solve_condition(condition, foot_functor(curve, point),
                               to_curve.value_object->help_parameter(curve));
    if (!root.level)
        root = solve_condition(condition, foot_functor(curve, point), start_of(to_curve).value);
    if (!root.level)
        return LEVEL_NOT_PLACED;

    const vector2 direction = sense * condition.direction_at(root.at.first);
    move_line_onto(line, curve.evaluate(root.at.first).point - *curve_offset * direction.perpendicular(),
                   direction, motion);
    pass_parameter(to_curve, root.at.first);
    return root.level;
}

placement_level place_line_by_two_curves(const pair_move &first, const pair_move &second, transform &motion) {
    const solve_geometry &line = *first.first;
    const std::optional<double> second_offset = curve_offset_from(line, second);
    if (!second_offset)
        return LEVEL_NOT_PLACED;

    // The line as an offset of each curve, whose normal may point either way.
    const end_parameter first_start = start_of(first);
    const end_parameter second_start = start_of(second);
    // A curve whose parameter runs against the line has its normal on the other side, so the
    // distance along it changes sign.
    const auto sense_at = [&](const end_parameter &start, const pair_move &to_curve) {
        return dot(start.frame_on(*to_curve.second).first, line.line_direction()) < 0.0 ? -1.0 : 1.0;
    };
    const double second_sense = sense_at(second_start, second);
    // `curve_offset_from` counts the opposite way to a signed value: on the same line a value of 2
    // gives -2. The minus brings both distances to one convention.
    common_tangent_functor_2d condition(
        *first.second, *second.second,
        {sense_at(first_start, first) * first.signed_value(), -second_sense * *second_offset});
    const curve_root root = solve_condition(condition, {first_start.value, second_start.value});
    if (!root.level)
        return LEVEL_NOT_PLACED;

    const auto [point, direction] = condition.solution_at(root.at.second);
    move_line_onto(line, point, dot(direction, line.line_direction()) < 0.0 ? -direction : direction, motion);
    pass_parameter(first, root.at.first);
    pass_parameter(second, root.at.second);
    return root.level;
}

placement_level rotate_to_curve_tangent(const pair_move &angle, const pair_move &to_curve,
                                        transform &motion) {
    transform step;
    move_to_angle(angle, step, to_curve.second->evaluate(start_of(to_curve).value).point);
    const solve_geometry_copy turned = moved_copy(*to_curve.first, step);
    // The angle was set first, about the curve's starting point, and the copy shows where the line
    // lies after that. With turning forbidden this second step can only shift, so the angle
    // survives.
    const placement_level level =
        place_case_with_curve(to_curve.with_first(turned), step, turning::forbidden);
    if (level)
        step.compose(motion);
    return level;
}

// ---- A curve on another ----

placement_level place_on_identical_curve(const solve_geometry &curve, const solve_geometry &known,
                                         transform &motion) {
    transform step;
    move_to_identical_nearest(curve, known, step);
    if (curve.kind != GRX_ELLIPSE && !curves_coincide(moved_copy(curve, step), known))
        return LEVEL_NOT_PLACED;
    step.compose(motion);
    return LEVEL_EXACT;
}

// Compares both curves at the same four parameters, for a range from 0 to 3 at 0, 1, 2 and 3.
// Curves of one shape whose parameters run differently therefore do not coincide.
bool curves_coincide(const solve_geometry &first, const solve_geometry &second) {
    const parameter_range range = first.parameter_limits();
    return std::ranges::all_of(std::array{0.0, 1.0 / 3.0, 2.0 / 3.0, 1.0}, [&](double share) {
        const double t = std::lerp(range.lower, range.upper, share);
        return (first.evaluate(t).point - second.evaluate(t).point).length() <= linear_resolution();
    });
}

// ---- Recording ----

int curve_direction_code(const pair_move &to_point, const pair_move &to_curve) {
    const end_parameter touch =
        searched_end_parameter(*to_curve.second, to_curve.value_object, *to_curve.first);
    return side_of(dot(touch.frame_on(*to_curve.second).first, to_point.first->line_direction()));
}

bool same_point_on_curve(const pair_move &first, const pair_move &second) {
    const solve_geometry &curve = *first.second;
    if (&curve != second.second)
        return false;
    const end_parameter one = searched_end_parameter(curve, first.value_object, *first.first);
    const end_parameter other = searched_end_parameter(curve, second.value_object, *second.first);
    // If either foot is missing, nothing tells the two points apart, and they count as the same.
    return !one.found || !other.found || curve.same_point_at(one.value, other.value);
}

bool same_parameter_range(const solve_geometry &first, const solve_geometry &second) {
    const parameter_range one = first.parameter_limits();
    const parameter_range other = second.parameter_limits();
    return one.bounded == other.bounded && std::abs(one.lower - other.lower) <= first.parameter_tolerance() &&
           std::abs(one.upper - other.upper) <= first.parameter_tolerance();
}

} // namespace sketch_solver
