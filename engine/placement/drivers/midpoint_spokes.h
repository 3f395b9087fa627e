#pragma once

#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/placement_request.h"

// A midpoint relation keeps its middle equally far from its two ends. An end spoke places an end at the
// distance from the middle that the other end has; the middle spoke places the middle on the bisector of the
// ends. Between lines the relation also remembers whether the middle lies on the same side of both.

namespace sketch_solver {

class d_node;
class link_end;

/// An end spoke or a middle spoke.
bool is_midpoint_spoke(const link_end &end);

/// Stores in the midpoint relation of `spoke` whether its two end spokes carry the same side code.
void hub_record_relation(d_node &spoke);
/// The side code that an end spoke needs to keep that relation, now that the other end stands.
int end_spoke_side_code(d_node &spoke);
/// The line on which the middle spoke `spoke` keeps its geometry.
solve_line bisector_of_spoke(d_node &spoke);

/// Records the side of an end spoke, and the relation of its hub.
int record_end_spoke_side(link_end &spoke);

/// Two connections of which at least one is a midpoint spoke, in any order.
int record_midpoint_spoke_pair_side(link_end &first, link_end &second, const recording_request &request);
placement_level place_midpoint_spoke_pair(link_end &first, link_end &second, const placement_request &request,
                                          transform &motion);

} // namespace sketch_solver
