#pragma once

namespace sketch_solver {

class node_graph;
struct unresolved_network;

/// When just one length gives a free network its size, leaves that out, and plans a group that scales the
/// network to it afterwards. Answers whether it did. Angular connections must not be edges of the network.
bool group_for_scaling(node_graph &graph, const unresolved_network &network);

// not handled yet: networks of parallelograms with two lengths or an angle, which could be stretched and
// sheared to fit; the clusters solve them

} // namespace sketch_solver
