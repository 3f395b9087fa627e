// A circle with a free radius from two connections: placement and its recording twin.

#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/cases/free_circle_cases.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/far_motion.h"
#include "engine/placement/drivers/midpoint_spokes.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/drivers/side_recording.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The radius has a say only against points, circles and lines, and only through a connection on the rim.
/// Otherwise the circle is placed as if its radius were known.
bool radius_takes_part(const g_node &circle, const link_end &first, const link_end &second,
                       const cluster_node *context) {
    // Inside a cluster node the rim test is passed over, because the links there may hang on
    // mirror images of the circle. The test for ellipse-like far nodes holds in either case.
    return !first.far_node()->is_ellipse_like() && !second.far_node()->is_ellipse_like() &&
           (context || link_holds_rim(first, circle) || link_holds_rim(second, circle));
}

/// Whether the link asks for no more than a distance from a point or a line.
bool is_plain_distance(const placing_link &link) {
    // A midpoint spoke is let in whatever its class, but its far node must still fold to a point
    // or a line like that of the others.
    const pair_class link_class = link.link_class();
    const geometry_type_code known = link.move.second->folded_kind();
    return (link_class == pair_class::distance_like || link_class == pair_class::drag ||
            link_class == pair_class::concentric || is_midpoint_spoke(link.end)) &&
           (known == GRX_POINT || known == GRX_LINE);
}

// Callers take whatever is not a line as the point-like case.
bool is_known_line(const placing_link &link) { return link.move.second->kind == GRX_LINE; }

/// With its present radius the circle would meet the connection from beyond the known centre, which turns the
/// recorded ray round.
bool reverses_ray(const placing_link &rim) {
    // The value is worked out from the shapes of the connection's own end nodes, not from the
    // moved copy that the constructions start from. A value of exactly zero does not count as
    // reversed.
    const d_node &connection = rim.connection;
    return dimension_target_value(connection.chirality(), *connection.first_end_node()->shape,
                                  *connection.second_end_node()->shape, *rim.move.value_object)
               .value < 0.0;
}

// An end spoke decides the motion alone, and the first link is asked before the second, so of two
// end spokes the first one leads.
transform motion_to_follow(const link_end &first, const link_end &second) {
    if (first.type() == GRX_MIDPOINT_END_SPOKE)
        return end_spoke_motion(first, second);
    if (second.type() == GRX_MIDPOINT_END_SPOKE)
        return end_spoke_motion(second, first);
    // Any other midpoint spoke gives the identity, so the circle then starts from where it stands.
    return is_midpoint_spoke(first) || is_midpoint_spoke(second) ? transform()
                                                                 : average_far_motion(first, second);
}

placement_level place_from_two_rims(const solve_geometry &circle, const placing_link &first,
                                    const placing_link &second, int orientation, transform &motion) {
    if (!first.has_rim_value() || !second.has_rim_value())
        return LEVEL_NOT_PLACED;
    const pair_move first_rim = first.rim_move(circle);
    const pair_move second_rim = second.rim_move(circle);
    // Two lines are solved without an orientation, so `request.orientation` has no effect on this
    // branch.
    if (is_known_line(first) && is_known_line(second))
        return place_circle_two_lines(first_rim, second_rim, motion);
    // The point-and-line case takes the record of the point first, so the records change places
    // here. The ray belongs to the point's connection, hence the question goes to `second`.
    if (is_known_line(first))
        return place_circle_point_line(second_rim, first_rim, orientation, reverses_ray(second), motion);
    if (is_known_line(second))
        return place_circle_point_line(first_rim, second_rim, orientation, reverses_ray(first), motion);
    // Only a difference between the two rays matters: if both are reversed the flag is false, just
    // as if neither were, and one reversed ray alone makes it true.
    return place_circle_two_rims(first_rim, second_rim, orientation,
                                 reverses_ray(first) != reverses_ray(second), motion);
}

