/*
 * Adds internal connections that keep the sizes of two images equal, and holds them in
 * radius_connections_. equate_radii makes them, drop_radius_connections removes them, and
 * merge_with_parts works their status into that of the whole.
 */
#include "engine/graph/image_d_node.h"

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/placement/geometry/geometry_tests.h"

namespace sketch_solver {

namespace {

bool size_can_change(const g_node &geometry) {
    return geometry.kind() != GRX_CIRCLE_IN_SET && !geometry.is_held();
}

} // namespace

void image_d_node::equate_radii(node_list &internal_connections) {
    g_node &first = *first_end_node();
    g_node &second = *second_end_node();
    const auto equate = [&](dimension_type_code equality) {
        return first.add_internal_d(second, equality, internal_connections);
    };
    // What is drawn equal needs the connection too: either radius may be given another value.
    if (!size_can_change(first) && !size_can_change(second) && same_size(*first.shape, *second.shape))
        return;
    // A circle needs one equality and leaves the second slot null, an ellipse needs two, and other
    // kinds get none.
    if (first.is_circle_kind())
        radius_connections_ = {equate(GRX_EQUAL_RADIUS), nullptr};
    else if (first.kind() == GRX_ELLIPSE)
        radius_connections_ = {equate(GRX_EQUAL_MAJOR_RADIUS), equate(GRX_EQUAL_MINOR_RADIUS)};
}

void image_d_node::drop_radius_connections() {
    for (d_node *connection : radius_connections_)
        if (connection)
            connection->remove();
    radius_connections_ = {};
}

// Only forgets the pointers; unlike drop_radius_connections, it does not call remove on the
// connections.
void image_d_node::restore_ends() {
    radius_connections_ = {};
    d_node::restore_ends();
}

// A null hub or an empty slot contributes nothing to the merged status.
d_status_code image_d_node::merge_with_parts(d_status_code status, const hub_node *hub) {
    connector::merge_d_status(status);
    if (hub)
        connector::merge_d_status(d_status_of(hub->status));
    for (const d_node *connection : radius_connections_)
        if (connection)
            connector::merge_d_status(connection->public_status);
    return public_status;
}

} // namespace sketch_solver
