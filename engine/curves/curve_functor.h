#pragma once

#include "engine/curves/curve_frame.h"
#include "engine/curves/parameter_domain.h"

#include <optional>

namespace sketch_solver {

/// How nearly a condition must hold: to rounding, at which an iteration may stop, or to the resolutions,
/// at which its result may be used.
struct tolerances {
    double length;
    double angle;

    static tolerances rounding() { return {zero_tolerance(), epsilon}; }
    static tolerances resolution() { return {linear_resolution(), angular_resolution()}; }
};

struct function_value {
    double value = 0.0;
    double slope = 0.0;
};

/// By how much `spoke`, which changes at `rate`, is longer than `radius`. Taken from the squares, so that it
/// stays smooth where the spoke passes through zero.
inline function_value radial_miss(vector2 spoke, vector2 rate, double radius) {
    const double diameter = 2.0 * std::max(std::abs(radius), linear_resolution());
    const double length = spoke.length();
    return {(length - radius) * (length + radius) / diameter, 2.0 * dot(spoke, rate) / diameter};
}

/// A condition on one point of a curve, as a function of its parameter that `root_finder` brings to zero.
/// Lives on the stack for one search; the curve must outlive it.
class curve_functor {
public:
    explicit curve_functor(const solve_geometry &curve) : curve_(curve) {}
    curve_functor(const curve_functor &) = delete;
    curve_functor &operator=(const curve_functor &) = delete;
    virtual ~curve_functor() = default;

    const solve_geometry &curve() const { return curve_; }
    virtual const parameter_domain &domain() const { return domain_of(curve_); }
    /// The longest step over which the slope can be trusted.
    double step_limit() const;

    /// Empty where the curve answers no numbers, or lacks a tangent that the condition needs.
    std::optional<function_value> evaluate(double t) { return evaluate(curve_point(curve_, t)); }
    std::optional<function_value> evaluate(const curve_point &at);

    virtual bool converged(double value) const { return holds(value, tolerances::rounding()); }
    bool accepts(double value) const { return holds(value, tolerances::resolution()); }
    bool converged_at_bound(const parameter_bound &bound);
    /// Whether the condition holds at `corner` for one of the tangents through which the curve sweeps there.
    virtual bool accepts_bound(const parameter_bound & /*corner*/) { return false; }

protected:
    virtual function_value value_at(const curve_frame &at) = 0;
    /// The value is a length unless this is overridden.
    virtual bool holds(double value, tolerances within) const { return std::abs(value) < within.length; }
    virtual bool needs_tangent(const curve_point & /*at*/) const { return true; }

private:
    const solve_geometry &curve_;
};

/// Two values, and their derivatives by the parameters of the first and of the second curve.
struct pair_function_value {
    vector2 value;
    vector2 by_first;
    vector2 by_second;
};

/// One of the two parameters of a `curve_pair_functor`.
enum pair_side : int { FIRST_CURVE = 0, SECOND_CURVE = 1 };

constexpr pair_side opposite(pair_side side) { return side == FIRST_CURVE ? SECOND_CURVE : FIRST_CURVE; }

/// Two conditions on two parameters, which `root_finder_2d` brings to zero.
class pair_functor {
public:
    pair_functor() = default;
    pair_functor(const pair_functor &) = delete;
    pair_functor &operator=(const pair_functor &) = delete;
    virtual ~pair_functor() = default;

    /// Null for a parameter that runs along no curve.
    virtual const solve_geometry *curve(pair_side side) const = 0;
    virtual const parameter_domain &domain(pair_side side) const = 0;
    /// The longest step from `from` over which the derivatives can be trusted.
    virtual double step_limit(pair_side side, double from) const = 0;
    /// Empty where there is no value.
    virtual std::optional<pair_function_value> evaluate(double first, double second) = 0;

    virtual bool converged(vector2 value) const { return holds(value, tolerances::rounding()); }
    bool accepts(vector2 value) const { return holds(value, tolerances::resolution()); }
    /// Whether the conditions hold at `corner` of the curve on `side`. Answers the other parameter of that
    /// solution, which is looked for from `other`.
    virtual std::optional<double> accepts_bound(pair_side /*side*/, const parameter_bound & /*corner*/,
                                                double /*other*/) {
        return std::nullopt;
    }

protected:
    /// The values are the coordinates of a gap unless this is overridden.
    virtual bool holds(vector2 value, tolerances within) const { return value.length() < within.length; }
};

/// Two conditions on a point of each of two curves, which must outlive it.
class curve_pair_functor : public pair_functor {
public:
    curve_pair_functor(const solve_geometry &first, const solve_geometry &second)
        : curves_{&first, &second} {}

    const solve_geometry *curve(pair_side side) const final { return curves_[side]; }
    const parameter_domain &domain(pair_side side) const final { return domain_of(*curves_[side]); }
    double step_limit(pair_side side, double from) const final;
    std::optional<pair_function_value> evaluate(double first, double second) final;
    std::optional<pair_function_value> evaluate(const curve_frame &on_first, const curve_frame &on_second);

    virtual bool needs_tangents() const { return true; }

protected:
    virtual pair_function_value pair_value_at(const curve_frame &first, const curve_frame &second) = 0;

private:
    std::array<const solve_geometry *, 2> curves_;
};

} // namespace sketch_solver
