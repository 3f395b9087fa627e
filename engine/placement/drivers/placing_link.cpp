/*
 * Translates one end of a connection into the input of the placement cases: which shape moves,
 * what it is placed against, and with which value and side. The private constructor chooses the
 * geometries by connection type; the public ones add the value and, for a cluster node, swap in
 * copies carried into the frame of the placed geometry. `move` can point into the link itself, and
 * a flipped side code lasts until the destructor, so a link must outlive the cases that use it.
 */
#include "engine/placement/drivers/placing_link.h"

#include "engine/graph/patterned_d_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/groups/cluster_node.h"
#include "engine/placement/drivers/far_motion.h"
#include "engine/placement/drivers/midpoint_spokes.h"
#include "engine/placement/sides/side_codes.h"

namespace sketch_solver {

placing_link::placing_link(link_end &own_end, dimension_value_access *own_access, const cluster_node *frame)
    : end(own_end), connection(*own_end.dimension()), context(frame) {
    const g_node *own = end.owner_node();
    move.first = own->shape.get();
    move.value_object = own_access;
    move.a_is_first = &end == connection.first_end;
    move.code = connection.chirality();

    switch (connection.type) {
    case GRX_SYMMETRIC_SPOKE:
        move.second = connection.other_node_of(own)->shape.get();
        move.extra = connection.third_geometry()->shape.get();
        move.value_object = connection.relation_access();
        break;
    case GRX_SYMMETRY_AXIS_SPOKE:
        move.second = connection.hub_first_geometry()->shape.get();
        move.extra = connection.hub_second_geometry()->shape.get();
        move.value_object = connection.relation_access();
        break;
    case GRX_PATTERN_SPOKE: {
        const g_node *partner = connection.other_node_of(own);
        // A null partner means that the pattern itself is placed, so the first instance takes the
        // partner's role. The steps below must be counted from this same geometry, as it becomes
        // `second`.
        const g_node &from = partner ? *partner : *connection.hub_first_geometry();
        move.second = from.shape.get();
        move.extra =
            (partner ? connection.hub_third_geometry() : connection.hub_second_geometry())->shape.get();
        move.value_object = connection.relation_access();
        move.steps = spoke_multiplier(connection, from);
        break;
    }
    case GRX_MIDPOINT_END_SPOKE:
        move.second = connection.third_geometry()->shape.get();
        break;
    case GRX_MIDPOINT_SPOKE:
        // This replaces the whole move, including the value object and code set above. The
        // bisector is kept in the link so that it lives as long as the move.
        move = incidence(*own->shape, bisector.emplace(bisector_of_spoke(connection)));
        break;
    default:
        move.second = end.far_node()->shape.get();
    }
}

placing_link::placing_link(link_end &own_end, const recording_request &request)
    : placing_link(own_end, own_end.dimension()->value_access(), request.context) {
    if (!context)
        return;
    take_copies();
    // The side is recorded as the mirror shows it, and flipped back into the drawing when all is done.
    double unused_value = 0.0;
    side_flipped = context->map_far_value(end, *far_copy, unused_value);
    context->map_near_shape(end, *near_copy);
}

placing_link::placing_link(link_end &own_end, const placement_request &request)
    : placing_link(own_end, own_end.dimension()->measuring_access(), request.context) {
    const std::optional<placement_target> target = connection.placement_value();
    has_value = target.has_value();
    if (target)
        move.value = target->value;
    // The side has to be in place before `map_far_value`, which may flip it.
    if (connection.type == GRX_MIDPOINT_END_SPOKE)
        move.value_object->offset_side = end_spoke_side_code(connection);
    if (!context)
        return;
    take_copies();
    side_flipped = context->map_far_value(end, *far_copy, move.value);
    context->map_near_shape(end, *near_copy);
}

placing_link::~placing_link() {
    if (side_flipped) {
        int &side = connection.measuring_access()->offset_side;
        // Subtracting from the sum swaps the two codes. It works on the code as it stands now, not
        // on a saved one.
        side = SIDE_POSITIVE + SIDE_NEGATIVE - side;
    }
}

void placing_link::take_copies() {
    assert(!connection.hub_of() &&
           "pairs and chains are not placed from spokes, whose axis would have to be mirrored too");
    move.first = &near_copy.emplace(*move.first);
    move.second = &far_copy.emplace(*move.second);
    move.second_is_mirrored = context->is_mirrored(end);
}

void placing_link::follow(const transform &motion) {
    // With a context the near copy already exists and `move.first` points into it; a second
    // emplace would destroy the shape that it copies from.
    if (!near_copy)
        move.first = &near_copy.emplace(*move.first);
    near_copy->transform_by_current(motion);
}

bool placing_link::holds_rim_of(const g_node &circle) const {
    // A cluster node has links only on the circle and its images.
    return context || link_holds_rim(end, circle);
}

bool placing_link::has_rim_value() const {
    return !connection.value_node_link() || connection.value_node()->solved_value();
}

pair_move placing_link::rim_move(const solve_geometry &circle) const {
    pair_move rim = move.with_first(circle);
    // `move.value` runs to the centre, so it is replaced here. With a rim 5 from a line and a
    // radius of 2, the centre lies 7 or 3 away, while this condition keeps 5.
    rim.value = move.value_object->value();
    return rim;
}

bool placing_link::rim_holds_after(const transform &motion, const g_node &circle) const {
    // The help points of a link on the circle's mirror image cannot be compared on this side.
    const solve_geometry &own = *end.owner_node()->shape;
    if (!holds_rim_of(circle) || (context && &own.source_geometry() != &circle.shape->source_geometry()))
        return true;
    // The test starts from the drawn shape, not from `move.first`, which `follow` may have
    // shifted. `motion` must therefore be the complete motion, including that start.
    const solve_geometry_copy moved = moved_copy(own, motion);
    return move.with_first(moved).is_satisfied();
}

bool link_holds_rim(const link_end &end, const g_node &circle) {
    const g_node *own = end.owner_node();
    return (own == &circle || own->same_set(circle)) && !end.treats_node_as_point();
}

void follow_far_geometries(placing_link &first, placing_link &second, const placement_request &request,
                           transform &motion) {
    if (!request.follows() || first.move.extra || second.move.extra)
        return;
    const transform followed = average_far_motion(first.end, second.end);
    if (followed.is_identity())
        return;
    followed.compose(motion);
    first.follow(followed);
    second.follow(followed);
}

// `other` goes first only if its class is strictly lower, so equal classes keep the given order.
// The members are references, and both links must outlive this object.
sorted_links::sorted_links(const placing_link &one, const placing_link &other)
    : first(other.link_class() < one.link_class() ? other : one), second(&first == &one ? other : one),
      classes(class_pair(first.link_class(), second.link_class())) {}

std::optional<mixed_ends> sort_mixed_ends(link_end &first, link_end &second, link_end &third) {
    mixed_ends sorted;
    for (link_end *end : {&first, &second, &third}) {
        const pair_class link_class = connection_pair_class(*end);
        if (link_class == pair_class::distance_like)
            sorted.distance = end;
        else if (link_class == pair_class::angle_like)
            sorted.angle = end;
        else if (link_class == pair_class::concentric)
            sorted.concentric = end;
    }
    // Three links fill three slots only when their classes differ. Two distances and an angle
    // leave `concentric` null, which gives an empty result.
    return sorted.distance && sorted.angle && sorted.concentric ? std::optional(sorted) : std::nullopt;
}

} // namespace sketch_solver
