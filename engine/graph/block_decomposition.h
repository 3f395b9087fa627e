#pragma once

#include <span>
#include <vector>

namespace sketch_solver {

class d_node;

/// Splits the graph that these connections span into its biconnected blocks: two connections are in one block
/// when they lie on a common cycle. The ends count where they belong, not where solving has moved them.
std::vector<std::vector<d_node *>> find_blocks(std::span<d_node *const> connections);

} // namespace sketch_solver
