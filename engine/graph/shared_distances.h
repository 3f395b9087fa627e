#pragma once

// What a geometry knows of the distances that it shares with others.

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// The value node of a shared distance, enabled or not, from `start` to `other`; null when none.
value_node *find_shared_value_node(const g_node &start, const g_node &other);
/// These look at the enabled distances of the whole identity group, toward the rigid group of `far`.
d_node *find_shared_distance_to(g_node &start, const g_node &far);
bool shares_distance_value(g_node &start, const g_node &far, g_node &other, const g_node &other_far);

} // namespace sketch_solver
