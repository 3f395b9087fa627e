#pragma once

namespace sketch_solver {

class node_graph;
struct unresolved_network;

/// When just one length gives a free network its size, leaves that out, and plans a group that scales the
/// network to it afterwards. Answers whether it did. Angular connections must not be edges of the network.
bool group_for_scaling(node_graph &graph, const unresolved_network &network);

/// When just two lengths, an angle or both choose among the shapes into which a free network of points and
/// lines can be stretched and sheared, leaves them out, and plans a group that does so afterwards. Angular
/// connections must be edges of the network.
bool group_for_stretching(node_graph &graph, const unresolved_network &network);

} // namespace sketch_solver