/// The centre goes the shortest way to where its connection holds, and the radius is fitted there.
placement_level place_from_centre_and_rim(const solve_geometry &circle, const placing_link &centre,
                                          const placing_link &rim, transform &motion) {
    transform shift;
    // The record is rebuilt around `circle`, which may already be a followed copy, and the result
    // goes into `shift`, so a failure here has not touched `motion`.
    if (!centre.has_value || !rim.has_rim_value() ||
        !place_case_distance(centre.move.with_first(circle), shift))
        return LEVEL_NOT_PLACED;
    shift.compose(motion);
    // The radius is fitted from the shifted centre. Fitted before the shift, it would match a
    // distance that the shift then changes.
    const solve_geometry_copy shifted = moved_copy(circle, shift);
    return move_to_distance_from(shifted, rim.rim_move(shifted), motion);
}

} // namespace

// Collects everything in `step` and composes it onto `motion` only after the last test, so the
// refusals after a construction leave the caller's motion as it was.
placement_level place_pair_circles(g_node &circle, link_end &first, link_end &second,
                                   const placement_request &request, transform &motion) {
    if (!radius_takes_part(circle, first, second, request.context))
        return place_pair(first, second, request, motion);

    const placing_link one(first, request);
    const placing_link other(second, request);
    if (!is_plain_distance(one) || !is_plain_distance(other))
        return LEVEL_NOT_PLACED;

    // The constructions start from a copy that has already followed the far geometries, and they
    // add to the same `step`, so the copy and the motion stay in agreement.
    transform step = request.follows() ? motion_to_follow(first, second) : transform();
    const solve_geometry_copy start = moved_copy(*circle.shape, step);
    placement_level level;
    if (!one.holds_rim_of(circle))
        level = place_from_centre_and_rim(start, one, other, step);
    else if (!other.holds_rim_of(circle))
        level = place_from_centre_and_rim(start, other, one, step);
    else
        level = place_from_two_rims(start, one, other, request.orientation, step);

    // A construction that succeeds is not enough: the circle must keep a radius of at least the
    // resolution, and both links are asked again with the finished step.
    if (!level || !at_least_resolution(moved_copy(*circle.shape, step).circle_radius()) ||
        !one.rim_holds_after(step, circle) || !other.rim_holds_after(step, circle))
        return LEVEL_NOT_PLACED;
    step.compose(motion);
    return limited_to(level, std::min(one.level(), other.level()));
}

// Takes its branches by the same tests as `place_pair_circles`. A change to the choice of cases
// must be made in both, or a recorded orientation would be read by another construction.
int record_circle_pair_sides(g_node &circle, link_end &first, link_end &second,
                             const recording_request &request) {
    if (!radius_takes_part(circle, first, second, request.context))
        return record_side_by_pair_class(first, second, request);

    const placing_link one(first, request);
    const placing_link other(second, request);
    if (!is_plain_distance(one) || !is_plain_distance(other))
        return NOT_RECORDABLE;

    // The centre goes the shortest way, so there is no orientation to return. The calls below are
    // made for what they record on the connection, and their results are not used.
    if (!one.holds_rim_of(circle) || !other.holds_rim_of(circle)) {
        const placing_link &centre = one.holds_rim_of(circle) ? other : one;
        if (is_midpoint_spoke(centre.end))
            hub_record_relation(centre.connection);
        else if (is_known_line(centre))
            side_case_point_line(centre.move);
        return NO_ORIENTATION;
    }
    if (is_known_line(one) && is_known_line(other))
        return NO_ORIENTATION;
    // The point's record goes first, in the same order as for placing, so that the orientation
    // keeps its meaning.
    if (is_known_line(one))
        return record_circle_point_line(other.move, one.move);
    if (is_known_line(other))
        return record_circle_point_line(one.move, other.move);
    return record_circle_two_rims(one.move, other.move);
}

} // namespace sketch_solver
