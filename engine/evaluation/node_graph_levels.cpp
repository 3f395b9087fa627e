// The second phase of every evaluation: from the constraint graph to the order of solving.

#include "engine/base/abort_check.h"
#include "engine/base/evaluation_switches.h"
#include "engine/evaluation/cluster_formation.h"
#include "engine/evaluation/geometry_roster.h"
#include "engine/evaluation/level_cycle.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/drag/drag_ties.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Of the geometries that are moved, the larger kinds keep their place better.
int kind_weight(const g_node &geometry) {
    if (geometry.is_point() || geometry.is_line())
        return 10;
    return geometry.is_circle_kind() ? 20 : 30;
}

/// The first listed geometry is the heaviest.
void weigh_by_order(listed_geometries listed) {
    int priority = static_cast<int>(listed.size());
    for (const listed_geometry &entry : listed)
        entry.geometry->drag_level = priority--;
}

/// The priorities count the steps from the listed geometries, so that a change dies out near its cause.
void spread_move_priorities(node_graph &graph, listed_geometries listed) {
    const int count = static_cast<int>(listed.size());
    for (int position = 1; position <= count && !check_abort(); ++position) {
        g_node &geometry = *listed[position - 1].geometry;
        if (graph.is_dragging()) {
            geometry.spread_drag_level(1, geometry);
        } else if (graph.kind() == KIND_MOVE) {
            geometry.spread_drag_level(position, geometry);
        } else {
            geometry.spread_drag_level(count + position, geometry);
            geometry.drag_level = position;
        }
    }
    // What the application has just moved is to give way last of all.
    if (graph.kind() == KIND_MOVE)
        for (const listed_geometry &entry : listed)
            entry.geometry->drag_level = kind_weight(*entry.geometry) + graph.unknown_list.count() + 1;
}

/// What the application has said about the geometry. The relations that the rules add, say between mirrored
/// lines, are no reason to spare it.
int stated_link_count(const g_node &geometry) {
    if (is_crowded(geometry))
        return geometry.links.active();
    int count = 0;
    // A symmetry holds its geometries by spokes, which are the engine's own.
    for (const link_end *end : geometry.links.enabled())
        count += !end->connection()->is_internal() || end->dimension()->hub_of();
    return count;
}

/// With nothing listed, the cause of a change is where a dimension does not hold.
void weight_unsatisfied_ends(node_graph &graph) {
    for (const d_node *connection : graph.application_d_list.members<d_node>()) {
        if (connection->check_satisfied())
            continue;
        g_node &first = *connection->first_end_node();
        g_node &second = *connection->second_end_node();
        const bool first_moves = !first.is_plainly_fixed();
        const bool second_moves = !second.is_plainly_fixed();
        const int first_links = stated_link_count(first), second_links = stated_link_count(second);
        // Of two that can move, the one with fewer links disturbs less.
        if (first_moves && (!second_moves || first_links <= second_links))
            first.spread_drag_level(1, first);
        if (second_moves && (!first_moves || second_links <= first_links))
            second.spread_drag_level(1, second);
    }
    for (const r_node *radius : graph.application_r_list.members<r_node>())
        if (!radius->check_satisfied())
            radius->geometry->spread_drag_level(1, *radius->geometry);
}

void assign_move_priorities(node_graph &graph, listed_geometries listed) {
    assert(graph.unknown_list.has_no_numbers() && "an earlier walk has left its numbers behind");
    if (graph.solving_mode() == GRX_WEIGHTED_STANDARD_SOLVE)
        weigh_by_order(listed);
    else if (graph.solving_mode() == GRX_MINIMUM_MOVE_SOLVE && !listed.empty())
        spread_move_priorities(graph, listed);
    else if (graph.solving_mode() == GRX_MINIMUM_MOVE_SOLVE && graph.instance().end_weighting)
        weight_unsatisfied_ends(graph);
}

/// What nothing ties, or nothing any more, belongs to no system: a loose point, or the hub of a symmetry that
/// others imply. Left over, it would read over-defined.
void refile_untied(node_graph &graph) {
    ptr_stack<g_node> untied;
    for (g_node *geometry : graph.unresolved_list.members<g_node>())
        if (!geometry->drag && geometry->links.active() == 0 && geometry->has_no_radius_links())
            untied.push(geometry);
    for (g_node *geometry : untied)
        geometry->move_to_list(&graph.unknown_list);
}

/// In a drag, what is left over may yet be solved when the dragged geometry is loosened.
plan_effort effort_before_loosening(listed_geometries dragged) {
    if (dragged.empty())
        return plan_effort::analysing;
    return dragged.size() > most_held_geometries ? plan_effort::quick : plan_effort::thorough;
}

} // namespace

bool node_graph::distribute(listed_geometries listed) {
    const geometry_roster for_callbacks(*this);
    // Noted before the node pass, which fixes the dragged geometries.
    const bool drags_against_fixed = is_dragging() && context_.fixed_count > 0;
    ptr_stack<g_node> nudged;
    if (drags_against_fixed)
        for (const listed_geometry &entry : listed)
            if (!entry.geometry->is_auxiliary_node() && !entry.geometry->is_plainly_fixed())
                nudged.push(entry.geometry);

    if (!node_pass(listed))
        return false;
    if (drags_against_fixed)
        nudge_listed(listed);

    // An iteration finds the freedoms where they really are. What it does not take is left for the levels.
    if (is_dragging() && !constructs(drag_plan_)) {
        if (!partition_as_one_system())
            return false;
        refile_untied(*this);
    }
    if (!partition_levels(effort_before_loosening(is_dragging() ? listed : listed_geometries())))
        return false;
    for (g_node *geometry : nudged)
        take_back_motion(*geometry);
    if (is_dragging())
        distribute_drag(listed);

    unresolvable_list.move_all_to(unresolved_list);
    return !current_state.aborted;
}

bool node_graph::node_pass(listed_geometries listed) {
    if (is_dragging() && !pulls(drag_plan_)) {
        const drag_record_code code =
            drag_cache_.settings().one_matrix ? DRAG_RECORD_ONE_MATRIX : DRAG_RECORD_DYNAMIC;
        for (const listed_geometry &entry : listed)
            entry.geometry->prepare_direction_handle(code);
    }

    prepare_rules();
    if (is_dragging())
        nudge_listed(listed);
    run_rule_loop();
    if (check_abort())
        return false;

    assign_move_priorities(*this, listed);
    if (check_abort())
        return false;

    if (is_dragging())
        for (const listed_geometry &entry : listed)
            pulls(drag_plan_) ? prepare_pull(*entry.geometry) : entry.geometry->prepare_drag();
    else
        count_balance();
    return !check_abort();
}

bool node_graph::partition_levels(plan_effort effort) {
    return switches.level_bypass ? partition_as_one_system(effort == plan_effort::analysing)
                                 : level_cycle(*this, effort).run();
}

bool node_graph::partition_as_one_system(bool analyse) {
    for (g_node *geometry : unknown_list.members<g_node>())
        if (set_node *set = as_set(geometry))
            set->prepare_for_clusters();
    do
        unknown_list.move_all_to(unresolved_list);
    while (make_numeric_clusters(*this, cluster_pass::thorough, analyse));
    return !current_state.aborted;
}

} // namespace sketch_solver
