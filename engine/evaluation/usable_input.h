#pragma once

// Whether the numbers that the application has given can be solved with. One that cannot would spoil every
// tolerance and equation of its partition.

#include "engine/graph/connector.h"
#include "engine/nodes/g_node/g_node.h"

#include <cmath>

namespace sketch_solver {

inline bool is_usable(const g_node &geometry) {
    return geometry.is_auxiliary_node() || geometry.shape->is_in_range();
}

inline bool is_usable(const connector &connection) {
    return std::isfinite(connection.access->value()) && connection.access->directed_data().vector.is_finite();
}

} // namespace sketch_solver
