/*
 * Records and solves placements in which at least one of two connections belongs to a midpoint
 * relation. Recording stores in the hub how the sides of its two ends relate; placing reads that
 * back to choose a side code or a bisector. Both paths first put the leading spoke in front, then
 * choose a case by the class of the other connection. A middle spoke is placed directly, whereas
 * an end spoke may first follow its neighbours and then try a shortcut for points on lines.
 */
#include "engine/placement/drivers/midpoint_spokes.h"

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/distance_angle_cases.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/drivers/far_motion.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// An end spoke goes before a middle spoke, and that before any other connection.
bool midpoint_spoke_leads(const link_end &end, const link_end &other) {
    // Two spokes of the same kind keep the order given. If neither is a midpoint spoke the answer
    // is false and the second one is taken as the spoke, so callers must pass at least one.
    if (end.type() == GRX_MIDPOINT_SPOKE)
        return other.type() != GRX_MIDPOINT_END_SPOKE;
    return end.type() == GRX_MIDPOINT_END_SPOKE;
}

/// A spoke of a midpoint is a distance like any other once it is seen as a `placing_link`.
pair_class class_beside_spoke(const placing_link &link) {
    // connection_pair_class has no case for midpoint spokes and answers `other`, which the
    // switches here would refuse.
    return is_midpoint_spoke(link.end) ? pair_class::distance_like : link.link_class();
}

/// An end point that is to lie on a line through the other end has two places there, and one of them is the
/// other end itself. Answers the second, which needs no root and holds even when both coincide.
std::optional<vector2> opposite_end_on_line(const placing_link &spoke, const pair_move &other) {
    const solve_geometry &own = *spoke.move.first;
    // The shortcut holds only for a point that must lie on the line itself, at zero distance
    // within the resolution, and only if both connections act at the same position.
    if (own.kind != GRX_POINT || other.second->kind != GRX_LINE ||
        std::abs(other.value) > linear_resolution() || !same_position(own, *other.first))
        return std::nullopt;
    const vector2 other_end = spoke.connection.other_node_of(spoke.end.owner_node())->shape->position();
    // If the other end is off the line, it is not one of the two solutions, and the general pair
    // case has to find them.
    if (!point_on_line(*other.second, other_end))
        return std::nullopt;
    const vector2 along = other.direction();
    // Mirrors the other end in the foot of the middle on the line, taking `along` as a unit
    // vector. On the x axis, with the other end at (0, 0) and the middle at (3, 2), the foot is
    // (3, 0) and the answer (6, 0); both ends are then equally far from the middle.
    return other_end + 2.0 * dot(spoke.move.position() - other_end, along) * along;
}

placement_level place_spoke_with(const placing_link &spoke, const placing_link &other,
                                 const placement_request &request, transform &motion) {
    switch (class_beside_spoke(other)) {
    case pair_class::distance_like:
        // Only this case uses the recorded orientation and the wish to translate only; the angle
        // and drag cases get neither.
        return place_pair_case(spoke.move, other.move, request.orientation, motion, request.translate_only);
    case pair_class::angle_like:
        return place_case_distance_angle(spoke.move, other.move, motion);
    case pair_class::drag:
        return place_case_distance_nearest(spoke.move, other.move, motion);
    default:
        return LEVEL_NOT_PLACED;
    }
}

} // namespace

bool is_midpoint_spoke(const link_end &end) {
    const dimension_type_code type = end.type();
    return type == GRX_MIDPOINT_END_SPOKE || type == GRX_MIDPOINT_SPOKE;
}

void hub_record_relation(d_node &spoke) {
    const auto &spokes = spoke.hub_of()->spokes;
    const g_node &first = *spoke.hub_first_geometry(), &second = *spoke.hub_second_geometry();
    int &relation = spoke.relation_access()->offset_side;
    // Derived from the codes that the two end spokes hold at this moment, so those must be
    // recorded first. `relation` is a reference, so the result goes straight into the hub's
    // record.
    relation = side_code_relation(spokes[0]->access->offset_side, spokes[1]->access->offset_side);
    // The middle lies between parallels wherever it is drawn: beside both, it would pull them into one line.
    // Only those that are drawn as one may stay so.
    if (first.is_line() && first.same_direction_label(second) &&
        !are_drawn_identical(*first.shape, *second.shape))
        relation = dot(first.shape->line_direction(), second.shape->line_direction()) < 0.0 ? SAME_SIDES
                                                                                            : OPPOSITE_SIDES;
}

