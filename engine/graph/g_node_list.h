#pragma once

#include "engine/graph/node.h"

namespace sketch_solver {

/// A list whose members are geometry nodes. Its holder is the set whose members they are, or the partition.
class g_node_list : public node_list {
public:
    explicit g_node_list(node *holder) : node_list(holder) {}

    bool is_g_node_list() const final { return true; }

    /// Also from the members of the sets on the list.
    void clear_flag_bits(const visit_mark &mark) final;
};

/// The geometry lists of a partition.
using node_graph_list = g_node_list;

} // namespace sketch_solver
