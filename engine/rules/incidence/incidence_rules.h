#pragma once

// Which points lie on which lines and circles.

#include "engine/rules/connections/link_searches.h"

namespace sketch_solver {

/// Puts centres on the lines that must pass through them: the middle of two parallel tangents, the normal at
/// a point of contact, the hypotenuse of an inscribed right angle. Run once more without adding, it takes
/// away the surplus at the normals.
bool rule_coincidences_on_circles(graph_contents &graph, rule_mode mode);

/// Prunes the last incidence of figures that close by a theorem.
void prune_coincidence_chains(graph_contents &graph);

/// Prunes the incidences and tangencies that theorems about circles and ellipses imply.
void prune_circle_line_redundancies(graph_contents &graph);

} // namespace sketch_solver
