// What happens when a node cannot be placed: who is blamed, and what is moved back.

#include "engine/graph/spreading_functors.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/link_walk.h"
#include "engine/nodes/g_node/neighbour_searches.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The dimensions contradict each other when what the node is placed from has the same shape in both solves.
/// When it has not, another choice of its free motions might have worked.
node_status diagnose(g_node &geometry) {
    const auto was_placed_on_trial = [](const g_node *placed) {
        return (placed->state_flags & G_DIAGNOSE) != 0;
    };
    if (writes_trial(current_evaluation_mode()) || !was_placed_on_trial(&geometry))
        return NOT_CONSISTENT_UNKNOWN;

    ptr_stack<g_node> frontier;
    ptr_stack<link_end> path;
    if (!geometry.collect_fixed_frontier_marked(frontier, &path) || frontier.empty() ||
        !std::ranges::all_of(frontier, was_placed_on_trial))
        return NOT_CONSISTENT_UNKNOWN;
    if (!is_rigid_motion(frontier))
        return NOT_CONSISTENT_OTHER;
    const bool has_computed_value =
        std::ranges::any_of(path, [](const link_end *end) { return end->connection()->computes_value(); });
    return has_computed_value ? NOT_CONSISTENT_UNKNOWN : NOT_CONSISTENT_DIMENSIONS;
}

/// The far node of `end`, and on through the nodes that were placed from a single connection.
ptr_stack<g_node> chain_behind(const link_end &end) {
    const g_node *last = link_chain_end(end)->owner_node();
    ptr_stack<g_node> chain;
    chain.push(end.far_node());
    while (chain.top() != last)
        chain.push(chain.top()->links.first()->far_node());
    return chain;
}

g_node *first_joinable(const ptr_stack<g_node> &chain, g_node &other) {
    for (g_node *member : chain)
        if (connection_between_groups(*member, other, true))
            return member;
    return chain.top();
}

struct meeting {
    g_node *first;
    g_node *second;
    d_node *joining = nullptr;
};

/// Where the branches behind two link ends come together.
meeting meeting_nodes(const link_end &first_end, const link_end &second_end) {
    ptr_stack<g_node> first = chain_behind(first_end);
    ptr_stack<g_node> second = chain_behind(second_end);
    if (first.top() != second.top())
        return {first_joinable(first, *second.top()), first_joinable(second, *first.top())};

    // Two chains with one end have merged somewhere, and run together from there.
    g_node *common = nullptr;
    while (!first.empty() && first.top() == second.top()) {
        common = first.pop();
        second.pop();
    }
    return {common, common};
}

/// Keeps the walk from going beyond the nodes whose relative position the failing node depends on, if they
/// are known: what those were placed from has no part in the contradiction.
void bound_by_meetings(const ptr_stack<link_end> &ends, value_functor &walker) {
    small_array<meeting, 3> meetings;
    for (int first = 0; first < ends.size(); ++first)
        for (int second = first + 1; second < ends.size(); ++second) {
            meeting met = meeting_nodes(*ends[first], *ends[second]);
            if (!can_join(*met.first, *met.second, met.joining))
                return;
            meetings.push_back(met);
        }

    for (const meeting &met : meetings) {
        walker.enter(*met.first);
        walker.enter(*met.second);
    }
    for (const meeting &met : meetings) {
        if (!met.joining)
            continue;
        met.joining->cap_state(walker.status);
        if (link_end *value_link = met.joining->value_node_link())
            value_link->owner_node()->visit(walker, value_link);
    }
}

} // namespace

void g_node::spread_failure() {
    const node_status failure = mark_not_consistent(false, UNKNOWN);
    // The network keeps its transforms until the blame has been spread.
    visited_set<g_node> moved;
    walk_not_changed({.mask = &moved});
    if (status != UNRESOLVED)
        spread_status_to_links(failure);
    walk_clear_mask(moved.mark());
}

node_status g_node::mark_not_consistent(bool blame_dimensions, node_status failure) {
    if (failure == UNKNOWN)
        failure = blame_dimensions ? NOT_CONSISTENT_DIMENSIONS : diagnose(*this);
    lower_status(failure);
    for (const link_end *end : radius_links.all())
        end->connection()->cap_state(failure);
    for (const g_node *owned : owned_nodes)
        if (g_node *set = owned->containing_set())
            set->mark_not_consistent(blame_dimensions, failure);
    return failure;
}

void g_node::walk_not_changed(const not_changed_options &options) {
    not_changed_functor walker(options.clear_underdefined_word, options.cross_disabled, options.mask);
    visit(walker);
    if (options.second_start)
        options.second_start->visit(walker);
}

void g_node::walk_clear_mask(const visit_mark &mask) {
    mask_clear_functor walker(mask);
    visit(walker);
}

void g_node::spread_status_to_links(node_status failure) {
    ptr_stack<link_end> ends;
    for (link_end *end : links.enabled())
        ends.push(end);
    spread_link_status(ends, failure);
}

void g_node::spread_link_status(const ptr_stack<link_end> &ends, node_status failure) {
    constexpr int most_branches_traced = 3;
    value_functor walker(failure);
    if (ends.size() == 1) {
        g_node &far = *ends[0]->far_node();
        far.mark_not_consistent(false, failure);
        // The geometries behind a hub take part, unlike what a real geometry was placed from.
        if (!far.is_auxiliary_node())
            walker.enter(far);
    } else if (ends.size() <= most_branches_traced) {
        bound_by_meetings(ends, walker);
    }
    for (const link_end *end : ends.top_down())
        end->owner_node()->visit(walker);
}

void g_node::status_pair_walk(g_node *other, node_status failure) {
    value_functor walker(failure);
    for (g_node *start : {this, other}) {
        if (!start)
            continue;
        start->mark_not_consistent(false, failure);
        start->visit(walker);
    }
}

bool g_node::collect_fixed_frontier_marked(ptr_stack<g_node> &frontier, ptr_stack<link_end> *path) {
    visited_set<g_node> entered;
    return collect_fixed_frontier(frontier, entered, true, path);
}

bool g_node::collect_fixed_frontier(ptr_stack<g_node> &frontier, visited_set<g_node> &entered, bool is_start,
                                    ptr_stack<link_end> *path) {
    const auto joins_frontier = [&frontier](g_node &geometry) {
        if (!geometry.status_is_done() || geometry.kind() == GRX_HUB)
            return false;
        frontier.push(&geometry);
        return true;
    };
    if (!entered.insert(this) || (!is_start && joins_frontier(*this)))
        return true;

    const link_end *open_end = walk_links(*this, {}, [&](link_end &end) {
        if (!entered.insert(end.far_node()))
            return link_step::pass;
        if (path)
            path->push(&end);
        const d_node &connection = *end.dimension();
        if (connection.is_shared_distance() && !joins_frontier(*connection.value_node()))
            return link_step::stop;
        return joins_frontier(*end.far_node()) ? link_step::pass : link_step::follow;
    });
    return open_end == nullptr;
}

} // namespace sketch_solver
