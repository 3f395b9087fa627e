/*
 * Places a body by a distance together with an angle, or together with a target that it should
 * come near. With an angle the turn usually comes first, because the shift that follows cannot
 * spoil it. A line at a distance from a point is shifted first and then turned about that point.
 * Moved copies stand in for the geometry between two steps, so each step measures from where the
 * one before it ended.
 */
#include "engine/placement/cases/distance_angle_cases.h"

#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/curve_placement.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/sides/dimension_end_parameters.h"

namespace sketch_solver {

namespace {

/// A curve turns about the place at which its distance acts.
std::optional<vector2> pivot_on_curve(const pair_move &distance) {
    if (!distance.first->is_ellipse_like())
        return std::nullopt;
    // If both ends are curves, the swap puts the known one first, so the pivot lies on the curve
    // that stays in place.
    const pair_move from_curve = distance.second->is_ellipse_like() ? distance.swapped() : distance;
    const solve_geometry &curve = *from_curve.first;
    return curve.evaluate(dimension_end_parameter(curve, distance.value_object, *from_curve.second).value)
        .point;
}

} // namespace

placement_level place_case_distance_angle(const pair_move &distance, const pair_move &angle,
                                          transform &motion) {
    // A line that turns about the known point keeps its distance from it.
    if (distance.folded_kinds() == kind_pair(GRX_LINE, GRX_POINT) &&
        are_identical(*distance.first, *angle.first)) {
        place_case_line_point(distance, motion);
        return move_to_angle(angle, motion, distance.position());
    }
    if (distance.folded_kinds() == kind_pair(GRX_LINE, GRX_ELLIPSE))
        return rotate_to_curve_tangent(angle, distance, motion);
    transform turn;
    move_to_angle(angle, turn, pivot_on_curve(distance));
    turn.compose(motion);
    // `motion` holds the turn by now but the geometry has not moved, so the distance is measured
    // from a turned copy and its shift is added to the turn.
    const solve_geometry_copy turned = moved_copy(*distance.first, turn);
    return place_case_distance(distance.with_first(turned), motion);
}

int side_case_distance_angle(const pair_move &distance, const pair_move &angle,
                             const recording_request &request) {
    if (distance.involves_curve() || angle.second->is_ellipse_like())
        request.note_curve();
    return NO_ORIENTATION;
}

placement_level place_case_distance_nearest(const pair_move &distance, const pair_move &target,
                                            transform &motion) {
    if (distance.folded_kinds() == kind_pair(GRX_POINT, GRX_ELLIPSE))
        return place_point_on_offset_curve(distance, target, motion);
    // Go all the way to the target, and from there by the shortest way to where the distance holds.
    transform shift = transform().set_translation(target.position() - target.first->position());
    // For a point that must be 5 from a known point at (0, 0), with its target at (8, 6), the copy
    // stands 10 away and comes back to (4, 3).
    const solve_geometry_copy at_target = moved_copy(*distance.first, shift);
    pair_move from_target = distance.with_first(at_target);
    if (distance.folded_kinds() == kind_pair(GRX_POINT, GRX_POINT))
        from_target.value = std::abs(distance.value);
    const placement_level level = place_case_distance(from_target, shift);
    // `shift` has gathered both steps, so `motion` receives the whole way or, after a failure,
    // nothing.
    if (level)
        shift.compose(motion);
    return level;
}

} // namespace sketch_solver
