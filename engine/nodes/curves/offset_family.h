#pragma once

// A curve with the offsets that are built on it, and those built on them, is a family. Its members move as
// one body, within which each offset has one freedom of its own: its distance.
//
// An offset lies on its base without any connection saying so. Hence the rule of planning: a curve leaves the
// graph only after all its offsets, or in one cluster with them.

#include "engine/base/ptr_stack.h"
#include "engine/base/undo_memory.h"

namespace sketch_solver {

class g_node;

/// `geometry` and all offsets below it, each after its parent.
ptr_stack<g_node> collect_with_offsets(const g_node &geometry);

/// Whether `geometry` is an offset or has one.
bool is_in_offset_family(const g_node &geometry);
/// One of the two is an offset, and both lie on one curve.
bool same_offset_base(const g_node &first, const g_node &second);

/// What an offset moves with in a cluster: its base, or the set of that when the set is in the cluster.
const g_node *carrier_of(const g_node &offset);

/// These ask about all offsets below `geometry`.
bool has_unresolved_offset(const g_node &geometry);
bool has_held_offset(const g_node &geometry);

/// Tells the application of the offsets of `base` that the solution has changed or moved.
void report_solved_offsets(const g_node &base, hand_over occasion);

} // namespace sketch_solver
