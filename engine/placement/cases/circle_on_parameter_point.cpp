/*
 * Puts a circle's centre on the normal that a curve has at the dimension's parameter, at the place
 * the second connection picks, and then fits the rim to that curve. Placement gathers both moves
 * in a local step, the centre first, since the rim can only be measured from a centre that already
 * stands. Recording builds the same normal and leaves the side to the two-distance case.
 */
#include "engine/placement/cases/circle_on_parameter_point.h"

#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/free_circle_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/sides/dimension_end_parameters.h"

namespace sketch_solver {

namespace {

curve_frame touch_of(const pair_move &rim) {
    return curve_frame_at(*rim.second,
                          dimension_end_parameter(*rim.second, rim.value_object, *rim.first).value);
}

} // namespace

placement_level place_two_known_parameter_point(const pair_move &rim, const pair_move &centre,
                                                int orientation, transform &motion) {
    const curve_frame touch = touch_of(rim);
    if (!touch.has_tangent())
        return LEVEL_NOT_PLACED;
    const solve_line normal(touch.point, touch.normal());
    transform step;
    const placement_level centre_level =
        place_pair_case(incidence(*centre.first, normal), centre, orientation, step);
    if (!centre_level)
        return LEVEL_NOT_PLACED;

    const solve_geometry_copy moved = moved_copy(*rim.first, step);
    const placement_level radius_level = move_to_distance_from(moved, rim.with_first(moved), step);
    // `step` reaches `motion` only after both moves have worked, so a failed radius leaves no
    // half-placed circle behind.
    if (radius_level)
        step.compose(motion);
    return limited_to(radius_level, centre_level);
}

int record_two_known_parameter_point(const pair_move &rim, const pair_move &centre,
                                     const recording_request &request) {
    const curve_frame touch = touch_of(rim);
    const solve_line normal(touch.point, touch.normal());
    return side_case_two_distances(incidence(*centre.first, normal), centre, request);
}

} // namespace sketch_solver
