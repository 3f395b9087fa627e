#pragma once

// Searches from one node for a neighbour or a path of a certain kind. They cross enabled ends only, and
// answer null or false when they find nothing.

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// The first plainly fixed node that angular and identity links reach; `path` receives the way there.
g_node *find_fixed_through_angles(g_node &start, ptr_stack<d_node> &path);
/// Whether coincidences and distances between lines lead to `target`; `distances` receives those on the
/// way.
bool line_chain_reaches(g_node &start, const g_node &target, ptr_stack<d_node> *distances = nullptr);
/// A way to `target` within the cluster of `aspect` that passes through no plainly fixed node.
bool find_cluster_path(g_node &start, const g_node &target, connection_aspect aspect,
                       ptr_stack<d_node> &path);
/// The direction that a fixed line gives `start` through coincidence, PARALLEL and PERPENDICULAR.
std::optional<vector2> fixed_direction_of_line(g_node &start); ///< Nothing here calls it.
/// Pushes the lines that those links make parallel, or with `perpendicular` perpendicular, to `start`.
void collect_parallel_lines(g_node &start, ptr_stack<g_node> &lines, bool perpendicular, bool with_this_line);
/// A point at the position of `start`.
g_node *find_centre_point(g_node &start);

/// A COINCIDENT from `start`'s identity group into the rigid group of `other`.
d_node *find_coincident_link(g_node &start, const g_node &other);
d_node *find_active_coincident_link(g_node &start, const g_node &other);
/// A line that both nodes are COINCIDENT with.
g_node *common_coincident_line(g_node &start, g_node &other);
/// A connection from the rigid region of `start` to that of `other`, or with `both_ways` back.
d_node *connection_between_groups(g_node &start, g_node &other, bool both_ways);
/// Whether the relative position of the two nodes is known; `joining` receives what makes it so, or null.
bool can_join(g_node &start, g_node &other, d_node *&joining);
/// Whether `start`, one that it depends on or one that it owns has moved. Nothing here calls it.
bool dependants_moved(g_node &start);
/// A line through `place` that touches `start`, and that has the `relation` (PARALLEL or
/// PERPENDICULAR) to `other` and satisfies it.
g_node *find_touching_line_parallel_to(g_node &start, const g_node &other, vector2 place,
                                       dimension_type_code relation);
/// Whether a MIDPOINT has `start` in the middle of the two others.
bool is_hub_third_of(g_node &start, const g_node &first, const g_node &second);
/// Whether the fixed lines through `start`, but those of `partner`, cross `reference` at the point.
bool coincident_fixed_lines_agree(g_node &start, const g_node &partner, const solve_geometry &reference);

} // namespace sketch_solver
