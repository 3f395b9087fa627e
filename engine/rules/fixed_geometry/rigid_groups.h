#pragma once

// The geometries that keep their places towards each other, whatever is solved.

#include "engine/nodes/g_node/g_node.h"

#include <vector>

namespace sketch_solver {

using geometry_group = std::vector<g_node *>;

/// The fixed line that keeps a dragged geometry from turning, until the drag has to let go of it. Nothing may
/// be concluded from where it lies.
inline bool is_drag_handle(const g_node &geometry) {
    return geometry.is_temporary() && geometry.drag_tie() == DRAG_TIE_JOINED;
}

/// Each from the back of its list to the front.
struct rigid_groups {
    explicit rigid_groups(const node_list &geometries);

    geometry_group staying; ///< the members of sets that stay come last
    geometry_group moved_as_one;
    geometry_group translated; ///< members of sets that a drag shifts: they keep their directions
    std::vector<geometry_group> sets;
};

} // namespace sketch_solver
