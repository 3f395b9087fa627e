#include "engine/curves/polynomial_roots.h"

#include "engine/base/angles.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// The two roots, the smaller first, in the form that subtracts no like numbers. `discriminant` >= 0.
std::pair<double, double> both_roots(double a, double b, double c, double discriminant) {
    const double half_sum = -0.5 * (b + std::copysign(std::sqrt(discriminant), b));
    const double far = half_sum / a;
    const double near = half_sum == 0.0 ? 0.0 : c / half_sum;
    return {std::min(far, near), std::max(far, near)};
}

} // namespace

real_roots linear_roots(double a, double b) {
    return std::abs(a) < epsilon ? real_roots{} : real_roots{-b / a};
}

real_roots quadratic_roots(double a, double b, double c) {
    if (std::abs(a) < epsilon)
        return linear_roots(b, c);
    const double discriminant = b * b - 4.0 * a * c;
    if (std::abs(discriminant) < epsilon * std::max(b * b, 1.0))
        return {-0.5 * b / a};
    if (discriminant < 0.0)
        return {};
    const auto [smaller, larger] = both_roots(a, b, c, discriminant);
    return {smaller, larger};
}

real_roots cubic_roots(double a, double b, double c) {
    const double q = (a * a - 3.0 * b) / 9.0;
    const double r = (2.0 * a * a * a - 9.0 * a * b + 27.0 * c) / 54.0;
    const double q_cubed = q * q * q;
    const double mean = -a / 3.0;
    if (r * r < q_cubed) {
        const double angle = std::acos(std::clamp(r / std::sqrt(q_cubed), -1.0, 1.0));
        const auto root = [&](double turn) {
            return mean - 2.0 * std::sqrt(q) * std::cos((angle + turn) / 3.0);
        };
        return {root(0.0), root(full_turn), root(-full_turn)};
    }
    const double term = (r < 0.0 ? 1.0 : -1.0) * std::cbrt(std::sqrt(r * r - q_cubed) + std::abs(r));
    return {mean + term + (term == 0.0 ? 0.0 : q / term)};
}

real_roots quartic_roots(double a, double b, double c, double d) {
    if (std::abs(d) <= 1.0)
        return monic_quartic_roots(a, b, c, d);
    real_roots roots = monic_quartic_roots(c / d, b / d, a / d, 1.0 / d);
    for (double &root : roots)
        root = 1.0 / root;
    return roots;
}

/// Ferrari's method: a root of the resolvent cubic splits the quartic into two quadratics. The largest root
/// always gives real factors, whatever rounding says of the two squares.
real_roots monic_quartic_roots(double a, double b, double c, double d) {
    const double y = std::ranges::max(cubic_roots(-b, a * c - 4.0 * d, 4.0 * b * d - c * c - a * a * d));
    const double linear_square = std::max(0.25 * a * a + y - b, 0.0);
    const double constant_square = std::max(0.25 * y * y - d, 0.0);
    const double linear = std::sqrt(linear_square);
    const double constant = (0.5 * a * y < c ? -1.0 : 1.0) * std::sqrt(constant_square);

    real_roots roots;
    for (const double sign : {1.0, -1.0}) {
        const double p = 0.5 * a + sign * linear;
        const double q = 0.5 * y + sign * constant;
        if (const double discriminant = p * p - 4.0 * q; discriminant > 0.0) {
            const auto [smaller, larger] = both_roots(1.0, p, q, discriminant);
            roots.push_back(smaller);
            roots.push_back(larger);
        }
    }
    return roots;
}

std::optional<real_roots> solve_quadratic(double a, double b, double c) {
    if (std::abs(a) < angular_resolution())
        return std::abs(b) < angular_resolution() ? std::nullopt : std::optional(real_roots{-c / b});
    const double discriminant = b * b - 4.0 * a * c;
    if (discriminant < 0.0)
        return real_roots{};
    const auto [smaller, larger] = both_roots(a, b, c, discriminant);
    return real_roots{larger, smaller};
}

double ratio_nearer_one(double x, double y) {
    const auto below_one = [](double ratio) { return ratio < 1.0 ? ratio : 1.0 / ratio; };
    return below_one(x) > below_one(y) ? x : y;
}

} // namespace sketch_solver
