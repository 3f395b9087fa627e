#pragma once

#include "engine/base/ptr_stack.h"
#include "engine/evaluation/cluster_formation.h"
#include "engine/evaluation/level_order.h"
#include "engine/graph/node.h"

#include <limits>

namespace sketch_solver {

class computed_d_node;
class node_graph;
class set_node;

/// What is done about nodes without a closed form.
enum class plan_effort {
    quick,    ///< solves them together, unless they say something twice
    thorough, ///< finds out what others imply
    analysing ///< finds out as well why nodes cannot be solved
};

/// Makes the plan of a partition by taking its nodes out of the graph, the safest first.
///
/// The nodes of `unknown_list` are sorted into levels by their readiness. Taking one out returns to that list
/// the neighbours that have gained a local solution by it, and only those are looked at again. When no level
/// holds a node, the graph is taken apart or a numeric cluster is taken out, which may let the levels go on.
class level_cycle {
public:
    level_cycle(node_graph &graph, plan_effort effort);

    /// Runs until `unresolved_list` is empty or nothing more can be done. False after an abort, with all
    /// nodes that are not planned on `unknown_list`.
    bool run();

private:
    bool fill_levels();
    node_list &level_of(g_node &geometry);
    bool place_list(node_list &level);
    bool place_pending();
    bool iterate_instead(const level_entry &next);
    bool place_postponed();
    bool place_node(g_node &geometry);
    void note_unresolved(g_node &geometry);
    bool release_scalable_link();
    bool take_apart();
    bool graph_passes();
    void give_up();

    node_graph &graph_;
    const solve_mode mode_;
    const plan_effort effort_;
    bool has_tried_frame_ = false;
    /// A cluster takes out a whole network. Only when a node has been placed since can a search in vain for
    /// cuts find some after all.
    bool has_changed_networks_ = true;
    /// How few nodes must be unresolved before cuts are looked for again.
    int search_again_at_ = std::numeric_limits<int>::max();
    node_list immediate_; ///< one link fixes each of them
    node_list level_0_;   ///< ready
    node_list pending_;   ///< not yet in the heap
    /// The nodes of the graph's `level_1_list`. An entry whose node has left that list is skipped when it
    /// comes out.
    level_heap heap_;
    refused_members not_loose_;
    /// What was refused to a geometry that only may miss is asked again for one that is held loosely: once
    /// others have left the graph, the rest may well be sound.
    refused_members not_loose_while_whole_;

    // Noted as nodes are filed as unresolved, so that no round has to search that list for them.
    ptr_stack<set_node> waiting_sets_;
    ptr_stack<computed_d_node> scale_distances_;
};

} // namespace sketch_solver
