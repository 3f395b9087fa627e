/*
 * Puts geometric questions to free functions and compares the answers with values worked out by
 * hand: closest points, crossings, incidence, symmetry, separations, admitted kinds and sort
 * order. The shapes are built directly from coordinates or from a kind alone, so no solve has to
 * run first. Several tests ask the same thing with the arguments swapped, because a result must
 * follow its argument or stay the same, depending on the question. Where a question has more than
 * one answer, curve handles carry the starts that choose between them.
 */
#include "engine/base/angles.h"
#include "engine/curves/curve_handle.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/dimension_kinds.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/geometry_intersections.h"
#include "engine/placement/geometry/geometry_order.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

using geometry_queries_test = engine_test;

// Measures the error as a length, so both coordinates share one bound. That bound is tight because
// the coordinates used here give short exact results.
bool near(vector2 found, vector2 expected) { return (found - expected).length() < 1e-12; }

curve_handle handle_at(vector2 place) {
    curve_handle handle;
    handle.set_point(place);
    return handle;
}

TEST_F(geometry_queries_test, closest_points_come_in_the_order_of_the_geometries) {
    // The second circles cover the three ways two rims can lie. One is clear of radius 5, one
    // nests inside it with its far rim at 1 + 2 = 3, and one crosses it with its near rim at 6 - 2
    // = 4.
    const solve_circle circle({0, 0}, 5), apart({10, 0}, 2), inside({1, 0}, 2), crossing({6, 0}, 2);
    const solve_point point(vector2{0, 2});
    // The lines run at heights 7 and 4, one outside the circle and one through it. Both must give
    // the top of the circle, (0, 5), so a secant yields its foot point and not a crossing.
    const solve_line line({3, 7}, {-1, 0}), secant({3, 4}, {1, 0});
    struct pair_case {
        const solve_geometry &other;
        vector2 on_circle, on_other;
    };
    for (const pair_case &each : {pair_case{apart, {5, 0}, {8, 0}}, pair_case{inside, {5, 0}, {3, 0}},
                                  pair_case{crossing, {5, 0}, {4, 0}}, pair_case{point, {0, 5}, {0, 2}},
                                  pair_case{line, {0, 5}, {0, 7}}, pair_case{secant, {0, 5}, {0, 4}}}) {
        // Asking both ways round shows that on_first belongs to the first argument, whichever kind
        // of shape that is.
        const auto forth = closest_points(circle, each.other), back = closest_points(each.other, circle);
        ASSERT_TRUE(forth && back);
        EXPECT_TRUE(near(forth->on_first, each.on_circle) && near(forth->on_second, each.on_other));
        EXPECT_TRUE(near(back->on_second, each.on_circle) && near(back->on_first, each.on_other));
    }
}

TEST_F(geometry_queries_test, nearest_points_keep_the_side_of_each_start) {
    const solve_circle left({0, 0}, 2), right({10, 0}, 3), around({0, 0}, 7);
    // Each start lies left of its own centre, -1 against 0 and 9 against 10. The answers are
    // therefore the left ends of both rims, (-2, 0) and (7, 0), though (2, 0) would be closer to
    // the right circle.
    curve_handle on_left = handle_at({-1, 5}), on_right = handle_at({9, -5});
    // The same handles go in as starts and come out as results, so the starts must be read before
    // the results are written.
    ASSERT_TRUE(nearest_points(left, on_left, right, on_right, on_left, on_right));
    EXPECT_TRUE(near(on_left.point(), {-2, 0}) && near(on_right.point(), {7, 0}));

    // Concentric circles with starts at right angles still get points on their rims.
    curve_handle on_around = handle_at({0, 7});
    // on_left still holds (-2, 0) from the call above, which is what puts the two starts at right
    // angles.
    ASSERT_TRUE(nearest_points(left, on_left, around, on_around, on_left, on_around));
    EXPECT_TRUE(near(on_left.point(), {0, 2}) && near(on_around.point(), {0, 7}));
}

TEST_F(geometry_queries_test, what_cannot_be_measured_never_counts_as_touching) {
    // For a point and an ellipse the answer must come out as "does not touch". The measure has to
    // be large as well, since a zero would read as a satisfied coincidence.
    const solve_ellipse ellipse({0, 0}, {1, 0}, 3, 2);
    const solve_point point(vector2{9, 9});
    EXPECT_FALSE(are_incident(point, ellipse));
    EXPECT_FALSE(geometries_meet(ellipse, point));
    EXPECT_GT(measure_dimension(point, ellipse, GRX_COINCIDENT), 1.0);
}

