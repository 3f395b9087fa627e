#pragma once

#include "engine/base/small_array.h"

#include <optional>

namespace sketch_solver {

using real_roots = small_array<double, 2>;

/// Of a x^2 + b x + c. For constructions, whose coefficients are only good to the angular resolution: the
/// larger root first, and a double root twice. Empty when the equation does not depend on its unknown.
std::optional<real_roots> solve_quadratic(double a, double b, double c);

/// Of two positive scale factors the one that changes less; `y` on a tie.
double ratio_nearer_one(double x, double y);

} // namespace sketch_solver
