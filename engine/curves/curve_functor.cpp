/*
 * Turns raw condition values into answers that a search can rely on. The evaluate methods build a
 * curve frame for each parameter, pass it to the value_at or pair_value_at of the derived class,
 * and answer empty where a needed tangent is lacking or a number is not finite. A caller must
 * therefore test the optional before reading it.
 */
#include "engine/curves/curve_functor.h"

#include "engine/base/angles.h"

#include <limits>

namespace sketch_solver {

namespace {

/// Beyond a quarter turn an ellipse runs the other way.
double step_limit_on(const solve_geometry &curve) {
    return has_angle_parameter(curve) ? quarter_turn : std::numeric_limits<double>::infinity();
}

} // namespace

double curve_functor::step_limit() const { return step_limit_on(curve_); }

std::optional<function_value> curve_functor::evaluate(const curve_point &at) {
    // With a tangent of no length every condition on the tangent would seem to hold.
    if (!at.point.is_finite() || (!at.has_tangent() && needs_tangent(at)))
        return std::nullopt;
    const function_value result = value_at(curve_frame(at));
    return std::isfinite(result.value) && std::isfinite(result.slope) ? std::optional(result) : std::nullopt;
}

// The bound is held to rounding, not to the looser resolutions, and a bound without a value counts
// as not converged.
bool curve_functor::converged_at_bound(const parameter_bound &bound) {
    const std::optional<function_value> there = evaluate(bound.point_record(curve_));
    return there && converged(there->value);
}

double curve_pair_functor::step_limit(pair_side side, double) const { return step_limit_on(*curves_[side]); }

std::optional<pair_function_value> curve_pair_functor::evaluate(double first, double second) {
    return evaluate(curve_frame_at(*curves_[FIRST_CURVE], first),
                    curve_frame_at(*curves_[SECOND_CURVE], second));
}

std::optional<pair_function_value> curve_pair_functor::evaluate(const curve_frame &on_first,
                                                                const curve_frame &on_second) {
    // This comes before pair_value_at because the tangent of such a frame is no unit vector, yet
    // would still give finite numbers.
    if (needs_tangents() && !(on_first.has_tangent() && on_second.has_tangent()))
        return std::nullopt;
    const pair_function_value result = pair_value_at(on_first, on_second);
    const bool finite =
        result.value.is_finite() && result.by_first.is_finite() && result.by_second.is_finite();
    return finite ? std::optional(result) : std::nullopt;
}

} // namespace sketch_solver
