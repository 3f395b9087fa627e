// Nodes that cannot be placed as they stand: part of their connections goes to a proxy, or a node that
// stands for several takes them over.

#include "engine/graph/patterned_d_node.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/proxy_nodes.h"
#include "engine/nodes/groups/bundle_node.h"
#include "engine/nodes/groups/chain_cluster_node.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/nodes/groups/placement_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/numeric/cluster/local_cluster.h"

#include <algorithm>

namespace sketch_solver {
namespace {

template <class Test>
void move_links_if(const g_node &from, g_node &to, Test test) {
    for (link_end *end : from.links.enabled())
        if (test(*end))
            end->move_to_node(to);
}

/// Splits the symmetry of `spoke` in two: the proxy keeps the spoke, for the directions, and the geometry
/// gets a new symmetry for the positions.
void split_symmetry(link_end &spoke, g_node &proxy, node_list &connections) {
    const hub_node &hub = *spoke.dimension()->hub_of();
    g_node &first = *hub.end_1_geometry();
    g_node &second = *hub.end_2_geometry();
    g_node &axis = *hub.third_geometry();
    // The owner is read before the spoke moves; afterwards it would be the proxy.
    g_node &geometry = *spoke.owner_node();
    spoke.dimension()->release_positions();
    spoke.move_to_node(proxy);

    // The new symmetry is added from the side of the geometry, whichever end of the hub that is,
    // and about the same axis. Together the two symmetries hold what the first one held:
    // directions at the proxy, positions at the geometry.
    d_node *positions = &geometry == &second
                            ? second.add_internal_d(first, GRX_SYMMETRIC, connections, &axis)
                            : first.add_internal_d(second, GRX_SYMMETRIC, connections, &axis);
    auto &symmetry = static_cast<symmetric_d_node &>(*positions);
    symmetry.hub->release_directions();
    // The first symmetry keeps the radii equal already.
    symmetry.drop_radius_connections();
}

/// Splits the relation of a pattern likewise.
void split_pattern_relation(link_end &spoke, g_node &proxy, node_list &connections) {
    d_node &directions = *spoke.dimension();
    // The new relation repeats the geometries, pattern and multiplier of the old one, so that both
    // halves describe the same instance. The offset side is copied to keep them on the same side.
    d_node &positions =
        *add_pattern_instance(*directions.hub_first_geometry(), *directions.hub_second_geometry(),
                              pattern_of(directions), spoke_multiplier(directions), connections);
    positions.release_directions();
    positions.relation_access()->offset_side = directions.relation_access()->offset_side;
    directions.release_positions();
    spoke.move_to_node(proxy);
}

/// Keeps the new node in the plan if it takes over, and removes it otherwise.
template <class Node>
bool take_over_or_remove(Node *placer, node_list &resolved, node_list &candidates) {
    // The node is marked resolved only after it has taken over. If it cannot, it is withdrawn and
    // the callers report failure.
    if (!placer->take_over(candidates)) {
        placer->remove();
        return false;
    }
    placer->mark_resolved_into(resolved);
    return true;
}

} // namespace

g_node *make_symmetry_proxy(g_node &geometry, node_list &candidates, node_list &connections) {
    auto *proxy = new symmetry_proxy_node(geometry, candidates);
    // The copy is needed because the loop moves links and adds new relations. An angular link goes
    // over whole. A symmetry or pattern relation is split only when it takes 2 freedoms, one for
    // each half; other links stay.
    for (link_end *end : copy_of_links(geometry)) {
        const d_node &connection = *end->dimension();
        if (connection.is_angular_type())
            end->move_to_node(*proxy);
        else if (end->far_node()->as_symmetric_hub() && connection.freedoms_taken == 2)
            split_symmetry(*end, *proxy, connections);
        else if (end->far_node()->as_d3_hub() && geometry.is_line() && connection.freedoms_taken == 2)
            split_pattern_relation(*end, *proxy, connections);
    }
    // Read after the loop and before the parallel link is added, so that it is a link that stayed
    // with the geometry. At least one enabled link has to remain.
    proxy->first_link = geometry.links.enabled().front();
    proxy->parallel_link = geometry.add_internal_d(*proxy, GRX_PARALLEL, connections);
    return proxy;
}

g_node *make_radius_proxy(g_node &circle, node_list &candidates, node_list &connections) {
    auto *proxy = new radius_proxy_node(circle, candidates);
    move_links_if(circle, *proxy, [](const link_end &end) { return has_type(end, GRX_EQUAL_RADIUS); });
    for (link_end *end : circle.radius_links.enabled())
        end->move_to_radius_list(*proxy);
    // Added last, since an earlier equal-radius link to the proxy would be moved away with the
    // others. A circle with three equal radii is left with this one.
    circle.add_internal_d(*proxy, GRX_EQUAL_RADIUS, connections);
    return proxy;
}

g_node *make_centre_proxy(g_node &circle, node_list &candidates, node_list &connections) {
    auto *proxy = new centre_proxy_node(circle, candidates);
    move_links_if(circle, *proxy, [](const link_end &end) { return end.treats_node_as_point(); });
    // This one link replaces those that saw the circle as a point. It too must follow the move, so
    // that it stays with the circle.
    circle.add_internal_d(*proxy, GRX_CONCENTRIC, connections);
    return proxy;
}

g_node *make_ellipse_radius_proxy(g_node &ellipse, node_list &candidates, node_list &connections) {
    auto *proxy = new radius_proxy_node(ellipse, candidates);
    for (const dimension_type_code relation :
         {GRX_PARALLEL, GRX_EQUAL_MAJOR_RADIUS, GRX_EQUAL_MINOR_RADIUS}) {
        const auto concerns_it = [&](const link_end &end) {
            return relation == GRX_PARALLEL ? end.dimension()->is_angular_type() : has_type(end, relation);
        };
        // A single link is left alone, as moving it would only put a new one in its place. An
        // ellipse with two angular links and one equal major radius goes from three links to two:
        // a parallel one to the proxy, and the radius as before.
        if (std::ranges::count_if(copy_of_links(ellipse), [&](link_end *end) { return concerns_it(*end); }) <
            2)
            continue;
        move_links_if(ellipse, *proxy, concerns_it);
        ellipse.add_internal_d(*proxy, relation, connections);
    }
    return proxy;
}

bool place_as_group(g_node &geometry, const link_stack &links, node_list &resolved, node_list &candidates) {
    if (links.empty())
        return false;
    // Completed before the placement node takes the links over, while they still count for the
    // geometry.
    complete_shared_values(links, resolved, candidates);
    return take_over_or_remove(new placement_node(links, geometry.placement_variant, resolved), resolved,
                               candidates);
}

bool bundle_pair(g_node &geometry, node_list &resolved, node_list &candidates) {
    const mirror_pair pair = pair_links(geometry, true);
    hub_node &hub = *pair.spoke->dimension()->hub_of();
    return take_over_or_remove(new bundle_node(pair.links, hub, resolved), resolved, candidates);
}

bool cluster_chain(g_node &geometry, node_list &resolved, node_list &candidates) {
    const group_variant variant = geometry.placement_variant;
    const spoke_chain chain = collect_chain_boundary(geometry, variant);
    if (!take_over_or_remove(new chain_cluster_node(chain, variant, resolved), resolved, candidates))
        return false;
    // Unless the node has been resolved by now, it is offered again, with the cluster already in
    // the plan.
    return_to_candidates(geometry, candidates);
    return true;
}

bool cluster_locally(g_node &geometry, node_list &resolved, node_list &candidates) {
    // A rejected cluster is freed on return and no group is made. An accepted one passes to the
    // group, so from then on it is reached through `group->cluster`. The group is marked resolved
    // ahead of its members.
    auto cluster = std::make_unique<local_cluster>(&geometry);
    if (cluster->solve(nullptr, false) != analysis_result::accepted)
        return false;
    auto *group = new solved_group_node(std::move(cluster), resolved);
    group->mark_resolved_into(resolved);
    group->cluster->mark_resolved(resolved, candidates);
    return true;
}

} // namespace sketch_solver
