#pragma once

#include "engine/curves/curve_point.h"

namespace sketch_solver {

/// A curve point with its unit tangent. Rates are derivatives with respect to the parameter.
struct curve_frame : curve_point {
    /// Where the point has no tangent, the speed counts as 1 and `tangent` is no unit vector.
    explicit curve_frame(const curve_point &at);

    /// To the right of the rising parameter; on an ellipse, outwards.
    vector2 normal() const { return tangent.perpendicular(); }
    /// The point at the signed `distance` along the normal, and its rate.
    vector2 offset_point(double distance) const { return point + distance * normal(); }
    vector2 offset_rate(double distance) const { return first + distance * tangent_rate.perpendicular(); }
    /// Positive where the curve turns left.
    double curvature() const { return cross(tangent, tangent_rate) / speed; }

    double speed;
    vector2 tangent;
    vector2 tangent_rate;
};

inline curve_frame curve_frame_at(const solve_geometry &curve, double t) {
    return curve_frame(curve_point(curve, t));
}

/// The third derivative of an ellipse or a curve by its parameter; of the latter from differences.
vector2 third_derivative(const solve_geometry &curve, double t, bool current = true);

} // namespace sketch_solver
