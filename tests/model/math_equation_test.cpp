/*
 * Checks the solvers for polynomial and trigonometric equations and the extrema of conics.
 * Polynomials are built from chosen roots, which the solver has to give back; a trigonometric
 * solution is put back into its equation; extrema are compared with a scan over the range. The
 * random rounds stop at the first failure where a whole series would otherwise repeat it.
 */
#include "model/QEBQZMathEquation.h"
#include "model/conic_extrema.h"
#include "tests/support/geometry_test.h"

#include <vector>

namespace {

using namespace sketch_solver;
using math_equation = geometry_test;

void expect_roots(const double *roots, int count, std::vector<double> expected, double tolerance = 1e-7) {
    std::vector<double> found(roots, roots + count);
    std::ranges::sort(found);
    std::ranges::sort(expected);
    ASSERT_EQ(found.size(), expected.size()) << testing::PrintToString(expected);
    // The tolerance is relative to the root; the small constant leaves room for a root at zero.
    for (std::size_t i = 0; i < found.size(); ++i)
        EXPECT_NEAR(found[i], expected[i], tolerance * std::abs(expected[i]) + 1e-14);
}

/// Solves (x^2 + p x + q) (x^2 + r x + s) = 0.
int solve_product(double *roots, double p, double q, double r, double s) {
    // The coefficients follow from multiplying out. For the roots 1, 2 and 3, 4 the factors are
    // (-3, 2) and (-7, 12), which gives -10, 35, -50 and 24.
    return QEBQZMathEquation4(roots, p + r, q + s + p * r, p * s + q * r, q * s);
}

TEST_F(math_equation, quadratics) {
    // A double root is reported once. A leading coefficient of 1e-20 counts as zero, so only the
    // root 2 of the linear rest remains. The last case loses its small root 1e-8 if two nearly
    // equal numbers are subtracted.
    const struct {
        double a, b, c;
        std::vector<double> roots;
    } cases[] = {{1, -2, 1, {1}},      {1, 0, 1, {}},      {1e-20, 2, -4, {2}},      {0, 0, 1, {}},
                 {-2, 2, 12, {-2, 3}}, {1, 3, 0, {-3, 0}}, {1, -1e8, 1, {1e-8, 1e8}}};
    for (const auto &test : cases) {
        double roots[2];
        const int count = QEBQZMathEquation2(roots, test.a, test.b, test.c);
        expect_roots(roots, count, test.roots, 1e-14);
        EXPECT_TRUE(std::is_sorted(roots, roots + count));
    }
}

TEST_F(math_equation, cubics_and_quartics_give_back_the_roots_they_were_built_from) {
    for (int i = 0; i < 5000; ++i) {
        const double scale = std::pow(10, uniform(-1.5, 2));
        // The four ranges do not touch, so the roots rise from x[0] to x[3] and no two of them
        // merge.
        const double x[4] = {scale * uniform(-3, -1.1), scale * uniform(-1, -0.01), scale * uniform(0.01, 1),
                             scale * uniform(1.1, 3)};
        const double real = scale * uniform(-3, 3), imaginary = scale * uniform(0.05, 3);
        // This factor has the roots real ± i * imaginary, with an imaginary part of at least 0.05
        // * scale, so it adds no real root.
        const double p = -2 * real, q = real * real + imaginary * imaginary;
        const double r = -x[0] - x[2], s = x[0] * x[2];
        double roots[4];
        // The solver fills roots while the arguments are evaluated, before the helper reads them,
        // so the same array can serve each call.
        expect_roots(roots, QEBQZMathEquation3(roots, r - x[3], s - r * x[3], -s * x[3]), {x[0], x[2], x[3]});
        expect_roots(roots, QEBQZMathEquation3(roots, p - x[1], q - p * x[1], -q * x[1]), {x[1]});
        expect_roots(roots, solve_product(roots, r, s, -x[1] - x[3], x[1] * x[3]), {x[0], x[1], x[2], x[3]});
        expect_roots(roots, solve_product(roots, r, s, p, q), {x[0], x[2]});
        // The first factor has the discriminant -3 * scale^2, so neither factor has a real root.
        expect_roots(roots, solve_product(roots, scale, scale * scale, p, q), {});
        // A failed ASSERT in expect_roots ends only that helper, so the loop has to be stopped
        // here.
        ASSERT_FALSE(HasFailure()) << i;
    }
}

TEST_F(math_equation, quartics_that_are_symmetric_about_a_point_keep_their_roots) {
    for (int i = 0; i < 2000; ++i) {
        // With the middle at 0, the terms in x^3 and x vanish and an equation in x^2 is left. Any
        // other middle gives the same shape, only shifted.
        const double middle = i % 2 == 0 ? 0 : uniform(-2, 2), inner = uniform(0.1, 1),
                     outer = uniform(1.1, 4);
        const double p = -2 * middle, q = middle * middle;
        double roots[4];
        expect_roots(roots, solve_product(roots, p, q - inner * inner, p, q + outer * outer),
                     {middle - inner, middle + inner});
        expect_roots(roots, solve_product(roots, p, q - inner * inner, p, q - outer * outer),
                     {middle - outer, middle - inner, middle + inner, middle + outer});
        ASSERT_FALSE(HasFailure()) << i;
    }
}

TEST_F(math_equation, trigonometric_equation) {
    double first = 0, second = 0;
    for (int i = 0; i < 200; ++i) {
        const double a = uniform(-2, 2), b = uniform(-2, 2), c = uniform(-2, 2);
        // The sum of cosine and sine reaches at most sqrt(a^2 + b^2), so a larger c leaves no
        // solution.
        const bool is_solvable = c * c <= a * a + b * b;
        ASSERT_EQ(QEBQZMathCosSin(a, b, c, first, second), is_solvable ? TWO_ANGLES : NO_ANGLE);
        if (!is_solvable)
            continue;
        EXPECT_NE(first, second);
        for (const double angle : {first, second}) {
            EXPECT_NEAR(a * std::cos(angle) + b * std::sin(angle) + c, 0, 1e-12);
            EXPECT_TRUE(0 <= angle && angle <= QEB2PI);
        }
    }
    EXPECT_EQ(QEBQZMathCosSin(0, 0, 0, first, second), EVERY_ANGLE);
    EXPECT_EQ(QEBQZMathCosSin(0, 0, 1, first, second), NO_ANGLE);
}

TEST_F(math_equation, conic_extrema_agree_with_a_scan) {
    for (int i = 0; i < 200; ++i) {
        // Every tenth round has a = 0, where the parabola is a straight line without a vertex.
        // Another has b = -a, where the hyperbolic function is a * exp(-t) and has no extremum
        // inside the range.
        const double a = i % 10 == 0 ? 0 : uniform(-3, 3), b = i % 10 == 1 ? -a : uniform(-3, 3);
        const double from = uniform(-4, 3), to = from + uniform(0, 6);
        const auto expect_range = [&](value_range range, auto function) {
            EXPECT_NEAR(range.low, least_value(function, from, to), 1e-6);
            // The scan finds only minima, so the maximum is taken as minus the least value of the
            // negated function.
            EXPECT_NEAR(range.high, -least_value([&](double t) { return -function(t); }, from, to), 1e-6);
        };
        expect_range(EvalExtremaE(a, b, from, to),
                     [&](double t) { return a * std::cos(t) + b * std::sin(t); });
        expect_range(EvalExtremaP(a, b, from, to), [&](double t) { return a * t * t + b * t; });
        expect_range(EvalExtremaH(a, b, from, to),
                     [&](double t) { return a * std::cosh(t) + b * std::sinh(t); });
    }
}

TEST_F(math_equation, open_conics_reach_far) {
    const value_range parabola = EvalExtremaP(-1, 2, -parabola_infinity, parabola_infinity);
    // The low value is held at the bound instead of growing with the square of the parameter. The
    // high value is the vertex: at t = 1, -1 + 2 = 1.
    EXPECT_EQ(parabola.low, -parabola_infinity);
    EXPECT_EQ(parabola.high, 1);
    const value_range hyperbola = EvalExtremaH(10, 0, -9, 9);
    EXPECT_NEAR(hyperbola.low, 10, 1e-12);
    EXPECT_NEAR(hyperbola.high, 10 * std::cosh(9), 1e-6);
}

} // namespace
