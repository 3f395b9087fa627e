/*
 * Helpers shared by clusters, for links carried across a mirror and members left unchanged.
 */
#include "engine/nodes/groups/cluster_node.h"

#include "engine/graph/d_node.h"
#include "engine/placement/sides/side_codes.h"

namespace sketch_solver {

void cluster_node::flip_side(const d_node &connection) {
    int &side = connection.measuring_access()->offset_side;
    // The sum less one code gives the other, so a second call restores it.
    side = SIDE_POSITIVE + SIDE_NEGATIVE - side;
}

void cluster_node::mark_member_not_changed(g_node &member, const not_changed_options &options) {
    member.mark_not_changed(options.mask == nullptr);
    if (options.mask)
        options.mask->insert(&member);
}

} // namespace sketch_solver
