#pragma once

#include "engine/placement/cases/placement_request.h"
#include "engine/placement/drivers/connection_queries.h"

// Closed-form placement of one geometry, or one rigid body, from its connections to geometry that stands
// already. Link ends are those at the geometry that is placed, in the order in which their sides were
// recorded. Nothing here moves a geometry: the motion is composed onto `motion`, which the caller applies
// after a success and discards after `LEVEL_NOT_PLACED`.

namespace sketch_solver {

class g_node;
class link_end;
class transform;

// The drivers: they choose the case by the connections and the kinds of their geometries.

placement_level place_single(link_end &end, const placement_request &request, transform &motion);
placement_level place_pair(link_end &first, link_end &second, const placement_request &request,
                           transform &motion);
/// A circle with a free radius from two connections, of which at least one acts on its rim.
placement_level place_pair_circles(g_node &circle, link_end &first, link_end &second,
                                   const placement_request &request, transform &motion);
/// A circle with a free radius from three connections.
placement_level place_from_three(g_node &circle, link_end &first, link_end &second, link_end &third,
                                 const placement_request &request, transform &motion);
/// An ellipse from two connections.
placement_level place_pair_numeric(link_end &first, link_end &second, const placement_request &request,
                                   transform &motion);
/// An ellipse with free radii from a distance, an angle and a CONCENTRIC, in any order.
placement_level place_three_mixed(link_end &first, link_end &second, link_end &third,
                                  const placement_request &request, transform &motion);
/// A point from two pairs of shared distances: where their two bisectors cross.
placement_level place_shared_distance_axes(const four_links &links, int orientation, transform &motion);

// A group that moves as one body. `circle` is its free circle, null unless the mode has one.

placement_level place_entry_single(placement_mode mode, link_end &end, const placement_request &request,
                                   transform &motion);
placement_level place_entry_pair(placement_mode mode, link_end &first, link_end &second,
                                 const placement_request &request, g_node *circle, transform &motion);
placement_level place_entry_known(placement_mode mode, link_end &first, link_end &second, link_end &third,
                                  const placement_request &request, g_node *circle, transform &motion);

// The geometry `placed` of a cluster node, whose links may hang on its mirror images.

placement_level place_entry_single_flagged(cluster_node &context, link_end &end, transform &motion);
placement_level place_entry_pair_flagged(cluster_node &context, g_node &placed, link_end &first,
                                         link_end &second, int orientation, bool is_free_circle,
                                         transform &motion);
placement_level place_entry_known_flagged(cluster_node &context, g_node &placed, link_end &first,
                                          link_end &second, link_end &third, int orientation,
                                          transform &motion);

} // namespace sketch_solver
