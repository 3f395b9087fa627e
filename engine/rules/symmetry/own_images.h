#pragma once

// Geometry that a symmetry maps onto itself.

namespace sketch_solver {

class mirror_map;
struct symmetry;

/// Across the axis a line is its own image. `least_cosine` is that of a line which is drawn beside it.
bool are_one_line_across(const symmetry &pair, double least_cosine = 1.0 / 16.0);

/// What is tied alike to both members of a pair is its own image: puts centres on the axis, and lines on it
/// or across it. Answers whether it has changed the graph.
bool relate_own_images(mirror_map &mirrors);

} // namespace sketch_solver
