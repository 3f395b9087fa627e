/*
 * Checks offset points of an ellipse against their distance from the base curve, and their
 * derivatives against difference quotients.
 */
#include "engine/curves/offset_shape.h"

#include "engine/nodes/shapes/solve_ellipse.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

using offset_shape_test = engine_test;

TEST_F(offset_shape_test, the_derivatives_are_those_of_the_point_also_beyond_the_centre_of_curvature) {
    const solve_ellipse base({1, 2}, {3, 4}, 5, 2);
    constexpr double step = 1e-5;
    // Negative distances go inwards. The smallest radius of curvature of the ellipse is 2 * 2 / 5
    // = 0.8, so -0.5 stays short of each centre of curvature while -3.0 passes some of them.
    for (const double distance : {1.5, -0.5, -3.0})
        for (double t = 0.0; t < 6.3; t += 0.35) {
            const auto at = [&](double u) { return offset_point_and_derivatives(base, u, distance, true); };
            const curve_values here = at(t), before = at(t - step), after = at(t + step);
            const curve_values on_base = base.evaluate(t);
            EXPECT_NEAR(cross(here.point - on_base.point, unit_vector(on_base.first)), distance, 1e-12);
            EXPECT_LT(((after.point - before.point) / (2.0 * step) - here.first).length(), 1e-6);
            EXPECT_LT(((after.first - before.first) / (2.0 * step) - here.second).length(), 1e-6);
        }
}

} // namespace
} // namespace sketch_solver