int end_spoke_side_code(d_node &spoke) {
    const solve_geometry &other_end = *spoke.other_node_of(spoke.first_end_node())->shape;
    if (other_end.kind != GRX_LINE)
        return SIDE_NONE;
    const double offset = offset_from_line(spoke.third_geometry()->shape->position(), other_end);
    // If the middle is at +2 from the other line, this end needs the sign of +2 under SAME_SIDES
    // and of -2 otherwise. The offset uses current positions, so the other end and the middle must
    // already stand.
    return side_of(spoke.relation_access()->offset_side == SAME_SIDES ? offset : -offset);
}

solve_line bisector_of_spoke(d_node &spoke) {
    const solve_geometry &first = *spoke.hub_first_geometry()->shape;
    const solve_geometry &second = *spoke.hub_second_geometry()->shape;
    const solve_geometry &middle = *spoke.third_geometry()->shape;
    // All places are equally far from lines that are drawn as one and still are, and the middle may stay.
    if (first.kind == GRX_LINE && are_identical(first, second) && are_drawn_identical(first, second))
        return {middle.position(), first.line_direction().perpendicular()};
    // Crossing lines have two bisectors, and the stored relation tells which one is meant.
    return bisector_of(first, second, spoke.relation_access()->offset_side);
}

int record_end_spoke_side(link_end &spoke) {
    if (spoke.owner_node()->shape->kind == GRX_LINE) {
        // The side case is called for what it records, not for its answer, and comes first because
        // the hub relation is computed from the side codes of the spokes.
        side_case_line_point(placing_link(spoke, recording_request()).move);
        hub_record_relation(*spoke.dimension());
    }
    return NO_ORIENTATION;
}

int record_midpoint_spoke_pair_side(link_end &first, link_end &second, const recording_request &request) {
    // A pair may hold two midpoint spokes, each with a relation of its own to store.
    for (link_end *end : {&first, &second})
        if (is_midpoint_spoke(*end))
            hub_record_relation(*end->dimension());

    const bool in_order = midpoint_spoke_leads(first, second);
    const placing_link spoke(in_order ? first : second, request);
    const placing_link other(in_order ? second : first, request);
    switch (class_beside_spoke(other)) {
    case pair_class::distance_like:
    // A drag is recorded like a distance, although placing it goes through the nearest-point case.
    case pair_class::drag:
        return side_case_two_distances(spoke.move, other.move, request);
    case pair_class::angle_like:
        return side_case_distance_angle(spoke.move, other.move, request);
    default:
        return NOT_RECORDABLE;
    }
}

placement_level place_midpoint_spoke_pair(link_end &first, link_end &second, const placement_request &request,
                                          transform &motion) {
    const bool in_order = midpoint_spoke_leads(first, second);
    placing_link spoke(in_order ? first : second, request);
    placing_link other(in_order ? second : first, request);
    if (!spoke.has_value || !other.has_value)
        return LEVEL_NOT_PLACED;
    // The result can be no better known than the less certain of the two connections.
    const placement_level known_level = std::min(spoke.level(), other.level());

    if (spoke.connection.type == GRX_MIDPOINT_SPOKE) {
        // Two middle spokes at one position each confine it to a bisector, so it belongs where the
        // two lines cross. That may need more than a translation, so a request to translate only
        // takes the general way.
        const bool two_bisectors = other.connection.type == GRX_MIDPOINT_SPOKE && !request.translate_only &&
                                   same_position(*spoke.move.first, *other.move.first);
        return limited_to(two_bisectors ? place_at_axes_intersection(*spoke.move.first, *spoke.move.second,
                                                                     *other.move.second, motion)
                                        : place_spoke_with(spoke, other, request, motion),
                          known_level);
    }

    if (request.follows()) {
        const transform followed = end_spoke_motion(spoke.end, other.end);
        // The same motion goes into the result and into both links, so that the solving below
        // starts from one common state and adds only the remainder.
        followed.compose(motion);
        spoke.follow(followed);
        other.follow(followed);
    }
    if (other.link_class() == pair_class::distance_like && !request.context) {
        if (const std::optional<vector2> target = opposite_end_on_line(spoke, other.move)) {
            // Measured from where the point stands now, since any following is already part of
            // `motion`.
            motion.translate(*target - spoke.move.first->position());
            return limited_to(LEVEL_EXACT, known_level);
        }
    }
    return limited_to(place_spoke_with(spoke, other, request, motion), known_level);
}

} // namespace sketch_solver
