#pragma once

// What linear and circular patterns imply. All of it takes for granted that a step is not zero, unless the
// connections say so.

namespace sketch_solver {

class d_node;
class graph_contents;
class node_list;
class pattern_map;

// ---- At the head of each cycle ----

/// A linear pattern that leads a point, circle or ellipse back to itself has no step. Needs rigid labels
/// only.
void retire_self_patterned(graph_contents &graph, d_node &spoke);
/// Retires relations that are stated twice, and lets each ring take the step that it has by now.
void merge_duplicate_patterns(graph_contents &graph);

// ---- In the loop; `patterns` is that of the graph as it is ----

/// What a pattern maps onto itself lies along it or at its centre, and the other way round.
bool rule_pattern_members(graph_contents &graph, const pattern_map &patterns);
bool rule_circular_pattern_once(graph_contents &graph);
/// Finds the period of each ring that closes, or whose lines come back parallel or perpendicular.
bool detect_circular_periods(graph_contents &graph);
/// Images of one geometry by the same steps are one.
bool rule_pattern_chain_identity(graph_contents &graph, const pattern_map &patterns);
/// Directions that a ring turns by whole quarters against each other are parallel or perpendicular.
bool rule_pattern_perpendicular(graph_contents &graph);
/// What touches several instances alike follows the pattern; images are concentric and touch as their
/// originals do.
bool rule_pattern_hubs(graph_contents &graph, const pattern_map &patterns);
/// Points and lines that hang alike on instances are instances of each other.
bool rule_pattern_connection_images(graph_contents &graph, const pattern_map &patterns);

// These three make one pattern of two that describe one motion.

/// Both lead from the same geometry to the same image.
bool rule_pattern_pairs(graph_contents &graph, const pattern_map &patterns);
/// Both lead from one line to one parallel.
bool rule_linear_pattern_lines(graph_contents &graph, const pattern_map &patterns);
/// They are opposite sides of a closed path.
bool rule_linear_patterns(graph_contents &graph, const pattern_map &patterns);

// ---- After the loop; `patterns` is that of its last cycle ----

/// Of symmetries that are images of each other, one stays.
void prune_pattern_symmetries(graph_contents &graph, const pattern_map &patterns);
/// Of contacts that are images of each other one stays, and no relation closes a cycle.
void prune_pattern_duplicates(graph_contents &graph, const pattern_map &patterns,
                              const node_list &fixed_incidences);
/// Relations, and symmetries between instances, give up the directions and positions that others state.
void prune_pattern_centres(graph_contents &graph, const pattern_map &patterns);
/// A row that is the turned image of another is turned by two of its members.
void prune_linear_pattern_spokes(graph_contents &graph);

} // namespace sketch_solver
