#pragma once

// The steps of `prune_symmetry_parts` that other passes take too, or that have a source of their own.

namespace sketch_solver {

class graph_contents;
class mirror_map;

/// Of the symmetries between the same two centres one keeps its position part.
void prune_symmetries_same_position(graph_contents &graph);

// These know that three lines meet in one point, and take away what says so again.

/// Lines that are mirrored in the same two axes meet where these do.
void prune_double_symmetries_pass(const mirror_map &mirrors);
/// Two lines meet on their second bisector if they meet it and the first in one point.
void prune_double_symmetry_pass(const mirror_map &mirrors);
/// The axes between three images of each other meet in one point.
void prune_symmetry_triangles_pass(const mirror_map &mirrors);

} // namespace sketch_solver
