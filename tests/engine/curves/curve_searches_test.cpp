/*
 * Starts local searches for feet, tangent points and crossings from given parameters and checks
 * where they end. Two of the targets are made by stepping off a track point along its normal, so
 * the right foot is known beforehand. A found parameter is put back into the curve by distance_of,
 * so the place itself is judged. Wrapping, corners and the evaluation cache are checked directly
 * as well.
 */
#include "engine/curves/curve_nearest_points.h"
#include "engine/curves/polynomial_roots.h"
#include "engine/curves/root_finder.h"
#include "engine/curves/root_finder_2d.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "tests/engine/curves/drawn_curve.h"
#include "tests/support/engine_test.h"

#include <algorithm>

namespace sketch_solver::test {
namespace {

using curve_searches = engine_test;

double distance_of(const param_result &result, vector2 from) {
    return (result.first.curve->evaluate(result.first.value).point - from).length();
}

TEST_F(curve_searches, a_domain_wraps_on_a_closed_curve_and_clamps_on_an_open_one) {
    const drawn_curve open(arch()), closed(oval()), cornered(lens());
    double t = 1.5;
    // The oval has two pieces and so a period of 2: -4.25 plus three periods is 1.75. The arch has
    // no period, and 1.5 ends at its upper limit 1. A NaN has no place on either kind.
    ASSERT_TRUE(domain_of(open).locate(t));
    EXPECT_EQ(t, 1.0);
    t = -4.25;
    ASSERT_TRUE(domain_of(closed).locate(t));
    EXPECT_NEAR(t, 1.75, 1e-12);
    t = std::nan("");
    EXPECT_FALSE(domain_of(closed).locate(t));

    EXPECT_TRUE(domain_of(cornered).corner_at(1.0));
    // 2.0 is the upper end of the lens and the same corner as 0, so a corner at the seam has to be
    // found from that side too.
    EXPECT_TRUE(domain_of(cornered).corner_at(2.0));
    EXPECT_FALSE(domain_of(cornered).corner_at(0.5));
}

TEST_F(curve_searches, a_foot_is_followed_over_the_seam) {
    const drawn_curve curve(oval());
    const track_point beyond = track_of(oval()).at(1.9);
    // From 0.1 back to 1.9 is only 0.2 across the seam, but 1.8 the other way.
    const param_result foot =
        closest_point_on_curve(beyond.point + beyond.tangent().perpendicular(), 0.1, curve);
    ASSERT_TRUE(foot.found());
    EXPECT_LT(distance_of(foot, beyond.point), 1e-9);
}

TEST_F(curve_searches, a_foot_beyond_an_end_stops_there) {
    const drawn_curve curve(arch());
    // The arch ends at (-4, 0) heading along (-2, -4). The target lies (-1, -3) from there, and
    // the dot product 14 is positive, so the distance would still fall beyond the end.
    const param_result foot = closest_point_on_curve({-5, -3}, 0.8, curve);
    EXPECT_EQ(foot.status, root_status::at_limit);
    EXPECT_EQ(foot.first.stopped_at, END_UPPER);
    EXPECT_EQ(foot.first.value, 1.0);
}

TEST_F(curve_searches, a_corner_is_the_foot_of_its_whole_wedge_and_touches_its_whole_fan) {
    const drawn_curve curve(lens());
    // The starts lie before, on and after the corner at 1. The offset (-3, 1) gives 2 with the
    // arriving direction (-2, -4) and -10 with the leaving one (2, -4), so the distance falls up
    // to the corner and rises after it. The line direction (0.2, 1) likewise lies between the two
    // tangents.
    for (const double start : {0.8, 1.0, 1.2})
        for (const param_result &result : {closest_point_on_curve({-7, 1}, start, curve),
                                           curve_line_tangent_point(unit_vector({0.2, 1}), start, curve)}) {
            EXPECT_EQ(result.status, root_status::on_break);
            EXPECT_TRUE(result.match(curve));
            EXPECT_LT(distance_of(result, {-4, 0}), 1e-12);
        }
}

TEST_F(curve_searches, a_corner_at_which_a_piece_comes_to_rest_keeps_its_fan) {
    // The first piece ends in a doubled control point, so its first derivative vanishes there and
    // the arriving direction (1, 1) has to come from a higher one. With the leaving direction (1,
    // -1) the fan contains (1, 0) but not (0, 1).
    const drawn_curve roof(bezier_chain({{-3, 0}, {-1, 2}, {0, 3}, {0, 3}, {1, 2}, {2, 1}, {3, 0}}));
    const curve_ref ridge(*domain_of(roof).corner_at(1.0), roof);
    EXPECT_TRUE(ridge.direction_inside({1, 0}));
    EXPECT_FALSE(ridge.direction_inside({0, 1}));
}

TEST_F(curve_searches, a_search_passes_a_corner_that_is_no_solution) {
    const drawn_curve curve(lens());
    const track_point beyond = track_of(lens()).at(1.1);
    const param_result foot =
        closest_point_on_curve(beyond.point + beyond.tangent().perpendicular(), 0.95, curve);
    ASSERT_TRUE(foot.found());
    EXPECT_LT(distance_of(foot, beyond.point), 1e-9);
}

TEST_F(curve_searches, two_curves_cross_where_the_starts_say) {
    const drawn_curve curve(arch());
    const solve_ellipse ellipse({0, 3}, {1, 0}, 3, 2);
    // The arch at 0.2 is near (2.6, 1.9) and the ellipse at -0.6 near (2.5, 1.9); the second pair
    // of starts is the mirror image. Each root must stay near its own start, as the other crossing
    // would be a root as well.
    for (const auto &[start, angle] : {std::pair(0.2, -0.6), std::pair(0.8, 3.7)}) {
        curve_pair_crossing_functor crossing(curve, ellipse);
        const param_result root = root_finder_2d(crossing).solve(start, angle);
        ASSERT_TRUE(root.found());
        EXPECT_NEAR(root.first.value, start, 0.1);
        EXPECT_LT(distance_of(root, ellipse.evaluate(root.second.value).point), 1e-9);
    }
}

TEST_F(curve_searches, the_cache_spares_the_application_a_repeated_question) {
    const drawn_curve curve(arch());
    curve.enable_evaluation_cache();
    curve.evaluate(0.3);
    // The counter rises only when raw_values is reached, so an unchanged count means that the
    // answer came from the cache.
    const int asked = curve.evaluations;
    curve.evaluate(0.3);
    EXPECT_EQ(curve.evaluations, asked);
    curve.reset_evaluation_cache();
    curve.evaluate(0.3);
    EXPECT_GT(curve.evaluations, asked);
}

} // namespace
} // namespace sketch_solver::test
