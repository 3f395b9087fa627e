/*
 * Combines a symmetry with one more condition by replacing the symmetry with something simpler
 * that it implies. The image of a point lies on the normal of the axis through its partner, and
 * the image of a line passes through a point that `mirror_value` encodes as one number. Such a
 * temporary line or point becomes an incidence for the general pair cases, while an angle is met
 * by a turn first and a shift after it. The recording functions make the same substitution in the
 * same argument order, so that a recorded orientation fits the placement. Nearly parallel lines
 * lower the level that is returned.
 */
#include "engine/placement/cases/mirror_spoke_cases.h"

#include "engine/base/drawn_difference.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/cases/pair_measures.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// Lines that count as parallel without being so to the last digits make a placement approximate.
placement_level level_of_parallels(const solve_geometry &first, const solve_geometry &second) {
    // Two tests with different tolerances single out the doubtful band. Lines that clearly cross
    // and lines parallel to within `epsilon` both count as exact.
    return are_parallel(first, second) && !are_parallel(first, second, epsilon) ? LEVEL_APPROXIMATE
                                                                                : LEVEL_EXACT;
}

/// The line on which the image of a point-like partner lies.
solve_line normal_through_partner(const pair_move &spoke) {
    // Mirroring moves a point square to the axis, so this line holds both the partner and its
    // image, wherever along it the image lies.
    return {spoke.position(), spoke.extra->line_direction().perpendicular()};
}

/// A point through which the image of a partner line passes.
vector2 point_of_image_line(const pair_move &spoke) {
    const solve_geometry &axis = *spoke.extra;
    const vector2 along = axis.line_direction();
    // Decides how `spoke.value` is to be read, and has to agree with the test in `mirror_value`
    // that produced it.
    const bool crosses = line_intersection(*spoke.second, axis).has_value();
    // A crossing lies on the axis and is its own image, so a value of 4 means the point 4 along
    // the axis from its line point. For a parallel partner the value is its offset, and the image
    // lies equally far on the other side, hence the minus sign.
    return axis.line_point() + spoke.value * (crosses ? along : -along.perpendicular());
}

/// Composes the turn to `angle` onto `motion`, and answers where it leaves `line`.
solve_geometry_copy turn_line_to_angle(const solve_geometry &line, const pair_move &angle,
                                       transform &motion) {
    // The turn is kept apart so that the copy returned shows this turn alone, without what
    // `motion` held before.
    transform turn;
    move_to_angle(angle, turn, line.line_point());
    turn.compose(motion);
    return moved_copy(line, turn);
}

/// `direction` or its reverse, whichever stands to the partner as the axis does in the drawing.
vector2 in_drawn_sense(vector2 direction, const solve_geometry &axis, const solve_geometry &partner) {
    // Has to be read before the scope below switches the mode, since the same call then answers
    // with the drawn direction.
    const vector2 partner_direction = partner.direction();
    const evaluation_mode_scope drawing(MODE_DRAWN);
    const double sine = cross(partner_direction, direction);
    // Under the drawn mode both directions come from the drawing, so this is the sine to which the
    // solved one is compared.
    const double drawn_sine = cross(partner.direction(), axis.direction());
    // Between parallels the sign of the sine is noise, and between lines that were drawn to become parallel.
    const auto [least, most] = std::minmax({std::abs(sine), std::abs(drawn_sine)});
    // Both sines must stand clear of the angular resolution and the larger one must also show a
    // meant difference, or the cosines decide.
    const bool tells = least > angular_resolution() && most > least_meant_difference;
    // Equal signs give a positive product. With a solved sine of -0.8 and a drawn sine of 0.8 it
    // is -0.64, so the direction is reversed.
    const double agreement =
        tells ? sine * drawn_sine
              : dot(partner_direction, direction) * dot(partner.direction(), axis.direction());
    return agreement < 0.0 ? -direction : direction;
}

