#pragma once

// Two geometries that are images of each other in two axes.

namespace sketch_solver {

class graph_contents;
class mirror_map;
struct identity_choices;

/// Either the two axes are one, or they cross at right angles, or the images are one. What the drawing had to
/// decide goes to `choices`. Answers whether it has changed the graph.
bool relate_double_symmetries(graph_contents &graph, mirror_map &mirrors, identity_choices &choices);

} // namespace sketch_solver
