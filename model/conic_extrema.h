#pragma once

// The least and the greatest value of one coordinate of a conic while its parameter rises from `from` to
// `to`.

#include "model/QEBQZMathBox.h"

namespace sketch_solver {

struct value_range {
    double low;
    double high;
};

inline QEBQZMathBox box_about(const QEBQZMathPoint &centre, value_range x, value_range y) {
    return {centre + QEBQZMathVector(x.low, y.low), centre + QEBQZMathVector(x.high, y.high)};
}

/// The parameter that stands for the open end of a parabola, and the coordinate reached there.
inline constexpr double parabola_infinity = 1e35;

/// Of a cos(t) + b sin(t): an ellipse.
value_range EvalExtremaE(double a, double b, double from, double to);

/// Of a t^2 + b t: a parabola.
value_range EvalExtremaP(double a, double b, double from, double to);

/// Of a cosh(t) + b sinh(t): a branch of a hyperbola.
value_range EvalExtremaH(double a, double b, double from, double to);

} // namespace sketch_solver
