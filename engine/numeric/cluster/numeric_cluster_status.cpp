/*
 * Writes the outcome of a solution back to the graph: states go to members and constraints, and
 * nodes move to the list of the stage that takes them next. A cluster is given up, resolved, or
 * handed over with only part of it determined. When it is resolved, its connections are first
 * settled and detached, and only then are values and neighbours filed again. The flags per row
 * tell which constraints depend on each other.
 */
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/numeric/analysis/over_definition.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Whether a constraint is well or under-defined is no question: it holds.
node_status constraint_status(node_status status) { return std::min(status, RESOLVED); }

} // namespace

// The status reaches further than the node: it also goes to what a set contains and to the
// connections on the radius.
void numeric_cluster::set_member_status(g_node &member, node_status status) {
    set_solve_state(member, status);
    member.set_members_status(status);
    for (const link_end *end : member.radius_links.all())
        end->connection()->set_state(constraint_status(status));
}

// Without a list the nodes stay in the lists where they are.
void numeric_cluster::set_status(node_status status, node_list *list) {
    for (const member_record &record : members)
        set_member_status(*record.node, status);
    for (const constraint_record &record : constraints)
        record.connection->set_state(constraint_status(status));
    if (list)
        move_nodes_to(*list);
}

// Held geometry that is only referred to keeps its place in its list.
void numeric_cluster::move_nodes_to(node_list &list) {
    for (const member_record &record : members)
        record.node->move_to_graph_list(list);
    for (const member_record &record : referred)
        if (!record.node->is_held())
            record.node->move_to_graph_list(list);
}

// Gives the cluster up as not algebraic. Values are filed in a second pass, when all constraints
// have been settled.
void numeric_cluster::release(node_list &list, node_list &work_list) {
    for (const member_record &record : members) {
        set_member_status(*record.node, NON_ALGEBRAIC);
        record.node->move_to_graph_list(list);
    }
    for (const constraint_record &record : constraints)
        record.connection->settle(NON_ALGEBRAIC);
    for (const constraint_record &record : constraints)
        record.connection->refile_value_node_if_free(work_list);
}

void numeric_cluster::mark_resolved(node_list &resolved_list, node_list &work_list) {
    for (const member_record &record : members) {
        record.node->set_resolved(resolved_list);
        record.node->move_to_graph_list(resolved_list);
    }
    detect_drag();

    // All connections let go of the outside before any neighbour is asked what it can do without them.
    for (const constraint_record &record : constraints) {
        record.connection->settle(RESOLVED);
        record.connection->detach_outside(*this);
    }
    for (const constraint_record &record : constraints) {
        // A small cluster takes the value of a variable as given, like a construction.
        if (link_end *tie = record.connection->value_end; tie && !has_member(tie->owner_node())) {
            // The link is cut first, so that the value is filed again without it.
            tie->disable_link();
            record.connection->refile_value_node(work_list);
        }
        record.connection->refile_value_node_if_free(work_list);
        record.connection->refile_outside(*this, work_list);
    }
    // Computed connections follow the same order: all are detached before the first outside node
    // is filed.
    for (connector *connection : computed) {
        connection->set_state(RESOLVED);
        connection->detach_outside(*this);
    }
    for (connector *connection : computed)
        connection->refile_outside(*this, work_list);
    for (const member_record &record : members)
        if (record.node->is_offset())
            refile_with_offsets(record.node->offset_base(), work_list);

    // Every stage of the iteration builds its own equations.
    clear_equations();
    // The scale comes before the order, because `order_members` measures distances from the centre
    // that `set_scale` finds.
    set_scale();
    order_members();
}

void numeric_cluster::hand_over_partial(node_list &list) {
    move_nodes_to(list);
    mark_partial(false);
}

// The common status is written first, as it covers every member and constraint and would wipe out
// marks made before it.
void numeric_cluster::mark_partial(bool spread) {
    set_status(NOT_CHANGED);
    mark_dependent_rows(*this, row_flags);
    if (spread)
        spread_over_defined(*this);
}

// With flags {false, true} the dependent rows are marked; with {false, false} the whole cluster
// becomes over-defined.
void numeric_cluster::mark_repetition() {
    // Where all rows depend on each other, so does what has none.
    if (std::ranges::find(row_flags, true) == row_flags.end())
        set_status(OVER_DEF);
    else
        mark_dependent_rows(*this, row_flags);
}

} // namespace sketch_solver
