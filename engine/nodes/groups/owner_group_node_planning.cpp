// Keeping a split, or undoing it.

#include "engine/graph/computed_d_node.h"
#include "engine/nodes/groups/owner_group_node.h"
#include "engine/nodes/planning/refiling.h"

namespace sketch_solver {

// With a link, the order is the two ends of its ring partner, then its own two, since `link` lies
// on the side of the images.
small_array<g_node *, 4> owner_group_node::nodes_at_cut() const {
    small_array<g_node *, 4> nodes;
    const d_node *inside = link();
    if (!inside) {
        nodes.push_back(images_[0]->companion_node());
        nodes.push_back(images_[0]);
        return nodes;
    }
    for (const d_node *connection : {static_cast<const d_node *>(inside->ring_next()), inside}) {
        nodes.push_back(connection->first_end_node());
        nodes.push_back(connection->second_end_node());
    }
    return nodes;
}

void owner_group_node::requeue(node_list &waiting) {
    // A node that is still RESOLVED stays in the list it is in.
    for (g_node *geometry : nodes_at_cut())
        if (geometry->status != RESOLVED)
            refile_node(geometry, waiting);
}

// The ends are stored, not the connection. `carry_images` visits them only when no set has been
// split.
void owner_group_node::carry_ends_of(const d_node &connection) {
    carried_.push_back(connection.first_end->node_or_set());
    carried_.push_back(connection.second_end()->node_or_set());
}

void image_owner_group_node::replace_group() {
    // This must precede `remove`, which erases the node through which the image is reached.
    imaged_node().image_hook(*imaged_node().companion_node());
    remove();
}

void anchor_owner_group_node::replace_group() {
    link_.dissolve();
    remove();
}

} // namespace sketch_solver
