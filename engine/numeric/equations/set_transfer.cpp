#include "engine/numeric/equations/set_transfer.h"

#include "engine/curves/geometry_vars.h"
#include "engine/nodes/shapes/solve_geometry.h"
#include "engine/placement/geometry/kind_freedoms.h"

namespace sketch_solver {

small_array<transfer_entry, 12> transfer_to_set(const geometry_vars &member, const geometry_vars &set) {
    const solve_geometry &shape = *member.geometry;
    const bool turns_itself = shape.folded_kind() != GRX_POINT;
    // What has a direction turns about its own reference point, which the set's turn carries along.
    const vector2 carried = turns_itself ? member.reference_point : shape.position();
    const vector2 by_turn = (carried - set.reference_point).perpendicular();
    const vector2 by_scale =
        (shape.kind == GRX_PARAMETRIC ? carried : shape.position()) - set.reference_point;

    small_array<transfer_entry, 12> entries;
    const auto add_shift_along = [&](int component, vector2 axis) {
        entries.push_back({component, COMPONENT_X, axis.x});
        entries.push_back({component, COMPONENT_Y, axis.y});
        entries.push_back({component, COMPONENT_ROTATION, dot(axis, by_turn)});
        entries.push_back({component, COMPONENT_SET_SCALE, dot(axis, by_scale)});
    };
    if (shape.kind == GRX_LINE) {
        add_shift_along(COMPONENT_LINE_OFFSET, -shape.line_direction().perpendicular());
        entries.push_back({COMPONENT_LINE_ANGLE, COMPONENT_ROTATION, -1.0});
        return entries;
    }

    add_shift_along(COMPONENT_X, {1.0, 0.0});
    add_shift_along(COMPONENT_Y, {0.0, 1.0});
    if (turns_itself)
        entries.push_back({COMPONENT_ROTATION, COMPONENT_ROTATION, 1.0});
    if (is_circular_kind(shape)) {
        entries.push_back({COMPONENT_RADIUS, COMPONENT_SET_SCALE, shape.circle_radius()});
    } else if (shape.kind == GRX_ELLIPSE) {
        entries.push_back({COMPONENT_MAJOR_RADIUS, COMPONENT_SET_SCALE, shape.ellipse_major_radius()});
        entries.push_back({COMPONENT_MINOR_RADIUS, COMPONENT_SET_SCALE, shape.ellipse_minor_radius()});
    } else if (shape.kind == GRX_PARAMETRIC) {
        entries.push_back({COMPONENT_SET_SCALE, COMPONENT_SET_SCALE, 1.0});
    }
    return entries;
}

} // namespace sketch_solver
