#pragma once

#include "engine/base/operation_codes.h"
#include "engine/base/type_codes.h"

namespace sketch_solver {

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
