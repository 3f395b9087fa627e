/*
 * Places a geometry or a body from a single connection. `place_single` chooses by the type of the
 * connection: mirror, axis and pattern spokes have cases of their own, and a connection that takes
 * more than one freedom is met by an offset. What remains is a distance or an angle, which first
 * lets the geometry follow its far geometry, if the request asks for it, and then makes the
 * smaller correction from there.
 */
#include "engine/placement/drivers/connection_placement.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/cases/curve_cases.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/drivers/far_motion.h"
#include "engine/placement/drivers/pattern_spokes.h"
#include "engine/placement/drivers/placing_link.h"

namespace sketch_solver {

namespace {

placement_level place_mirror_image(const pair_move &spoke, transform &motion) {
    // The geometry that is placed is the image here, so its own kind decides.
    switch (spoke.first->kind) {
    case GRX_POINT:
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return mirror_place_position(spoke, motion);
    case GRX_LINE:
        return mirror_place_line(spoke, motion);
    case GRX_ELLIPSE:
        return mirror_place_ellipse(spoke, motion);
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        return mirror_place_curve(spoke, motion);
    default:
        return LEVEL_NOT_PLACED;
    }
}

placement_level place_mirror_axis(const placing_link &spoke, transform &motion) {
    // Here the axis is what moves, so the kind of the far geometry decides instead.
    switch (spoke.move.second->kind) {
    case GRX_POINT:
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return axis_place_position(spoke.move, motion);
    case GRX_LINE:
        // Without a position test it is enough to give the axis its direction, and where it lies
        // stays open.
        return spoke.connection.needs_position_test() ? axis_place_line(spoke.move, motion)
                                                      : axis_place_direction(spoke.move, motion);
    case GRX_ELLIPSE:
        // The position is asked about first, so it decides if the connection needs both tests. If
        // it needs neither, there is nothing to place the axis by.
        if (spoke.connection.needs_position_test())
            return axis_place_position(spoke.move, motion);
        return spoke.connection.needs_direction_test() ? axis_place_line(spoke.move, motion)
                                                       : LEVEL_NOT_PLACED;
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        return axis_place_curve(spoke.move, motion);
    default:
        return LEVEL_NOT_PLACED;
    }
}

// An empty result means that there is no motion to follow, and the placement then starts from
// where the geometry stands.
std::optional<transform> motion_to_follow(const link_end &end) {
    switch (end.type()) {
    case GRX_MIDPOINT_END_SPOKE:
        return end_spoke_motion(end);
    case GRX_MIDPOINT_SPOKE:
        return middle_spoke_motion(end);
    default:
        return far_geometry_motion(end, false);
    }
}

/// A distance or an angle, which leaves the geometry a freedom.
placement_level place_from_one_freedom(placing_link &link, const placement_request &request,
                                       transform &motion) {
    if (!link.has_value)
        return LEVEL_NOT_PLACED;
    if (request.follows()) {
        if (const std::optional<transform> followed = motion_to_follow(link.end)) {
            // The followed motion goes into both `motion` and the link's record. With only one of
            // them updated, the correction below would start from a place that the motion does not
            // lead to.
            followed->compose(motion);
            link.follow(*followed);
        }
    }
    // A curve may be turned to meet its distance, but not under `translate_only`, where it takes
    // the same case as other geometry.
    if (!link.connection.is_angular_type())
        return link.move.involves_curve() && !request.translate_only
                   ? place_case_with_curve(link.move, motion, turning::allowed)
                   : place_case_distance(link.move, motion);
    const solve_geometry &own = *link.move.first;
    // An ellipse at an angle to a line turns about its own centre. Otherwise no pivot is given and
    // the choice is left to `move_to_angle`.
    const bool turns_in_place = own.kind == GRX_ELLIPSE && link.move.second->kind == GRX_LINE;
    return move_to_angle(link.move, motion, turns_in_place ? std::optional(own.position()) : std::nullopt);
}

} // namespace

placement_level place_single(link_end &end, const placement_request &request, transform &motion) {
    placing_link link(end, request);
    switch (link.connection.type) {
    case GRX_SYMMETRIC_SPOKE:
        return place_mirror_image(link.move, motion);
    case GRX_SYMMETRY_AXIS_SPOKE:
        return place_mirror_axis(link, motion);
    case GRX_PATTERN_SPOKE:
        return place_from_pattern_spoke(link, motion);
    default:
        // More than one freedom is taken by a target vector, read in the sense that `a_is_first`
        // gives. This way does no following and does not cap the level by the link's.
        if (link.connection.freedoms_taken > 1)
            return place_case_position_offset(link.move, link.connection.target_vector(link.move.a_is_first),
                                              motion);
        return limited_to(place_from_one_freedom(link, request, motion), link.level());
    }
}

} // namespace sketch_solver
