#include "engine/curves/curve_frame.h"

#include "engine/curves/parameter_domain.h"

#include <cmath>

namespace sketch_solver {

curve_frame::curve_frame(const curve_point &at)
    : curve_point(at), speed(at.has_tangent() ? first.length() : 1.0), tangent(first / speed),
      // Right across the tangent: beside a place where the curve stands still the rounding along it is large.
      tangent_rate(cross(second, tangent) / speed * tangent.perpendicular()) {}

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
