#pragma once

namespace sketch_solver {

class g_node;
class node_list;

/// Asks again whether `geometry` has a local solution, after one of its links was retired. If so, the
/// node that stands for that solution moves to `candidates` (unless it is resolved already) and is
/// answered; otherwise nothing moves and the answer is null.
g_node *refile_node(g_node *geometry, node_list &candidates);

/// Refiles every offset of `geometry`, then `geometry` itself unless it is resolved or a candidate.
void refile_with_offsets(g_node *geometry, node_list &candidates);

} // namespace sketch_solver
