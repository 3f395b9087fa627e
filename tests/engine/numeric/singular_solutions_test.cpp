// Sketches whose equations are dependent all along their solutions. They are no sketch files, since those are
// also dragged about and have their freedoms counted, which takes a regular solution.

#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <sstream>

namespace sketch_solver::test {
namespace {

std::string failure_of(const char *statements) {
    std::istringstream text(statements);
    const std::optional<sketch_failure> failure = sketch_runner(text).run_and_close();
    return failure ? failure->reason : "";
}

// The rows only just hold when the descent ends, and the distance that was pruned must hold too.
TEST(a_singular_solution, is_refined_until_what_it_implies_holds) {
    EXPECT_EQ(failure_of(R"(
        point p0 0 0 fixed
        point p3 0.00322 4.07569
        point p5 2.00153 4.08894
        line l1 0.0166 0.00182 1.00183 -0.00088
        point p4 2.01513 -0.00811
        line l2 0 0 0 1 fixed
        equal_distance p0 p4 p3 p5
        perpendicular l1 l2
        coincident p4 l1
        coincident p3 l2
        coincident l1 p0
        equal_distance p5 l1 l1 p3
        equal_distance p4 l2 l2 p5
        evaluate
        expect-solved
    )"),
              "");
}

// `p7` lies where `l9` touches `c5`. The solution that only just holds has its error spread over all rows,
// and the first step from there gathers it in the one with the double root, which then exceeds the
// resolution.
TEST(a_singular_solution, is_refined_though_one_row_holds_less_well_at_first) {
    EXPECT_EQ(failure_of(R"(
        point p4 4.01091 -0.01319
        line l9 3.00324 0.9814 0.99896 -0.00064
        circle c0 -0.01608 0.00255 0.99969
        line l8 3 -1 1 0 fixed
        point p1 0.98966 -0.01281
        circle c5 5.98751 0.00972 0.99466
        circle c2 2 0 1 fixed
        point p6 5.99358 -0.01315
        circle c3 4.01643 0.00418 1.01555
        point p7 5.99756 1.00681
        coincident l9 p7
        distance p1 p4 3
        midpoint l8 l9 p6
        distance p1 l8 1
        midpoint l8 l9 p4
        concentric p6 c5
        tangent l9 c0
        coincident c0 p1
        parallel l9 l8
        equal_radius c3 c5
        equal_radius c0 c2
        concentric c3 p4
        equal_distance p6 c3 c2 p4
        midpoint l9 l8 p1
        equal_radius c2 c3
        equal_distance c5 c0 p1 c5
        coincident c5 p7
        evaluate
        expect-solved
        expect-near p4 4 0 0.1
    )"),
              "");
}

// A circle of a known radius that has two distances from one centre can still go round it.
TEST(a_singular_solution, leaves_free_what_its_equations_repeat) {
    EXPECT_EQ(failure_of(R"(
        circle outer -4 0 4 fixed
        circle inner -4 0 2 fixed
        circle loose 1.98206 -0.00764 1.98675
        equal_distance inner loose outer inner
        tangent outer loose
        equal_radius loose inner
        evaluate
        expect-solved
        expect-status loose 11
    )"),
              "");
}

// A trial solve that failed would show no freedom.
TEST(a_singular_solution, is_kept_when_newton_runs_away_from_it) {
    EXPECT_EQ(failure_of(R"(
        line l2 0 4.363636363636363 1 0 fixed
        point p1 0 4.363636363636363
        point p4 3.090909090909091 4.363636363636363 fixed
        point p0 0 0
        line l5 3.090909090909091 4.363636363636363 0 1
        coincident p1 l2
        coincident l5 p4
        equal_distance p1 p0 p0 l2
        distance p0 p4 5.347433152673724
        equal_distance p0 l5 p1 l5
        equal_distance l5 p1 p1 p4
        evaluate
        expect-solved
        expect-status p1 11
    )"),
              "");
}

// The rules find the tangencies of the slot implied, and the equal distances between its corners as well. So
// nothing but the corners themselves can make these hold.
TEST(a_singular_solution, has_exact_contact_points_where_the_tangencies_are_implied) {
    EXPECT_EQ(failure_of(R"(
        point left 0.01605 -0.0124
        point below_left 0.00133 -2.01432
        point above_right 7.2727272727272725 2 fixed
        circle right_end 7.26608 0.00192 2.00115
        point below_right 7.27814 -1.98789
        line top 3.6363636363636362 2 1 0 fixed
        circle left_end 0.00356 -0.01644 2.00524
        line bottom 3.65366 -1.9933 0.99893 0.00092
        point right 7.2727272727272725 0 fixed
        point above_left -0.00832 1.98892
        equal_distance below_left right_end left_end above_right
        coincident above_left left_end
        coincident bottom below_left
        coincident below_right bottom
        midpoint above_right below_right right
        coincident above_left top
        coincident right_end below_right
        tangent left_end bottom
        concentric left_end left
        equal_radius right_end left_end
        tangent left_end top
        concentric right_end right
        equal_distance below_left below_right left right
        tangent right_end bottom
        tangent right_end top
        equal_distance right left above_left above_right
        midpoint above_left below_left left
        evaluate
        expect-solved
    )"),
              "");
}

// A line through a fixed point of a fixed circle touches it there. Near that double root all holds within the
// resolution, and only the exact direction brings what hangs on it onto the point as well.
TEST(a_singular_solution, has_the_exact_direction_of_a_tangent) {
    EXPECT_EQ(failure_of(R"(
        line l6 3.00584 -3.99589 -0.79855 -0.60196
        line l4 2.00125 1.48052 0.80122 0.59867
        line l3 3.99086 2.99202 0.60152 -0.80084
        point p11 -4.00187 -3.00767
        point p1 0 0 fixed
        circle c0 0 0 5 fixed
        point p2 4 3 fixed
        point p5 2.98369 -3.98203
        line l7 1.51879 -2.01569 0.60053 -0.7983
        coincident l4 p1
        perpendicular l7 l6
        coincident p11 c0
        equal_distance p1 p11 l3 p5
        coincident c0 p5
        coincident p2 l4
        coincident l3 p2
        perpendicular l4 l7
        tangent l6 c0
        coincident p5 l6
        tangent c0 l3
        evaluate
        expect-solved
    )"),
              "");
}

// With their sides parallel, equal legs make the third sides equal. That holds only where the legs point the
// same way, so it must not be left to the others to bring about.
TEST(a_singular_solution, holds_what_was_dropped_as_implied) {
    EXPECT_EQ(failure_of(R"(
        point p13 4.00114 -0.01678
        line l5 0.49774 2.01094 -0.24369 -0.96849
        point p1 0.0069 -0.01186
        point p7 0.01683 6.00003
        line l11 0.5 8 -0.24253562503633297 -0.9701425001453319 fixed
        point p15 -0.0153 6.00439
        point p2 4 0 fixed
        line l9 2.50378 8.01453 -0.59999 0.80085
        line l6 2.01304 5.99585 1.00013 -0.00021
        point p8 4.01091 6.0118
        line l0 2 0 1 0 fixed
        point p12 0.98989 10.01644
        point p14 1.00274 4.01599
        coincident p12 l11
        coincident p15 l6
        parallel l0 l6
        coincident p1 l5
        distance l0 p12 10
        coincident p2 p13
        angle l9 l11 129.0938588862295
        coincident p8 l9
        coincident p8 l6
        coincident l0 p1
        coincident l5 p14
        equal_distance p13 p14 p8 p12
        parallel l5 l11
        coincident p12 l9
        equal_distance p2 p8 p1 p15
        coincident p15 p7
        coincident p7 l11
        equal_distance p14 p1 p12 p15
        equal_distance p1 p2 p7 p8
        evaluate
        expect-solved
    )"),
              "");
}

// Its sides lie equally far from those that are fixed, and a dead centre is near where it has no size. What
// keeps it from shrinking must not depend on the rest.
TEST(a_rhombus_of_open_size, is_not_over_defined) {
    EXPECT_EQ(failure_of(R"(
        line a 0 0 1 0 fixed
        line b 0 0 1 2 fixed
        line c 0 4 1 0.01
        line d 5 0 1 2.02
        point P 2 4
        point Q 7 4.05
        point R 5 0.02
        parallel a c
        parallel b d
        coincident P b
        coincident P c
        coincident Q c
        coincident Q d
        coincident R d
        coincident R a
        equal_distance P Q Q R
        evaluate
        expect-solved
        expect-near P 2 4 2
    )"),
              "");
}

// The circle about p1 crosses l7 at two places that lie closer together than a nudge reaches. That is no
// freedom of p9.
TEST(a_solution_next_to_another, reads_well_defined) {
    EXPECT_EQ(failure_of(R"(
        line l10 1 5.363636363636363 -0.1832824286167243 -0.9830602989442485
        line l12 2.6363636363636362 7.545454545454545 0.6 0.8
        point p2 6.7272727272727275 0 fixed
        point p6 6.636363636363637 4.363636363636363
        point p8 2 10.727272727272727
        point p1 0 0
        line l7 4.2727272727272725 9.727272727272727 -0.9153150324227656 0.4027386142660169 fixed
        line l0 3.3636363636363638 0 1 0 fixed
        point p5 6.545454545454545 8.727272727272727
        line l4 6.636363636363637 4.363636363636363 -0.020828813681835753 0.999783056728112
        point p3 3.3636363636363638 0
        point p9 4.2727272727272725 9.727272727272727
        angle l4 l10 168.24549988482158
        coincident p8 l10
        coincident l7 p8
        coincident p9 l12
        distance p2 p8 11.72269114168354
        coincident l10 p1
        angle l4 l7 65.0570160831512
        coincident l7 p9
        coincident l0 p1
        distance p9 p1 10.62431329817844
        evaluate
        expect-solved
        expect-status p9 10
    )"),
              "");
}

// In the mirror l2 passes through two places that are all but one, and must not swing about them.
TEST(a_line_through_one_place_twice, keeps_its_direction) {
    std::istringstream text(R"(
        line l2 0.00183 0.00162 9e-05 1.00002
        point p0 0 0 fixed
        point p7 6 0 fixed
        point p5 3 3 fixed
        line l8 5.99841 -0.00024 0.00012 0.99983
        line l6 3 3 1 0 fixed
        coincident l8 p7
        midpoint l8 l2 p5
        coincident p0 l2
        evaluate
        expect-solved
    )");
    sketch_runner runner(text);
    ASSERT_FALSE(runner.run());
    EXPECT_NEAR(runner.drawing().geometries().front().direction.x, 0.0, 0.01);
}

// The axis stands across four edges that are parallel only in the solution. It has its direction from one of
// them, and lies between the points that it mirrors, not where the edges cross.
TEST(a_singular_solution, has_its_cross_axis_near_the_points_that_it_mirrors) {
    EXPECT_EQ(failure_of(R"(
        point end_1 1.02513 6.64159
        point hole_1 -3.92557 0.79311
        line long_axis -0.01522 -0.01105 -0.36208 0.9324
        line edge_1 -3.744733383253501 0.3457367088086878 -0.3630903742918635 0.9317539267942982 fixed
        point end_2 5.2381 -4.19342
        point hole_2 2.3546 3.27096
        point hole_3 3.9127 -0.8148
        line edge_4 -2.51098 -2.78015 0.36475 -0.93373
        line edge_2 2.50801 2.7935 -0.36298 0.93037
        line edge_3 3.73347 -0.34126 0.36268 -0.93242
        line cross_axis -0.01475 -0.01866 0.93222 0.3638
        symmetric hole_1 hole_2 long_axis
        coincident edge_3 hole_3
        coincident end_2 edge_3
        symmetric edge_2 edge_1 long_axis
        perpendicular cross_axis edge_4
        coincident edge_1 hole_1
        symmetric edge_4 edge_3 long_axis
        coincident end_1 edge_2
        symmetric end_2 end_1 cross_axis
        symmetric hole_3 hole_2 cross_axis
        evaluate
        expect-solved
        expect-near end_2 5.24 -4.19 0.2
    )"),
              "");
}

// The line above three circles that touch one another says how far the last one is, but only at these values.
// It must not go to where two nearly equal circles about its centre happen to cross.
TEST(a_singular_solution, is_kept_where_only_the_present_values_repeat_each_other) {
    EXPECT_EQ(failure_of(R"(
        point origin 0 0 fixed
        circle first -0.00603 -0.01978 2.10943
        circle middle 4.16531 0.0172 2.10594
        circle last 8.38033 0.01989 2.09486
        line top 2.98343 2.07539 1.00007 0.00198
        concentric first origin
        radius first 2.090909090909091
        distance middle origin 2.090909090909091
        distance last origin 6.2727272727272725
        tangent middle first
        tangent last middle
        tangent top first
        tangent top middle
        tangent top last
        evaluate
        expect-solved
        expect-near last 8.38 0.02 0.1
    )"),
              "");
}

// How far the circle is from one centre is said twice. Its point on the other circle stays near all the same,
// though the two circles all but cover each other.
TEST(a_singular_solution, is_near_where_a_distance_is_said_twice) {
    EXPECT_EQ(failure_of(R"(
        point middle 0 0 fixed
        point centre 8 0 fixed
        circle hole 8 0 1 fixed
        point end 0.58336 0.81957
        circle loose -0.0149 0.01592 0.99124
        distance middle end 1
        coincident loose end
        a: distance centre loose 7
        b: distance hole loose 6
        evaluate
        expect-solved
        expect-near end 0.58336 0.81957 0.05
        value a 7.02
        evaluate
        expect-status a 6
        expect-status b 6
        value b 6.02
        evaluate
        expect-solved
        expect-near end 0.58336 0.81957 0.1
    )"),
              "");
}

// The rim slides along the floor with the rest. That it is held there twice must not make the ceiling read
// loose.
TEST(a_singular_solution, leaves_a_line_where_it_touches_a_rim_that_is_held_twice) {
    EXPECT_EQ(failure_of(R"(
        circle hole 6 0 2
        line floor 6 2 1 0 fixed
        line ceiling 6 3 1 0
        circle rim 6 0 3
        line side 8 0 0 -1
        line outer 9 0 0 -1
        parallel ceiling floor
        perpendicular floor outer
        tangent side hole
        distance side outer 1
        tangent outer rim
        tangent hole floor
        concentric hole rim
        distance hole outer 1
        tangent ceiling rim
        evaluate
        expect-solved
        expect-free ceiling 0
    )"),
              "");
}

// The distances make `free` lie on `held`. These two are all the points that the cluster has, but it is as
// wide as its lines lie apart, and so `level` does not turn for them.
TEST(a_singular_solution, turns_no_line_through_points_that_are_to_be_one) {
    EXPECT_EQ(failure_of(R"(
        point held 3 -3 fixed
        point free 3.01176 -3.01887
        line  top 0 3 -1 0 fixed
        line  level -0.00567 -2.98324 1.00025 -0.00137
        line  right 2.98216 0.00225 -0.00045 1.00071
        line  left -3.01028 0.00469 -0.00037 -0.99883
        coincident right free
        coincident held level
        coincident level free
        equal_distance left right free top
        equal_distance free left held left
        evaluate
        expect-solved
        expect free 3 -3
        expect-near level 0 -3 0.1
    )"),
              "");
}

// p4 and p6 are equally far from l10, which is nearly parallel to the line l3 that they lie on. That hardly
// holds them together, but it says nothing twice.
TEST(a_nearly_singular_solution, is_not_over_defined) {
    EXPECT_EQ(failure_of(R"(
        point p4 10.36343 4.18318
        line l10 0.18245 3.09256 -0.05861 -0.99826
        point p7 10.2736 2.08916
        point p2 10.18141 0.00189
        line l8 5.36379 5.18132 -0.98046 0.19616
        line l0 5.090909090909091 0 1 0 fixed
        point p12 0.00125 -0.00085
        point p6 10.36183 4.18153
        point p5 10.18288 0.00164
        line l3 10.27127 2.09275 0.04337 0.9989
        point p1 0 0 fixed
        distance l3 p12 10.17220815779697
        coincident p12 p1
        coincident p4 l3
        equal_distance p6 l10 p4 l10
        coincident p7 l3
        coincident l0 p2
        coincident p1 l10
        coincident p6 l3
        angle l8 l10 97.94347181059041
        angle l0 l8 168.6900675259798
        angle l0 l3 87.51044707800085
        coincident p2 p5
        distance p12 p7 10.48335950190973
        distance p4 l0 4.181818181818182
        midpoint p6 p5 p7
        evaluate
        expect-solved
    )"),
              "");
}

// That the two circles stand upright between the parallels is a double root, so the lines between which the
// piece has to fit are parallel to half of the digits only.
TEST(a_singular_solution, fits_a_piece_between_lines_that_are_parallel) {
    EXPECT_EQ(failure_of(R"(
        circle c5 0.01459 2.71612 1.3564
        circle c7 2.7272727272727275 2.7272727272727275 1.3636363636363638 fixed
        line l4 2.99347 1.37215 1.00095 0.00191
        line l9 3 4.090909090909092 1 0 fixed
        circle c0 0.01805 0.00477 1.36062
        distance c0 l9 2.727272727272728
        radius c5 1.3636363636363638
        tangent l4 c0
        radius c0 1.3636363636363638
        tangent c5 l4
        tangent c5 l9
        tangent l4 c7
        tangent c5 c0
        evaluate
        expect-solved
        expect-near c0 0 0 0.1
    )"),
              "");
}

// Of three circles that are one, one has a radius. No two of them may share their unknowns without the third.
TEST(a_singular_solution, brings_equal_circles_together) {
    EXPECT_EQ(failure_of(R"(
        circle c0 0.01656 -0.01981 5.01405
        point p1 0.0193 8e-05
        line l10 2.01398 -1.00007 0.44819 0.89562
        point p4 -3.98331 -2.98789
        circle c3 -0.01473 0.0097 4.99951
        line l5 -2.0126 -3.98407 -0.89538 0.44729
        point p2 -0.005 -4.99224
        point p6 -4 -3 fixed
        circle c8 0.00606 0.01846 4.99176
        radius c8 5
        coincident c3 c8
        coincident p6 p4
        coincident p2 l5
        coincident c0 p2
        coincident l10 p2
        coincident l5 p6
        coincident p4 c3
        equal_distance p4 l10 p1 l5
        concentric c0 p1
        concentric c3 p1
        perpendicular l10 l5
        equal_radius c0 c8
        evaluate
        expect-solved
        expect-near c3 0 0 0.1
    )"),
              "");
}

// Of two circles that are one, a point on both may be anywhere.
TEST(a_singular_solution, keeps_a_point_on_two_circles_that_become_one) {
    EXPECT_EQ(failure_of(R"(
        circle c0 -0.01668 -0.01892 0.98293
        point p18 7.98279 -0.01862
        point p5 0.00456 2.0037
        point p9 -2.01142 -0.01032
        point p7 -0.98819 -0.01342
        circle c12 6.0125 0.01371 2.0164
        point p14 6 2 fixed
        line l8 -2 0 0 1 fixed
        point p11 6.00675 0.00236
        circle c10 6.01913 -0.00523 1.01117
        line l15 6.98603 -0.00887 -0.00118 -0.99958
        circle c1 -0.01083 0.00763 2.00274
        line l2 0.0017 1.01239 1.00063 -0.00062
        line l6 -0.99656 0.00719 -0.00048 0.99892
        line l4 -0.00866 1.98672 1.00132 0.00041
        point p16 6.99537 0.00955
        coincident c12 p14
        concentric p11 c12
        tangent c10 l15
        coincident p9 c1
        equal_distance p18 c10 c0 p9
        symmetric p11 p18 l15
        concentric c10 p11
        tangent l2 c0
        parallel l4 l2
        tangent c1 l4
        perpendicular l2 l6
        tangent c12 l4
        parallel l6 l15
        equal_distance c1 p16 p7 c12
        tangent l2 c10
        equal_distance p11 c0 c1 p16
        coincident c10 p16
        coincident p5 l4
        equal_distance p5 p16 p7 p14
        parallel l8 l15
        coincident l4 p14
        tangent c1 l8
        coincident p7 c0
        radius c0 1
        equal_distance c10 c1 c0 c12
        symmetric p14 p11 l2
        coincident c1 p5
        evaluate
        expect-solved
        expect-near p9 -2 0 0.1
    )"),
              "");
}

// One cluster places `p0` and `p9` at a double root, and so only near to their places. The next one takes
// that over: it is no freedom of `l24`, which keeps halfway between them.
TEST(a_singular_solution, leaves_determined_what_another_cluster_places_from_it) {
    EXPECT_EQ(failure_of(R"(
        line l26 7.509090909090908 2.618181818181818 0.6 0.8
        line l21 5.545454545454545 0 0.6 0.8
        point p22 5.545454545454545 0
        line l14 5.327272727272727 2.618181818181818 0.6 0.8
        point p27 7.509090909090908 2.618181818181818 fixed
        line l24 7.509090909090908 2.618181818181818 1 0
        point p2 0 0
        point p20 5.545454545454545 0
        point p13 5.327272727272727 2.618181818181818
        point p19 5.545454545454545 0
        point p10 3.3636363636363638 0
        line l16 7.290909090909091 5.236363636363636 1 0
        line l12 3.3636363636363638 0 0.6 0.8 fixed
        line l8 3.927272727272727 5.236363636363636 1 0
        point p9 3.927272727272727 5.236363636363636
        line l1 0 0 1 0 fixed
        point p4 1.9636363636363634 2.618181818181818
        line l5 1.9636363636363634 2.618181818181818 1 0
        point p11 3.3636363636363638 0
        point p15 7.290909090909091 5.236363636363636
        line l6 1.9636363636363634 2.618181818181818 0.6 0.8
        point p23 7.509090909090908 2.618181818181818 fixed
        point p18 7.290909090909091 5.236363636363636
        point p28 9.472727272727273 5.236363636363636
        point p7 3.927272727272727 5.236363636363636
        point p0 0 0
        point p25 7.509090909090908 2.618181818181818
        coincident p11 l12
        coincident l16 p28
        coincident l1 p2
        coincident p19 p20
        equal_distance p4 l26 p7 l26
        equal_distance p20 p28 p10 p15
        coincident p4 l5
        coincident p28 l26
        equal_distance p7 p15 p4 p13
        angle l8 l26 53.13010235415598
        equal_distance p19 l16 l1 p9
        coincident p25 p23
        coincident p22 l21
        coincident p25 l21
        coincident p11 p10
        coincident p27 l26
        equal_distance p0 l24 p9 l24
        coincident p13 l5
        coincident l8 p9
        coincident l16 l8
        coincident p25 l24
        coincident p20 p22
        coincident p4 l6
        equal_distance l14 p9 p2 l12
        coincident l14 p13
        equal_distance p27 l1 l5 p18
        coincident p0 p2
        coincident p7 p9
        coincident l1 p11
        coincident l1 p20
        coincident p15 l16
        equal_distance p7 p28 p0 p22
        midpoint p0 p9 p4
        parallel l12 l21
        coincident p18 p15
        equal_distance l14 l26 p15 l21
        evaluate
        expect-solved
        expect-status l24 10
    )"),
              "");
}

// A line and a circle touch where `p7` lies on both. What the dimensions of the circle determine must not
// look loose for that.
TEST(a_singular_solution, leaves_a_circle_determined_that_a_point_touches) {
    EXPECT_EQ(failure_of(R"(
        point p7 -3.98385 3.03159
        point p6 -1.98239 5.02128
        line l3 -3.98814 0.00673 -0.00561 -0.99808
        line l1 4.01693 -0.02142 -0.0067 -1.00154
        point p11 -4.01332 -3.98809
        circle c8 -3.03842 -3.96748 1.00585
        line l0 -0.04005 -5.01266 1.00141 -0.00504
        point p10 -3.0281731586273457 -4.982987790610056 fixed
        circle c4 -1.96749 3.02748 1.98434
        point p5 -1.97908 3.01061
        line l2 0.028220944309788172 4.999920357195929 0.9999840714391858 -0.005644188861957634 fixed
        distance l1 p11 8
        perpendicular l3 l0
        perpendicular l3 l2
        concentric p5 c4
        coincident p11 c8
        coincident l3 p11
        distance p11 p6 9.219544457292889
        tangent c4 l2
        radius c4 2
        distance p11 l2 9
        coincident l3 p7
        distance p5 p10 8.06225774829855
        coincident p7 c4
        coincident c8 p10
        radius c8 1
        tangent c8 l3
        evaluate
        expect-solved
        expect-free c4 0
        expect-free p5 0
    )"),
              "");
}

// Only `p10` can move, on its line. Where `p8` touches its circle and line, one row repeats another, and
// Newton's steps lead from all around to where all is drawn.
TEST(a_singular_solution, has_its_freedom_found_beside_a_contact_point) {
    EXPECT_EQ(failure_of(R"(
        point p1 -0.00695 0.01102
        line l3 4.045454545454546 -2.3636363636363638 1 0 fixed
        point p4 -0.0012 -2.35067
        line l9 4.0395 0.00415 1.00065 -6e-05
        circle c2 8.08202 0.00917 2.37528
        circle c0 0 0 2.3636363636363638 fixed
        point p10 8.0798 -0.01659
        point p5 8.09616 -2.37494
        line l11 4.05197 4e-05 -1e-04 0.99974
        line l6 4.02933 2.35913 0.99895 -0.00119
        point p8 8.09012 2.36026
        tangent l6 c2
        distance l11 c2 1.6818181818181825
        tangent l3 c2
        concentric c0 p1
        coincident p8 c2
        perpendicular l11 l9
        coincident l3 p4
        distance l11 p4 4.045454545454546
        coincident l9 p10
        coincident p8 l6
        equal_radius c2 c0
        distance p4 p5 8.090909090909092
        coincident l9 p1
        tangent c0 l6
        coincident p5 l3
        coincident p4 c0
        coincident p5 c2
        midpoint p5 p8 p10
        evaluate
        expect-solved
        expect-free p10 16
        expect-free p8 0
    )"),
              "");
}

// One row repeats another at the solution. All that the others leave seems to be free, and hardly any of it
// is the one freedom that there is.
TEST(a_singular_solution, has_its_freedom_found_where_that_is_a_small_part_of_what_seems_free) {
    EXPECT_EQ(failure_of(R"(
        point p2 3.27393 -0.00036
        point p6 -1.00106 1.09
        line l12 3.7727272727272725 -0.5454545454545454 -0.6757246285173464 0.7371541402007414 fixed
        line l8 0.81729 -2.04421 0.37158 -0.92866
        point p4 1.63572 4.0917
        point p11 4.27125 -1.08914
        point p1 0 0 fixed
        point p9 1.63584 -4.09075
        line l5 0.31863 2.58891 -0.66027 -0.75097
        line l10 2.95391 -2.58981 0.66031 0.75119
        line l0 1.63806 -0.00143 0.99988 0.00018
        line l3 2.45384 2.04534 -0.37151 0.92831
        coincident l12 p11
        angle l10 l12 83.81906109154957
        coincident l10 p11
        distance p9 l0 4.090909090909091
        equal_distance p1 p6 p11 p2
        coincident l5 p6
        parallel l3 l8
        coincident p1 l8
        coincident l0 p2
        distance p9 p4 8.181818181818182
        coincident p1 l0
        equal_distance p6 p4 p9 p11
        coincident l3 p2
        coincident l10 p9
        coincident p9 l8
        coincident l5 p4
        coincident p4 l3
        parallel l5 l10
        coincident l12 p2
        evaluate
        expect-solved
        expect-free p2 16
        expect-free l3 24
    )"),
              "");
}

// That `top` is level with `held` is a double root, and the cluster ends close to it, where no row quite
// repeats another yet. What is free there cannot be followed by Newton's steps.
TEST(a_nearly_singular_solution, has_its_freedoms_found_beside_a_double_root) {
    EXPECT_EQ(failure_of(R"(
        circle loose 0.01 0 1.98
        point over 5 1.98
        circle hole 4.99 0.01 1.99
        point slider -0.01 -0.01
        line level 2.5 0 1 0 fixed
        point held 0 2 fixed
        point centre 4.99 0.01
        line bottom 2.5 -2.01 1 0
        line upright 0 0 0 1 fixed
        line top 2.5 2.01 1 0
        distance held centre 5.385164807134504
        distance held over 5
        tangent hole top
        concentric centre hole
        parallel top bottom
        coincident held loose
        midpoint top bottom slider
        perpendicular bottom upright
        coincident level slider
        tangent top loose
        coincident hole over
        coincident over top
        tangent bottom hole
        evaluate
        expect-solved
        expect-free slider 16
        expect-free loose 17
    )"),
              "");
}

// That p15 lies on both c12 and l4, which touch, is a double root. It turns the line on which p14 is as far
// from p15 as from p11, and so takes p14 back to where that crosses l13, though there they are one line. What
// the damping leaves of the way must not pass for another solution.
TEST(a_nearly_singular_solution, has_its_freedoms_found_though_the_first_way_leads_back) {
    EXPECT_EQ(failure_of(R"(
        circle c1 0.01158 0.01705 2.01484
        circle c0 -0.00317 0.01702 1.01663
        circle c10 6.01182 -0.00145 1.00278
        line l16 7 0 0 -1 fixed
        point p11 6 0 fixed
        circle c12 5.98954 -0.00111 2.00555
        line l18 7.9845 0.00794 -0.00161 -1.00038
        line l6 -1.01453 0.00061 0.00038 1.00116
        point p15 6.00219 1.9883
        point p19 7.98273 0.00502
        line l2 0.00846 1.01227 1.00161 0.00111
        point p17 7.00653 0.0073
        line l4 -0.00523 1.98698 0.99982 -0.00084
        point p7 -0.98666 0.00415
        point p14 5.99281 1.01022
        line l13 5.98048 0.99991 1.00165 -0.00192
        line l8 -1.9988 -0.0082 0.00089 1.00176
        point p3 -0.00576 1.00881
        parallel l18 l8
        parallel l6 l8
        equal_radius c12 c1
        parallel l4 l2
        coincident p19 l18
        midpoint p11 p15 p14
        distance p17 p3 7.0710678118654755
        coincident c12 p15
        tangent l18 c12
        coincident p14 l13
        coincident c0 p3
        distance p19 c0 7
        equal_radius c0 c10
        tangent c10 l13
        coincident p17 c10
        perpendicular l18 l2
        perpendicular l13 l6
        parallel l6 l16
        concentric c1 c0
        tangent l13 c0
        tangent c1 l4
        distance p14 p7 7.0710678118654755
        coincident l16 p17
        concentric c10 p11
        coincident l2 p3
        concentric c10 c12
        tangent l2 c0
        coincident p15 l4
        coincident p19 c12
        tangent l16 c10
        evaluate
        expect-solved
        expect-free p14 16
    )"),
              "");
}

// What keeps the bisector upright is that both circles and the line between them touch in one place: it
// passes through a point and the centre of a circle, which are drawn all but on one another.
TEST(a_singular_solution, directs_a_line_through_two_points_drawn_as_one) {
    EXPECT_EQ(failure_of(R"(
        line axis 3 0 1 0 fixed
        line above 3 2 1 0
        line below 3 -2 1 0
        point first 0 0
        point second 4 0
        circle held 4 0 3 fixed
        circle left 0 0 2
        circle right 4.001 0 2
        line between 2 0 0 1
        line image 6 0 0 1
        midpoint below above second
        tangent between left
        tangent right image
        tangent right between
        concentric held second
        parallel above axis
        coincident second axis
        midpoint above below first
        tangent right left
        perpendicular above between
        midpoint image between second
        angle below between 90
        coincident first axis
        evaluate
        expect-solved
        expect-near image 6 0 0.1
    )"),
              "");
}

} // namespace
} // namespace sketch_solver::test
