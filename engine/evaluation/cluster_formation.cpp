#include "engine/evaluation/cluster_formation.h"

#include "engine/base/abort_check.h"
#include "engine/evaluation/node_graph.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/variables/drag_holds.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

bool can_seed_cluster(const g_node &geometry) {
    if (geometry.status == NON_ALGEBRAIC || geometry.status == RESOLVED)
        return false;
    return !(geometry.is_held() && !geometry.containing_set()) &&
           (!geometry.is_auxiliary_node() || geometry.is_variable());
}

void add_to_plan(node_graph &graph, std::unique_ptr<numeric_cluster> cluster,
                 std::unique_ptr<numeric_cluster> repetition = nullptr) {
    cluster->changes_least = graph.changes_least_in_drag();
    auto *group = new solved_group_node(std::move(cluster), graph.resolved_list);
    group->repetition = std::move(repetition);
    group->mark_resolved_into(graph.resolved_list);
    group->cluster->mark_resolved(graph.resolved_list, graph.unknown_list);
    if (graph.is_balance_computed())
        graph.discount_redundant_freedoms(group->cluster->redundant_freedoms());
}

/// The cluster around `seed`, if its constraints hold together although they depend on each other. Null where
/// that takes more than `accepted`.
std::unique_ptr<numeric_cluster> find_agreeing_cluster(g_node &seed, leniency accepted) {
    auto cluster = std::make_unique<numeric_cluster>(&seed, cluster_pass::quick);
    const analysis_result result = cluster->solve(
        nullptr, {.analyse_unsolved = current_options().analyse_unsolved, .accepts = accepted});
    return result == analysis_result::accepted ? std::move(cluster) : nullptr;
}

struct analysed_cluster {
    std::unique_ptr<numeric_cluster> cluster;
    std::unique_ptr<numeric_cluster> repetition; ///< as in `solved_group_node`
    analysis_result result = analysis_result::refused;
};

analysed_cluster analyse_cluster(const node_graph &graph, g_node &seed, cluster_pass pass, bool diagnose) {
    const option_record &options = current_options();
    analysed_cluster found;
    found.cluster = std::make_unique<numeric_cluster>(&seed, pass);
    found.result =
        found.cluster->solve(nullptr, {.allow_partial = diagnose,
                                       .analyse_unsolved = options.analyse_unsolved,
                                       .analyse_overdefined = diagnose && options.analyse_overdefined});
    if (found.result == analysis_result::accepted || pass == cluster_pass::quick)
        return found;

    std::unique_ptr<numeric_cluster> agreeing;
    if (diagnose) {
        // Relations that a drawing satisfies do no harm, even if only its proportions let them agree.
        if (!found.cluster->blames_values())
            agreeing = find_agreeing_cluster(seed, leniency::dependent_relations);
        // What else says something twice reads over-defined, but all is solved while it agrees.
        if (!agreeing && (agreeing = find_agreeing_cluster(seed, leniency::dependent_rows)))
            found.repetition = std::move(found.cluster);
    } else if (graph.pulls_in_drag()) {
        agreeing = find_agreeing_cluster(seed, leniency::repetition);
    }
    if (agreeing) {
        found.cluster = std::move(agreeing);
        found.result = analysis_result::accepted;
    }
    return found;
}

