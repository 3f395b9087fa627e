#pragma once

#include "engine/base/small_array.h"

#include <optional>

namespace sketch_solver {

using real_roots = small_array<double, 4>;

// Real roots in closed form. Coefficients come in falling order of the power.

/// None when `a` is rounding noise.
real_roots linear_roots(double a, double b);
/// In rising order; a double root comes once.
real_roots quadratic_roots(double a, double b, double c);
/// Of x^3 + a x^2 + b x + c: one or three, in no order.
real_roots cubic_roots(double a, double b, double c);
/// Of x^4 + a x^3 + b x^2 + c x + d: none, two or four, in no order. A double root may be missed.
real_roots quartic_roots(double a, double b, double c, double d);
/// The same, without first scaling the roots down.
real_roots monic_quartic_roots(double a, double b, double c, double d);

/// For constructions, whose coefficients are only good to the angular resolution: the larger root first, and
/// a double root twice. Empty when the equation does not depend on its unknown.
std::optional<real_roots> solve_quadratic(double a, double b, double c);

/// Of two positive scale factors the one that changes less; `y` on a tie.
double ratio_nearer_one(double x, double y);

} // namespace sketch_solver
