/*
 * Solves for the place of one set against known geometry, gathered from the given links on
 * construction.
 */
#include "engine/numeric/cluster/set_cluster.h"

#include "engine/graph/link_end.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

set_cluster::set_cluster(g_node &set, std::span<link_end *const> placing)
    : numeric_cluster(&set, cluster_pass::quick) {
    add_member(&set);
    for (const link_end *end : placing) {
        add_constraint(end->connection());
        // Connections between two members of the set add no known geometry.
        if (end->partner_end() && end->far_node()->containing_set() != &set)
            add_referred(end->far_node());
    }
}

placement_level set_cluster::solve(bool follow) {
    set_scale();
    if (!has_converged(iterate({.pre_move = follow, .restore = true})))
        return LEVEL_NOT_PLACED;
    placement_level level = origin->mode_word();
    for (const member_record &known : referred)
        level = limited_to(level, known.node->mode_word());
    // The level is limited by the set and its neighbours, but a converged solution counts as
    // approximate at least.
    return std::max(level, LEVEL_APPROXIMATE);
}

} // namespace sketch_solver
