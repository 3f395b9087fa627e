#pragma once

// The rules retire a connection that a symmetry implies; the relation then lives on only between the mirror
// images of its geometries. These searches find it there. They leave no mark behind.

#include "engine/base/ptr_stack.h"
#include "engine/base/type_codes.h"

namespace sketch_solver {

class g_node;
class link_end;
class numeric_cluster;

/// An end of the live connection that stands for the connection of `end`, which may be that connection
/// itself; null when there is none.
link_end *find_active_link(link_end &end);

/// Whether a live connection of the type joins the two geometries, or a pair of their mirror images.
bool related_through_images(g_node &first, g_node &second, dimension_type_code type);

/// The geometry itself when it has a record, else the first one with a record in its rigid group, members
/// before referred geometries; null when there is none.
g_node *member_node_for(const numeric_cluster &cluster, g_node &geometry);

/// Pushes the COINCIDENT ends of the cluster's points and circle centres that lie at the position of
/// `geometry`.
void collect_position_coincidences(const numeric_cluster &cluster, const g_node &geometry,
                                   ptr_stack<link_end> &ends);

} // namespace sketch_solver
