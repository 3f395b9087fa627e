#pragma once

#include "engine/base/operation_codes.h"
#include "engine/base/type_codes.h"

namespace sketch_solver {

/// Where the holes of a plate lie nearly in a row, one that can only rise hardly changes its distance to the
/// others. A dimension there would leave it loose, or bend the row with the next value. In a usual trial the
/// hole rises so far that the distance changes nevertheless; this share of it shows only what changes in
/// proportion.
inline constexpr double dimension_trial_reach = 0.005;

/// The last round of a search for dimensions, in which trials go all the way. It also finds a distance that
/// is at its least, or that runs across a gentle slope: poor dimensions, but better than none.
inline constexpr int far_trial_round = 2;

class dimension_item;
class g_node;
class node_graph;

/// A dimension that somebody thinks of adding: the application's own, or else one described by a record.
struct trial_request {
    dimension_type_code type = GRX_DISTANCE;
    void *application = nullptr;
    const dimension_item *item = nullptr;
};

/// Whether the dimension would take a freedom that the evaluated partition still has: what it measures is
/// compared between the solution and the one reached from a disturbed start. The type must fit the
/// geometries: three for SYMMETRIC and MIDPOINT, four for EQUAL_DISTANCE, else two. Leaves the solution as it
/// is.
check_result trial_d_node(node_graph &partition, const trial_request &request, g_node &first, g_node &second,
                          g_node *third = nullptr, g_node *fourth = nullptr);

/// The same question for a radius, with the quick answers that come before a trial.
check_result check_radius(node_graph &partition, const trial_request &request, g_node &geometry);

} // namespace sketch_solver
