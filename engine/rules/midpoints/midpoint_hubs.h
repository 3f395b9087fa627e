#pragma once

#include "engine/nodes/auxiliary/hub_node.h"

#include <algorithm>
#include <array>
#include <vector>

namespace sketch_solver {

/// The hubs of the MIDPOINTs that are in force.
std::vector<midpoint_hub_node *> enabled_midpoints(const graph_contents &graph);

/// The same for all MIDPOINTs that say the same.
inline std::array<int, 3> midpoint_key(const g_node &first, const g_node &second, const g_node &middle) {
    const auto [low, high] = std::minmax(first.rigid_label, second.rigid_label);
    return {low, high, middle.rigid_label};
}

} // namespace sketch_solver
