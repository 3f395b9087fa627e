#include "engine/evaluation/node_grouping.h"

#include "engine/evaluation/node_graph.h"
#include "engine/evaluation/unresolved_network.h"
#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/nodes/planning/refiling.h"

#include <algorithm>

namespace sketch_solver {
namespace {

bool can_be_scaled(const unresolved_network::vertex &member) {
    g_node &geometry = *member.body;
    return !member.is_grounded && geometry.is_free_simple_node() && !geometry.companion_node() &&
           geometry.owned_nodes.empty();
}

/// Null unless there is exactly one.
connector *only_length(const unresolved_network &network) {
    std::vector<connector *> lengths;
    for (d_node *connection : network.connections)
        if (!connection->has_no_fixed_value())
            lengths.push_back(connection);
    for (const unresolved_network::vertex &member : network.vertices)
        for (const link_end *end : member.body->radius_links.enabled())
            lengths.push_back(end->connection());
    return lengths.size() == 1 && !lengths[0]->computes_value() ? lengths[0] : nullptr;
}

} // namespace

bool group_for_scaling(node_graph &graph, const unresolved_network &network) {
    connector *length = std::ranges::all_of(network.vertices, can_be_scaled) ? only_length(network) : nullptr;
    if (!length)
        return false;

    g_node &start = *length->first_end->owner_node();
    if (r_node *radius = length->as_r_node()) {
        new radius_group_node(graph.resolved_list, *radius, start);
        radius->settle_resolved();
    } else {
        d_node &distance = *length->as_d_node();
        if (std::abs(distance.value()) < linear_resolution() || !distance.crosses_sets() ||
            distance.has_companion())
            return false;
        new connection_group_node(graph.resolved_list, distance, start);
        distance.prune_and_refile(graph.unknown_list);
        refile_node(distance.second_end_node(), graph.unknown_list);
    }
    refile_node(&start, graph.unknown_list);
    return true;
}

} // namespace sketch_solver
