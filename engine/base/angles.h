#pragma once

#include "engine/base/resolution_context.h"
#include "engine/base/vector2.h"

#include <cmath>
#include <numbers>

namespace sketch_solver {

inline constexpr double half_turn = std::numbers::pi;
inline constexpr double full_turn = 2.0 * half_turn;
inline constexpr double quarter_turn = 0.5 * half_turn;

/// `value` brought into [`low`, `high`). A value within rounding below `low` stays where it is.
inline double wrap_periodic(double value, double high, double low) {
    const double period = high - low;
    const double remainder = std::fmod(value - low, period);
    return low + (remainder <= -epsilon ? remainder + period : remainder);
}

/// The same angle in [0, 2 pi).
inline double reduce_to_full_turn(double angle) {
    double reduced = std::fmod(angle, full_turn);
    if (reduced < 0.0)
        reduced += full_turn;
    return reduced == full_turn ? 0.0 : reduced;
}

/// The same angle in (-pi, pi].
inline double normalise_angle(double angle) {
    const double reduced = std::remainder(angle, full_turn);
    return reduced == -half_turn ? half_turn : reduced;
}

/// The same angle in [-pi, pi). Nothing here calls it.
inline double wrap_angle(double angle) { return -normalise_angle(-angle); }

/// The polar angle of (x, y) in [0, 2 pi).
inline double angle_of(double y, double x) { return reduce_to_full_turn(std::atan2(y, x)); }
inline double angle_of_vector(vector2 v) { return angle_of(v.y, v.x); }

/// The polar angle of (x, y) in [-pi, pi]; 0 for a vector that is mere rounding noise.
inline double angle_pm_pi(double y, double x) {
    return std::abs(y) < epsilon && std::abs(x) < epsilon ? 0.0 : std::atan2(y, x);
}

} // namespace sketch_solver
