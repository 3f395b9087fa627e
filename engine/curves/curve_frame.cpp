#include "engine/curves/curve_frame.h"

#include "engine/curves/parameter_domain.h"

#include <cmath>

namespace sketch_solver {

/// What of `second` turns the unit vector `tangent`. A slow curve would magnify what is only rounding.
static vector2 turning_part(vector2 second, vector2 tangent) {
    const double across = cross(second, tangent);
    const bool is_rounding = across * across < epsilon * epsilon * second.length_squared();
    return is_rounding ? vector2{} : across * tangent.perpendicular();
}

curve_frame::curve_frame(const curve_point &at)
    : curve_point(at), speed(at.has_tangent() ? first.length() : 1.0), tangent(first / speed),
      tangent_rate(turning_part(second, tangent) / speed) {}

vector2 third_derivative(const solve_geometry &curve, double t, bool current) {
    if (curve.kind == GRX_ELLIPSE)
        return -curve.evaluate(t, current).first;
    constexpr double share_of_segment = 1e-6;
    const std::optional<parameter_segment> segment = domain_of(curve).locate(t);
    if (!segment)
        return {};
    // Towards the middle of the segment, so as to meet no break.
    const double middle = 0.5 * (segment->lower.value + segment->upper.value);
    const double step = std::copysign(share_of_segment * (segment->upper.value - middle), middle - t);
    return (curve.evaluate(t + 2.0 * step, current).second - curve.evaluate(t + step, current).second) / step;
}

} // namespace sketch_solver
