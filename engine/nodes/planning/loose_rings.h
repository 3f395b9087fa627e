#pragma once

namespace sketch_solver {

class node_list;

/// A geometry that is placed from one link takes over the motion of its neighbour first, so that a loose tail
/// keeps its shape. In a loose ring the two ends of such a tail are held apart, and the slight turn of one
/// short line would swing half of the ring away from the other half.
///
/// Marks the members of those tails as G_IN_LOOSE_RING: they move no more than they must. `plan` is in the
/// order of solving.
void mark_loose_rings(const node_list &plan);

} // namespace sketch_solver
