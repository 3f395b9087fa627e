#include "engine/placement/cases/symmetric_pair_cases.h"

#include "engine/base/angles.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/distance_angle_cases.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"

#include <cassert>

namespace sketch_solver {

namespace {

/// Gives `placed`, one of the partners, its motion, and makes the other one its image.
void move_and_mirror(const symmetric_pair &pair, const solve_geometry &placed, const transform &motion) {
    assert(&placed == &pair.one || &placed == &pair.other);
    solve_geometry &leader = &placed == &pair.one ? pair.one : pair.other;
    solve_geometry &image = &placed == &pair.one ? pair.other : pair.one;
    leader.transform_by_current(motion);
    transform mirrored;
    move_to_mirror_image(image, leader, pair.axis, pair.side, mirrored);
    image.transform_by_current(mirrored);
}

/// Where the axis would have to lie for the partners as they are. A pair that is drawn beside the axis has
/// its sides from there: it is to be centred, and not turned inside out.
solve_line middle_of(const symmetric_pair &pair) {
    return {0.5 * (pair.one.position() + pair.other.position()), pair.axis.line_direction()};
}

/// The share of `partner` in the joining distance. The side of the axis is kept in that distance, which has
/// no side of its own between two points.
pair_move half_distance(const solve_geometry &axis, const pair_move &joining, const solve_geometry &partner) {
    return {.first = &partner,
            .second = &axis,
            .value_object = joining.value_object,
            .value = 0.5 * joining.value};
}

/// The angle from the first end of the joining angle to the axis, up to a half turn.
double half_angle(const symmetric_pair &pair, double angle) {
    return 0.5 * (pair.side == SIDE_NEGATIVE ? angle - half_turn : angle);
}

} // namespace

placement_level place_symmetric_pair_distance(const symmetric_pair &pair, const pair_move &joining) {
    transform motion;
    const placement_level level =
        place_case_point_line(half_distance(pair.axis, joining, *joining.first), motion);
    move_and_mirror(pair, *joining.first, motion);
    return level;
}

int side_symmetric_pair_distance(const symmetric_pair &pair, const pair_move &joining) {
    const solve_line middle = middle_of(pair);
    side_case_point_line(half_distance(middle, joining, *joining.first));
    return NO_ORIENTATION;
}

placement_level place_symmetric_pair_angle(const symmetric_pair &pair, const pair_move &joining,
                                           int orientation) {
    pair_move to_axis = joining;
    to_axis.second = &pair.axis;
    to_axis.value = half_angle(pair, reduce_to_full_turn(joining.value));
    // The second end lies as far beyond the axis as the first lies before it, and may point the other way.
    const bool reversed_image = pair.side == SIDE_NEGATIVE && !joining.a_is_first;
    if ((orientation == SIDE_NEGATIVE) != reversed_image)
        to_axis.value += half_turn;

    transform motion;
    const placement_level level = move_to_angle(to_axis, motion);
    move_and_mirror(pair, *joining.first, motion);
    return level;
}

int side_symmetric_pair_angle(const symmetric_pair &pair, const pair_move &joining) {
    const pair_move forwards = joining.a_is_first ? joining : joining.swapped();
    // Halving an angle turns a full turn into a half, so the drawn one must not wrap on its way to the value.
    const double required = reduce_to_full_turn(joining.value);
    const double drawn = required + normalise_angle(measure_case_angle(forwards) - required);
    const double heading = angle_of_vector(forwards.first->direction()) + half_angle(pair, drawn);
    return side_of(dot({std::cos(heading), std::sin(heading)}, pair.axis.line_direction()));
}

placement_level place_symmetric_pair_two_distances(const symmetric_pair &pair, const pair_move &joining,
                                                   const pair_move &outer, int orientation) {
    pair_move to_axis = half_distance(pair.axis, joining, *outer.first);
    transform motion;
    placement_level level = place_pair_case(to_axis, outer, orientation, motion);
    if (!level) {
        // The partners may change sides: their distance does not tell them apart.
        to_axis.value = -to_axis.value;
        level = place_pair_case(to_axis, outer, orientation, motion);
    }
    if (level)
        move_and_mirror(pair, *outer.first, motion);
    return level;
}

int side_symmetric_pair_two_distances(const symmetric_pair &pair, const pair_move &joining,
                                      const pair_move &outer) {
    const solve_line middle = middle_of(pair);
    const pair_move to_axis = half_distance(middle, joining, *outer.first);
    side_case_point_line(to_axis);
    return side_case_two_distances(to_axis, outer);
}

placement_level place_symmetric_pair_angle_and_point(const symmetric_pair &pair, const pair_move &joining,
                                                     const pair_move &outer, int orientation) {
    if (!outer.second->is_point_or_circle())
        return LEVEL_NOT_PLACED;
    const placement_level turned = place_symmetric_pair_angle(pair, joining, orientation);
    transform shift;
    const placement_level shifted = place_case_line_point(outer, shift);
    move_and_mirror(pair, *outer.first, shift);
    return limited_to(turned, shifted);
}

int side_symmetric_pair_angle_and_point(const symmetric_pair &pair, const pair_move &joining,
                                        const pair_move &outer) {
    if (!outer.second->is_point_or_circle())
        return NOT_RECORDABLE;
    side_case_line_point(outer);
    return side_symmetric_pair_angle(pair, joining);
}

placement_level place_symmetric_pair_distance_angle(const symmetric_pair &pair, const pair_move &joining,
                                                    const pair_move &outer, int orientation) {
    // Without a value object a record stands for the negative side.
    pair_move to_axis = incidence(*outer.first, pair.axis);
    to_axis.value = (orientation == SIDE_POSITIVE ? -0.5 : 0.5) * joining.signed_value();
    transform motion;
    const placement_level level = place_case_distance_angle(to_axis, outer, motion);
    if (level)
        move_and_mirror(pair, *outer.first, motion);
    return level;
}

int side_symmetric_pair_distance_angle(const symmetric_pair &pair, const pair_move &joining,
                                       const pair_move &outer) {
    // The distance keeps on which side of one partner the other lies, and that may be changed. What stays is
    // whether the axis has the same side of the partner that is placed.
    side_case_line_line(joining);
    const int side = side_of(offset_from_line(middle_of(pair).line_point(), *outer.first));
    return side == joining.side() ? SIDE_POSITIVE : SIDE_NEGATIVE;
}

} // namespace sketch_solver
