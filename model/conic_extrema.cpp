#include "model/conic_extrema.h"

#include "host/math_values.h"
#include "model/curve_arithmetic.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

value_range between(double first, double second) {
    return {std::min(first, second), std::max(first, second)};
}

void include(value_range &range, double value) {
    range = {std::min(range.low, value), std::max(range.high, value)};
}

} // namespace

value_range EvalExtremaE(double a, double b, double from, double to) {
    if (a * a + b * b <= QEBEpsilon)
        return {0, 0};
    const auto value_at = [&](double t) { return a * std::cos(t) + b * std::sin(t); };
    const auto is_passed = [&](double angle) { return within_turn(angle - from) <= to - from; };

    value_range range = between(value_at(from), value_at(to));
    const double amplitude = std::hypot(a, b);
    const double peak = std::atan2(b, a);
    if (is_passed(peak))
        range.high = amplitude;
    if (is_passed(peak + QEBPI))
        range.low = -amplitude;
    return range;
}

value_range EvalExtremaP(double a, double b, double from, double to) {
    const bool is_linear = std::abs(a) <= QEBEpsilon;
    const auto value_at = [&](double t) {
        if (std::abs(t) < parabola_infinity)
            return (a * t + b) * t;
        const double trend = is_linear ? b * t : a;
        return trend == 0 ? 0 : std::copysign(parabola_infinity, trend);
    };

    value_range range = between(value_at(from), value_at(to));
    if (!is_linear)
        if (const double vertex = -b / (2 * a); from < vertex && vertex < to)
            include(range, value_at(vertex));
    return range;
}

value_range EvalExtremaH(double a, double b, double from, double to) {
    // In this form the two terms do not cancel along an asymptote.
    const double rising = (a + b) / 2, falling = (a - b) / 2;
    const auto value_at = [&](double t) { return rising * std::exp(t) + falling * std::exp(-t); };

    value_range range = between(value_at(from), value_at(to));
    if (rising * falling > 0)
        if (const double vertex = std::log(falling / rising) / 2; from < vertex && vertex < to)
            include(range, value_at(vertex));
    return range;
}

} // namespace sketch_solver
