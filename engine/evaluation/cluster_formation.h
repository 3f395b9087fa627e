#pragma once

#include <unordered_set>

namespace sketch_solver {

class g_node;
class node_graph;
enum class cluster_pass;

/// Tries the unresolved nodes of the partition as seeds of numeric clusters, until one cluster joins the plan
/// or sets other nodes free. Answers whether local solving is worth another turn. With `analyse`, what cannot
/// be solved is set aside on `unresolvable_list` with statuses that say why.
bool make_numeric_clusters(node_graph &graph, cluster_pass pass, bool analyse);

/// The members of the clusters that `make_loose_cluster` has refused.
using refused_members = std::unordered_set<const g_node *>;

/// Adds all that is left of the network around `seed` to the plan as one cluster, if that is sound and has a
/// freedom to give way with. Otherwise its members join `refused`, and are not tried as seeds again unless
/// their links nearly repeat each other. Answers whether the graph has changed.
bool make_loose_cluster(node_graph &graph, g_node &seed, refused_members &refused);

/// For a large sketch in which many figures without a closed form hang on geometry that has one: makes each a
/// cluster of its own, to be solved after that geometry. Answers whether any has joined the plan.
bool make_clusters_on_frame(node_graph &graph);

} // namespace sketch_solver
