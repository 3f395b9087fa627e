#pragma once

// When two points, lines or circles are one. These rules add an identity link and retire what it repeats.

namespace sketch_solver {

class graph_contents;
class node_list;

/// Points at one centre.
bool rule_concentric_points(graph_contents &graph);

/// Concentric circles that have one radius, touch, or pass through one point.
bool rule_concentric_pattern(graph_contents &graph);

/// Parallel lines that pass through one point, or touch one circle on one side.
bool rule_connection_identities(graph_contents &graph);

/// Two lines through the same two points are one line, or the points one point; likewise common tangents, and
/// circles with points in common. Moves the fixed geometry to the front of the list.
bool rule_line_diamonds(graph_contents &graph);

} // namespace sketch_solver
