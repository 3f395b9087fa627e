#pragma once

namespace sketch_solver {

class node_graph;

/// For when no unresolved node of the partition has a local solution: takes networks apart so that some have.
/// A network is left to be scaled (node_grouping.h), or pieces that hang on the rest at one or two points or
/// lines are cut off, to be solved where they lie and moved into place by an owner group. Answers whether the
/// plan has grown.
bool take_networks_apart(node_graph &graph);

} // namespace sketch_solver
