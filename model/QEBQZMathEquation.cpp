#include "model/QEBQZMathEquation.h"

#include "host/math_values.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <span>

namespace {

/// The roots of x^2 + b x + c, the one of larger magnitude first. The other is taken from their product,
/// since the usual formula cancels.
void write_root_pair(double *roots, double b, double c, double discriminant) {
    const double root = std::sqrt(discriminant);
    roots[0] = (b <= 0 ? root - b : -root - b) / 2;
    roots[1] = roots[0] == 0 ? 0 : c / roots[0];
}

/// The closed forms lose small roots beside large ones; Newton steps win the digits back. `coefficients` are
/// those of a monic polynomial below its leading one.
void polish(std::span<double> roots, std::initializer_list<double> coefficients) {
    constexpr int max_steps = 4;
    for (double &root : roots) {
        double x = root;
        double least_residual = QEBdoubleMax;
        for (int step = 0; step <= max_steps; ++step) {
            double value = 1, slope = 0;
            for (const double coefficient : coefficients) {
                slope = slope * x + value;
                value = value * x + coefficient;
            }
            if (!(std::abs(value) < least_residual))
                break;
            least_residual = std::abs(value);
            root = x;
            if (slope == 0)
                break;
            x -= value / slope;
        }
    }
}

/// Ferrari's method: a root y of the resolvent cubic splits the quartic into the two factors
/// x^2 + (a/2 +- e) x + (y/2 +- f).
int solve_quartic(double *roots, double a, double b, double c, double d) {
    double resolvent[3];
    const int resolvent_count = QEBQZMathEquation3(resolvent, -b, a * c - 4 * d, (4 * b - a * a) * d - c * c);
    for (const double y : std::span(resolvent, resolvent_count)) {
        // One of the two squares is exactly 0 for many quartics (all without odd terms, for one), so each is
        // judged against the size of its terms, and only the safer one goes under a root.
        const double e_square = a * a / 4 + y - b, e_size = a * a / 4 + std::abs(y) + std::abs(b);
        const double f_square = y * y / 4 - d, f_size = y * y / 4 + std::abs(d);
        if (e_square < -QEBEpsg * e_size || f_square < -QEBEpsg * f_size)
            continue;
        const double e_times_f = (a * y / 2 - c) / 2;
        double e = std::sqrt(std::max(e_square, 0.0));
        double f = std::sqrt(std::max(f_square, 0.0));
        if (e_square > QEBEpsg * e_size && e_square * f_size >= f_square * e_size)
            f = std::abs(e_times_f) / e;
        else if (f_square > QEBEpsg * f_size)
            e = std::abs(e_times_f) / f;
        if (e_times_f < 0)
            f = -f;

        int count = 0;
        for (const double sign : {1.0, -1.0}) {
            const double linear = a / 2 + sign * e, constant = y / 2 + sign * f;
            if (const double discriminant = linear * linear - 4 * constant; discriminant > 0) {
                write_root_pair(roots + count, linear, constant, discriminant);
                count += 2;
            }
        }
        polish(std::span(roots, count), {a, b, c, d});
        return count;
    }
    return 0;
}

} // namespace

int QEBQZMathEquation1(double *roots, const double &a, const double &b) {
    if (std::abs(a) < QEBEpsilon)
        return 0;
    roots[0] = -b / a;
    return 1;
}

int QEBQZMathEquation2(double *roots, const double &a, const double &b, const double &c) {
    if (std::abs(a) < QEBEpsilon)
        return QEBQZMathEquation1(roots, b, c);
    const double discriminant = b * b - 4 * a * c;
    if (std::abs(discriminant) < QEBEpsilon) {
        roots[0] = -b / (2 * a);
        return 1;
    }
    if (discriminant < 0)
        return 0;
    write_root_pair(roots, b / a, c / a, discriminant / (a * a));
    if (roots[0] > roots[1])
        std::swap(roots[0], roots[1]);
    return 2;
}

int QEBQZMathEquation3(double *roots, const double &a, const double &b, const double &c) {
    const double q = (a * a - 3 * b) / 9;
    const double r = (2 * a * a * a - 9 * a * b + 27 * c) / 54;
    const double q_cube = q * q * q;
    int count = 0;
    if (r * r < q_cube) {
        const double angle = std::acos(std::clamp(r / std::sqrt(q_cube), -1.0, 1.0)) / 3;
        for (const double shift : {0.0, QEB2PI / 3, -QEB2PI / 3})
            roots[count++] = -2 * std::sqrt(q) * std::cos(angle + shift) - a / 3;
    } else {
        const double first = (r < 0 ? 1 : -1) * std::cbrt(std::abs(r) + std::sqrt(r * r - q_cube));
        roots[count++] = first + (first == 0 ? 0 : q / first) - a / 3;
    }
    polish(std::span(roots, count), {a, b, c});
    return count;
}

int QEBQZMathEquation4(double *roots, const double &a, const double &b, const double &c, const double &d) {
    if (std::abs(d) <= 1)
        return solve_quartic(roots, a, b, c, d);

    // Large roots are found as the reciprocals of small ones.
    const int count = solve_quartic(roots, c / d, b / d, a / d, 1 / d);
    for (double &root : std::span(roots, count))
        if (root != 0)
            root = 1 / root;
    return count;
}

int QEBQZMathCosSin(const double &a, const double &b, const double &c, double &first, double &second) {
    if (a == 0 && b == 0)
        return c == 0 ? EVERY_ANGLE : NO_ANGLE;
    const double cosine = -c / std::hypot(a, b);
    if (std::abs(cosine) > 1 + QEBEpsg)
        return NO_ANGLE;

    const double phase = std::atan2(b, a);
    const double spread = std::acos(std::clamp(cosine, -1.0, 1.0));
    const auto non_negative = [](double angle) { return angle < 0 ? angle + QEB2PI : angle; };
    first = non_negative(phase + spread);
    second = non_negative(phase - spread);
    return TWO_ANGLES;
}
