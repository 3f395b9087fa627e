#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/drivers/connection_queries.h"

// Moves one geometry to where its connections hold, all their far geometries being known. Link ends are those
// at the geometry, in the order in which its sides were recorded; `follow` is as in `placement_request`.
// A geometry that cannot be placed stays where it is, except that a free circle may have followed its
// neighbours.

namespace sketch_solver {

class link_end;

placement_level place_by_one_connection(link_end &end, bool follow);
/// `radius_is_known`: treat the geometry as no free circle even if it is one.
placement_level place_by_two_connections(link_end &first, link_end &second, bool follow,
                                         bool radius_is_known);
placement_level place_by_three_connections(link_end &first, link_end &second, link_end &third, bool follow);
/// Never fails: where the two bisectors are parallel the point stays, and the final check judges it.
placement_level place_by_four_connections(const four_links &links);

} // namespace sketch_solver
