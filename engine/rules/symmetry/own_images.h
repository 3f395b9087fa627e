#pragma once

// Geometry that a symmetry maps onto itself.

namespace sketch_solver {

class mirror_map;

/// What is tied alike to both members of a pair is its own image: puts centres on the axis, and lines on it
/// or across it. Answers whether it has changed the graph.
bool relate_own_images(mirror_map &mirrors);

} // namespace sketch_solver
