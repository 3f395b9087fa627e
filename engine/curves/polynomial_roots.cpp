/*
 * Solves quadratics with real coefficients and picks between two scale factors.
 */
#include "engine/curves/polynomial_roots.h"

#include "engine/base/angles.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

std::optional<real_roots> solve_quadratic(double a, double b, double c) {
    // Without a square term the one root is -c / b; without a linear term too, `c` is not looked
    // at.
    if (std::abs(a) < angular_resolution())
        return std::abs(b) < angular_resolution() ? std::nullopt : std::optional(real_roots{-c / b});
    const double discriminant = b * b - 4.0 * a * c;
    if (discriminant < 0.0)
        return real_roots{};
    // In the form that subtracts no like numbers.
    const double half_sum = -0.5 * (b + std::copysign(std::sqrt(discriminant), b));
    const double far = half_sum / a;
    // `half_sum` is zero just when `b` and the discriminant are, and then both roots are zero.
    const double near = half_sum == 0.0 ? 0.0 : c / half_sum;
    return real_roots{std::max(far, near), std::min(far, near)};
}

double ratio_nearer_one(double x, double y) {
    // Inverting ratios above one makes growth and shrinkage comparable: 4 counts as 0.25, so 0.5
    // is preferred to it.
    const auto below_one = [](double ratio) { return ratio < 1.0 ? ratio : 1.0 / ratio; };
    return below_one(x) > below_one(y) ? x : y;
}

} // namespace sketch_solver