// Settles the direction of the axis only, about its own position. Where it lies is left to the
// other condition of the caller.
placement_level axis_direction_from_mirrors(const pair_move &axis_spoke, transform &turn) {
    const solve_geometry &axis = *axis_spoke.first;
    const solve_geometry &first = *axis_spoke.second;
    const solve_geometry &second = *axis_spoke.extra;
    // Points have no direction to compare with the drawing, so the axis takes the nearer sense, at
    // most a quarter turn away.
    if (first.is_point_or_circle()) {
        turn_axis_between(axis, first, second, axis_spoke.side(), turn);
        return LEVEL_EXACT;
    }
    const vector2 direction = mirror_axis_direction(first.direction(), second.direction(), axis_spoke.side());
    // The sense matters here because a signed distance or angle may depend on it. The turn can
    // therefore exceed a quarter turn, unlike that of `turn_axis_between`.
    turn_onto(axis.direction(), in_drawn_sense(direction, axis, first), axis.position(), turn);
    return level_of_parallels(first, second);
}

} // namespace

// Condenses the partner into the one number that `point_of_image_line` reads back. For a line that
// crosses the axis it is the coordinate of the crossing along the axis, and for a parallel line or
// a point it is the signed offset from the axis.
double mirror_value(const solve_geometry &partner, const solve_geometry &axis) {
    if (partner.kind == GRX_LINE) {
        if (const std::optional<vector2> crossing = line_intersection(partner, axis))
            return dot(*crossing - axis.line_point(), axis.line_direction());
    } else if (!partner.is_point_or_circle()) {
        // Other kinds have no such number, and 0 is the answer for them.
        return 0.0;
    }
    return offset_from_line(partner.position(), axis);
}

placement_level place_case_angle_mirror(const pair_move &spoke, const pair_move &angle, transform &motion) {
    // The angle alone fixes the direction. What follows merely shifts the turned line square to
    // itself.
    const solve_geometry_copy line = turn_line_to_angle(*spoke.first, angle, motion);
    const solve_geometry &partner = *spoke.second, &axis = *spoke.extra;
    // Lines that are all but parallel cross too far away to tell where the image of a line lies.
    const bool is_turned_to_image =
        std::abs(cross(line.direction(), mirror_in_line(partner.direction(), axis))) < angular_resolution();
    // When the turned line has the direction of the image, in either sense, the image of the
    // partner's position locates it well. Otherwise it is only made to pass through the point
    // taken from the value.
    const vector2 through =
        is_turned_to_image ? mirror_point_in_line(partner.position(), axis) : point_of_image_line(spoke);
    motion.translate(through - project_point_on_line(through, line));
    return level_of_parallels(line, *spoke.extra);
}

placement_level place_case_distance_mirror(const pair_move &spoke, const pair_move &distance, int orientation,
                                           transform &motion) {
    if (spoke.first->is_point_or_circle()) {
        // The image is sought where this normal meets the distance condition. That can have
        // several solutions, among which `orientation` chooses.
        const solve_line normal = normal_through_partner(spoke);
        return place_pair_case(incidence(*spoke.first, normal), distance, orientation, motion);
    }
    // Kinds other than points, circles and lines are refused before anything is composed.
    if (spoke.first->kind != GRX_LINE)
        return LEVEL_NOT_PLACED;
    // A line gets its direction from the mirror, so it is laid on the image first and the distance
    // is met from there. `orientation` plays no part in this branch.
    transform mirrored;
    mirror_place_line(spoke, mirrored);
    mirrored.compose(motion);
    // The transform is applied to the first geometry of the distance, which the code does not
    // require to be that of the spoke.
    const solve_geometry_copy moved = moved_copy(*distance.first, mirrored);
    return place_case_distance(distance.with_first(moved), motion);
}

placement_level place_case_distance_mirror_line(const pair_move &spoke, const pair_move &distance,
                                                int orientation, transform &motion) {
    const solve_point through(point_of_image_line(spoke));
    // The level is capped because the point comes from the crossing of partner and axis, which is
    // poorly defined when they are almost parallel.
    return limited_to(place_pair_case(incidence(*distance.first, through), distance, orientation, motion),
                      level_of_parallels(*spoke.second, *spoke.extra));
}

// Each symmetry contributes its normal, and the geometry goes where the normals meet. Normals
// along y = 1 and x = 2 place a point at (2, 1).
placement_level place_case_two_mirrors(const pair_move &first, const pair_move &second, int orientation,
                                       transform &motion) {
    const solve_line first_normal = normal_through_partner(first);
    const solve_line second_normal = normal_through_partner(second);
    return place_pair_case(incidence(*first.first, first_normal), incidence(*second.first, second_normal),
                           orientation, motion);
}