TEST_F(geometry_queries_test, circles_that_touch_from_inside_are_not_coincident) {
    // The centres are 1 apart and the radii differ by 1, so the rims touch at (3, 0). The
    // coincidence measure must still be far from zero, and its sign turns with the order of the
    // arguments.
    const solve_circle small({1, 0}, 2), large({0, 0}, 3);
    EXPECT_DOUBLE_EQ(measure_dimension(small, large, GRX_COINCIDENT), -2.0);
    EXPECT_DOUBLE_EQ(measure_dimension(large, small, GRX_COINCIDENT), 2.0);
    EXPECT_DOUBLE_EQ(measure_dimension(small, large, GRX_EQUAL_RADIUS), -1.0);
}

TEST_F(geometry_queries_test, crossings_lie_on_both_geometries_and_follow_the_start) {
    const solve_circle circle({1, 1}, 5), other({7, 1}, 5), touching({4, 1}, 2), concentric({1, 1}, 5);
    const solve_line secant({9, 4}, {-1, 0}), grazing({0, 6 + 5e-7}, {1, 0}), missing({0, 6 + 2e-6}, {1, 0});
    // Height 4 is 3 above the centre, which leaves a half chord of 4 and crossings at x = 5 and x
    // = -3. The line points to the left, and the first entry is the crossing further along it.
    EXPECT_TRUE(near(circle_line_intersections(circle, secant).points[0], {-3, 4}));
    EXPECT_EQ(circle_line_intersections(circle, grazing).count, 1);
    EXPECT_EQ(circle_line_intersections(circle, missing).count, 0);
    // Equal circles share every point, which is reported as no crossing.
    EXPECT_EQ(circle_circle_intersections(circle, concentric).count, 0);
    EXPECT_TRUE(near(circle_circle_intersections(touching, circle).nearest({}), {6, 1}));

    curve_handle on_first, on_second;
    // The centres are 6 apart, so the crossings are (4, 5) and (4, -3). The start at (0, -9) is
    // nearer to the lower one. The other geometry passes an empty handle, so one start is enough
    // to choose.
    ASSERT_TRUE(geometry_intersections(circle, handle_at({0, -9}), other, {}, on_first, on_second));
    EXPECT_TRUE(near(on_first.point(), {4, -3}) && near(on_second.point(), {4, -3}));
    // Here the start belongs to the second geometry. From (3, 0), the crossing (5, 4) is closer
    // than (-3, 4).
    ASSERT_TRUE(geometry_intersections(secant, {}, circle, handle_at({3, 0}), on_first, on_second));
    EXPECT_TRUE(near(on_first.point(), {5, 4}));
}

TEST_F(geometry_queries_test, symmetry_needs_both_of_its_halves) {
    const solve_line axis({2, 2}, {1, 1});
    // The axis is the diagonal y = x. The midpoint of point and slid is (2, 2), on the axis, but
    // their connecting line is not perpendicular to it. For further it is the reverse: the
    // connection (-4, 4) is perpendicular, but the midpoint (1, 2) lies off the axis.
    const solve_point point(vector2{3, 0}), image(vector2{0, 3}), slid(vector2{1, 4}),
        further(vector2{-1, 4});
    EXPECT_TRUE(are_symmetric(point, image, axis));
    EXPECT_TRUE(positions_symmetric(point, slid, axis) && !directions_symmetric(point, slid, axis));
    EXPECT_TRUE(!positions_symmetric(point, further, axis) && directions_symmetric(point, further, axis));
    EXPECT_FALSE(are_symmetric(point, slid, axis) || are_symmetric(point, further, axis));

    // The mirror image runs through (0, 3) along (1, 2), and so also through (1, 5). Neither the
    // base point nor the sense of a line counts, but a shift to (1, 6) does.
    const solve_line line({3, 0}, {2, 1});
    EXPECT_TRUE(are_symmetric(line, solve_line({1, 5}, {-1, -2}), axis));
    EXPECT_FALSE(are_symmetric(line, solve_line({1, 6}, {1, 2}), axis));
    // The centres mirror each other, so it is the unequal radii that must be refused.
    EXPECT_FALSE(are_symmetric(solve_circle({3, 0}, 1), solve_circle({0, 3}, 2), axis));
}

