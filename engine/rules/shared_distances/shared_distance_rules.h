#pragma once

// Distances that share one value (EQUAL_DISTANCE). Those that hang on one value node are a *class*.

namespace sketch_solver {

class graph_contents;
class pattern_map;

/// Adds what equal distances imply: parallels, right angles, identities, equal radii; joins classes that have
/// one value anyway. What this makes surplus goes in `shared_distance_rules`.
bool rule_equal_distance_configurations(graph_contents &graph);

/// Prunes the equalities that the figure implies, and the contacts that equalities imply.
void shared_distance_rules(graph_contents &graph, const pattern_map &patterns);

} // namespace sketch_solver
