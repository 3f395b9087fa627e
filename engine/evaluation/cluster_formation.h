#pragma once

namespace sketch_solver {

class node_graph;
enum class cluster_pass;

/// Tries the unresolved nodes of the partition as seeds of numeric clusters, until one cluster joins the plan
/// or sets other nodes free. Answers whether local solving is worth another turn. With `analyse`, what cannot
/// be solved is set aside on `unresolvable_list` with statuses that say why.
bool make_numeric_clusters(node_graph &graph, cluster_pass pass, bool analyse);

} // namespace sketch_solver
