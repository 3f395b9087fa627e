#pragma once

#include "engine/curves/curve_functor.h"

#include <algorithm>
#include <cmath>
#include <concepts>

namespace sketch_solver {

/// The zero of `function` between a parameter at which it is negative and one at which it is positive, to
/// rounding: Newton steps while they stay inside and shrink, else halving. The two ends are not evaluated.
/// `function` answers a `function_value`.
template <std::invocable<double> Function>
double root_between(double negative_at, double positive_at, Function function) {
    constexpr int most_iterations = 100;
    const double precision = 0.1 * epsilon * std::max(std::abs(negative_at), std::abs(positive_at));
    double t = 0.5 * (negative_at + positive_at);
    double last_step = positive_at - negative_at;
    for (int iteration = 0; iteration < most_iterations && std::abs(last_step) > precision; ++iteration) {
        const function_value at = function(t);
        if (at.value == 0.0)
            break;
        (at.value < 0.0 ? negative_at : positive_at) = t;
        const double step = -at.value / at.slope;
        const bool stays_inside = (t + step - negative_at) * (t + step - positive_at) <= 0.0;
        last_step = stays_inside && std::abs(step) < std::abs(last_step)
                        ? step
                        : 0.5 * (negative_at + positive_at) - t;
        t += last_step;
    }
    return t;
}

/// The same for a functor. Where it has no value, the answer is no root.
inline double root_between(double negative_at, double positive_at, curve_functor &functor) {
    return root_between(negative_at, positive_at,
                        [&functor](double t) { return functor.evaluate(t).value_or(function_value{}); });
}

} // namespace sketch_solver
