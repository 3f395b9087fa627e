/*
 * Turns a symmetry into a hub with spokes when it is prepared, and lets go of the hub when the
 * ends are restored. The first prepare builds the hub, hands over to the spokes and equates the
 * radii; a later one finds the hub and only steps aside. restore_ends must run before a new hub
 * can be made.
 */
#include "engine/graph/symmetric_d_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/hub_node.h"

#include <cassert>
#include <utility>

namespace sketch_solver {

symmetric_d_node::symmetric_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second,
                                   g_node &axis, node_list *owner, void *application)
    : image_d_node(std::move(record), first, second, axis, owner, GRX_SYMMETRIC, application) {}

void symmetric_d_node::prepare() {
    d_node::prepare();
    if (hub) {
        step_aside();
        return;
    }
    graph_contents *graph = owner_node();
    assert(graph && "the hub and the spokes need a partition");
    hub = new symmetric_hub_node(*this, graph->unknown_list);
    hand_over_to<symmetric_spoke_d_node>(*hub, GRX_SYMMETRIC_SPOKE, GRX_SYMMETRY_AXIS_SPOKE,
                                         graph->internal_d_list);
    equate_radii(graph->internal_d_list);
}

void symmetric_d_node::restore_ends() {
    // Only the pointer is dropped, since the partition owns the hub.
    hub = nullptr;
    image_d_node::restore_ends();
}

d_status_code symmetric_d_node::merge_d_status(d_status_code status) { return merge_with_parts(status, hub); }

} // namespace sketch_solver
