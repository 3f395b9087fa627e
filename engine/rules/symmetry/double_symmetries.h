#pragma once

// Two geometries that are images of each other in two axes.

namespace sketch_solver {

class mirror_map;

/// Either the two axes are one, or they cross at right angles, or the images are one. Answers whether it has
/// changed the graph.
bool relate_double_symmetries(mirror_map &mirrors);

} // namespace sketch_solver
