/*
 * Checks how firmly two conditions hold a shape, and the axes that run midway between two shapes.
 * For the first, incidence() turns each neighbour of the held shape into a condition, and
 * rigid_pair_measure() combines two of them into one number that falls to zero when they do not
 * fix the shape. For the second, points on the axis are measured against both shapes. The numbers
 * come from 3-4-5 triangles and can be checked by hand.
 */
#include "engine/placement/cases/pair_measures.h"

#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/pair_move.h"
#include "engine/placement/geometry/closest_points.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

using pair_measures_test = engine_test;

TEST_F(pair_measures_test, a_point_is_held_by_the_sine_between_its_two_conditions) {
    const solve_point held({0.0, 0.0});
    const solve_point east({5.0, 0.0});
    const solve_point west({-2.0, 0.0});
    const solve_point oblique({4.0, 3.0});
    const solve_line level({0.0, 7.0}, {1.0, 0.0});
    const auto measure = [&](const solve_geometry &first, const solve_geometry &second) {
        return rigid_pair_measure(incidence(held, first), incidence(held, second));
    };
    // East and west pull along the same line, so the point could still slip sideways, and the
    // measure is zero although the two points differ.
    EXPECT_NEAR(measure(east, west), 0.0, 1e-12);
    // The direction to (4, 3) is (0.8, 0.6), and its sine against the x axis is 0.6. The line at
    // height 7 acts straight up, so against that the sine is 0.8.
    EXPECT_NEAR(measure(east, oblique), 0.6, 1e-12);
    EXPECT_NEAR(measure(level, oblique), 0.8, 1e-12);
}

TEST_F(pair_measures_test, a_line_is_held_by_supports_that_lie_apart_along_it) {
    const solve_line held({0.0, 0.0}, {1.0, 0.0});
    const solve_point origin({0.0, 0.0});
    const solve_point above({0.0, 4.0});
    const solve_circle ahead({3.0, 4.0}, 1.0);
    const auto measure = [&](const solve_geometry &first, const solve_geometry &second) {
        return rigid_pair_measure(incidence(held, first), incidence(held, second));
    };
    // The supports are 3 apart along the line and 5 apart in all, which gives 3 / 5. The circle
    // counts by its centre; its radius does not enter.
    EXPECT_NEAR(measure(origin, ahead), 0.6, 1e-12);
    // Straight above the origin means no separation along the line, so the line could still turn.
    // The comparison is exact on purpose.
    EXPECT_EQ(measure(origin, above), 0.0);
    // The same support twice has no distance to divide by and must give zero, not a NaN.
    EXPECT_EQ(measure(origin, origin), 0.0);
    // A line as support lands above 1, beyond what a sine can reach, so it ranks ahead of two
    // point supports.
    EXPECT_GT(measure(origin, held), 1.0);
}

TEST_F(pair_measures_test, every_point_of_a_bisector_is_equally_far_from_both) {
    const solve_point here({1.0, 2.0});
    const solve_point there({4.0, -3.0});
    const solve_line line({1.0, 1.0}, {2.0, 1.0});
    const solve_line crossing({5.0, 0.0}, {-1.0, 3.0});
    const solve_line opposed({0.0, 6.0}, {-2.0, -1.0});
    // Pairs of references keep the shapes as they are, without slicing them to the base class.
    const std::pair<const solve_geometry &, const solve_geometry &> pairs[] = {
        {here, there}, {line, crossing}, {line, opposed}};
    for (const auto &[first, second] : pairs)
        for (const bool along_difference : {false, true}) {
            const axis_line axis = bisector_axis(first, second, along_difference);
            EXPECT_NEAR(axis.direction.length(), 1.0, 1e-12);
            // The second point checks the direction: a wrong one could still pass at the axis
            // point alone.
            for (const vector2 point : {axis.point, axis.point + 7.0 * axis.direction})
                EXPECT_NEAR(distance_to_geometry(point, first), distance_to_geometry(point, second), 1e-12);
        }
    // The two bisectors of crossing lines stand at right angles.
    EXPECT_NEAR(
        dot(bisector_axis(line, crossing, false).direction, bisector_axis(line, crossing, true).direction),
        0.0, 1e-12);
}

} // namespace
} // namespace sketch_solver
