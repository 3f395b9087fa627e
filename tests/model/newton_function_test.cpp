/*
 * Checks the Newton functions that search for parameters on curves. Their derivatives are first
 * compared with finite differences, since Solve depends on them, and then whole searches run on
 * shapes with known answers. The stop rule decides whether a search may end at a stationary point
 * that is no minimum, and the limits given to Solve bound the result.
 */
#include "model/QEBQZNewtonFunction.h"
#include "tests/support/geometry_test.h"

#include <array>

namespace {

using newton_function = geometry_test;

struct evaluation {
    double value = 0;
    double gradient[2] = {};
    double hessian[4] = {};
};

// The parameters come by value, so a shift stays inside this call. The arrays have room for two
// unknowns, and functions of one unknown are compared in the first entries alone.
evaluation evaluate(QEBQZNewtonFunction &function, std::array<double, 2> x, int unknown = 0,
                    double shift = 0) {
    x[unknown] += shift;
    evaluation result;
    EXPECT_EQ(function.Evaluate(x.data(), &result.value, result.gradient, result.hessian), S_OK);
    return result;
}

// Central differences of the value check the gradient, and those of the gradient check the
// Hessian. With has_gradient false the first comparison is left out, but the second still holds.
void expect_derivatives(QEBQZNewtonFunction &&function, int unknowns, const std::array<double, 2> &x,
                        bool has_gradient = true) {
    constexpr double step = 1e-6;
    // The last term allows for rounding: the difference of two large values, divided by 2e-6,
    // magnifies their last digits in proportion to their size.
    const auto expect_slope = [](double slope, double ahead, double behind) {
        EXPECT_NEAR(slope, (ahead - behind) / (2 * step),
                    1e-5 * (1 + std::abs(slope)) + 1e-8 * std::abs(ahead));
    };
    const evaluation here = evaluate(function, x);
    for (int column = 0; column < unknowns; ++column) {
        const evaluation ahead = evaluate(function, x, column, step),
                         behind = evaluate(function, x, column, -step);
        if (has_gradient)
            expect_slope(here.gradient[column], ahead.value, behind.value);
        // The column is the unknown that moves, the row the gradient entry that answers: with two
        // unknowns, entry 1 is the change of gradient[1] along x[0].
        for (int row = 0; row < unknowns; ++row)
            expect_slope(here.hessian[column * unknowns + row], ahead.gradient[row], behind.gradient[row]);
    }
}

TEST_F(newton_function, derivatives_agree_with_differences) {
    for (int i = 0; i < 50; ++i) {
        const QEBQZCurveH first = any_elliptic_arc(), second = any_elliptic_arc();
        const QEBQZMathPoint point = any_point();
        const QEBQZMathDirection direction = any_direction();
        const std::array x{any_angle(), any_angle()};
        const int stop = STOP_WHEN_SETTLED;
        expect_derivatives(QEBQZPointDistanceFunction(point, first, stop), 1, x);
        expect_derivatives(QEBQZProjectionFunction(point, first, stop), 1, x);
        expect_derivatives(QEBQZLineDistanceFunction(point, first, direction, stop), 1, x);
        expect_derivatives(QEBQZIntersectionFunction(first, second, stop), 2, x);
        expect_derivatives(QEBQZChamferFunction(first, second, direction, 2, stop), 2, x);
        expect_derivatives(QEBQZOrientedProjectionFunction(point, direction, first, stop), 2, x);
        // The corner function's gradient is not compared with the slope of its value.
        expect_derivatives(QEBQZCornerFunction(first, 0.5, second, -2, stop), 2, x, false);
    }
}

TEST_F(newton_function, only_a_settling_search_reaches_the_far_side) {
    const QEBQZCurveH circle = arc({0, 0}, 1);
    const double start = 3, low = -QEB2PI, high = 2 * QEB2PI;
    double result = 0;
    // Parameter 3 is close to pi, where the distance to (5, 0) is largest. A settling search
    // accepts that stationary point, while the other rule goes on down to parameter 0.
    EXPECT_EQ(
        QEBQZPointDistanceFunction({5, 0}, circle, STOP_WHEN_SETTLED).Solve(&start, &low, &high, &result),
        S_OK);
    EXPECT_TRUE(is_near(circle->PointAt(result), {-1, 0}));
    EXPECT_EQ(
        QEBQZPointDistanceFunction({5, 0}, circle, STOP_WHEN_NO_BETTER).Solve(&start, &low, &high, &result),
        S_OK);
    EXPECT_TRUE(is_near(circle->PointAt(result), {1, 0}, 1e-7));
}

TEST_F(newton_function, a_descent_ends_in_a_minimum_from_any_start) {
    for (int i = 0; i < 500; ++i) {
        const QEBQZCurveH ellipse = any_elliptic_arc();
        const QEBQZMathPoint point = any_point();
        const double start = any_angle(), low = -1e3, high = 1e3;
        double result = 0;
        ASSERT_EQ(QEBQZPointDistanceFunction(point, ellipse, STOP_WHEN_NO_BETTER)
                      .Solve(&start, &low, &high, &result),
                  S_OK);
        // Being no worse than the start and than both neighbours 1e-4 away rules out a maximum as
        // the result.
        for (const double other : {start, result - 1e-4, result + 1e-4})
            EXPECT_LE(point.DistanceTo(ellipse->PointAt(result)), point.DistanceTo(ellipse->PointAt(other)))
                << i;
    }
}

TEST_F(newton_function, finds_a_fillet_and_a_chamfer_between_two_lines) {
    const QEBQZCurveH bottom = segment({0, 0}, {9, 0}), left = segment({0, 0}, {0, 9});
    const double start[2] = {7, 7}, low[2] = {0, 0}, high[2] = {9, 9};
    double result[2];
    EXPECT_EQ(QEBQZCornerFunction(bottom, 2, left, -3, STOP_WHEN_NO_BETTER).Solve(start, low, high, result),
              S_OK);
    // The centre is 2 above the bottom line and 3 to the right of the left one, at (3, 2), so its
    // feet are at 3 and 2.
    EXPECT_TRUE(is_near(QEBQZMathVector(result), {3, 2}));
    EXPECT_EQ(
        QEBQZChamferFunction(bottom, left, {-3, 4}, 5, STOP_WHEN_SETTLED).Solve(start, low, high, result),
        S_OK);
    // From (3, 0) to (0, 4) the step is (-3, 4), of length 5.
    EXPECT_TRUE(is_near(QEBQZMathVector(result), {3, 4}));
    // A circle of radius 0 has no tangent, so there is no corner to find.
    EXPECT_EQ(
        QEBQZCornerFunction(arc({0, 0}, 0), 1, left, 1, STOP_WHEN_SETTLED).Solve(start, low, high, result),
        E_FAIL);
}

TEST_F(newton_function, keeps_to_its_box) {
    QEBQZPointDistanceFunction function({7, 1}, segment({0, 0}, {1, 0}), STOP_WHEN_SETTLED);
    // The upper limit lies beyond the segment's end at 1. The foot of (7, 1) would be at 7, so the
    // search stops exactly at 2.
    const double low = 0, high = 2, outside = 2.001;
    double result = 0;
    EXPECT_EQ(function.Solve(&low, &low, &high, &result), S_OK);
    EXPECT_EQ(result, high);
    EXPECT_EQ(function.Solve(&outside, &low, &high, &result), E_INVALIDARG);
    EXPECT_EQ(function.Solve(&low, &high, &low, &result), E_INVALIDARG);
}

} // namespace