TEST_F(geometry_queries_test, equal_distances_need_parallel_lines) {
    const solve_point from(vector2{0, 0}), to(vector2{3, 4});
    // The crossing line passes through (0, 5), exactly 5 from the base and as far as the two
    // points are from each other. Comparing that one point would wrongly accept it.
    const solve_line base({0, 0}, {1, 0}), parallel({8, 5}, {-1, 0}), crossing({0, 5}, {1, 1});
    EXPECT_TRUE(equal_pair_distances(from, to, base, parallel));
    EXPECT_FALSE(equal_pair_distances(from, to, crossing, base));
    EXPECT_FALSE(measure_separation(GRX_DISTANCE, crossing, base));
    // The angle runs from the first line to the second: from 45 degrees back to 0 is reported as
    // 315, not as -45.
    EXPECT_NEAR(*measure_separation(GRX_ANGLE, crossing, base), full_turn - quarter_turn / 2, 1e-15);
}

TEST_F(geometry_queries_test, dimensions_admit_their_kinds_in_either_order) {
    // These carry a kind and no coordinates, so the admission tables have to answer from the kinds
    // alone.
    const solve_geometry point(GRX_POINT), line(GRX_LINE), circle(GRX_CIRCLE), in_set(GRX_CIRCLE_IN_SET),
        ellipse(GRX_ELLIPSE), scalable(GRX_SCALABLE_SET);
    struct admission {
        dimension_type_code type;
        const solve_geometry &first, &second;
        bool allowed;
    };
    for (const admission &each :
         {admission{GRX_TANGENT, line, circle, true}, admission{GRX_TANGENT, point, circle, false},
          admission{GRX_TANGENT, line, line, false}, admission{GRX_COINCIDENT, line, circle, false},
          admission{GRX_COINCIDENT, in_set, circle, true}, admission{GRX_COINCIDENT, point, ellipse, true},
          admission{GRX_ANGLE, line, ellipse, true}, admission{GRX_ANGLE, line, circle, false},
          admission{GRX_CONCENTRIC, point, ellipse, true}, admission{GRX_CONCENTRIC, point, line, false},
          admission{GRX_DISTANCE, point, scalable, false}, admission{GRX_RADIUS, circle, circle, false},
          admission{GRX_SYMMETRIC, point, point, false}}) {
        // The second geometry goes in by address, the first by reference. Streaming the type tells
        // which row failed.
        EXPECT_EQ(dimension_kinds_allowed(each.type, each.first, &each.second), each.allowed) << each.type;
        EXPECT_EQ(dimension_kinds_allowed(each.type, each.second, &each.first), each.allowed) << each.type;
    }
    EXPECT_FALSE(equal_distance_pairs_allowed(GRX_EQUAL_DISTANCE, point, line, line, point));
    EXPECT_FALSE(equal_distance_pairs_allowed(GRX_EQUAL_DISTANCE, point, line, line, circle));
    EXPECT_TRUE(equal_distance_pairs_allowed(GRX_EQUAL_DISTANCE, point, line, circle, point));
}

TEST_F(geometry_queries_test, order_goes_by_kind_then_place_then_age) {
    // The two points 5e-7 apart count as one place, which leaves the serial to decide. The point
    // called right has the highest serial and still comes first, so place outranks age.
    solve_point older(vector2{1, 1}), younger(vector2{1 + 5e-7, 1}), right(vector2{2, 0});
    older.serial = 1;
    younger.serial = 2;
    right.serial = 3;
    const solve_circle circle({9, 9}, 1);
    const solve_line line({20, 20}, {1, 0});
    const std::array<const solve_geometry *, 5> sorted{&right, &older, &younger, &circle, &line};
    // Compares each of the ten pairs both ways, not just neighbours, so an order that is not
    // transitive shows up too. A result of 1 means that the first argument comes earlier.
    for (std::size_t first = 0; first < sorted.size(); ++first) {
        for (std::size_t second = first + 1; second < sorted.size(); ++second) {
            EXPECT_EQ(geometry_order(*sorted[first], *sorted[second]), 1);
            EXPECT_EQ(geometry_order(*sorted[second], *sorted[first]), -1);
        }
    }
}

} // namespace
} // namespace sketch_solver
