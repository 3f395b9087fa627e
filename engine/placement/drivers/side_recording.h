#pragma once

#include "engine/placement/cases/placement_request.h"
#include "engine/placement/drivers/connection_queries.h"

// Most closed-form placements have several solutions, and the engine keeps the one that the drawing shows.
// Side recording runs before anything moves. The side of a single connection goes into its value object; what
// concerns several connections together is the answer, the orientation, which the caller keeps and hands to
// the placement of the same link ends in the same order. `NOT_RECORDABLE` means that no closed form places
// this configuration.
//
// Link ends are those at the geometry that will be placed. `keeps_help` is as in `recording_request`.

namespace sketch_solver {

class g_node;
class link_end;

// A geometry on its own.

int record_connection_side(link_end &end, bool *keeps_help = nullptr);
/// `radius_is_known`: treat the geometry as no free circle even if it is one.
int record_two_connection_sides(link_end &first, link_end &second, bool radius_is_known, bool *keeps_help);
int record_three_connection_sides(link_end &first, link_end &second, link_end &third, bool *keeps_help);
/// Two pairs of shared distances; `NO_ORIENTATION` for any other four connections.
int record_four_connection_sides(const four_links &links);

// A group that moves as one body. `circle` is its free circle, null unless the mode has one.

int record_entry_single(placement_mode mode, link_end &end, bool *keeps_help);
int record_entry_pair(placement_mode mode, link_end &first, link_end &second, bool translate_only,
                      g_node *circle, bool *keeps_help);
int record_entry_known(placement_mode mode, link_end &first, link_end &second, link_end &third,
                       g_node *circle, bool *keeps_help);

// The geometry `placed` of a cluster node, whose links may hang on its mirror images.

int record_entry_single_flagged(cluster_node &context, link_end &end, bool *keeps_help);
int record_entry_pair_flagged(cluster_node &context, g_node &placed, link_end &first, link_end &second,
                              bool is_free_circle, bool *keeps_help);
int record_entry_known_flagged(cluster_node &context, g_node &placed, link_end &first, link_end &second,
                               link_end &third, bool *keeps_help);

// The drivers behind these doors: the twins of `place_single`, `place_pair`, `place_pair_circles`,
// `place_pair_numeric` and `place_from_three`.

int record_side_by_kind_pair(link_end &end, const recording_request &request);
int record_side_by_pair_class(link_end &first, link_end &second, const recording_request &request);
int record_circle_pair_sides(g_node &circle, link_end &first, link_end &second,
                             const recording_request &request);
int record_ellipse_pair(link_end &first, link_end &second, const recording_request &request);
int record_side_from_three(g_node &circle, link_end &first, link_end &second, link_end &third,
                           const recording_request &request);

} // namespace sketch_solver