/// Analyses the cluster around `seed` and answers whether it joined the plan. The nodes of a cluster that may
/// be tried again later go to `tried`.
bool try_cluster(node_graph &graph, g_node &seed, cluster_pass pass, bool analyse, node_list &tried) {
    auto [cluster, repetition, result] =
        analyse_cluster(graph, seed, pass, analyse && pass == cluster_pass::thorough);
    if (check_abort())
        return false;

    if (result == analysis_result::partial) {
        new partial_group_node(std::move(cluster), graph.resolved_list, graph.unresolvable_list);
        return false;
    }
    if (result == analysis_result::accepted) {
        if (current_options().solve_non_algebraic || cluster->requires_numeric() ||
            graph.solving_mode() == GRX_RELAXATION_SOLVE) {
            add_to_plan(graph, std::move(cluster), std::move(repetition));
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

/// In how many ways the members can move as one body, if there is real geometry among them.
int rigid_motions_of(const numeric_cluster &cluster) {
    const bool can_turn = !constraints_keep_from_turning(cluster);
    if (cluster.referred.empty())
        return can_turn ? 3 : 2;
    // About a point it can turn, and along a line it can slide.
    return cluster.referred.size() == 1 && (can_turn || cluster.referred[0].node->is_line()) ? 1 : 0;
}

/// Whether the members can move against each other, and not just as one body.
bool has_inner_freedom(const numeric_cluster &cluster) {
    const int rigid_motions = cluster.has_real_geometry ? rigid_motions_of(cluster) : 0;
    return cluster.unknowns > cluster.rows + rigid_motions;
}

/// Counts the freedoms that plain connections to held geometry take.
bool follows_from_held_geometry(const g_node &geometry) {
    if (!geometry.is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE) || geometry.is_held() || geometry.containing_set())
        return false;
    int taken = 0;
    for (const link_end *end : geometry.links.enabled())
        if (const d_node &connection = *end->dimension();
            end->far_node()->is_plainly_fixed_or_frozen() && !connection.value_node_link() &&
            !connection.value_end && !connection.computes_value() && !connection.is_out_of_play())
            taken += connection.freedoms_taken;
    return taken >= geometry.free_after_radius();
}

/// Holds, while it lives, the unresolved geometry that can be constructed forwards from what is held.
class constructible_frame {
public:
    explicit constructible_frame(const node_list &unresolved) {
        for (g_node *geometry : unresolved.members<g_node>())
            offer(*geometry);
        for (std::size_t next = 0; next < frozen_.size(); ++next)
            for (const link_end *end : frozen_[next]->links.enabled())
                if (end->far_node()->owner() == &unresolved)
                    offer(*end->far_node());
    }
    constructible_frame(const constructible_frame &) = delete;
    constructible_frame &operator=(const constructible_frame &) = delete;
    ~constructible_frame() {
        for (g_node *geometry : frozen_)
            geometry->fix_state = FIX_FREE;
    }

    bool empty() const { return frozen_.empty(); }

private:
    void offer(g_node &geometry) {
        if (!follows_from_held_geometry(geometry))
            return;
        geometry.fix_state = FIX_FROZEN;
        frozen_.push_back(&geometry);
    }

    std::vector<g_node *> frozen_;
};

/// Whether the links nearly repeat each other in the drawing. They may well do so in the solution, as two
/// distances do from lines that become parallel, or two points of a line that become one, and the geometry
/// then has no place of its own. By hand nothing is drawn truer than to about a degree.
bool is_held_by_repetition(g_node &geometry) {
    constexpr double least_measure = 0.02;
    return geometry.is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE) &&
           (geometry.measure < least_measure || is_drawn_beside_its_points(geometry));
}

/// It takes no value from another cluster, so that the order of the two does not matter.
bool is_self_contained(const numeric_cluster &cluster) {
    return cluster.computed.empty() &&
           std::ranges::none_of(cluster.constraints, [](const constraint_record &record) {
               const d_node *dimension = record.connection->as_d_node();
               return record.connection->value_end || record.connection->as_e_node() ||
                      (dimension && dimension->value_node_link());
           });
}

/// Whether counting is enough to tell that `has_inner_freedom` will say no. A relation that others imply
/// takes no freedom, so where there is one only the analysis knows.
bool is_plainly_determined(const numeric_cluster &gathered) {
    int freedoms = 0;
    for (const member_record &record : gathered.members) {
        if (!record.node->is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE) || record.node->is_auxiliary_node())
            return false;
        freedoms += record.node->free_after_radius();
    }
    for (const constraint_record &record : gathered.constraints) {
        // A radius has been counted with its geometry.
        if (record.connection->is_r_node() && !record.connection->has_no_fixed_value())
            continue;
        const d_node *dimension = record.connection->as_d_node();
        if (!dimension || dimension->is_constraint_like() || dimension->value_node_link())
            return false;
        freedoms -= dimension->freedoms_taken;
    }
    return freedoms <= rigid_motions_of(gathered);
}

struct loose_cluster {
    std::unique_ptr<numeric_cluster> cluster;
    bool is_fit = false;
};

