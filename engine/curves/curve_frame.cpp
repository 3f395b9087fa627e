#include "engine/curves/curve_frame.h"

#include "engine/curves/parameter_domain.h"

namespace sketch_solver {

curve_frame::curve_frame(const curve_point &at)
    : curve_point(at), speed(at.has_tangent() ? first.length() : 1.0), tangent(first / speed),
      tangent_rate((second - dot(tangent, second) * tangent) / speed) {}

vector2 curve_frame::tangent_second_rate(const solve_geometry &curve) const {
    const vector2 third = third_derivative_estimate(curve, parameter);
    return (third - 2.0 * dot(tangent, second) * tangent_rate -
            (dot(tangent, third) + dot(tangent_rate, second)) * tangent) /
           speed;
}

vector2 third_derivative_estimate(const solve_geometry &curve, double t) {
    const std::optional<parameter_segment> segment = domain_of(curve).locate(t);
    if (!segment)
        return {};
    // The square root of the precision of the parameter balances rounding against truncation.
    const double tolerance = curve.parameter_tolerance();
    double step = tolerance / std::sqrt(epsilon);
    if (t + step > segment->upper.value - tolerance)
        step = -step;
    return (curve.evaluate(t + step).second - curve.evaluate(t).second) / step;
}

} // namespace sketch_solver
