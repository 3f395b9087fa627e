/*
 * Places a pattern from pairs of its instances: the pattern is `first` of a spoke, and the two
 * instances are `second` and `extra`. A case usually moves the direction or centre first and then
 * measures the step on a copy so moved, because the step can depend on where the pattern stands.
 * For a circular pattern, a pair of lines confines the centre to a line, the centre locus, which
 * is used alone, crossed with a second locus, or combined with a distance. The new step is stored
 * as a change of offset 1.
 */
#include "engine/placement/patterns/pattern_node_cases.h"

#include "engine/base/angles.h"
#include "engine/base/drawn_difference.h"
#include "engine/nodes/shapes/pattern_geometry.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/patterns/pattern_steps.h"

#include <cmath>

namespace sketch_solver {

namespace {

// Offset 1 takes the difference from the present value: a measured step of 12 on a pattern of 10
// adds 2. Without a measurement nothing is added.
placement_level take_step(std::optional<double> step, const solve_geometry &pattern, transform &motion) {
    if (!step)
        return LEVEL_NOT_PLACED;
    motion.add_offset_1(*step - pattern.pattern_value());
    return LEVEL_EXACT;
}

using step_measure = std::optional<double>(const instance_pair &, const solve_geometry &);

/// Composes `first_move` onto `motion`, and then the step that the instances show for the moved pattern.
placement_level move_and_measure(const pair_move &spoke, const transform &first_move, step_measure &measure,
                                 transform &motion) {
    // This stays in `motion` even if no step can be measured afterwards.
    first_move.compose(motion);
    // The copy carries `first_move` alone, so anything `motion` held before the call does not
    // enter the measurement.
    return take_step(measure(instances_of(spoke), moved_copy(*spoke.first, first_move)), *spoke.first,
                     motion);
}

bool relates_lines(const pair_move &spoke) { return spoke.second->kind == GRX_LINE; }

/// A line that is its own image after whole turns leaves the centre where it is.
solve_line centre_locus(const pair_move &spoke) {
    const instance_pair lines = instances_of(spoke);
    // The locus returned here runs through the present centre, so projecting the centre onto it
    // gives no shift.
    if (std::abs(direction_change(lines)) < angular_resolution() && are_identical(lines.first, lines.second))
        return {spoke.first->pattern_centre(), lines.first.line_direction()};
    return centre_locus_line(lines);
}

} // namespace

// ---- From one spoke ----

placement_level rotate_toward_position(const pair_move &spoke, transform &motion) {
    if (spoke.steps == 0)
        return LEVEL_NOT_PLACED;
    const solve_geometry &pattern = *spoke.first;
    const vector2 gap = spoke.extra->position() - spoke.second->position();
    // The step keeps its sign.
    const double sense = spoke.steps * pattern.pattern_value() > 0.0 ? 1.0 : -1.0;
    // Coincident instances show no direction, so the pattern keeps its own and its step becomes
    // zero.
    if (gap.length() > zero_tolerance())
        turn_onto(pattern.direction(), sense * unit_vector(gap), {}, motion);
    // With 2 steps, a value of -5 and a gap of 12, `sense` is -1: the pattern points against the
    // gap and the step becomes -6, and two such steps still span the gap.
    return take_step(sense * gap.length() / spoke.steps, pattern, motion);
}

placement_level pattern_place_linear_line(const pair_move &spoke, transform &motion) {
    // Steps along the row only slide such a line along itself, so it shows no step length, and the
    // pattern stays as it is.
    if (spoke.steps != 0 && are_parallel(*spoke.first, *spoke.extra))
        return LEVEL_EXACT;
    return move_and_measure(spoke, {}, linear_step_from_pair, motion);
}

placement_level pattern_place_circular_position(const pair_move &spoke, transform &motion) {
    const vector2 first = spoke.second->position(), second = spoke.extra->position();
    const vector2 centre = spoke.first->pattern_centre();
    transform shift;
    // The centre must be equally far from both positions, hence on the perpendicular bisector of
    // their chord. Coincident positions have no bisector, and the centre stays.
    if ((second - first).length() >= zero_tolerance()) {
        const vector2 across = unit_vector(second - first);
        // The shortest way to the bisector runs along the chord: for positions (0, 0) and (4, 0),
        // a centre at (1, 3) moves by 1 to (2, 3).
        shift.translate(dot(0.5 * (first + second) - centre, across) * across);
    }
    return move_and_measure(spoke, shift, circular_step_from_pair, motion);
}

placement_level pattern_place_circular_line(const pair_move &spoke, transform &motion) {
    transform shift;
    // The result can be ignored, since this call succeeds in all cases. If either line keeps its
    // scale, `shift` remains the identity and just the step is taken.
    if (relates_lines(spoke) && !spoke.second->keeps_scale() && !spoke.extra->keeps_scale())
        pattern_place_circular_fixed_line(spoke, shift);
    return move_and_measure(spoke, shift, step_angle_from_directions, motion);
}

// The step has to come first, because the place of the centre follows from the angle between the
// instances. A failed measurement leaves `motion` untouched.
placement_level pattern_place_circular_curve(const pair_move &spoke, transform &motion) {
    transform change;
    if (!move_and_measure(spoke, {}, step_angle_from_directions, change))
        return LEVEL_NOT_PLACED;
    change.compose(motion);
    const solve_geometry_copy changed = moved_copy(*spoke.first, change);
    return pattern_place_circular_fixed(spoke.with_first(changed), motion);
}

placement_level pattern_place_circular_fixed(const pair_move &spoke, transform &motion) {
    const vector2 first = spoke.second->position(), chord = spoke.extra->position() - first;
    const double turn = normalise_angle(turn_of_steps(*spoke.first, spoke.steps));
    // After whole turns any centre will do, or none.
    if (std::abs(turn) < angular_resolution())
        return chord.length() < linear_resolution() ? LEVEL_EXACT : LEVEL_NOT_PLACED;
    // The centre lies off the middle of the chord by half the chord over the tangent of half the
    // turn. A chord of 2 and a turn of 90 degrees put it 1 away; at 180 degrees it falls on the
    // middle. A negative turn puts it on the other side.
    const vector2 centre = first + 0.5 * (chord - chord.perpendicular() / std::tan(0.5 * turn));
    motion.translate(centre - spoke.first->pattern_centre());
    return LEVEL_EXACT;
}

placement_level pattern_place_circular_fixed_line(const pair_move &spoke, transform &motion) {
    const vector2 centre = spoke.first->pattern_centre();
    // One pair of lines leaves the centre free along its locus, so the nearest point of the locus
    // is taken.
    motion.translate(project_point_on_line(centre, centre_locus(spoke)) - centre);
    return LEVEL_EXACT;
}

// ---- From two pairs of lines ----

bool line_pairs_place_pattern(const pair_move &first, const pair_move &second) {
    if (!relates_lines(first) || !relates_lines(second))
        return false;
    // What all but fails to cross, perhaps by an accident of the drawing, does so far away.
    if (first.first->kind == GRX_CIRCULAR_PATTERN)
        return !are_parallel(centre_locus(first), centre_locus(second), least_meant_difference);
    // Lines that run along the row show nothing of the step, and two pairs that are nearly
    // parallel to each other measure almost the same part of it.
    return !are_parallel(*first.first, *first.second) && !are_parallel(*second.first, *second.second) &&
           !are_parallel(*first.second, *second.second, least_meant_difference);
}

// Finds the step as a vector from two pairs of parallel lines, then splits it into a direction and
// a signed value for the pattern.
placement_level place_case_linear_pattern_pair(const pair_move &first, const pair_move &second,
                                               transform &motion) {
    // Zero steps would divide by zero in `across`, and parallel pairs would do so in the cross
    // product below.
    if (!relates_lines(first) || !relates_lines(second) || first.steps == 0 || second.steps == 0 ||
        are_parallel(*first.second, *second.second) || !are_parallel(*first.second, *first.extra) ||
        !are_parallel(*second.second, *second.extra))
        return LEVEL_NOT_PLACED;
    // Each pair gives the part of one step that lies across its lines.
    const auto across = [](const pair_move &spoke) {
        return offset_from_line(spoke.extra->line_point(), *spoke.second) / spoke.steps;
    };
    const vector2 one = first.direction(), other = second.direction();
    // Solves for the vector that has both measured parts. With `one` (1, 0), `other` (0, 1) and
    // parts 3 and 4, it is (4, -3), a step of length 5.
    const vector2 step = (across(second) * one - across(first) * other) / cross(one, other);

    const vector2 present = first.first->direction();
    // Of the two opposite headings, the one within a quarter turn of the present direction is
    // kept, and the value takes the sign. A step of (-6, 0) on a pattern heading (1, 0) gives no
    // turn and a value of -6.
    const double sense = dot(step, present) < 0.0 ? -1.0 : 1.0;
    if (step.length() > zero_tolerance())
        turn_onto(present, sense * unit_vector(step), {}, motion);
    return take_step(sense * step.length(), *first.first, motion);
}

placement_level place_case_circular_pattern_pair(const pair_move &first, const pair_move &second,
                                                 transform &motion) {
    if (!relates_lines(first) || !relates_lines(second))
        return LEVEL_NOT_PLACED;
    const std::optional<vector2> centre = line_intersection(centre_locus(first), centre_locus(second));
    if (!centre)
        return LEVEL_NOT_PLACED;
    motion.translate(*centre - first.first->pattern_centre());
    // A pattern with a non-zero count is finished once its centre is set; its step is not
    // measured.
    if (first.first->pattern_count() != 0)
        return LEVEL_EXACT;
    // The measurement does not see the translation just made, which does no harm because it rests
    // on directions and not on the centre.
    return move_and_measure(first, {}, step_angle_from_directions, motion);
}

// ---- With a connection of the pattern itself ----

placement_level place_case_concentric_pattern_node(const pair_move &spoke, const pair_move &concentric,
                                                   transform &motion) {
    // Collected apart from `motion`, because `move_and_measure` needs this move by itself to build
    // its copy.
    transform shift;
    place_case_position_offset(concentric, {}, shift);
    // With the centre given, the spoke is left its directions only.
    return move_and_measure(spoke, shift, step_angle_from_directions, motion);
}

// The angle fixes the direction of the row, and the step is then measured along the turned row, so
// the two cannot change places.
placement_level place_case_angle_pattern_node(const pair_move &spoke, const pair_move &angle,
                                              transform &motion) {
    transform turn;
    move_to_angle(angle, turn, angle.position());
    return move_and_measure(spoke, turn, linear_step_from_pair, motion);
}

// Turns the pair of lines into an incidence of the pattern with the centre locus, so that the
// centre is placed like a point with two connections. The step is not touched.
placement_level place_case_distance_pattern_node(const pair_move &spoke, const pair_move &distance,
                                                 int orientation, transform &motion) {
    const solve_line locus = centre_locus(spoke);
    return place_pair_case(incidence(*distance.first, locus), distance, orientation, motion);
}

int side_case_pattern_distance(const pair_move &spoke, const pair_move &distance) {
    if (spoke.first->kind != GRX_CIRCULAR_PATTERN || !relates_lines(spoke))
        return NOT_RECORDABLE;
    const solve_line locus = centre_locus(spoke);
    // A line parallel to the locus does not cross it at one definite place, so there is no side to
    // record.
    if (distance.second->kind == GRX_LINE && are_parallel(*distance.second, locus))
        return NOT_RECORDABLE;
    // Builds the same incidence as `place_case_distance_pattern_node`, in the same order, so that
    // the side refers to the pair of connections solved there.
    return side_case_two_distances(incidence(*distance.first, locus), distance);
}

} // namespace sketch_solver
