#pragma once

// What tangent lines and circles imply.

namespace sketch_solver {

class graph_contents;

/// Two tangents from one point to a circle that are drawn on one side of it are one line.
bool rule_tangent_lines_identical(graph_contents &graph);
/// When one common tangent of two circles is parallel to their line of centres, so is the other outer one.
bool rule_tangent_lines_parallel(graph_contents &graph);
/// Where three curves touch in one point, each hangs on the other two by a double root. So a point in which
/// two of them touch is put on the third as well. `prune_circle_line_redundancies` takes the surplus away.
bool rule_shared_contacts(graph_contents &graph);
/// The right angles that circles and ellipses make: between radius and tangent, and in inscribed rectangles.
bool rule_implied_perpendicular(graph_contents &graph);

/// Of three curves that touch in one point, two tangencies say it all.
void prune_tangent_chains(graph_contents &graph);
/// Two lines that touch a curve in one point touch all else alike there.
void prune_curve_tangencies(graph_contents &graph);
/// A closed ring of tangent circles and lines with a second ring at an offset: the last link of that closes
/// by itself.
void prune_parallel_tangent_rings(graph_contents &graph);

/// Equal circles that touch the same lines or circles, or their parallels.
void prune_tangent_circles(graph_contents &graph);

} // namespace sketch_solver
