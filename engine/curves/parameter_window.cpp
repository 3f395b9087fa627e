/*
 * Finds how far a parameter can move from a handle before the slope of a foot or tangent condition
 * changes sign. The kind of the other shape picks the condition, and `next_turn` then scans it
 * downwards and upwards from the handle. Between two such turns the condition is monotonic, so it
 * has at most one root there.
 */
#include "engine/curves/parameter_window.h"

#include "engine/curves/bracketed_root.h"
#include "engine/curves/foot_and_crossing_functors.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The first parameter from `start` towards `target` at which the slope of the condition changes its sign.
double next_turn(curve_functor &condition, double start, double target) {
    const auto slope_at = [&](double t) { return condition.evaluate(t).value_or(function_value{}).slope; };
    constexpr int steps = 100;
    double sign = slope_at(start);
    for (int step = 1; step <= steps; ++step) {
        const double behind = std::lerp(start, target, (step - 1.0) / steps);
        const double ahead = std::lerp(start, target, static_cast<double>(step) / steps);
        const double slope = slope_at(ahead);
        // A start with zero slope gives no sign to compare with, so the first step with a slope
        // supplies it.
        if (sign == 0.0)
            sign = slope;
        else if (slope * sign <= 0.0)
            return root_between(ahead, behind, [&](double t) {
                // Multiplied by `sign`, the slope is positive at `behind` and not positive at
                // `ahead`, so the two bracket the turn.
                return function_value{sign * slope_at(t), 0.0};
            });
    }
    return target;
}

std::optional<parameter_interval> window_around(double t, curve_functor &&condition) {
    const solve_geometry &curve = condition.curve();
    const parameter_range range = curve.parameter_limits();
    // A closed curve has no limit to stop at, so each scan goes at most one period from `t`.
    const double lowest = range.bounded ? range.lower : t - curve.period();
    const double highest = range.bounded ? range.upper : t + curve.period();
    // Each scan starts a little aside, so that it does not stop at a turn on which the point itself sits.
    const double margin = 1000.0 * curve.parameter_tolerance();
    const double lower = next_turn(condition, std::max(t - margin, lowest), lowest);
    const double upper = next_turn(condition, std::min(t + margin, highest), highest);
    // The scans start up to two margins apart, so a window must be wider than that to mean
    // anything: a tolerance of 1e-6 gives a margin of 0.001 and a least width of 0.003.
    return upper - lower >= 3.0 * margin ? std::optional(parameter_interval{lower, upper}) : std::nullopt;
}

} // namespace

std::optional<parameter_interval> parameter_window(const solve_geometry &curve, const curve_handle &on_curve,
                                                   const solve_geometry &other,
                                                   const curve_handle &on_other) {
    const double t = on_curve.parameter();
    if (on_curve.is_fixed()) {
        const parameter_range range = curve.parameter_limits();
        const parameter_interval window{t - curve.parameter_tolerance(), t + curve.parameter_tolerance()};
        if (!range.bounded)
            return window;
        return parameter_interval{std::max(window.low, range.lower), std::min(window.high, range.upper)};
    }
    switch (other.folded_kind()) {
    case GRX_POINT:
        return window_around(t, foot_functor(curve, other.position()));
    case GRX_LINE:
        return window_around(t, line_tangent_functor(curve, other.line_direction()));
    case GRX_ELLIPSE:
        // The foot is taken from the point where `on_other` stands now, so the window holds for
        // that position.
        return window_around(t, foot_functor(curve, on_other.point()));
    default:
        return std::nullopt;
    }
}

} // namespace sketch_solver
