#include "engine/evaluation/cluster_formation.h"

#include "engine/base/abort_check.h"
#include "engine/evaluation/node_graph.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

namespace sketch_solver {
namespace {

bool can_seed_cluster(const g_node &geometry) {
    if (geometry.status == NON_ALGEBRAIC || geometry.status == RESOLVED)
        return false;
    return !(geometry.is_held() && !geometry.containing_set()) &&
           (!geometry.is_auxiliary_node() || geometry.is_variable());
}

void add_to_plan(node_graph &graph, std::unique_ptr<numeric_cluster> cluster) {
    auto *group = new solved_group_node(std::move(cluster), graph.resolved_list);
    group->mark_resolved_into(graph.resolved_list);
    group->cluster->mark_resolved(graph.resolved_list, graph.unknown_list);
    if (graph.is_balance_computed())
        graph.discount_redundant_freedoms(group->cluster->redundant_freedoms());
}

/// Analyses the cluster around `seed` and answers whether it joined the plan. The nodes of a cluster that may
/// be tried again later go to `tried`.
bool try_cluster(node_graph &graph, g_node &seed, cluster_pass pass, bool analyse, node_list &tried) {
    const option_record &options = current_options();
    const bool diagnose = analyse && pass == cluster_pass::thorough;
    auto cluster = std::make_unique<numeric_cluster>(&seed, pass);
    const analysis_result result =
        cluster->solve(nullptr, {.allow_partial = diagnose,
                                 .analyse_unsolved = options.analyse_unsolved,
                                 .analyse_overdefined = diagnose && options.analyse_overdefined});
    if (check_abort())
        return false;

    if (result == analysis_result::partial) {
        new partial_group_node(std::move(cluster), graph.resolved_list, graph.unresolvable_list);
        return false;
    }
    if (result == analysis_result::accepted) {
        if (options.solve_non_algebraic || cluster->requires_numeric() ||
            graph.solving_mode() == GRX_RELAXATION_SOLVE) {
            add_to_plan(graph, std::move(cluster));
            return true;
        }
        if (analyse) {
            cluster->release(graph.unresolvable_list, graph.unknown_list);
            return false;
        }
    }
    cluster->move_nodes_to(tried);
    return false;
}

/// Whether the members can move against each other, and not just as one body.
bool has_inner_freedom(const numeric_cluster &cluster) {
    constexpr int plane_motions = 3;
    const int rigid_motions = cluster.referred.empty() ? plane_motions : cluster.referred.size() == 1 ? 1 : 0;
    return cluster.unknowns > cluster.rows + rigid_motions;
}

} // namespace

bool make_loose_cluster(node_graph &graph, g_node &seed, std::unordered_set<const g_node *> &refused) {
    if (!current_options().solve_non_algebraic || !can_seed_cluster(seed) || refused.contains(&seed))
        return false;
    auto cluster = std::make_unique<numeric_cluster>(&seed, cluster_pass::quick);
    if (cluster->solve(nullptr, {.analyse_unsolved = current_options().analyse_unsolved}) ==
            analysis_result::accepted &&
        has_inner_freedom(*cluster) && !check_abort()) {
        add_to_plan(graph, std::move(cluster));
        return true;
    }
    for (const member_record &record : cluster->members)
        refused.insert(record.node);
    return false;
}

bool make_numeric_clusters(node_graph &graph, cluster_pass pass, bool analyse) {
    // Only the nodes that have been looked at are moved, so that a success costs no pass over all the others.
    node_graph_list tried(&graph);
    bool made_progress = false;
    while (!made_progress && !graph.unresolved_list.empty()) {
        g_node &seed = *static_cast<g_node *>(graph.unresolved_list.last());
        if (can_seed_cluster(seed)) {
            if (check_abort())
                break;
            made_progress = try_cluster(graph, seed, pass, analyse, tried) || !graph.unknown_list.empty();
        }
        if (seed.owner() == &graph.unresolved_list)
            seed.move_to_list(&tried);
    }
    tried.move_all_to(graph.unresolved_list);

    if (!current_state.aborted)
        return made_progress;
    graph.unresolvable_list.move_all_to(graph.unknown_list);
    return false;
}

} // namespace sketch_solver
