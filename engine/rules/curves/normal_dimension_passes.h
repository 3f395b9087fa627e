#pragma once

namespace sketch_solver {

class graph_contents;

/// Restates every NORMAL that is in play by its construction. One that a line through a centre satisfies
/// anyway is pruned, and of two that say the same only one is constructed. Needs rigid labels, and leaves its
/// new nodes without. Answers whether there are any.
bool prepare_normal_dimensions(graph_contents &graph);

} // namespace sketch_solver
