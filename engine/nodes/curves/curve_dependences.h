#pragma once

// A DEPENDENCE says that the application derives a curve, its first end, from the geometry at its second end.
// Such a curve has no freedom of its own. Whenever that geometry has moved, the engine has the curve
// regenerated, and the application asks meanwhile where the geometry is now.

#include "engine/base/ptr_stack.h"

#include <vector>

namespace sketch_solver {

class connector;
class d_node;
class g_node;
class node_list;
class numeric_cluster;

/// The curve of a DEPENDENCE; null for any other connection.
g_node *dependence_first_node(const connector &connection);

/// Whether `curve` is the first end of a DEPENDENCE.
bool is_dependence_end(const g_node &curve);
/// Whether it is an application's curve, or a spline that is not rigid, in a scalable set. No transform
/// scales such a curve, so it is regenerated from the transform of the set.
bool grows_with_set(const g_node &curve);
bool depends_on(const g_node &curve, const g_node &geometry);
int count_dependence_links(const g_node &curve, bool active_only);
/// The second ends of those connections.
ptr_stack<g_node> defining_nodes_of(const g_node &curve);

/// Whether the curve and all its images are derived or solved, so that it can follow what it depends on.
bool node_reaches_dependence(g_node &curve);
/// Whether the curve or one of its images depends on other geometry.
bool curve_tree_has_dependence(const g_node &curve);
/// Hands the dependent images of a curve that has been solved to `list`, if they can now be placed.
void propagate_to_rigid_body(g_node &curve, node_list &list);
/// Reads the help parameters on a regenerated curve again, since the application may have laid its parameter
/// out anew. Those that the cluster has solved for are left.
void reload_curve_help(g_node &curve, const numeric_cluster *but_of = nullptr);

/// The geometry, and all that it is derived from, also through other curves and through what these are
/// offsets of.
ptr_stack<g_node> with_all_sources(const g_node &geometry);

/// Puts every curve after those of the same list that it depends on.
void order_by_dependence(std::vector<g_node *> &curves);

/// The first point that is coincident with `curve` and has its help parameter at `t`; null when there is
/// none.
g_node *coincident_point_at_parameter(const g_node &curve, double t, d_node **coincidence = nullptr);

} // namespace sketch_solver
