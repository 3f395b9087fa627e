#pragma once

#include "host/math_values.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZTolerance.h"

#include <cmath>
#include <limits>

namespace sketch_solver {

/// The distance whose square is given. What is within rounding of 0 is 0, so that callers may test for it.
inline double distance_from_square(double square) { return square <= QEBEpsilon ? 0 : std::sqrt(square); }

/// `value` moved by whole periods into [0, period).
inline double within_period(double value, double period) {
    const double rest = std::fmod(value, period);
    if (rest >= 0)
        return rest;
    // Added to the period, a tiny rest would round to the period itself.
    return -rest <= std::numeric_limits<double>::epsilon() * period ? 0 : rest + period;
}

inline double within_turn(double angle) { return within_period(angle, QEB2PI); }

/// `value` moved by whole periods to where it is nearest to `target`.
inline double nearest_repeat(double value, double target, double period) {
    return value + period * std::round((target - value) / period);
}

inline QEBQZMathPoint midpoint(const QEBQZMathPoint &first, const QEBQZMathPoint &second) {
    return 0.5 * (first + second);
}

inline QEBMathVector2D to_host(const QEBQZMathVector &vector) { return {vector.GetX(), vector.GetY()}; }

inline QEBQZMathPoint from_host(QEBSurParam point) { return {point.u, point.v}; }

inline QEBMathTransformation2D to_host(const QEBQZMathTransformation &transformation) {
    double coefficients[6];
    transformation.GetCoef(coefficients);
    const auto [a11, a21, a12, a22, tx, ty] = coefficients;
    return {{a11, a21}, {a12, a22}, {tx, ty}};
}

inline bool is_usual_radius(double radius) {
    return QEBQZTolerance::GetMinRadius() <= radius && radius <= QEBQZTolerance::GetMaxRadius();
}

inline bool is_finite(const QEBQZMathVector &vector) { return to_host(vector).IsFinite(); }

/// Writes `value` to an output that the caller may have left out.
inline void write_optional(double *output, const QEBQZMathVector &value) {
    if (output)
        value.GetCoord(output);
}

} // namespace sketch_solver
