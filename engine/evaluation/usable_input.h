#pragma once

// Whether the numbers that the application has given can be solved with. One that cannot would spoil every
// tolerance and equation of its partition.

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

inline bool is_usable(const g_node &geometry) {
    return geometry.is_auxiliary_node() || geometry.shape->is_in_range();
}

inline bool is_usable(const connector &connection) {
    return std::isfinite(connection.access->value()) && connection.access->directed_data().vector.is_finite();
}

/// Fixed geometry has no status that could say so, which leaves it to the connections on it.
inline bool ends_on_unusable_anchor(const connector &connection) {
    const auto is_unusable_anchor = [](const g_node *geometry) {
        return geometry->is_held() && !is_usable(*geometry);
    };
    const d_node *dimension = connection.as_d_node();
    return dimension && std::ranges::any_of(dimension->g_of_d(), is_unusable_anchor);
}

} // namespace sketch_solver
