// Sketches that stand at a dead centre once one of their dimensions is left out. They are not sketch files,
// since those are also dragged like that.

#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <sstream>

namespace sketch_solver::test {
namespace {

// Expects that no statement fails, the expect lines in the text included.
void expect_to_pass(const std::string &statements) {
    std::istringstream text(statements);
    const std::optional<sketch_failure> failure = sketch_runner(text).run_and_close();
    // Reading `failure` here is sound because the streamed part is evaluated only when the
    // expectation fails, and then a failure is there.
    EXPECT_FALSE(failure) << "line " << failure->line << ": " << failure->reason;
}

// With both centres on O the distance between them is 0, so touching means equal radii, and d has
// to take the 3 of c.
TEST(degenerate_figures, concentric_circles_that_touch) {
    expect_to_pass(R"(
        # They are one circle.
        point O 0 0 fixed
        circle c -0.04 0.02 2.96
        circle d -0.04 -0.04 3.04
        concentric O c
        concentric O d
        radius c 3
        tangent c d
        evaluate
        expect-solved
        expect-status c 10
        expect-status d 10
    )");
}

// The tangency puts t 2 from O, and the radius puts the rim 2 from O. equal_distance asks for the
// same once more and must not count as a contradiction.
TEST(degenerate_figures, radius_as_the_distance_of_rim_and_centre) {
    expect_to_pass(R"(
        # A tangent is as far from the centre.
        point O 0 0 fixed
        circle k 0.04 -0.04 2.02
        line h 0 0 1 0 fixed
        line t 0 2.1 1 0.01
        concentric O k
        parallel h t
        tangent k t
        radius k 2
        equal_distance O k O t
        evaluate
        expect-solved
        expect-status k 10
        expect-status t 10
    )");
}

// Seven dimensions stand against the six coordinates of B, C and D, so one follows from the rest.
// The diagonals are diameters, which puts C opposite A at (4, 3) and D opposite B at (-4, 3).
TEST(degenerate_figures, rectangle_in_a_circle_by_its_lengths) {
    expect_to_pass(R"(
        # Equal opposite sides and equal diagonals put the fourth corner on the circle.
        point O 0 0 fixed
        point A -4 -3 fixed
        point B 4.02 -3.02
        point C 3.96 3.02
        point D -4.04 2.98
        circle k 0 0 5 fixed
        coincident B k
        coincident C k
        coincident D k
        distance A B 8
        equal_distance A B C D
        equal_distance B C A D
        equal_distance A C B D
        evaluate
        expect B 4 -3
        expect C 4 3
        expect D -4 3
        expect-solved
        expect-status B 10
        expect-status C 10
        expect-status D 10
    )");
}

// p2 and p4 are fixed at (-4, 2) and (4, 2), so p3, equally far from both, is held to x = 0
// whatever happens to p1 and l8.
TEST(degenerate_figures, a_chain_of_middles_between_fixed_points) {
    expect_to_pass(R"(
        # The bisector of the chain stays where the fixed points put it.
        circle c10 -2.00191 1.99922 3.99919
        point p5 -4 0 fixed
        point p2 -4 2 fixed
        line l7 -2 -2 1 0 fixed
        point p4 4 2 fixed
        point p1 1.99839 1.99879
        circle c11 -0.00152 -1.99988 2.00052
        line l8 -1.99913 -1.99852 -0.00011 1.00004
        point p3 -0.00154 2.00011
        equal_distance p5 c11 p1 c11
        midpoint p3 p4 p1
        midpoint p4 p2 p3
        symmetric p3 p2 l8
        coincident p1 c10
        evaluate
        expect-solved
    )");
}

// Let l stand upright at x = t. Then B is at 2t and n, the image of l in m, at 8 - t, so D is at
// 2(8 - t) - 8 = 8 - 2t. B and D meet only for t = 2, so the last statement does decide something:
// it puts l at 2 and n at 6.
TEST(degenerate_figures, middle_lines_of_three_points_in_a_row) {
    expect_to_pass(R"(
        # They are parallel and meet nowhere, so that the middle one halves the others is no repetition.
        line n 6.01 0 0.003 1
        point C 8.01 0.01
        point B 4.02 0.03
        line l 1.98 0 -0.004 1
        line m 4 0 0 1 fixed
        point A 0.01 -0.01
        point O 0 0 fixed
        coincident A O
        symmetric B A l
        symmetric C A m
        symmetric n l m
        point D 4.03 0.01
        coincident B D
        symmetric D C n
        evaluate
        expect-solved
        expect C 8 0
    )");
}

// left and right are about 6.2 apart, and two separate points have a single mirror, so first and
// second must be one. A line square to two parallel mirrors would be its own image in both and
// prove nothing; left_line is drawn about 3.5 degrees off that.
TEST(degenerate_figures, lines_drawn_nearly_across_two_mirrors_that_are_one) {
    expect_to_pass(R"(
        # The two mirrors are one because of the points. The lines look as if they ran across both, but need not.
        line  first 0.008 0.012 0.5008 0.8678
        line  second 0 0.019 0.4985 0.867
        line  direction -2.433 3.214 -0.0599 0.9982 fixed
        point anchor -2.5 4.33 fixed
        point image 5.01 -0.009
        point left -2.36 2.116
        point right 2.987 -1.01
        line  left_line -1.553 3.705 -0.8351 0.5528
        line  right_line 4.011 0.504 0.894 -0.4454
        parallel second first
        symmetric right_line left_line second
        symmetric left_line right_line first
        symmetric left right second
        symmetric left right first
        symmetric image anchor first
        coincident image right_line
        angle first direction 33.434948822922
        evaluate
        expect-solved
        expect-status right_line 11
    )");
}

// The shelf rises by 8e-8 for each unit, so strictly it is 5 above the floor at x = 0 alone. At x
// = 2 it is off by 1.6e-7, which has to count as met, or P would run off to x = 0.
TEST(degenerate_figures, point_at_a_distance_that_its_line_has_anyway) {
    expect_to_pass(R"(
        # A line may run askew by so much when it follows from places a few steps apart. It crosses nothing for that.
        line  floor 0 0 1 0 fixed
        line  shelf 0 5 1 8e-8 fixed
        point P 2 5.001
        point far_left -7 -7 fixed
        point far_right 7 7 fixed
        coincident P shelf
        distance P floor 5
        evaluate
        expect-near P 2 5 0.01
    )");
}

// The point keeps one freedom and is halfway between two sides, and between two corners on them.
TEST(degenerate_figures, halfway_between_parallels_and_between_points_on_them) {
    // midpoint asks for equal distances here: M ends at (1, 0), the root of 13 from both A and B,
    // not at (-2, 0). Both statements therefore demand y = 0, and M keeps its x.
    expect_to_pass(R"(
        line top 4 2 1 0 fixed
        line bottom -4 -2 1 0 fixed
        point A -2 2 fixed
        point B -2 -2 fixed
        point M 1 0.5
        midpoint top bottom M
        midpoint A B M
        evaluate
        expect-solved
        expect M 1 0
    )");
}

// A point is held at the ends of both curves, so they touch there, whether or not the tangency is held too.
TEST(degenerate_figures, curves_touch_where_a_point_joins_them) {
    // The four texts combine a held and a loose contact on each curve. S is fixed, so P moves from
    // 0.1 to the first control point of S, and C has to follow and turn its end to the slope
    // there.
    for (const char *held : {"help t S 0\nhelp t C 0", "help t S 0 fixed\nhelp t C 0",
                             "help t S 0\nhelp t C 0 fixed", "help t S 0 fixed\nhelp t C 0 fixed"})
        expect_to_pass(std::string(R"(
            bezier S 0 0 2 3 6 4 8 0 fixed
            bezier C 0 0.1 -2 -3.1 -6 -3 -8 0
            set of-C C
            point P 0.1 0
            on-S: coincident P S
            help on-S S 0 fixed
            on-C: coincident P C
            help on-C C 0 fixed
            t: tangent C S
        )") + held + R"(
            evaluate
            expect-solved
            expect P 0 0
            expect-status C 10
        )");
}

// The arc starts at the last control point. That is where it touches the spline, not just beside it.
TEST(degenerate_figures, arc_goes_on_where_a_loose_spline_ends) {
    // The spline ends along the line from Q2 to Q3, drawn as (2.03, -4.01). That is nearly square
    // to the radius (3.57, 1.79), so little has to move when the contact is taken at 1.
    expect_to_pass(R"(
        point Q0 0 0 fixed
        point Q1 2 3 fixed
        point Q2 5.99183 3.98493
        point Q3 8.02019 -0.02607
        spline S 3 Q0 Q1 Q2 Q3
        circle C 11.58622 1.76458 4.01346
        coincident Q3 C
        t: tangent C S
        help t S 1
        evaluate
        expect-solved
    )");
}

// The wall puts the centre at x = 0, so reaching the corner takes an outer radius of about 4 and
// leaves about 2 for the inner circle. The height is not settled, hence the loose expect-near.
TEST(degenerate_figures, circle_whose_size_another_one_follows) {
    expect_to_pass(R"(
        # the inner circle only follows the outer one, which has to grow to reach the corner
        line wall 2 0 0 1 fixed
        point corner 4 0 fixed
        point centre 0 0.01
        circle outer -0.02 0.01 3.99
        circle inner -0.01 0 1.98
        concentric centre outer
        concentric inner outer
        distance centre wall 2
        distance outer inner 2
        coincident corner outer
        evaluate
        expect-solved
        expect-near centre 0 0 0.1
    )");
}

} // namespace
} // namespace sketch_solver::test