loose_cluster analyse_loose_cluster(g_node &seed) {
    auto cluster = std::make_unique<numeric_cluster>(&seed, cluster_pass::quick);
    cluster->gather();
    if (!is_held_by_repetition(seed) && is_plainly_determined(*cluster))
        return {std::move(cluster)};
    const auto is_accepted_by = [&](cluster_pass pass, analysis_options options) {
        options.analyse_unsolved = current_options().analyse_unsolved;
        cluster = std::make_unique<numeric_cluster>(&seed, pass);
        return cluster->solve(nullptr, options) == analysis_result::accepted;
    };
    const auto is_sound_up_to = [&](leniency accepted) {
        return is_accepted_by(cluster_pass::quick, {.accepts = accepted});
    };
    const auto is_sound_without_implied_constraints = [&] {
        // Without leave to find some of it over-defined, these would not be looked at.
        const bool may_blame = current_options().analyse_overdefined;
        // Whether a part is sound matters to a drag alone: if none is, it lets go of what is held in vain.
        return is_accepted_by(cluster_pass::thorough, {.allow_partial = may_blame && is_in_drag(*cluster),
                                                       .tries_surplus = may_blame,
                                                       .analyse_overdefined = may_blame});
    };
    constexpr std::size_t most_members_to_analyse = 120;
    // Links that nearly repeat each other in the drawing often do so exactly in the solution, though it may
    // take the present values. An iteration then leaves the seed where it is drawn.
    const bool can_hold = is_sound_up_to(leniency::none) ||
                          (cluster->members.size() <= most_members_to_analyse &&
                           (is_sound_without_implied_constraints() || is_sound_up_to(leniency::repetition) ||
                            (is_held_by_repetition(seed) && is_sound_up_to(leniency::dependent_rows))));
    const bool is_fit = can_hold && (has_inner_freedom(*cluster) || is_held_by_repetition(seed));
    return {std::move(cluster), is_fit};
}

} // namespace

bool make_clusters_on_frame(node_graph &graph) {
    // Up to this size one cluster is quick and well conditioned.
    constexpr int most_nodes_for_one_cluster = 200;
    if (graph.unresolved_list.count() <= most_nodes_for_one_cluster || graph.is_dragging() ||
        !current_options().solve_non_algebraic)
        return false;

    std::vector<std::unique_ptr<numeric_cluster>> accepted;
    if (const constructible_frame frame(graph.unresolved_list); !frame.empty()) {
        std::unordered_set<const g_node *> tried;
        for (g_node *seed : graph.unresolved_list.members<g_node>()) {
            if (!can_seed_cluster(*seed) || tried.contains(seed) || check_abort())
                continue;
            auto cluster = std::make_unique<numeric_cluster>(seed, cluster_pass::quick);
            const analysis_result result =
                cluster->solve(nullptr, {.analyse_unsolved = current_options().analyse_unsolved});
            for (const member_record &record : cluster->members)
                tried.insert(record.node);
            if (result == analysis_result::accepted && is_self_contained(*cluster))
                accepted.push_back(std::move(cluster));
        }
    }
    if (check_abort())
        return false;
    for (std::unique_ptr<numeric_cluster> &cluster : accepted)
        add_to_plan(graph, std::move(cluster));
    return !accepted.empty();
}

bool make_loose_cluster(node_graph &graph, g_node &seed, refused_members &refused) {
    // Where a construction would throw the seed away, what others have left of its network may well be sound.
    const bool asks_again = refused.contains(&seed);
    if (!current_options().solve_non_algebraic || !can_seed_cluster(seed) ||
        (asks_again && !is_held_by_repetition(seed)))
        return false;
    loose_cluster found = analyse_loose_cluster(seed);
    found.is_fit = found.is_fit && !(asks_again && found.cluster->members.size() == 1);
    // Two groups that are moved as one, and touch each other and a line, may have to turn to stay in contact.
    // Sets that only a closed form could bring to their anchors have to take these back first.
    ptr_stack<set_node> rejoined;
    if (!found.is_fit) {
        for (const member_record &record : found.cluster->members) {
            // Once is enough: a set that displaces its anchors again would be asked for ever.
            const bool is_first_refusal = refused.insert(record.node).second;
            if (set_node *set = as_set(record.node);
                set && is_first_refusal && set->take_back_displaced_anchors())
                rejoined.push(set);
        }
        if (!rejoined.empty())
            found = analyse_loose_cluster(*rejoined[0]);
    }
    if (found.is_fit && !check_abort()) {
        add_to_plan(graph, std::move(found.cluster));
        return true;
    }
    for (set_node *set : rejoined)
        set->move_to_list(&graph.unknown_list);
    return !rejoined.empty();
}

bool make_numeric_clusters(node_graph &graph, cluster_pass pass, bool analyse) {
    // Only the nodes that have been looked at are moved, so that a success costs no pass over all the others.
    node_list tried(&graph);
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
