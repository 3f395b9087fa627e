#pragma once

// Keys under which a `disc_tree` finds identical geometries.

#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/rules/fixed_geometry/disc_tree.h"

#include <algorithm>
#include <span>

namespace sketch_solver {

/// The same for a line whichever of its points, and whichever of its senses, describes it.
inline disc identity_key(const solve_geometry &shape) {
    if (shape.kind != GRX_LINE)
        return {shape.position(), radius_or_zero(shape)};
    const vector2 point = shape.line_point(), direction = shape.line_direction();
    return {point - dot(point, direction) * direction, direction.x * direction.y};
}

/// How far the keys of identical geometries can differ: a slight turn moves a line more, the farther out it
/// is given.
inline double identity_key_tolerance(std::span<g_node *const> group) {
    double reach = 1.0;
    for (const g_node *geometry : group)
        if (geometry->is_line())
            reach = std::max(reach, geometry->shape->line_point().length());
    return 2.0 * linear_resolution() + 4.0 * reach * (angular_resolution() + epsilon);
}

} // namespace sketch_solver
