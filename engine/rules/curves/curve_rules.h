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

/// Makes one geometry of the points, and of the tangents, that EQUAL_PARAMETER holds at one place of a curve,
/// and puts the point on whatever touches the curve there.
bool rule_equal_parameters(graph_contents &graph);

/// Once no rule needs to see these incidences any more: leaves either them or the equal parameters.
void settle_equal_parameters(graph_contents &graph);

/// Prunes what joins two geometries that are held at one parameter of a curve, and the second of two contacts
/// of one geometry there.
void prune_contacts_at_held_parameters(graph_contents &graph);

/// Prunes what makes one of two points that two curves carry where both are held in contact.
void prune_identities_at_held_tangencies(graph_contents &graph);

/// Prunes the incidences that follow from the symmetry of the ellipse about its centre and its axes.
void prune_ellipse_redundancies(g_node &ellipse);

} // namespace sketch_solver
