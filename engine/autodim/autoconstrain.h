#pragma once

#include "engine/autodim/contact_points.h"

#include <vector>

namespace sketch_solver {

class dimension_system_impl;

/// The arguments of `dimension_system::autoconstrain`, which explains them.
struct autoconstrain_request {
    drawing_tolerances tolerances;
    int types;
    std::vector<g_node *> focus;
    std::vector<g_node *> considered;
    std::vector<g_node *> preferred;
    std::vector<g_node *> axes;
    std::vector<g_node *> reference_pairs;
    std::vector<g_node *> pairs;
};

/// Type by type, proposes the constraints that the drawing nearly satisfies and that the sketch can take.
void autoconstrain(dimension_system_impl &instance, const autoconstrain_request &request);

} // namespace sketch_solver
