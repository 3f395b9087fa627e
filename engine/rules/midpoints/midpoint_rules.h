#pragma once

// A MIDPOINT holds its middle equally far from its two ends. The middle is their true midpoint only where a
// line, the *carrier*, passes through all three.

namespace sketch_solver {

class graph_contents;

/// Restates a MIDPOINT of which two geometries are one, and drops one that is stated twice.
bool rule_midpoint_degenerate(graph_contents &graph);

/// Between fixed points whose bisector is a fixed line, the middle simply lies on that line.
bool rule_midpoint_on_line(graph_contents &graph);

/// What true midpoints imply in triangles, trapezoids and parallelograms.
bool rule_midpoint_parallel(graph_contents &graph);

/// Restates as a symmetry about their bisector each MIDPOINT whose middle cannot be placed from it.
bool rule_midpoint_as_symmetry(graph_contents &graph);

} // namespace sketch_solver
