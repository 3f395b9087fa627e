/*
 * Moves one instance of a pattern to where the steps of the pattern carry its partner. The
 * direction is settled first, by a turn about the instance's own position, and the shift is then
 * measured on a copy that has already turned, because the shift of a line depends on its heading.
 * The two are composed in that order. The cases differ in whether the turn comes from the pattern
 * or an angle, and the position from the same spoke, another spoke or a distance.
 */
#include "engine/placement/patterns/pattern_image_cases.h"

#include "engine/nodes/shapes/pattern_geometry.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/patterns/pattern_steps.h"

namespace sketch_solver {

namespace {

/// A line of a row slides along the row, so that its point stays abreast of where it was.
vector2 shift_of_line(const solve_geometry &line, const solve_geometry &partner,
                      const solve_geometry &pattern, const transform &steps) {
    if (pattern.kind == GRX_CIRCULAR_PATTERN) {
        // The foot of the centre on the partner is carried round by the steps. The shift runs from
        // the foot of that image on the line to the image itself, so it is square to the line.
        const vector2 image = steps.apply_to_point(project_point_on_line(pattern.pattern_centre(), partner));
        return image - project_point_on_line(image, line);
    }
    const vector2 along = pattern.pattern_step_direction(), heading = partner.line_direction();
    // How far the image of the partner lies from the line, measured across the heading and signed.
    const double gap = cross(steps.apply_to_point(partner.line_point()) - line.line_point(), heading);
    // From a line that nearly runs along the row, that would be a long way.
    constexpr double least_sine = 0.01;
    // Sliding along the row covers the gap divided by this sine: a gap of 3 at 45 degrees takes
    // about 4.24. At 0.01 or less, about 0.57 degrees, it would take 100 times the gap or more, so
    // the line moves straight across instead.
    const double sine = cross(along, heading);
    return std::abs(sine) > least_sine ? (gap / sine) * along : gap * heading.perpendicular();
}

/// Composes `turn` onto `motion`, and then the shift that takes the turned instance to its place.
placement_level turn_and_shift(const pair_move &spoke, const transform &turn, transform &motion) {
    if (spoke.steps == 0)
        return LEVEL_NOT_PLACED;
    turn.compose(motion);
    // The copy holds `turn` alone, not what `motion` held before.
    const solve_geometry_copy turned = moved_copy(*spoke.first, turn);
    const transform steps = motion_of_steps(*spoke.extra, spoke.steps);
    motion.translate(turned.kind == GRX_LINE
                         ? shift_of_line(turned, *spoke.second, *spoke.extra, steps)
                         : steps.apply_to_point(spoke.second->position()) - turned.position());
    return LEVEL_EXACT;
}

} // namespace

placement_level pattern_image_orientation(const pair_move &spoke, transform &motion) {
    if (spoke.steps == 0)
        return LEVEL_NOT_PLACED;
    const vector2 image =
        motion_of_steps(*spoke.extra, spoke.steps).rotate_direction(spoke.second->direction());
    // A pair recorded as opposed aims at the reversed image, so the instance is not flipped by
    // half a turn.
    turn_onto(spoke.first->direction(), are_recorded_opposed(spoke.value_object) ? -image : image,
              spoke.first->position(), motion);
    return LEVEL_EXACT;
}

placement_level place_pattern_image(const pair_move &spoke, transform &motion) {
    // Gathered apart from `motion`, so that the curve test below sees the instance moved by this
    // placement alone.
    transform turn, whole;
    // Points and circles have no direction to match, so `turn` stays the identity for them.
    if (!spoke.first->is_point_or_circle())
        pattern_image_orientation(spoke, turn);
    const placement_level level = turn_and_shift(spoke, turn, whole);
    whole.compose(motion);
    const bool is_free_form = spoke.first->kind == GRX_PARAMETRIC || spoke.first->kind == GRX_SPLINE;
    if (is_free_form &&
        !curves_are_instances(*spoke.second, moved_copy(*spoke.first, whole), *spoke.extra, spoke.steps))
        return LEVEL_NOT_PLACED;
    return level;
}

// The pattern gives the heading and the distance the position, so the distance is solved for the
// turned copy in place of the original line.
placement_level place_case_distance_pattern_end(const pair_move &spoke, const pair_move &distance,
                                                transform &motion) {
    transform turn;
    if (spoke.first->kind != GRX_LINE || !pattern_image_orientation(spoke, turn))
        return LEVEL_NOT_PLACED;
    turn.compose(motion);
    const solve_geometry_copy turned = moved_copy(*distance.first, turn);
    return place_case_distance(distance.with_first(turned), motion);
}

placement_level place_case_angle_pattern_end(const pair_move &spoke, const pair_move &angle,
                                             transform &motion) {
    transform turn;
    // Turning about the instance's own position leaves the pattern to supply just the shift.
    move_to_angle(angle, turn, spoke.first->position());
    return turn_and_shift(spoke, turn, motion);
}

placement_level place_case_two_pattern_ends(const pair_move &angular, const pair_move &positional,
                                            transform &motion) {
    transform turn;
    // If the angular spoke has no steps, `motion` is left untouched.
    return pattern_image_orientation(angular, turn) ? turn_and_shift(positional, turn, motion)
                                                    : LEVEL_NOT_PLACED;
}

} // namespace sketch_solver
