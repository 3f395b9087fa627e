/*
 * Checks the routines that find where lines, circles, chords and bounded curves meet. Random
 * positions are combined with fixed spacings just inside and just outside the tolerances, so the
 * expected count is known while the place varies. The parameters found are put back into both
 * curves, and the resulting points must agree. Parallel, coincident and merely touching curves
 * have cases of their own.
 */
#include "model/analytic_intersections.h"
#include "model/curve_overlaps.h"
#include "tests/support/geometry_test.h"

#include <vector>

namespace {

using namespace sketch_solver;
using intersections = geometry_test;

/// Expects `count` distinct points that lie on both curves.
void expect_common_points(const QEBQZCurveH &first, const double *params1, const QEBQZCurveH &second,
                          const double *params2, int count, double tolerance = 1e-9) {
    // The caller must have asserted count first: a special value such as SAME_CIRCLE is not a
    // number of points, and a wrong count would read past the arrays.
    for (int i = 0; i < count; ++i)
        EXPECT_TRUE(is_near(first->PointAt(params1[i]), second->PointAt(params2[i]), tolerance));
    // Two results must be really different points, not one point reported twice.
    EXPECT_TRUE(count < 2 || !is_near(first->PointAt(params1[0]), first->PointAt(params1[1]), 1e-3));
}

TEST_F(intersections, of_two_lines) {
    int count = 0;
    double param1 = 0, param2 = 0;
    for (int i = 0; i < 50; ++i) {
        // The supports are unbounded, so they meet even where the two random segments do not.
        const QEBQZLineH first = any_segment()->GetSupport(), second = any_segment()->GetSupport();
        EXPECT_EQ(IntersectionLineLine(first, second, count, param1, param2), S_OK);
        ASSERT_EQ(count, 1);
        expect_common_points(first, &param1, second, &param2, count);
    }
    const QEBQZMathDirection slant(3, 4);
    // The lines are parallel but apart, so there is no common point.
    EXPECT_EQ(ProjectPointOnLine({0, 0}, slant, {0, 1}, -slant, param1, param2), 0);
    // On one shared line the point nearest to the origin is chosen, here (0, 0). It lies 5 behind
    // (3, 4) along slant, and 10 ahead of (6, 8) along -slant.
    EXPECT_EQ(ProjectPointOnLine({3, 4}, slant, {6, 8}, -slant, param1, param2), SAME_LINE);
    EXPECT_TRUE(is_near({param1, param2}, {-5, 10}));
    EXPECT_EQ(IntersectionLineLine(NULL_handler, NULL_handler, count, param1, param2), E_INVALIDARG);
}

TEST_F(intersections, of_a_circle_and_a_line) {
    // Clearance is the gap between circle and line, negative when they overlap. Within 1e-4 on
    // either side the line counts as tangent, with one point; deeper there are two.
    const struct {
        double clearance;
        int count;
    } cases[] = {{1.1e-4, 0}, {0.9e-4, 1}, {-0.9e-4, 1}, {-1.1e-4, 2}, {-0.25, 2}};
    for (int i = 0; i < 50; ++i) {
        for (const auto &test : cases) {
            const QEBQZCircleH circle = any_arc()->GetSupport();
            const QEBQZMathDirection along = any_direction();
            const auto line = make<QEBQZLine>();
            // The origin of the line is shifted at random along it, so that the result cannot
            // depend on where the line starts to count.
            line->CreateInfinite(circle->GetCenter() +
                                     (circle->GetRadius() + test.clearance) * along.Normal() +
                                     uniform(-9, 9) * along,
                                 along);
            int count = -1;
            double on_circle[2], on_line[2];
            EXPECT_EQ(IntersectionCirLine(circle, line, count, on_circle, on_line, nullptr),
                      test.count > 0 ? S_OK : S_FALSE);
            ASSERT_EQ(count, test.count);
            // At a contact within the tolerance the two points may be as far apart as the gap
            // itself, so the comparison is looser there.
            expect_common_points(circle, on_circle, line, on_line, count, count == 1 ? 1e-4 : 1e-9);
        }
    }
}

TEST_F(intersections, of_two_circles) {
    // The radii are 5 and 2, so the circles touch from outside at a spacing of 7 and from inside
    // at 3. Half of 1e-4 off still counts as touching, 1e-3 does not. Circles with the same centre
    // but different radii give nothing.
    const struct {
        double spacing;
        int count;
    } cases[] = {{7.001, 0},   {7.00005, 1}, {7, 1},       {6.99995, 1}, {6.999, 2}, {4, 2},
                 {3.00005, 1}, {3, 1},       {2.99995, 1}, {2.999, 0},   {0, 0}};
    int count = -1;
    double params1[2], params2[2];
    for (int i = 0; i < 40; ++i) {
        for (const auto &test : cases) {
            const QEBQZMathPoint center = any_point(), other_center = center + test.spacing * any_direction();
            // Odd rounds swap the radii, so the larger circle comes first as well as second.
            const QEBQZCircleH first = arc(center, i % 2 ? 5 : 2, 0, 1, any_direction())->GetSupport();
            const QEBQZCircleH second = arc(other_center, i % 2 ? 2 : 5, 0, 1, any_direction())->GetSupport();
            EXPECT_EQ(IntersectionCirCir(first, second, count, params1, params2, nullptr),
                      test.count > 0 ? S_OK : S_FALSE);
            ASSERT_EQ(count, test.count) << test.spacing;
            expect_common_points(first, params1, second, params2, count, count == 1 ? 1e-4 : 1e-9);
        }
    }
    const QEBQZCircleH circle = any_arc()->GetSupport();
    // Coincident circles succeed with a special count, so a caller must test for it before using
    // count as a number of points.
    EXPECT_EQ(IntersectionCirCir(circle, circle, count, params1, params2, nullptr), S_OK);
    EXPECT_EQ(count, SAME_CIRCLE);
}

TEST_F(intersections, common_point_lies_inside_the_corner) {
    const QEBQZCurveBdH bottom = segment({16, 0}, {0, 0}), left = segment({0, 0}, {0, 8});
    const double length = 1.5;
    double point[2];
    EXPECT_EQ(EvalCommonPoint(bottom, left, point, nullptr), S_OK);
    // The result is midway between one point on each curve, taken an eighth of its length from the
    // corner: 16 / 8 = 2 and 8 / 8 = 1 give (1, 0.5).
    EXPECT_TRUE(is_near(QEBQZMathPoint(point), {1, 0.5}));
    // The given length caps that distance: 2 becomes 1.5, while 1 stays, which gives (0.75, 0.5).
    EXPECT_EQ(EvalCommonPoint(bottom, left, point, &length), S_OK);
    EXPECT_TRUE(is_near(QEBQZMathPoint(point), {0.75, 0.5}));

    // A clockwise arc that starts at the origin and passes its seam at once.
    const QEBQZCircleBdH round = arc({-10, 0}, 10, 0.1, QEBPI, direction_at(-0.1));
    round->SetSense(-1);
    EXPECT_EQ(EvalCommonPoint(round, bottom, point, &length), S_OK);
    // A distance of 1.5 on radius 10 is an angle of 0.15. The seam at -0.1 is passed after 1, so
    // the parameter has to wrap on the way.
    EXPECT_TRUE(is_near(QEBQZMathPoint(point), 0.5 * (QEBQZMathVector(-8.5, 0) + 10 * direction_at(-0.15))));

    // Curves without a common end have no corner, and a segment without length has no direction to
    // leave the corner in.
    EXPECT_EQ(EvalCommonPoint(bottom, segment({1, 1}, {2, 2}), point, nullptr), E_FAIL);
    EXPECT_EQ(EvalCommonPoint(bottom, segment({0, 0}, {0, 0}), point, nullptr), E_FAIL);
}

TEST_F(intersections, of_two_chords) {
    // The base runs from (0, 0) to (10, 0), with a tolerance of 0.01. A chord that stops 0.01
    // short, or passes 0.01 beyond the end, still crosses; 0.03 short does not. The fifth chord
    // would cross at x = 12, past the end, and the last one shares the line but no stretch.
    const struct {
        QEBQZMathPoint start, end;
        chord_meeting meeting;
        QEBQZMathPoint place{};
    } cases[] = {{{3, -1}, {5, 1}, CHORDS_CROSS, {4, 0}},
                 {{3, 0.01}, {3, 5}, CHORDS_CROSS, {3, 0}},
                 {{10.01, -5}, {10.01, 1}, CHORDS_CROSS, {10, 0}},
                 {{3, 0.03}, {3, 5}, CHORDS_APART},
                 {{9, 3}, {13, -1}, CHORDS_APART},
                 {{12, 0.01}, {8, 0.01}, CHORDS_OVERLAP},
                 {{11, 0}, {12, 0}, CHORDS_APART}};
    // The chord of a segment is the segment itself, so parameters found on the chord can be
    // checked on the curve.
    const auto chord_of = [](const QEBQZCurveBdH &line) {
        curve_chord chord{*line.Get(), line->GetBegin(), line->GetEnd(), {}};
        line->GetParamExtents(&chord.range[0], &chord.range[1]);
        return chord;
    };
    const QEBQZCurveBdH base = segment({0, 0}, {10, 0});
    for (const auto &test : cases) {
        SCOPED_TRACE(&test - cases);
        const QEBQZCurveBdH other = segment(test.start, test.end);
        double params[2];
        ASSERT_EQ(IntersectionSegmentSegment(chord_of(base), chord_of(other), 0.01, params), test.meeting);
        if (test.meeting == CHORDS_CROSS) {
            EXPECT_TRUE(is_near(base->PointAt(params[0]), test.place));
            EXPECT_TRUE(is_near(other->PointAt(params[1]), test.place, 0.02));
        }
    }
}

TEST_F(intersections, common_stretches_of_one_support) {
    const QEBQZCurveH base = segment({0, 0}, {10, 0}), upper = arc({0, 0}, 2, 0, QEBPI);
    // Ends holds pairs of low and high in parameters of the first curve. Touching ends give a
    // stretch of no length, such as 10 to 10. An arc from 3 to 1 passes the seam and shares two
    // stretches with the upper half, 3 to pi and 0 to 1. Where the first curve itself crosses the
    // seam, as from 5 to 2, results follow its range, so 1 becomes 2 pi + 1.
    const struct {
        QEBQZCurveH first, second;
        std::vector<double> ends;
    } cases[] = {{base, segment({6, 0}, {16, 0}), {6, 10}},
                 {base, segment({16, 0}, {6, 0}), {6, 10}},
                 {base, segment({10, 0}, {12, 0}), {10, 10}},
                 {base, segment({15, 0}, {16, 0}), {}},
                 {upper, arc({0, 0}, 2, 0, 1, QEBQZMathJ), {QEBPIBY2, QEBPIBY2 + 1}},
                 {upper, arc({0, 0}, 2, 3, 1), {3, QEBPI, 0, 1}},
                 {upper, arc({0, 0}, 2, QEBPI, QEB2PI), {QEBPI, QEBPI, 0, 0}},
                 {upper, arc({0, 0}, 2, 4, 5), {}},
                 {arc({0, 0}, 2, 5, 2), arc({0, 0}, 2, 1, 3), {QEB2PI + 1, QEB2PI + 2}},
                 {arc({0, 0}, 2), arc({0, 0}, 2), {0, QEB2PI}}};
    for (const auto &test : cases) {
        SCOPED_TRACE(&test - cases);
        double low[2], high[2];
        test.first->GetParamExtents(&low[0], &high[0]);
        test.second->GetParamExtents(&low[1], &high[1]);
        QEBRawColldouble params1, params2;
        EXPECT_EQ(IntersectionCurveCurve(*test.first.Get(), *test.second.Get(), low, high, params1, params2),
                  test.ends.empty() ? S_FALSE : S_OK);
        ASSERT_EQ(params1.Size(), static_cast<int>(test.ends.size()));
        // The collections count from 1, the vector from 0.
        for (int i = 1; i <= params1.Size(); ++i) {
            EXPECT_NEAR(params1[i], test.ends[i - 1], 1e-9);
            EXPECT_TRUE(is_near(test.first->PointAt(params1[i]), test.second->PointAt(params2[i])));
            // The parameters of the second curve must fall in its own range too, not a period away
            // from it.
            EXPECT_TRUE(low[1] - 1e-9 <= params2[i] && params2[i] <= high[1] + 1e-9);
        }
    }
}

} // namespace
