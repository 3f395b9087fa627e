/*
 * Finds the constraints that tie dragged geometry to its drag target in a cluster with
 * inequalities, and suspends them for a limited time. The constructor notes them with the labels
 * of their handles, let_go marks them redundant and relabels the handles, and the destructor
 * undoes both. Two kinds of connection count as a hold: a dragged radius, and an internal tie to a
 * fixed temporary handle.
 */
#include "engine/numeric/variables/drag_holds.h"

#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/drag/drag_record.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>

namespace sketch_solver {
namespace {

bool is_dragged_radius(const connector &connection) {
    const r_node *radius = connection.as_r_node();
    return radius && radius->geometry->drag && radius->geometry->drag->radius == radius;
}

/// The handle to which the connection ties a dragged geometry; null when it is no such tie.
g_node *handle_of(const connector &connection) {
    const d_node *tie = connection.as_d_node();
    if (!tie || !tie->is_internal() ||
        (tie->type != GRX_PARALLEL && tie->type != GRX_COINCIDENT && tie->type != GRX_CONCENTRIC))
        return nullptr;
    // Having a drag record is not enough, as the dragged geometry has one too; the handle is also
    // temporary and fixed.
    for (g_node *end : {tie->first_end_node(), tie->second_end_node()})
        if (end->drag && end->is_temporary() && end->is_fixed())
            return end;
    return nullptr;
}

} // namespace

bool is_in_drag(const numeric_cluster &cluster) {
    const graph_contents *graph = cluster.origin->top_owner();
    return graph && graph->is_dragging();
}

bool is_drag_hold(const connector &connection) {
    return is_dragged_radius(connection) || handle_of(connection);
}

g_node *kept_from_turning(const connector &connection) {
    if (const d_node *tie = connection.as_d_node(); tie && tie->type == GRX_PARALLEL && handle_of(*tie))
        for (g_node *end : {tie->first_end_node(), tie->second_end_node()})
            if (end->drag && end->drag->type == GRX_DT_TRANSLATION)
                return end;
    return nullptr;
}

bool is_moving_drag_hold(const connector &connection) {
    return is_drag_hold(connection) && !kept_from_turning(connection);
}

drag_holds::drag_holds(numeric_cluster &cluster) {
    if (!cluster.is_bounded())
        return;
    // Constraints in any other state are passed over, so the destructor can restore this one state
    // without having saved it.
    for (constraint_record &record : cluster.constraints)
        if (record.state == constraint_state::in_force && is_drag_hold(*record.connection)) {
            g_node *handle = handle_of(*record.connection);
            holds_.push_back(
                {&record, handle, handle ? handle->direction_label : 0, handle ? handle->rigid_label : 0});
        }
}

void drag_holds::let_go() {
    for (const hold &each : holds_) {
        each.record->state = constraint_state::redundant;
        // The labels alone would still bring the geometry to the handle.
        if (each.handle) {
            // Two holds may share a handle. Both noted its old labels in the constructor, so
            // renewing them twice here loses nothing.
            each.handle->direction_label = each.handle->top_owner()->new_class_label();
            each.handle->rigid_label = each.handle->top_owner()->new_rigid_label();
        }
    }
}

drag_holds::~drag_holds() {
    // This runs even when let_go was not called, and then writes back what the constructor found.
    for (const hold &each : holds_) {
        each.record->state = constraint_state::in_force;
        if (each.handle) {
            each.handle->direction_label = each.direction_label;
            each.handle->rigid_label = each.rigid_label;
        }
    }
}

} // namespace sketch_solver