placement_level place_case_mirror_pair_mixed(const pair_move &angular, const pair_move &positional,
                                             transform &motion) {
    // Both symmetries must act on the same geometry, as the second move is built on the result of
    // the first. A refusal leaves `motion` alone.
    if (!are_identical(*angular.first, *positional.first))
        return LEVEL_NOT_PLACED;
    transform step;
    mirror_place_line(angular, step);
    // The copy is taken before the call extends `step`. As the later of the two, this move has the
    // last word on what both of them set.
    move_to_mirror_image(moved_copy(*positional.first, step), *positional.second, *positional.extra,
                         positional.side(), step);
    step.compose(motion);
    return LEVEL_EXACT;
}

placement_level place_case_angle_axis(const pair_move &axis_spoke, const pair_move &angle,
                                      transform &motion) {
    const solve_geometry &first = *axis_spoke.second;
    const solve_geometry &second = *axis_spoke.extra;
    const solve_geometry_copy axis = turn_line_to_angle(*axis_spoke.first, angle, motion);

    // Serves partners that are not lines. The axis goes through their midpoint with the direction
    // the angle gave it.
    vector2 through = 0.5 * (first.position() + second.position());
    placement_level level = LEVEL_EXACT;
    if (first.kind == GRX_LINE) {
        if (!line_intersection(first, second)) {
            // An axis across two parallels mirrors them only if they are one line square to it,
            // and then any place will do, so no shift follows. The turn is in `motion` by the time
            // this returns.
            if (!are_parallel(axis, first)) // a line is its own image in any of its normals
                return are_identical(first, second) && are_perpendicular(axis, first) ? LEVEL_APPROXIMATE
                                                                                      : LEVEL_NOT_PLACED;
            level = level_of_parallels(axis, first);
        }
        // The dereference relies on the branch above. Lines that get here either cross each other
        // or run parallel to the axis.
        through = *point_on_bisector(first, second, axis.line_direction(), axis.line_point());
    }
    motion.translate(through - project_point_on_line(through, axis));
    return level;
}

placement_level place_case_angular_axis(const pair_move &axis_spoke, const pair_move &distance,
                                        transform &motion) {
    transform turn;
    const placement_level level = axis_direction_from_mirrors(axis_spoke, turn);
    turn.compose(motion);
    // The distance is measured from its geometry after the turn, because the turn may have changed
    // that distance.
    const solve_geometry_copy turned = moved_copy(*distance.first, turn);
    // The result can be no better than the direction it rests on, so an approximate turn makes an
    // exact distance approximate.
    return limited_to(place_case_distance(distance.with_first(turned), motion), level);
}

int side_case_mirror_distance(const pair_move &spoke, const pair_move &distance,
                              const recording_request &request) {
    if (spoke.first->is_point_or_circle()) {
        const solve_line normal = normal_through_partner(spoke);
        return side_case_two_distances(incidence(*spoke.first, normal), distance,
                                       {.keeps_help = request.keeps_help});
    }
    // The placement of a line ignores the orientation, so there is none to record, unless the
    // distance involves a curve, which is declined.
    return spoke.first->kind == GRX_LINE && !distance.involves_curve() ? NO_ORIENTATION : NOT_RECORDABLE;
}

int side_case_mirror_distance_line(const pair_move &spoke, const pair_move &distance,
                                   const recording_request &request) {
    if (spoke.first->kind != GRX_LINE)
        return NOT_RECORDABLE;
    // A line and its mirror image meet on the axis, so the crossing of the placed line serves as
    // the fixed point. Without a crossing the line point of the axis is used.
    const solve_point through(
        line_intersection(*spoke.first, *spoke.extra).value_or(spoke.extra->line_point()));
    // The incidence goes first, as in `place_case_distance_mirror_line`, since an orientation
    // belongs to an ordered pair of conditions.
    return side_case_two_distances(incidence(*distance.first, through), distance,
                                   {.keeps_help = request.keeps_help});
}

} // namespace sketch_solver
