#include "engine/graph/searching_functors.h"

#include "engine/graph/variables/v_node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

namespace {

/// It has been solved, or given up, outside the cluster that is being collected.
bool is_dealt_with(node_status status) { return status == RESOLVED || status == NON_ALGEBRAIC; }

/// The node on the other side of a split that corresponds to the one at this end of a computed connection.
g_node *same_end_of_ring(const link_end &end) {
    const d_node &other = *end.dimension()->ring_next();
    return &end == end.connection()->first_end ? other.first_end_node() : other.second_end_node();
}

} // namespace

bool held_count_functor::visit_node(g_node &geometry) {
    if (geometry.is_held()) {
        ++count;
        last = &geometry;
    }
    return true;
}

bool held_count_functor::cross_link(link_end &end) {
    return end.is_enabled() && !end.dimension()->is_out_of_play();
}

bool aspect_link_collector::cross_link(link_end &end) {
    if (!end.dimension()->is_fully_enabled())
        return false;
    if (end.dimension()->has_aspect(aspect_))
        return true;
    border_.push(&end);
    return false;
}

// ---- Collecting a cluster ----

bool cluster_collect_functor::visit_node(g_node &geometry) {
    if (is_dealt_with(geometry.status))
        return true;
    if (geometry.is_held()) {
        held_nodes.push(&geometry);
        return false;
    }
    // Between held geometry no other way leads to the dimension of a variable.
    if (const v_node *variable = geometry.as_v_node();
        variable && variable->dimension() && variable->dimension()->value_end->is_enabled())
        if (connector *tied = variable->acting_dimension(); enter(*tied)) {
            connections.push(tied);
            // The members of a set count as placed as soon as the set does.
            for (const link_end *end : {tied->first_end, tied->first_end->partner_end()})
                if (end && is_dealt_with(end->owner_node()->status))
                    held_nodes.push(end->owner_node());
        }
    if (geometry.in_rigid_set())
        return true;
    if (!geometry.containing_set())
        free_nodes.push(&geometry);
    for (const link_end *end : geometry.radius_links.enabled())
        connections.push(end->connection());
    return true;
}

bool cluster_collect_functor::cross_link(link_end &end) {
    d_node &connection = *end.dimension();
    if (!connection.is_fully_enabled())
        return false;
    if (is_dealt_with(end.owner_node()->status))
        return true;
    if (connection.is_out_of_play())
        return false;

    // A connection that closes a cycle is offered from both of its ends; it is taken at its first.
    const g_node &far = *end.far_node();
    const bool offered_again = has_entered(far) && !far.is_held() && &end != connection.first_end;
    if (!offered_again && enter(connection))
        (connection.computes_value() ? computed_connections : connections).push(&connection);
    return true;
}

bool cluster_collect_functor::visit_e_node(connector &equation) {
    if (is_dealt_with(equation.state))
        return false;
    connections.push(&equation);
    return true;
}

bool cluster_collect_functor::enter_image_source(g_node &image) {
    return thorough_ && !image.containing_set();
}

bool cluster_collect_functor::enter_owned_node(g_node &owned) { return thorough_ && !owned.containing_set(); }

g_node *cluster_collect_functor::computed_target(link_end &end) {
    const d_node &connection = *end.dimension();
    const d_node *source = connection.ring_next();
    if (!thorough_ || !source || connection.ends_in_one_set() || source->ends_in_one_set())
        return nullptr;
    return same_end_of_ring(end);
}

bool cluster_collect_functor::enter_value_node(link_end &arrival) {
    // A value that is planned already would be taken out of the plan again if this cluster were refused.
    if (arrival.owner_node()->status == RESOLVED)
        return false;
    free_nodes.push(arrival.owner_node());
    return true;
}

// ---- Searching a path ----

bool target_search_functor::visit_node(g_node &geometry) {
    found = found || &geometry == &target || (!exact_ && is_target(geometry));
    return !found;
}

bool target_search_functor::cross_link(link_end &end) {
    const connector &connection = *end.connection();
    if (found || end.is_disabled() || connection.computes_value() || !link_allowed(end))
        return false;
    if (path_)
        path_->push(&end);
    if (connection.value_end)
        crossed_value_link = true;
    return true;
}

void target_search_functor::leave_node(g_node & /*geometry*/, link_end *incoming) {
    if (path_ && incoming && !found)
        path_->pop();
}

bool direction_path_search::link_allowed(const link_end &end) const {
    return end.dimension()->is_angular_type();
}

bool direction_path_search::is_target(const g_node &geometry) const {
    return geometry.same_direction_label(target) || geometry.opposite_direction_label(target);
}

bool parallel_reach_functor::visit_node(g_node &geometry) {
    found = found || &geometry == &target_;
    return !found && (!geometry.containing_set() || geometry.same_direction_label(target_) ||
                      geometry.opposite_direction_label(target_));
}

bool parallel_reach_functor::cross_link(link_end &end) {
    const d_node &connection = *end.dimension();
    return (connection.type == GRX_PARALLEL || connection.type == GRX_PERPENDICULAR) &&
           !connection.computes_value() && (connection.is_out_of_play() || connection.is_fully_enabled());
}

g_node *parallel_reach_functor::computed_target(link_end &end) {
    return end.type() == GRX_PERPENDICULAR ? same_end_of_ring(end) : nullptr;
}

bool position_path_search::link_allowed(const link_end &end) const {
    return end.dimension()->has_aspect(ASPECT_POSITION);
}

bool position_path_search::is_target(const g_node &geometry) const { return geometry.same_set(target); }

} // namespace sketch_solver
