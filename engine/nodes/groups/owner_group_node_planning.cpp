// Whether a split is worth keeping, and undoing it if not.

#include "engine/graph/computed_d_node.h"
#include "engine/nodes/groups/owner_group_node.h"

namespace sketch_solver {

bool image_owner_group_node::requeue(node_list *) { return true; }
void image_owner_group_node::replace_group() {}
bool anchor_owner_group_node::requeue(node_list *) { return true; }
split_verdict anchor_owner_group_node::local_test() { return SPLIT_UNDECIDED; }

void anchor_owner_group_node::replace_group() {
    link_.dissolve();
    remove();
}

} // namespace sketch_solver
