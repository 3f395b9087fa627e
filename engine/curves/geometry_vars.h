#pragma once

#include "engine/base/type_codes.h"
#include "engine/base/vector2.h"

#include <array>

namespace sketch_solver {

class solve_geometry;

/// Where a geometry's unknowns stand among its components.
enum geometry_component : int {
    COMPONENT_X = 0,
    COMPONENT_Y = 1,
    COMPONENT_RADIUS = 2,
    /// Moves a line along its left normal.
    COMPONENT_LINE_OFFSET = 0,
    /// Turns a line counter-clockwise about its reference point.
    COMPONENT_LINE_ANGLE = 1,
    /// Turns a curve or a set clockwise about its reference point.
    COMPONENT_ROTATION = 2,
    COMPONENT_SET_SCALE = 3,
    COMPONENT_MAJOR_RADIUS = 3,
    COMPONENT_MINOR_RADIUS = 4,
    /// Follows the components of every kind: where on a curve the row in hand measures.
    COMPONENT_PARAMETER = 6,
    /// Of a linear pattern, which turns like a line.
    COMPONENT_STEP = 0,
    /// Of a circular pattern.
    COMPONENT_STEP_ANGLE = 2,
};

/// What the equations of a cluster know about one geometry: how its unknowns are scaled, which the
/// cluster sets, and the derivatives of the row in hand, which a kernel writes.
struct geometry_vars {
    static constexpr int max_components = 6;
    /// The components and the parameter.
    static constexpr int max_derivatives = max_components + 1;

    /// `shape` is null for a node without a shape (value, hub, auxiliary).
    explicit geometry_vars(solve_geometry *shape = nullptr);

    /// Prepares for the next row: no derivatives, and the widest step bounds.
    void init_var_scales();

    /// Adds a gradient with respect to the point or centre.
    void add_position_derivative(vector2 gradient) {
        derivative[COMPONENT_X] += gradient.x;
        derivative[COMPONENT_Y] += gradient.y;
    }
    /// Sets the derivative of a row that is linear in the angle of a line, and so can be trusted for a
    /// whole turn.
    void set_linear_angle_derivative(double value);

    /// The kind of the geometry; the auxiliary kind without one.
    geometry_type_code geometry_kind() const;

    /// The length of one round through the parameter of a curve; 1 for what is no curve.
    double parameter_period() const;

    solve_geometry *geometry;
    /// A free-form curve that takes its size from a scalable set.
    bool grows_with_set = false;
    /// The point about which the angle unknown turns the geometry.
    vector2 reference_point{0.0, 0.0};
    /// An angle unknown is the angle times this factor, so that all unknowns are lengths.
    double angular_scale = 1.0;
    /// The same for a curve parameter.
    double parameter_scale = 1.0;

    /// With respect to the components as they are: angles in radians, offsets along the left normal.
    std::array<double, max_derivatives> derivative{};
    /// The largest step of each component's unknown for which the row's derivatives can be trusted.
    std::array<double, max_derivatives> step_bound{};
};

} // namespace sketch_solver
