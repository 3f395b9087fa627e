#pragma once

#include "engine/evaluation/cyclic_counter.h"
#include "engine/evaluation/resolution_context.h"
#include "engine/graph/node.h"
#include "engine/graph/ptr_stack.h"
#include "engine/interface/handle_table.h"
#include "engine/interface/operation_codes.h"

namespace sketch_solver {

class d_node;
class g_node;
class node_graph;
class r_node;

/// The state of one engine instance: its partitions and what they share. Every operation expects the
/// instance to be current (`instance_scope`) and its nodes to be live nodes of this instance, which
/// `dimension_system` sees to.
class dimension_system_impl {
public:
    dimension_system_impl(double linear_resolution, double model_size, void *application);
    dimension_system_impl(const dimension_system_impl &) = delete;
    dimension_system_impl &operator=(const dimension_system_impl &) = delete;
    ~dimension_system_impl();

    resolution_context context;
    handle_table handles;

    // Partitions

    /// Owns every `node_graph`, the main graph among them.
    node_list partitions;
    /// Where new geometry starts; lives as long as the instance.
    node_graph *main_graph = nullptr;
    /// Independent parts of the sketch are dealt out to partitions of their own.
    bool partitioned = true;
    /// Partitions that may have fallen apart; each at most once, never the main graph.
    ptr_stack<node_graph> pending_partitions;

    /// Takes the partition off the queue and deletes it with all that it still holds.
    void delete_partition(node_graph *partition);

    // Shared by the partitions

    /// Serial numbers rise in the order of creation and are compared across partitions.
    int next_connection_serial() { return ++connection_serial_; }
    int next_shape_serial() { return ++shape_serial_; }

    /// Off while an operation runs that lists geometry: a minimum move then follows that list instead of
    /// weighing the ends of unsatisfied connections.
    bool end_weighting = true;
    /// Varies the nudges of the trial solutions.
    cyclic_counter trial_counter{10};
    /// Nodes whose erasure is under way.
    ptr_stack<node> pending_nodes;

    void push_pending_node(node *erased) { pending_nodes.push(erased); }
    bool has_pending_node(const node *erased) const { return pending_nodes.contains(erased); }
    void pop_pending_until(const node *erased);

private:
    int connection_serial_ = 0;
    int shape_serial_ = 0;
};

} // namespace sketch_solver
