#pragma once

#include "engine/base/operation_codes.h"
#include "engine/base/priority_heap.h"

namespace sketch_solver {

class g_node;

/// A node that waits to be taken out of the graph, with its rank as it was when it began to wait. What is
/// taken out early is solved late, and so gives way to the rest.
struct level_entry {
    /// Refreshes the node's measure.
    level_entry(g_node &waiting, solve_mode mode);

    /// The node has been filed again since, with other links. Not so when its measure is no number.
    bool is_outdated() const;

    g_node *geometry;
    /// As the node's own was.
    double measure;
    /// How firmly its links hold it, or, with `is_distance`, how far it is from a geometry that is moved.
    double sort_value = 0.0;
    /// Its construction magnifies errors many times over.
    bool is_loosely_held = false;
    /// A change by a tenth or two may leave it no place at all.
    bool may_miss = false;
    bool is_distance = false;
    /// In the two modes with move priorities: the highest among the nodes that it is placed with, and how
    /// harmless the pattern of its links is.
    int priority;
    int link_pattern = 0;
};

/// Whether a node that is ready should wait all the same. That its placement exists in the solution does not
/// help while loose geometry that it is placed from is still as drawn, and a slight error there throws it
/// far.
bool is_ready_but_loosely_held(g_node &ready);

/// Whether `below` may stay below `above` in the heap.
struct level_compare {
    solve_mode mode;

    bool operator()(const level_entry &below, const level_entry &above) const;
};

using level_heap = priority_heap<level_entry, level_compare>;

} // namespace sketch_solver
