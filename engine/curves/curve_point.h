#pragma once

#include "engine/nodes/shapes/solve_geometry.h"

#include <algorithm>
#include <limits>

namespace sketch_solver {

/// A curve at one parameter, with that parameter.
struct curve_point : curve_values {
    curve_point() = default;
    /// A parameter on something that is no curve: all vectors are zero.
    explicit curve_point(double t) : parameter(t) {}
    curve_point(double t, const curve_values &values) : curve_values(values), parameter(t) {}
    curve_point(const solve_geometry &curve, double t, bool current = true)
        : curve_point(t, curve.evaluate(t, current)) {}

    /// False at a cusp, and where the application answers no number. On a large curve the rounding of the
    /// parameter leaves some speed even there.
    bool has_tangent() const { return first.length() >= epsilon * std::max(1.0, second.length()); }

    /// No number where there is none, so that no relation to it seems to hold.
    vector2 unit_tangent() const {
        constexpr double none = std::numeric_limits<double>::quiet_NaN();
        return has_tangent() ? unit_vector(first) : vector2{none, none};
    }

    double parameter = 0.0;
};

} // namespace sketch_solver
