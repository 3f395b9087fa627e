/*
 * Lets one connection of a pair take its value from the geometry at the ends of the other. The two
 * point at each other through `other_`, and their `active_` flags decide the direction: `measured`
 * picks the partner while that is active, otherwise the connection itself. `join_ring` has to come
 * first; `settle_value_link` then fixes the direction, after which value, side, vector and level
 * are all read from the same giver.
 */
#include "engine/graph/computed_d_node.h"

#include "engine/graph/searching_functors.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/dimension_measures.h"

namespace sketch_solver {

computed_d_node::computed_d_node(dimension_type_code dimension_type, g_node &first, g_node &second,
                                 node_list &owner)
    : d_node(first, second, &owner, dimension_type) {}

computed_d_node &add_computed_d(g_node &first, g_node &second, node_list &list, dimension_type_code type) {
    auto &connection = *new computed_d_node(type, first, second, list);
    connection.begin_evaluation();
    return connection;
}

// ---- The ring ----

void computed_d_node::join_ring(computed_d_node &other) {
    // Each must still be a ring of its own. A partner from an earlier join would go on pointing
    // here without being pointed at.
    assert(other_ == this && other.other_ == &other && other.type == type);
    other_ = &other;
    other.other_ = this;
}

void computed_d_node::give_value() { retire(PRUNED); }

// Leaves the same flags as `settle_value_link` on an active pair, but retires this connection too.
void computed_d_node::release() {
    active_ = false;
    retire(PRUNED);
    other_->give_value();
}

// In a ring of one, `other_` is this connection, whose flag has just been cleared, so nothing is
// retired.
void computed_d_node::settle_value_link() {
    active_ = false;
    if (other_->active_)
        other_->give_value();
}

// Does nothing until this side has settled and the other has not. Then the ends over there are
// filed anew, except those already resolved.
void computed_d_node::refile_value_node(node_list &waiting) {
    if (active_ || !other_->active_)
        return;
    for (const link_end *end : {other_->first_end, other_->second_end()})
        if (g_node *body = end->node_or_set(); body->status != RESOLVED)
            refile_node(body, waiting);
}

void computed_d_node::dissolve() {
    // Taken down beforehand, because nothing of either connection is read once both are removed.
    const std::pair<g_node *, g_node *> ends[] = {{first_end_node(), other_->first_end_node()},
                                                  {second_end_node(), other_->second_end_node()}};
    other_->remove();
    remove();
    for (const auto &[image, source] : ends) {
        if (image == source)
            continue;
        // The source takes the place of its image in the set before the image is hooked to it.
        if (g_node *set = image->containing_set())
            source->move_to_list(set->member_list());
        image->image_hook(*source);
    }
}

// A walk that arrives here goes on at the ends of the partner, and so crosses the split.
void computed_d_node::visit_ends(node_functor &functor) {
    other_->first_end_node()->visit(functor);
    other_->second_end_node()->visit(functor);
}

// ---- The value ----

std::optional<placement_target> computed_d_node::placement_value() const {
    if (stored_value)
        return placement_target{measure_type(), *stored_value};
    const computed_d_node &giver = measured();
    const std::optional<double> value =
        measure_separation(measure_type(), *giver.first_end_node()->shape, *giver.second_end_node()->shape);
    // The giver is inactive only when both are, and then there is nothing to measure from.
    if (!giver.active_ || !value)
        return std::nullopt;
    // A distance from a line is nothing without its side.
    measuring_access();
    return placement_target{measure_type(), *value};
}

dimension_value_access *computed_d_node::measuring_access() const {
    const computed_d_node &giver = measured();
    // Between two points there is no side to take over, and a symmetry keeps there on which sides of its axis
    // they lie.
    const bool has_side =
        !giver.first_end_node()->is_point_or_circle() || !giver.second_end_node()->is_point_or_circle();
    // When this connection is its own giver, its side stays as it is. Otherwise the side is
    // recorded over there first, then copied.
    if (&giver != this && has_side) {
        record_connection_side(*giver.first_end);
        access->offset_side = giver.access->offset_side;
    }
    return access.get();
}

// The vector follows the order of the giver's ends, whichever of the two that is; hence both need
// the same order. Where no vector can be formed, it is zero.
vector2 computed_d_node::target_vector(bool reversed) const {
    const computed_d_node &giver = measured();
    const vector2 forwards =
        vector_between_points(*giver.first_end_node()->shape, *giver.second_end_node()->shape)
            .value_or(vector2{});
    return reversed ? -forwards : forwards;
}

placement_level computed_d_node::solve_level() const {
    // A failure over there is reported over there; here it only makes the value doubtful.
    const computed_d_node &giver = measured();
    return std::max(std::min(giver.first_end_node()->mode_word(), giver.second_end_node()->mode_word()),
                    LEVEL_APPROXIMATE);
}

// ---- What it is known to be ----

bool computed_d_node::has_companion() const {
    // The qualified call asks the base class; the virtual one would come back here and never end.
    return d_node::has_companion() || other_->d_node::has_companion();
}

bool computed_d_node::is_implied_perpendicular() const {
    g_node &first = *first_end_node();
    g_node &second = *second_end_node();
    if (type != GRX_PERPENDICULAR || !first.is_line() || !second.is_line())
        return false;
    // A fixed line that has a drag record does not count as staying.
    const auto stays = [](const g_node &line) {
        return line.is_plainly_fixed() && line.record_code() == DRAG_RECORD_NONE;
    };
    if (stays(first) && stays(second))
        return true;

    // The search runs between the partner's ends, with both lines of this side entered beforehand.
    parallel_reach_functor search(*other_->second_end_node());
    search.enter(first);
    search.enter(second);
    other_->first_end_node()->visit(search);
    return search.found;
}

g_node *computed_d_node::partner_scalable_set() const {
    const bool is_length = type == GRX_DISTANCE || type == GRX_DISPLACEMENT;
    // Its set stands for both ends, as the result also requires that they lie in one set.
    const g_node &measured_end = *other_->first_end_node();
    return is_length && other_->ends_in_one_set() && measured_end.in_scalable_set()
               ? measured_end.containing_set()
               : nullptr;
}

computed_d_node *find_scale_distance(const g_node &geometry) {
    for (const link_end *end : geometry.links.enabled()) {
        if (!end->connection()->computes_value())
            continue;
        // The cast is unchecked and relies on `computes_value` being true for this class alone.
        if (auto *computed = static_cast<computed_d_node *>(end->dimension());
            computed->partner_scalable_set())
            return computed;
    }
    return nullptr;
}

} // namespace sketch_solver
