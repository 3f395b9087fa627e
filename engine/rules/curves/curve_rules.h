#pragma once

// What ellipses and curves imply.

#include "engine/rules/connections/link_searches.h"

namespace sketch_solver {

/// States the directions, centres and radii that points held at the vertices of an ellipse imply. Run once
/// more without adding, it prunes what these then make surplus.
bool rule_ellipse_configurations(graph_contents &graph, rule_mode mode);

/// Restates on the control points of a spline what touches it where it passes through one. Run once more
/// without adding, it prunes the contacts that these then imply.
bool rule_spline_dependences(graph_contents &graph, rule_mode mode);

/// Prunes the incidences that follow from the symmetry of the ellipse about its centre and its axes.
void prune_ellipse_redundancies(g_node &ellipse);

} // namespace sketch_solver
