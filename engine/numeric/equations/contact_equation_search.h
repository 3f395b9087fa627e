#pragma once

#include "engine/graph/d_node.h"
#include "engine/graph/visit_mark.h"

namespace sketch_solver {

class equation;

/// The equation that takes the place of a point's COINCIDENT when the point is where the geometry at its
/// other end touches a third one, or is a mirror image of such a point; null otherwise. It joins the
/// cluster's active list. A contact gets one such equation only: `taken` holds the coincidences of the
/// contacts that have theirs, and receives those of the new one.
equation *make_contact_equation(numeric_cluster &cluster, link_end &at_point, int first_row,
                                visited_set<d_node> &taken);

} // namespace sketch_solver
