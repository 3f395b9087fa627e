#include "engine/evaluation/level_cycle.h"

#include "engine/base/abort_check.h"
#include "engine/evaluation/cluster_formation.h"
#include "engine/evaluation/graph_splitter.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/computed_d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <utility>

namespace sketch_solver {

level_cycle::level_cycle(node_graph &graph, plan_effort effort)
    : graph_(graph), mode_(graph.solving_mode()), effort_(effort), immediate_(&graph), level_0_(&graph),
      pending_(&graph), heap_(level_compare{mode_}) {}

bool level_cycle::run() {
    for (g_node *geometry : graph_.unresolved_list.members<g_node>())
        note_unresolved(*geometry);
    while (fill_levels()) {
        if (place_list(immediate_) || place_list(level_0_) || place_pending() || place_postponed() ||
            release_scalable_link()) {
            has_changed_networks_ = true;
            continue;
        }
        if (graph_.unresolved_list.empty() || !graph_passes())
            break;
    }
    if (!current_state.aborted)
        return true;
    give_up();
    return false;
}

bool level_cycle::fill_levels() {
    while (!check_abort()) {
        auto *geometry = static_cast<g_node *>(graph_.unknown_list.first());
        if (!geometry)
            return true;
        node_list &level = level_of(*geometry);
        geometry->move_to_list(&level);
        if (&level == &graph_.unresolved_list)
            note_unresolved(*geometry);
    }
    return false;
}

node_list &level_cycle::level_of(g_node &geometry) {
    // What the user has weighted must not be taken out, and so made to give way, just because it is easy.
    const bool is_weighted = mode_ == GRX_WEIGHTED_STANDARD_SOLVE && geometry.drag_level != NO_DRAG_LEVEL;
    // From neighbours that are loose themselves a construction could throw it far. An iteration keeps all
    // near.
    const bool iterates_loose = mode_ == GRX_RELAXATION_SOLVE || graph_.iterates_loose_in_drag();
    switch (geometry.local_solve(nullptr, true)) {
    case READINESS_AT_ONCE:
        return is_weighted ? pending_ : immediate_;
    case READINESS_READY:
        return is_weighted || mode_ == GRX_MINIMUM_MOVE_SOLVE || is_ready_but_loosely_held(geometry)
                   ? pending_
                   : level_0_;
    case READINESS_FAR_UNKNOWN:
        return iterates_loose ? graph_.unresolved_list : pending_;
    case READINESS_FAR_WAITING:
        return pending_;
    case READINESS_NOT_LOCAL:
        break;
    }
    return graph_.unresolved_list;
}

bool level_cycle::place_list(node_list &level) {
    const bool had_nodes = !level.empty();
    while (node *geometry = level.first())
        place_node(static_cast<g_node &>(*geometry));
    return had_nodes;
}

/// Places one node only: that may make others ready, which then go first.
bool level_cycle::place_pending() {
    while (node *waiting = pending_.last()) {
        heap_.insert({static_cast<g_node &>(*waiting), mode_});
        waiting->move_to_list(&graph_.level_1_list);
    }
    while (!heap_.empty()) {
        const level_entry next = heap_.pop();
        if (g_node &geometry = *next.geometry; geometry.owner() == &graph_.level_1_list) {
            if (next.is_outdated()) {
                heap_.insert({geometry, mode_});
                continue;
            }
            if (!iterate_instead(next))
                place_node(geometry);
            // Where a set has only taken back its anchors, the geometry has to be filed again.
            if (geometry.owner() == &graph_.level_1_list)
                geometry.move_to_list(&graph_.unknown_list);
            return true;
        }
    }
    return false;
}

/// Nothing better is left than a construction that would throw the geometry far for a slight error. Where the
/// sketch is loose, an iteration keeps it near instead. With few nodes left that is quick, and worth it also
/// for one that would only fail after a larger change.
bool level_cycle::iterate_instead(const level_entry &next) {
    constexpr int few_nodes = 120;
    if (next.is_loosely_held)
        return make_loose_cluster(graph_, *next.geometry, not_loose_);
    const int left = graph_.level_1_list.count() + graph_.unresolved_list.count();
    return next.may_miss && left <= few_nodes && waiting_sets_.empty() &&
           make_loose_cluster(graph_, *next.geometry, not_loose_while_whole_);
}

/// Classifies, now without a limit, the nodes whose search was cut short (see `search_budget`).
bool level_cycle::place_postponed() {
    solving_context &context = graph_.context();
    if (!std::exchange(context.searches_postponed, false))
        return false;

    ptr_stack<g_node> postponed;
    for (g_node *geometry : graph_.unresolved_list.members<g_node>())
        if (geometry->state_flags & G_SEARCH_POSTPONED)
            postponed.push(geometry);

    const scoped_value unlimited(context.searches_unlimited, true);
    bool placed_one = false;
    for (g_node *geometry : postponed) {
        // The search from an earlier one may have answered for this one too.
        if (!(geometry->state_flags & G_SEARCH_POSTPONED) || geometry->owner() != &graph_.unresolved_list)
            continue;
        geometry->state_flags &= ~unsigned{G_SEARCH_POSTPONED};
        g_node *out_node = refile_node(geometry, graph_.unknown_list);
        if (!out_node || out_node->owner() != &graph_.unknown_list)
            continue;
        if (&level_of(*out_node) == &graph_.unresolved_list)
            out_node->move_to_list(&graph_.unresolved_list);
        else
            placed_one |= place_node(*out_node);
    }
    // Even a refused placement may have made a proxy.
    return placed_one || !graph_.unknown_list.empty();
}

bool level_cycle::place_node(g_node &geometry) {
    if (geometry.place_locally(graph_.resolved_list, graph_.unknown_list, graph_.internal_d_list))
        return true;
    geometry.move_to_list(&graph_.unresolved_list);
    note_unresolved(geometry);
    return false;
}

void level_cycle::note_unresolved(g_node &geometry) {
    if (set_node *set = as_set(&geometry); set && !set->companion_node())
        waiting_sets_.push(set);
    else if (computed_d_node *size =
                 graph_.context().scalable_set_count > 0 ? find_scale_distance(geometry) : nullptr)
        scale_distances_.push(size);
}

/// Lets one scalable set give up its size, which may be all that its anchors have been waiting for.
bool level_cycle::release_scalable_link() {
    while (computed_d_node *size = scale_distances_.pop()) {
        if (!size->is_fully_enabled() || size->state != UNRESOLVED)
            continue;
        size->release();
        for (const link_end *end : {size->first_end, size->second_end()})
            if (g_node *anchor = end->node_or_set(); anchor->owner() == &graph_.unresolved_list)
                anchor->move_to_list(&graph_.unknown_list);
        return true;
    }
    return false;
}

bool level_cycle::take_apart() {
    if (graph_.gives_way_together())
        return false;
    // To search all that is left after each single cluster would take quadratic time.
    const int left = graph_.unresolved_list.count();
    if (left > search_again_at_ || !has_changed_networks_)
        return false;
    if (take_networks_apart(graph_))
        return true;
    search_again_at_ = left / 2;
    has_changed_networks_ = false;
    return false;
}

bool level_cycle::graph_passes() {
    if (take_apart())
        return true;
    while (set_node *set = waiting_sets_.pop())
        if (set->owner() == &graph_.unresolved_list)
            set->prepare_for_clusters();
    const bool analyses = effort_ == plan_effort::analysing;
    return (!std::exchange(has_tried_frame_, true) && make_clusters_on_frame(graph_)) ||
           make_numeric_clusters(graph_, cluster_pass::quick, analyses) ||
           (effort_ != plan_effort::quick && make_numeric_clusters(graph_, cluster_pass::thorough, analyses));
}

void level_cycle::give_up() {
    for (node_list *level :
         {&immediate_, &level_0_, &graph_.level_1_list, &pending_, &graph_.unresolved_list})
        level->move_all_to(graph_.unknown_list);
}

} // namespace sketch_solver
