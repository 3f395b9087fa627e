#pragma once

#include "model/curve_arithmetic.h"
#include "model/host_view.h"

#include <array>
#include <vector>

// What the operations on curves share.

class QEBQZNewtonFunction;

namespace sketch_solver {

using param_pair = std::array<double, 2>;

/// A live curve, with the range of its parameter that counts.
struct curve_window {
    const QEBQZCurve &curve;
    /// The unbounded curve that carries it.
    const QEBQZCurve &carrier;
    QEBCrvLimits limits;
};

/// Alive, a curve, and so is its support.
bool is_live_curve(const QEBQZObjectH &curve);
/// Over the curve's own extents; empty for a curve that has no shape, or lies too far out to be measured.
std::optional<curve_window> window_of(const QEBQZCurve &curve);
/// The same of its support.
std::optional<curve_window> support_window_of(const QEBQZCurve &curve);

/// The parameter of the nearest point of a support, and that point.
struct curve_foot {
    double param;
    QEBQZMathPoint point;
};
curve_foot foot_on(const QEBQZCurve &curve, const QEBQZMathPoint &point);

QEBQZMathVector velocity_at(const QEBQZCurve &curve, double param);

/// Each of two directions or its opposite, so that `way` lies in the sector between them.
inline std::array<QEBQZMathDirection, 2>
legs_towards(const QEBQZMathDirection &first, const QEBQZMathDirection &second, const QEBQZMathVector &way) {
    const double sine = first ^ second;
    return {(way ^ second) * sine < 0 ? -first : first, (first ^ way) * sine < 0 ? -second : second};
}

/// How far `point` lies to the left of a curve, seen from `foot`.
inline double distance_to_the_left(const QEBQZCurve &curve, const curve_foot &foot,
                                   const QEBQZMathPoint &point) {
    return QEBQZMathDirection(velocity_at(curve, foot.param)) ^ (point - foot.point);
}

/// Brings a function of the parameters of two curves to zero, from `params` and into them. False when the
/// search fails or leaves a value above `allowed`.
bool solve_on(const QEBQZCurve &first, const QEBQZCurve &second, QEBQZNewtonFunction &&function,
              double allowed, param_pair &params);

/// The closed forms answer in the parameter of a plain line or circle; an external one has its host's.
double own_parameter(const QEBQZCurve &carrier, double plain);

/// A point where two curves meet, or with an `end` a stretch that they share.
struct intersection {
    param_pair start;
    std::optional<param_pair> end = std::nullopt;
};

} // namespace sketch_solver
