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

/// The handle that gives a dragged geometry its direction; null when the connection is no such tie.
g_node *direction_handle_of(const connector &connection) {
    const d_node *tie = connection.as_d_node();
    if (!tie || tie->type != GRX_PARALLEL || !tie->is_internal())
        return nullptr;
    for (g_node *end : {tie->first_end_node(), tie->second_end_node()})
        if (end->drag && end->is_temporary() && end->is_fixed())
            return end;
    return nullptr;
}

bool is_inequality(const constraint_record &record) {
    const e_node *equation = record.connection->as_e_node();
    return equation && equation->is_inequality();
}

} // namespace

bool is_drag_hold(const connector &connection) {
    return is_dragged_radius(connection) || direction_handle_of(connection);
}

drag_holds::drag_holds(numeric_cluster &cluster) {
    if (std::ranges::none_of(cluster.constraints, is_inequality))
        return;
    for (constraint_record &record : cluster.constraints)
        if (record.state == constraint_state::in_force && is_drag_hold(*record.connection)) {
            g_node *handle = direction_handle_of(*record.connection);
            holds_.push_back({&record, handle, handle ? handle->direction_label : 0});
        }
}

void drag_holds::let_go() {
    for (const hold &each : holds_) {
        each.record->state = constraint_state::redundant;
        // The label alone would still turn the geometry to the handle.
        if (each.handle)
            each.handle->direction_label = each.handle->top_owner()->new_class_label();
    }
}

drag_holds::~drag_holds() {
    for (const hold &each : holds_) {
        each.record->state = constraint_state::in_force;
        if (each.handle)
            each.handle->direction_label = each.direction_label;
    }
}

} // namespace sketch_solver
