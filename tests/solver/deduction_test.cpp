/*
 * Draws small sketches by hand, a little out of true, runs the editor's constraint search on them
 * and checks what was found, how far the drawing moved and whether it still solves. In the long
 * form of DeduceConstraints the first list holds references that stay put, the second mirror lines
 * or a centre, and the third the geometry to relate. Points made for curve ends are appended to
 * that third list, so sizes are read before a search and indices of drawn parts stay valid after
 * it. These lists count from 1, while the arrays and vectors beside them count from 0.
 */
#include "model/QEBQZEllipseBd.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/QEBQZSet.h"
#include "model/QEBQZSplineBd.h"
#include "tests/solver/host_sketch.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver::testing_host {
namespace {

// Adds a rough outline, two geometry builders and shared tolerances to the host's sketch. The
// tests work on the model directly, so anything drawn in an earlier round of a loop is still there
// in the next unless the test removes it.
class deduction : public host_sketch {
protected:
    /// A step profile, drawn by hand: no two ends meet, no line is quite level or upright.
    void draw_outline() {
        // The corners are 0.1 out of line, which gives slopes of 0.004 at most against an angular
        // tolerance of 0.02. Side 1 rises by 0.13 over 80, for example, which is about 0.0016.
        const QEBQZMathPoint corners[] = {{10, 10},   {90, 10.1}, {90.1, 30},
                                          {50, 30.1}, {49.9, 60}, {10.1, 60.1}};
        // The begin of each side is shifted by (0.02, -0.03) and its end is not, so neighbours
        // miss each other by about 0.036 at every corner, well within the tolerance of 0.2. The
        // remainder brings the sixth side back to the first corner.
        for (int i = 0; i < 6; ++i)
            sides.Append(line(corners[i] + QEBQZMathVector(0.02, -0.03), corners[(i + 1) % 6]));
    }

    // Counts over the whole model, not over one search. Where a drawing or the model itself may
    // already hold members of the type, a test has to take the number first and compare the
    // difference.
    int count(const QEBQZType &type) { return static_cast<int>(members_of(model, type).size()); }

    // Holds after a search and after later changes of size, because it compares the sides with
    // each other and with the axis directions, not with the drawn places.
    void expect_square_and_closed() {
        // The list counts from 1, so i % 6 + 1 gives 2 after 1 and comes back to 1 after 6.
        for (int i = 1; i <= 6; ++i) {
            const QEBQZLineBdH side = sides[i], next = sides[i % 6 + 1];
            const QEBQZMathVector run = side->GetEnd() - side->GetBegin();
            // The outline starts with its bottom side and turns a corner each time, so odd sides
            // have to be level (no run in y) and even ones upright (no run in x).
            EXPECT_NEAR(i % 2 ? run.GetY() : run.GetX(), 0, 1e-6) << i;
            EXPECT_TRUE(is_near(side->GetEnd(), next->GetBegin())) << i;
        }
    }

    /// Searches between `edge` and a profile with a spline on top. Answers the points of the spline.
    std::vector<QEBQZCartesianPointH> search_beside(const QEBQZLineBdH &edge,
                                                    const std::vector<QEBQZMathPoint> &places) {
        // The handles are returned in the order of the places, so that a test can ask for the
        // first, the last or an inner point after the search.
        std::vector<QEBQZCartesianPointH> controls;
        QEBQZSplineBdH top;
        top.Create(model);
        QEBListValQEBQZGeometryH drawn{top};
        for (const QEBQZMathPoint &place : places) {
            controls.push_back(point(place.GetX(), place.GetY()));
            top->Append(controls.back(), {}, 0, nullptr);
            drawn.Append(controls.back());
        }
        // The curve is computed once, after its last point has been appended and before the search
        // sees it. A point added later would need another call.
        top->Compute();
        // Two sides drop from the first and last points to y = -14 and share those points with the
        // spline. Moving an end of the spline therefore moves a side too, as in a real profile.
        for (const QEBQZCartesianPointH &corner : {controls.front(), controls.back()})
            drawn.Append(side(corner, point(corner->GetPoint().GetX(), -14)));
        // Three times as wide as the fixture's 0.2, so that inner points of the spline lying up to
        // 0.6 beside the edge become candidates as well. The tests that call this depend on that
        // width.
        const double near = 0.6;
        // The edge goes in as a reference, so the profile has to come to it and not the other way
        // round.
        EXPECT_EQ(editor().DeduceConstraints({edge}, {}, drawn, &near, &angular_tolerance,
                                             DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
                  S_OK);
        return controls;
    }

    // The first Create puts an empty curve into the model, the second ties it to its source. On a
    // full circle a distance of 3 lies outside, so a radius of 22 becomes 25; a negative distance
    // goes to the other side.
    QEBQZOffsetCurveBdH offset(const QEBQZCurveBdH &source, double distance = 3) {
        QEBQZOffsetCurveBdH made;
        made.Create(model);
        EXPECT_EQ(made->Create(source, distance, 1), S_OK);
        return made;
    }

    // Filled by draw_outline and counted from 1: side 1 is the bottom, sides 2 and 6 are the outer
    // uprights. A search that is given this list with DEDUCE_LIMITS also appends its new points to
    // it.
    QEBListValQEBQZGeometryH sides;
    // The first is a distance in the units of the drawing, the second an angle in radians, so 0.02
    // lets a line of length 40 be out of level by about 0.8.
    const double tolerance = 0.2, angular_tolerance = 0.02;
};

// Uses the short form without lists, which searches the drawing as it stands in the model. The
// later change of width shows that the found constraints really carry the shape.
TEST_F(deduction, closes_and_squares_a_rough_outline) {
    draw_outline();
    circle(30, 30, 5);
    // Both numbers are taken after the circle has been drawn, so what it may have brought along is
    // not mistaken for something the search made.
    const int points_before = count(QEBQZCartesianPoint_Type), limits_before = count(QEBQZRelimit_Type);
    EXPECT_EQ(editor().DeduceConstraints(&tolerance, &angular_tolerance), S_OK);
    // Six sides have twelve ends. Two ends share one point at each corner, which leaves six new
    // points but still twelve limits, one for each end. Without joining there would be twelve
    // points.
    EXPECT_EQ(count(QEBQZCartesianPoint_Type) - points_before, 6);
    EXPECT_EQ(count(QEBQZRelimit_Type) - limits_before, 12);

    // Sides 2 and 6 are drawn about 80 apart. Setting their distance to 120 has to stretch side 1,
    // which runs from one to the other, to exactly 120 while the corners stay closed and square.
    double width = 120;
    QEBQZConstraintFactory::Create(model, sides[2], sides[6], NULL_handler, Distance, &width);
    EXPECT_EQ(solve(), S_OK);
    expect_square_and_closed();
    EXPECT_NEAR(QEBQZLineBdH(sides[1])->GetBegin().DistanceTo(QEBQZLineBdH(sides[1])->GetEnd()), 120, 1e-6);
}

TEST_F(deduction, finds_nothing_more_the_second_time) {
    draw_outline();
    // The second call gets the list with the points that the first one appended, so it sees the
    // joined outline with everything already related. A rising count would mean that the search
    // repeats itself or adds what already follows.
    const auto search = [&] {
        EXPECT_EQ(editor().DeduceConstraints({}, {}, sides, &tolerance, &angular_tolerance,
                                             DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
                  S_OK);
        return count(QEBQZConstraint_Type);
    };
    const int found = search();
    EXPECT_EQ(search(), found);
}

TEST_F(deduction, searches_all_that_was_listed_though_a_notice_clears_the_list) {
    draw_outline();
    // The callback is a lambda without captures, so it can reach the list only because the list is
    // static.
    static QEBListValQEBQZGeometryH targets;
    targets = sides;
    // Empties the very list that the caller handed over, while the search is still running. The
    // search must not depend on the caller's list once notices go out.
    QEBQZModel::DeduceConstraintCallback = [](const QEBQZElementH &) { targets = {}; };
    EXPECT_EQ(editor().DeduceConstraints({}, {}, targets, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS),
              S_OK);
    EXPECT_EQ(targets.Size(), 0);
    // All six sides are nearly level or upright, so each gets one parallel constraint, although
    // the list was emptied at the first notice.
    EXPECT_EQ(count(QEBQZParallel_Type), sides.Size());
}

TEST_F(deduction, finds_nothing_within_a_tolerance_that_is_too_fine) {
    draw_outline();
    const int points_before = count(QEBQZCartesianPoint_Type);
    // No distance is as small as -1, so no two ends count as one. The twelve ends keep twelve
    // points of their own, where the usual tolerance gives six.
    const double none = -1;
    EXPECT_EQ(editor().DeduceConstraints(&none, nullptr), S_OK);
    EXPECT_EQ(count(QEBQZCartesianPoint_Type) - points_before, 12);
    EXPECT_EQ(count(QEBQZParallel_Type), 0);

    // The gap between the two lines is 40 wide. DEDUCE_CHAINED joins the end of the first to the
    // begin of the second all the same: 2 lines and 3 points make 5, where four separate ends
    // would make 6.
    QEBListValQEBQZGeometryH chain{line({0, 100}, {10, 100}), line({50, 100}, {60, 110})};
    editor().DeduceConstraints({}, {}, chain, nullptr, nullptr, DEDUCE_LIMITS | DEDUCE_CHAINED);
    EXPECT_EQ(chain.Size(), 5);
}

// Within such a distance or angle every end would match every other and the outline would shrink
// to a point. The call has to refuse before it moves anything.
TEST_F(deduction, refuses_a_tolerance_within_which_everything_is_one) {
    draw_outline();
    // Taken as a plain position before the first call, to compare with after each refusal.
    const QEBQZMathPoint corner = QEBQZLineBdH(sides[1])->GetBegin();
    // Each vast value is tried once as the distance with a normal angle and once as the angle with
    // a normal distance, so either one alone must be enough for a refusal. Infinity is among them.
    for (const double vast : {2e4, 1e300, HUGE_VAL})
        for (const auto &[linear, angular] : {std::pair(vast, angular_tolerance), {tolerance, vast}}) {
            EXPECT_EQ(editor().DeduceConstraints({}, {}, sides, &linear, &angular,
                                                 DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
                      E_INVALIDARG);
            EXPECT_TRUE(is_near(QEBQZLineBdH(sides[1])->GetBegin(), corner));
        }
}

// The main point is that the call returns at all. A search that walks along the curve in steps fit
// for the tolerance would have a length of about 1e15 before it.
TEST_F(deduction, ends_though_a_point_of_a_spline_is_absurdly_far_out) {
    QEBQZSplineBdH spline;
    spline.Create(model);
    // Near 1e15 neighbouring doubles are 0.125 apart, which is almost as coarse as the tolerance
    // of 0.2, so small steps or fine comparisons have little meaning there.
    for (const QEBQZMathPoint &place : {QEBQZMathPoint(1e15, 0), {13, 8}, {-6, -10}, {-10, -18}})
        spline->Append(point(place.GetX(), place.GetY()), {}, 0, nullptr);
    spline->Compute();
    QEBListValQEBQZGeometryH drawn{spline, line({0, 0}, {40, 3})};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
              S_FALSE);
}

TEST_F(deduction, keeps_what_hangs_on_a_point_that_is_lost) {
    // Neither value compares like an ordinary coordinate: NaN is unequal even to itself, and the
    // difference of two infinities is NaN. Both have to be kept from spreading to the line.
    for (const double lost : {double(NAN), HUGE_VAL}) {
        const QEBQZCartesianPointH begin = point(0, 0), end = point(40, 3);
        const QEBQZLineBdH edge = side(begin, end);
        // The line hangs on this point. The solve answers S_FALSE, and the line keeps the place
        // that it had when the point was still at (40, 3).
        end->PutPoint({lost, 3});
        EXPECT_EQ(solve(), S_FALSE);
        QEBListValQEBQZGeometryH drawn{begin, end, edge};
        // The answer is not compared, since what counts is that the line keeps both its ends
        // afterwards.
        editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                   DEDUCE_DIRECTIONS | DEDUCE_PAIRS);
        EXPECT_TRUE(is_near(edge->GetBegin(), {0, 0}));
        EXPECT_TRUE(is_near(edge->GetEnd(), {40, 3}));
        // Takes the lost point out of the model, so that the round with infinity does not start
        // with a NaN left over from the round before.
        end.Erase();
    }
}

TEST_F(deduction, relates_and_dimensions_a_drawing_until_it_is_defined) {
    draw_outline();
    // The centres are 0.05 apart, which asks for concentricity. The rim reaches down to 30 - 19.9
    // = 10.1, less than 0.1 above the bottom side, which asks for a tangency there.
    const QEBQZCircleBdH hole = circle(30, 30, 5), rim = circle(30.05, 30, 19.9);
    QEBListValQEBQZGeometryH targets = sides;
    targets.Append(hole);
    targets.Append(rim);
    // With the axis as a reference and DEDUCE_DIMENSIONS the search has something to measure from,
    // so it can go on until nothing is left free.
    EXPECT_EQ(
        editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, targets, &tolerance, &angular_tolerance,
                                   DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS | DEDUCE_DIMENSIONS),
        S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(hole, rim, Concentricity).IsNull());
    EXPECT_FALSE(QEBQZConstraintIterator::Find(sides[1], rim, Tangency).IsNull());
    expect_all_well_defined();
    EXPECT_TRUE(is_near(hole->GetCenter(), {30, 30}, 0.5));

    // The rim touches side 1 and shares its centre with the hole. A radius of 18 must therefore
    // put the centre of the hole exactly 18 above that side, through two found constraints and one
    // found dimension.
    EXPECT_EQ(change(QEBQZConstraintIterator::Find(rim, Radius), 18), S_OK);
    expect_all_well_defined();
    expect_square_and_closed();
    EXPECT_NEAR(hole->GetCenter().GetY() - QEBQZLineBdH(sides[1])->GetBegin().GetY(), 18, 1e-6);
}

TEST_F(deduction, dimensions_a_drawing_of_any_size_so_that_each_value_can_change) {
    // The first figure is a plate of 140 by 40 with six holes, the second a stepped outline of ten
    // sides without holes. At full size the tolerance is 0.012, so the heights 24.98, 24.98 and
    // 24.99 count as level with each other, while 25.06, 24.95 and 25.02 are too far off.
    const struct {
        std::vector<QEBQZMathVector> corners;
        std::vector<double> hole_heights; ///< nearly in a row
    } figures[] = {
        {{{5, 5}, {145, 5}, {145, 45}, {5, 45}}, {25.06, 24.98, 24.98, 24.99, 24.95, 25.02}},
        {{{3, 3}, {3, 23}, {31, 23}, {31, 19}, {70, 19}, {70, 17}, {98, 17}, {98, 12}, {123, 12}, {123, 3}},
         {}}};
    for (const auto &[corners, hole_heights] : figures)
        for (const double scale : {0.001, 0.01, 1.0}) {
            QEBListValQEBQZGeometryH drawn;
            const QEBQZMathPoint origin(0, 0);
            for (std::size_t i = 0; i < corners.size(); ++i)
                drawn.Append(
                    line(origin + scale * corners[i], origin + scale * corners[(i + 1) % corners.size()]));
            double x = 5;
            // x grows by 20 before it is used, so the holes stand at 25, 45 and so on up to 125,
            // inside the plate that ends at 145.
            for (const double height : hole_heights)
                drawn.Append(circle(scale * (x += 20), scale * height, scale * 4));
            const double near = 0.012 * scale;
            EXPECT_EQ(editor().DeduceConstraints(
                          {model->GetAbsoluteAxis()}, {}, drawn, &near, &angular_tolerance,
                          DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS | DEDUCE_DIMENSIONS),
                      S_OK);
            expect_all_well_defined();
            // Each distance is shortened by 2 percent and then set back, so the next one starts
            // from the drawn size. A dimension that is redundant or contradicts another could not
            // follow such a change.
            for (const QEBQZConstraintH distance : members_of(model, QEBQZDistance_Type)) {
                const double value = distance->GetValue();
                EXPECT_EQ(change(distance, 0.98 * value), S_OK) << value;
                EXPECT_EQ(change(distance, value), S_OK) << value;
            }
            // The editor works on the model, so it is let go before the model is closed. The new
            // model makes every figure and size start empty, as the checks above look at
            // everything in the model.
            open_editor.reset();
            QEBQZCloseModel(model);
            model = QEBQZOpenModel(1500, 1500, nullptr);
        }
}

TEST_F(deduction, leaves_the_references_where_they_are) {
    const QEBQZCartesianPointH left = point(0, 0), right = point(40, 0), top = point(40, 20);
    const QEBQZLineBdH base = side(left, right), wall = side(right, top);
    relate(Parallelism, base, horizontal());
    relate(Parallelism, wall, vertical());
    // The circle reaches down to 0.03 above the base. Either the base could rise or the circle
    // could sink; since the base is a reference, the centre has to go from 5.03 to 5 and the three
    // points of the references stay.
    const QEBQZCircleBdH drawn_by_hand = circle(20, 5.03, 5);
    QEBListValQEBQZGeometryH targets{drawn_by_hand};
    EXPECT_EQ(
        editor().DeduceConstraints({base, wall}, {}, targets, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
        S_OK);
    EXPECT_TRUE(is_near(drawn_by_hand->GetCenter(), {20, 5}));
    EXPECT_TRUE(is_near(left->GetPoint(), {0, 0}));
    EXPECT_TRUE(is_near(top->GetPoint(), {40, 20}));
}

TEST_F(deduction, dimensions_a_slanted_triangle_and_finds_its_mirror_points) {
    // Mirrored on the vertical axis, -20 becomes 20, which is 0.05 from the right corner at 20.05.
    // The top at 7 has no partner, so one symmetry is expected.
    const QEBQZCartesianPointH left = point(-20, 10), right = point(20.05, 10), top = point(7, 40);
    QEBListValQEBQZGeometryH targets{left, right, top, side(left, right), side(right, top), side(top, left)};
    // No flag is set here. Naming a mirror line in the second list is enough to make the search
    // look for symmetric pairs.
    EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {vertical()}, targets, &tolerance,
                                         &angular_tolerance, 0),
              S_OK);
    EXPECT_EQ(count(QEBQZSymmetry_Type), 1);
    // The second search builds on the symmetry found by the first and adds the dimensions that are
    // still needed, without pulling the top more than 0.1 from its drawn place.
    EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, targets, &tolerance,
                                         &angular_tolerance, DEDUCE_REFERENCES_FIRST | DEDUCE_DIMENSIONS),
              S_OK);
    model->MarkForRebuild();
    EXPECT_EQ(solve(), S_OK);
    expect_all_well_defined();
    EXPECT_TRUE(is_near(top->GetPoint(), {7, 40}, 0.1));
}

using closed_paths = std::vector<std::vector<QEBQZMathPoint>>;

// Gives 56 separate walls, 0.24 thick and 4.2 high, in steps of 3.6. With errors of up to 0.003 in
// each coordinate a short side can lean by 0.006 / 0.24 = 0.025, more than the angular tolerance,
// although its long neighbours are nearly upright.
closed_paths thin_walls() {
    closed_paths walls;
    for (double x = 0; x < 200; x += 3.6)
        walls.push_back({{x, 0}, {x + 0.24, 0}, {x + 0.24, 4.2}, {x, 4.2}});
    return walls;
}

// A wheel of twelve teeth as one closed path of 24 points, in which short radial flanks alternate
// with long slanting backs.
closed_paths ratchet() {
    closed_paths wheel(1);
    for (int i = 0; i < 24; ++i) {
        // i / 2 is a whole-number division, so two points in a row share an angle and differ in
        // radius: (42, 0), then (50, 0), then radius 42 again at 30 degrees. A division in
        // floating point would lose the radial flanks.
        const double angle = QEB2PI * (i / 2) / 12, radius = i % 2 ? 50 : 42;
        wheel[0].push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
    return wheel;
}

// Fifty triangles in a row, 2 wide and 1.5 high. Each ends where the next begins, but every
// triangle is a path of its own, so the shared corners are drawn twice and get different errors.
closed_paths girder() {
    closed_paths bays;
    for (int i = 0; i < 50; ++i)
        bays.push_back({{2. * i, 0}, {2. * i + 2, 0}, {2. * i + 1, 1.5}});
    return bays;
}

/// A drawing as it is read from a file: every point is a little beside its place.
struct imported {
    // Handed to the test generator below as the last part of the test's name, so it has to be
    // unique and made of letters, digits and underscores.
    const char *name;
    closed_paths (*paths)();
    // Serves twice: as the tolerance of the search and as the measure for the errors that are put
    // on the points.
    double tolerance;
};

// Joins the drawing helpers of the fixture with the parameter of GoogleTest, which TEST_P needs.
class imported_drawing : public deduction, public testing::WithParamInterface<imported> {};

TEST_P(imported_drawing, stays_where_it_was_drawn_and_holds) {
    const auto [name, paths, linear] = GetParam();
    // A fixed start makes the errors the same in every run, so a failure can be repeated.
    unsigned seed = 7;
    const auto beside = [&](const QEBQZMathPoint &place) {
        const auto error = [&] {
            // The unsigned product wraps round by definition, which keeps the sequence going.
            // Dividing by 2147483648 gives 0 to 2, taking away 1 gives -1 to 1, and the last
            // factor leaves at most a third of the tolerance. Two copies of one corner then differ
            // by at most 2/3 of it in x and in y, about 0.94 of it in all, so they still count as
            // one.
            return ((seed = seed * 1664525u + 1013904223u) / 2147483648.0 - 1) * linear / 3;
        };
        // Two declarators in one statement are evaluated from left to right. As two arguments of
        // one call the order would be open, and the drawing could differ between compilers.
        const double dx = error(), dy = error();
        return place + QEBQZMathVector(dx, dy);
    };
    QEBListValQEBQZGeometryH lines;
    std::vector<std::array<QEBQZMathPoint, 2>> drawn;
    for (std::vector<QEBQZMathPoint> path : paths()) {
        // The points are shifted before any side is drawn, on a copy of the path. Two sides that
        // meet at a corner thus get the same wrong place, and the sides of one path stay closed.
        std::ranges::transform(path, path.begin(), beside);
        for (std::size_t i = 0; i < path.size(); ++i) {
            drawn.push_back({path[i], path[(i + 1) % path.size()]});
            lines.Append(line(drawn.back()[0], drawn.back()[1]));
        }
    }
    // Must be read before the search, which appends its points to the list. The loop below would
    // otherwise take points for lines.
    const int count = lines.Size();
    EXPECT_EQ(editor().DeduceConstraints({}, {}, lines, &linear, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // The list counts from 1 and the remembered ends from 0, hence drawn[i - 1]. Three times the
    // tolerance leaves room for shifts that add up along a row of joined parts.
    for (int i = 1; i <= count; ++i) {
        const QEBQZLineBdH side = lines[i];
        EXPECT_TRUE(is_near(side->GetBegin(), drawn[i - 1][0], 3 * linear)) << i;
        EXPECT_TRUE(is_near(side->GetEnd(), drawn[i - 1][1], 3 * linear)) << i;
    }
    for (const QEBQZElementH &constraint : members_of(model, QEBQZConstraint_Type))
        EXPECT_EQ(constraint->GetDiagnostic(), QEB2DCstDiag::WellDefined);
}

// The ratchet is far larger than the other two in its details, with flanks 8 long, and gets a
// tolerance a hundred times as wide: 0.9 lets each of its points be up to 0.3 off in x and in y.
INSTANTIATE_TEST_SUITE_P(, imported_drawing,
                         testing::Values(imported{"thin_walls", thin_walls, 0.009},
                                         imported{"girder", girder, 0.009},
                                         imported{"ratchet", ratchet, 0.9}),
                         [](const auto &info) { return info.param.name; });

TEST_F(deduction, lets_no_side_vanish_that_is_hardly_longer_than_the_tolerance) {
    // The second and fourth sides are about 4.4 and 4.7 long, while ends up to 3 apart may be
    // joined. Pulling both ends of such a side towards its neighbours could shrink it to nothing.
    // They lean by more than 0.15 from upright, so no axis direction holds them open either.
    const QEBQZMathPoint ends[][2] = {{{0.4, 0.4}, {15.2, 0.6}},  {{15.6, 0.8}, {14.4, 5}},
                                      {{29.6, 83.8}, {14, 84.8}}, {{15.8, 84.8}, {14.2, 89.2}},
                                      {{15.8, 89.8}, {1, 90.4}},  {{0.6, 90.8}, {0.8, 0}}};
    QEBListValQEBQZGeometryH drawn;
    for (const auto &[begin, end] : ends)
        drawn.Append(line(begin, end));
    const double near = 3, angle = 0.15;
    EXPECT_EQ(editor().DeduceConstraints({horizontal(), vertical()}, {}, drawn, &near, &angle,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // Both ends of every side have to stay within the tolerance of where they were drawn, which a
    // collapsed or swung side would miss.
    for (int i = 0; i < 6; ++i) {
        EXPECT_TRUE(is_near(QEBQZLineBdH(drawn[i + 1])->GetBegin(), ends[i][0], near)) << i;
        EXPECT_TRUE(is_near(QEBQZLineBdH(drawn[i + 1])->GetEnd(), ends[i][1], near)) << i;
    }
}

TEST_F(deduction, leaves_a_short_edge_that_is_drawn_to_run_on_from_a_bend) {
    QEBQZCircleBdH bend;
    bend.Create(model);
    // These three points lie on a circle of radius 10 about (42, 10). At (48, 18) the radius runs
    // along (6, 8), at a right angle to the edge's direction (-4, 3), so the edge leaves the bend
    // as a tangent.
    bend->Set3PointsArc({42, 0}, {52, 10}, {48, 18}, 1);
    // Its far end, too, lies near the circle of the bend.
    const QEBQZLineBdH edge = line({48, 18}, {45.2, 20.1});
    // The far end at (45.2, 20.1) is about 10.6 from the centre of the bend, so it is within the
    // tolerance of 1 of the circle as well. The last line goes on in the same direction as the
    // edge. Tying that end to the circle would turn the edge, only 3.5 long, into a chord.
    QEBListValQEBQZGeometryH drawn{line({0, 0}, {42, 0}), bend, edge, line({45.2, 20.1}, {25.2, 35.1})};
    const double near = 1, angle = 0.1;
    EXPECT_EQ(editor().DeduceConstraints({horizontal(), vertical()}, {}, drawn, &near, &angle,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_TRUE(QEBQZConstraintIterator::AreConstrained(bend, edge));
    EXPECT_TRUE(is_near(edge->GetBegin(), {48, 18}));
    EXPECT_TRUE(is_near(edge->GetEnd(), {45.2, 20.1}));
}

TEST_F(deduction, keeps_the_arcs_of_a_flange_whose_circles_nearly_coincide) {
    // Four of the five arcs lie close to a circle of radius 35 about the origin; the second is a
    // small one that runs from outside to the end of the first. Once the four circles are taken
    // for one, nothing in their shape stops an arc from sliding round along it.
    const QEBQZMathPoint places[][3] = {{{35.04, -0.08}, {33.8, 9.09}, {30.37, 17.54}},
                                        {{38.97, 22.52}, {32.18, 24.28}, {30.32, 17.48}},
                                        {{-0.03, 34.99}, {-9.03, 33.87}, {-17.47, 30.33}},
                                        {{-35.06, 0.05}, {-33.82, -8.98}, {-30.22, -17.5}},
                                        {{-0.06, -35.03}, {9.13, -33.83}, {17.5, -30.26}}};
    QEBListValQEBQZGeometryH drawn;
    for (const auto &[begin, middle, end] : places) {
        QEBQZCircleBdH arc;
        arc.Create(model);
        arc->Set3PointsArc(begin, middle, end, 1);
        drawn.Append(arc);
    }
    const double near = 1, angle = 0.1;
    EXPECT_EQ(editor().DeduceConstraints({horizontal(), vertical()}, {}, drawn, &near, &angle,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // Checks begin and end of each arc and not its centre, because a slide along the common circle
    // would leave the centre where it is.
    for (int i = 0; i < 5; ++i) {
        EXPECT_TRUE(is_near(QEBQZCircleBdH(drawn[i + 1])->GetBegin(), places[i][0], 2 * near)) << i;
        EXPECT_TRUE(is_near(QEBQZCircleBdH(drawn[i + 1])->GetEnd(), places[i][2], 2 * near)) << i;
    }
}

TEST_F(deduction, ties_a_line_to_one_of_several_plates_that_stand_in_a_row) {
    // The line lies at height 5 to the left of the plates, so it is in line with all three edges
    // at once. One tie to them is expected to do, and the plates, being references, must not be
    // drawn into one line for its sake.
    QEBListValQEBQZGeometryH plates, drawn{line({-30, 5}, {-20, 5})};
    std::vector<QEBQZCartesianPointH> corners;
    for (const double x : {0.0, 20.0, 40.0}) {
        // The right corners lie at 5, 5.02 and 5.04, so the edges are close to one line but not
        // quite on it.
        const QEBQZCartesianPointH left = point(x, 5), right = point(x + 10, 5 + x / 1000);
        const QEBQZLineBdH edge = side(left, right);
        QEBQZConstraintFactory::Create(model, edge, NULL_handler, NULL_handler, Length, nullptr);
        for (const QEBQZGeometryH &part : {QEBQZGeometryH(left), QEBQZGeometryH(right), QEBQZGeometryH(edge)})
            plates.Append(part);
        corners.insert(corners.end(), {left, right});
    }
    EXPECT_EQ(editor().DeduceConstraints(plates, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
              S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(drawn[1], Coincidence).IsNull());
    // i / 2 picks the plate and i % 2 its left or right corner. For i = 5 this gives x = 40 + 10
    // and y = 5 + 0.04, the right corner of the last plate as it was drawn.
    for (std::size_t i = 0; i < corners.size(); ++i)
        EXPECT_TRUE(
            is_near(corners[i]->GetPoint(), {20. * (i / 2) + 10 * (i % 2), 5 + (i % 2 ? 0.02 * (i / 2) : 0)}))
            << i;
}

TEST_F(deduction, levels_a_line_only_if_the_ellipse_at_its_end_can_follow) {
    for (const bool can_follow : {true, false}) {
        // The two rounds share one model and the short form searches all of it, so the second
        // drawing is put 40 higher, out of reach of the first.
        const double y = can_follow ? 20 : 60;
        QEBQZEllipseBdH oval;
        oval.Create(model);
        oval->Create({40, y}, 15, 8, {1, 0});
        const QEBQZCartesianPointH centre = point(40, y), pin = point(90, y + 0.05);
        relate(Concentricity, oval, centre);
        relate(Reference, pin);
        // The pin is fixed in both rounds. With the ellipse fixed too, the line between them
        // cannot become level, and the search has to leave it out rather than make the sketch
        // unsolvable.
        if (!can_follow)
            relate(Reference, oval);
        side(centre, pin);
        EXPECT_EQ(editor().DeduceConstraints(&tolerance, &angular_tolerance), S_OK);
        EXPECT_EQ(solve(), S_OK);
        // A free ellipse is carried up by 0.05 to the height of the pin, through the centre point
        // that it shares with the line. A fixed one keeps its centre, and the line keeps its slope
        // of 0.001.
        EXPECT_TRUE(is_near(centre->GetPoint(), {40, can_follow ? y + 0.05 : y}, 1e-3));
    }
}

TEST_F(deduction, leaves_the_points_inside_a_spline_off_the_edges_of_others) {
    // The inner points lie 0.35, 0.37 and 0.39 beside the height of the edge, within the 0.6 of
    // the search, but far beyond its end at x = 13. Being near the continuation of an edge is not
    // enough for them, and the ends of the spline are 6 away.
    const QEBQZLineBdH edge = side(point(13, 45), point(0, 45));
    search_beside(edge, {{138, 51}, {157.8, 45.35}, {177.6, 45.37}, {217.2, 44.61}, {237, 51}});
    EXPECT_EQ(count(QEBQZCoincident_Type), 0);
}

TEST_F(deduction, lines_a_spline_up_with_an_edge_without_flattening_it) {
    const QEBQZLineBdH edge = side(point(30, 45), point(0, 45));
    // Both ends are 0.1 from the height of the edge and come down or up to it. The second point is
    // just 0.2 off and so a candidate too, while the third at 43.5 is 1.5 away.
    const auto controls = search_beside(edge, {{60, 45.1}, {71, 45.2}, {82, 43.5}, {93, 44.9}});
    EXPECT_NEAR(controls.front()->GetPoint().GetY(), 45, 1e-6);
    EXPECT_NEAR(controls.back()->GetPoint().GetY(), 45, 1e-6);
    // If the inner points were tied to the edge as well, this dip would be pulled out of shape. It
    // has to stay within the fixture's 0.2, which is tighter than the search itself.
    EXPECT_TRUE(is_near(controls[2]->GetPoint(), {82, 43.5}, tolerance));
}

TEST_F(deduction, lets_a_hump_touch_the_edge_that_it_goes_on_from) {
    const QEBQZLineBdH edge = side(point(0, 45), point(30, 45));
    // The hump starts at the end of the edge and comes back to height 45 at x = 46, and four of
    // its inner points are within 0.6 of that height. Still one tangency is expected, not a
    // further one where the curve comes back.
    search_beside(edge, {{30, 45}, {32, 44.98}, {34, 45.1}, {38, 46}, {42, 45.1}, {44, 44.98}, {46, 45}});
    EXPECT_EQ(count(QEBQZTangent_Type), 1);
}

TEST_F(deduction, levels_a_line_and_leaves_it_off_the_points_of_the_spline_that_goes_on_from_it) {
    // Line and spline share this very point, so they are joined before the search starts.
    const QEBQZCartesianPointH joint = point(20, 10);
    const QEBQZLineBdH line = side(point(0, 10.05), joint);
    QEBQZSplineBdH bend;
    bend.Create(model);
    QEBListValQEBQZGeometryH drawn{line, bend, joint};
    bend->Append(joint, {}, 0, nullptr);
    // The first of these is 0.1 above the level of the joint, within the tolerance, but beyond the
    // end of the line. The line should become level without being tied to it.
    for (const QEBQZCartesianPointH &control : {point(22, 10.1), point(26, 11), point(30, 13)}) {
        bend->Append(control, {}, 0, nullptr);
        drawn.Append(control);
    }
    bend->Compute();
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_NEAR(line->GetBegin().GetY(), line->GetEnd().GetY(), 1e-6);
    EXPECT_EQ(count(QEBQZCoincident_Type), 0);
}

TEST_F(deduction, lets_the_line_on_top_of_an_arch_touch_no_other) {
    QEBListValQEBQZGeometryH drawn;
    for (const double x : {0.0, 50.0, 100.0}) {
        QEBQZSplineBdH arch;
        arch.Create(model);
        for (const QEBQZMathPoint place : {QEBQZMathPoint(x, 0), {x + 15, 10}, {x + 30, 0}}) {
            // Every control point of the arches is fixed, so a further contact could only add what
            // is already settled or contradict it.
            const QEBQZCartesianPointH control = point(place.GetX(), place.GetY());
            relate(Reference, control);
            // Stays a null handle for the two feet. At the crown the line is passed along with the
            // point, so spline and line are bound to each other there when the arch is built.
            QEBQZLineBdH top;
            if (place.GetY() > 0) {
                top = line(place, place + QEBQZMathVector(5, 0));
                drawn.Append(top);
            }
            // The three crowns are at height 10, so each top line, if it were endless, would touch
            // the other two arches as well. The search may neither make those contacts nor repeat
            // the one that an arch has with its own line.
            arch->Append(control, top, 0, nullptr);
        }
        arch->Compute();
        drawn.Append(arch);
    }
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, nullptr, nullptr,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    for (const QEBQZConstraintH constraint : members_of(model, QEBQZConstraint_Type))
        EXPECT_NE(constraint->GetCstType(), Tangency);
}

TEST_F(deduction, keeps_a_drawing_sound_that_cannot_take_all_contacts) {
    // A lid that turns about its hinge lies on one bump at most.
    const QEBQZCartesianPointH hinge = point(0, 10), tip = point(120, 10);
    // The hinge is fixed and the length is given, which leaves the lid a single freedom: to turn.
    // One contact uses it up.
    relate(Reference, hinge);
    dimension(Distance, 120, hinge, tip);
    QEBListValQEBQZGeometryH drawn{side(hinge, tip)};
    // The crowns at 10, 9.9 and 10.05 are all within the tolerance of the lid, so each contact
    // looks right by itself. The bumps are fixed, so the contacts cannot hold together.
    for (const auto &[x, height] : {std::pair(20.0, 10.0), {50, 9.9}, {80, 10.05}}) {
        QEBQZSplineBdH bump;
        bump.Create(model);
        for (const QEBQZMathPoint place : {QEBQZMathPoint(x, 0), {x + 10, height}, {x + 20, 0}}) {
            const QEBQZCartesianPointH control = point(place.GetX(), place.GetY());
            relate(Reference, control);
            bump->Append(control, {}, 0, nullptr);
        }
        bump->Compute();
        drawn.Append(bump);
    }
    // The drawing has to be solvable before the search, or the diagnostics below would say nothing
    // about what the search added.
    ASSERT_EQ(solve(), S_OK);
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS), S_OK);
    // Covers given and found constraints alike: a contact too many would show as a bad diagnostic
    // on itself or on one of the others.
    for (const QEBQZConstraintH constraint : members_of(model, QEBQZConstraint_Type))
        EXPECT_EQ(constraint->GetDiagnostic(), QEB2DCstDiag::WellDefined) << int(constraint->GetCstType());
}

TEST_F(deduction, leads_a_spline_through_holes_and_along_a_line) {
    QEBQZSplineBdH cable;
    cable.Create(model);
    QEBListValQEBQZGeometryH drawn{cable};
    // The second and third points lie at the centres of the two circles drawn below, 0.05 off and
    // exactly. These are the two concentric constraints expected in the end.
    for (const QEBQZCartesianPointH &control : {point(3, 3), point(13, 13), point(23, 3), point(33, 13)}) {
        cable->Append(control, {}, 0, nullptr);
        drawn.Append(control);
    }
    QEBQZSplineBdH arch;
    arch.Create(model);
    // The crown at (113, 23) is midway between two feet of equal height and lies on the line at y
    // = 23, which makes the one tangency.
    for (const QEBQZCartesianPointH &control : {point(103, 3), point(113, 23), point(123, 3)}) {
        arch->Append(control, {}, 0, nullptr);
        drawn.Append(control);
    }
    for (const QEBQZSplineBdH &spline : {cable, arch})
        spline->Compute();
    for (const QEBQZGeometryH &other :
         {QEBQZGeometryH(circle(13.05, 13, 4)), QEBQZGeometryH(circle(23, 3, 4)), QEBQZGeometryH(arch),
          QEBQZGeometryH(line({80, 23}, {140, 23}))})
        drawn.Append(other);
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS), S_OK);
    EXPECT_EQ(count(QEBQZConcentric_Type), 2);
    EXPECT_EQ(count(QEBQZTangent_Type), 1);
    EXPECT_TRUE(is_near(arch->GetBegin(), {103, 3}, tolerance));
}

TEST_F(deduction, keeps_a_circle_in_its_place_between_nearly_parallel_edges) {
    // The edge rises by 0.002 over 20, a slope of 0.0001, above the level axis. The circle fits
    // between them with 0.02 to spare. With its radius kept at 9.99 it would have to slide some
    // 200 to the left to touch both, so the radius has to give way.
    const QEBQZLineBdH edge = side(point(40, 19.999), point(60, 20.001));
    QEBListValQEBQZGeometryH drawn{circle(50, 10.01, 9.99)};
    EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis(), edge}, {}, drawn, &tolerance,
                                         &angular_tolerance, DEDUCE_PAIRS),
              S_OK);
    EXPECT_EQ(count(QEBQZTangent_Type), 2);
    EXPECT_TRUE(is_near(QEBQZCircleBdH(drawn[1])->GetCenter(), {50, 10}, tolerance));
}

TEST_F(deduction, leaves_the_corner_that_a_new_line_shares_with_an_edge) {
    const QEBQZCartesianPointH left = point(0, 0.1), corner = point(40, 0), top = point(40.1, 30);
    // The old side is neither a target nor a reference, yet the new line hangs on its corner. Its
    // own slope of 0.0025 must stay, and the new line has to become upright by moving its free end
    // from 40.1 to 40, not the corner.
    side(left, corner);
    QEBListValQEBQZGeometryH drawn{side(corner, top)};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_TRUE(is_at(left, 0, 0.1));
    EXPECT_TRUE(is_at(corner, 40, 0));
    EXPECT_NEAR(top->GetPoint().GetX(), 40, 1e-6);
}

TEST_F(deduction, closes_a_plate_that_has_all_its_dimensions) {
    // The corners run down the left side, along the bottom and up the right side, so three edges
    // are drawn and the top stays open for the line to be searched.
    const QEBQZCartesianPointH corners[] = {point(0, 40), point(0, 0), point(60, 0), point(60, 40)};
    QEBListValQEBQZGeometryH plate, last{line({60, 40}, {0, 40})};
    for (const QEBQZCartesianPointH &corner : corners)
        plate.Append(corner);
    // With both uprights at length 40 the open corners are already at the same height. The top
    // line needs its ends joined, and a further level or length constraint on it would be one too
    // many.
    for (int i = 0; i < 3; ++i) {
        const QEBQZLineBdH edge = side(corners[i], corners[i + 1]);
        relate(Parallelism, edge, i == 1 ? horizontal() : vertical());
        dimension(Length, i == 1 ? 60 : 40, edge);
        plate.Append(edge);
    }
    EXPECT_EQ(editor().DeduceConstraints(plate, {}, last, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // The four corners come first in the list and the edges after them, so plate[6] is the bottom.
    // The change from 60 to 80 must reach the top line, which has no dimension of its own.
    EXPECT_EQ(change(QEBQZConstraintIterator::Find(plate[6], Length), 80), S_OK);
    const QEBQZLineBdH top = last[1];
    EXPECT_NEAR(top->GetBegin().DistanceTo(top->GetEnd()), 80, 1e-6);
}

TEST_F(deduction, joins_the_ends_of_an_arc_that_closes_a_slot) {
    const QEBQZCartesianPointH low = point(40, -5), high = point(40, 5);
    const QEBQZLineBdH lower = side(point(0, -5), low), upper = side(high, point(0, 5));
    const QEBQZCircleBdH end = circle(40, 0, 5);
    // Turns the full circle into the half from -90 to 90 degrees, which begins at (40, -5) on the
    // low point and ends at (40, 5) on the high one.
    end->Create({40, 0}, 5, -QEBPIBY2, QEBPIBY2, {1, 0});
    QEBListValQEBQZGeometryH targets{end};
    EXPECT_EQ(editor().DeduceConstraints({lower, upper, low, high}, {}, targets, &tolerance,
                                         &angular_tolerance, DEDUCE_LIMITS | DEDUCE_PAIRS),
              S_OK);
    QEBQZCartesianPointH begin_point, end_point;
    // The references already have their end points, so the arc gets points of its own that are
    // tied to them. The test asks for the arc's limits first and then for the coincidence with
    // each corner.
    QEBQZConstraintAnalysis::GetLimits(end, begin_point, end_point);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(begin_point, low, Coincidence).IsNull());
    EXPECT_FALSE(QEBQZConstraintIterator::Find(end_point, high, Coincidence).IsNull());
    EXPECT_FALSE(QEBQZConstraintIterator::Find(end, upper, Tangency).IsNull());
}

TEST_F(deduction, ties_parallel_lines_to_the_axis_to_which_one_is_tied) {
    // The second line rises by 0.1 over 30 and is parallel to both the first line and the axis.
    // The tie should go to the axis, which gives one new constraint beside the one given and no
    // chain from line to line.
    const QEBQZLineBdH level = line({0, 10}, {30, 10}), other = line({0, 20}, {30, 20.1});
    relate(Parallelism, level, horizontal());
    QEBListValQEBQZGeometryH targets{level, other};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, targets, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
              S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(horizontal(), other, Parallelism).IsNull());
    EXPECT_EQ(count(QEBQZParallel_Type), 2);
}

TEST_F(deduction, takes_the_origin_for_the_centre_of_a_plate_but_not_for_its_corner) {
    const QEBQZMathPoint ends[][2] = {{{0.006, -0.01}, {50.016, -0.001}},
                                      {{50.017, -0.007}, {49.984, 30.001}},
                                      {{49.99, 30.002}, {0.017, 29.994}},
                                      {{0.002, 30.019}, {0.005, 0.005}}};
    const QEBQZElementH origin = QEBQZAxisH(model->GetAbsoluteAxis())->GetOrigin();
    int found = 0;
    // The plate is about 50 by 30. In the first round its corner lies at the origin, in the second
    // the shift by half its size brings its centre there.
    for (const QEBQZMathVector &corner : {QEBQZMathVector(0, 0), QEBQZMathVector(-25, -15)}) {
        QEBListValQEBQZGeometryH plate;
        for (const auto &[begin, end] : ends)
            plate.Append(line(begin + corner, end + corner));
        EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {origin}, plate, &tolerance,
                                             &angular_tolerance, DEDUCE_PAIRS),
                  S_OK);
        for (int i = 0; i < 4; ++i)
            EXPECT_TRUE(is_near(QEBQZLineBdH(plate[i + 1])->GetBegin(), ends[i][0] + corner, tolerance)) << i;
        // The count covers the model, so the expected number is a running total: 0 after the round
        // with the corner, 2 after the round with the centre.
        EXPECT_EQ(count(QEBQZEquidistantPoint_Type), found);
        found += 2;
    }
}

TEST_F(deduction, lets_a_belt_touch_its_pulley_where_it_ends) {
    const QEBQZCircleBdH pulley = circle(0, 0, 10);
    // The belt begins about 10.04 from the centre, 0.04 off the rim. It has to touch the pulley
    // and also end on it, at the same place, without changing the radius.
    QEBListValQEBQZGeometryH targets{pulley, line({0.03, 10.04}, {40, 10})};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, targets, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(pulley, targets[2], Tangency).IsNull());
    // Entries 1 and 2 are the curves that were put in. The third is the first point appended by
    // the search, the begin of the belt.
    EXPECT_FALSE(QEBQZConstraintIterator::Find(pulley, targets[3], Coincidence).IsNull());
    EXPECT_NEAR(pulley->GetRadius(), 10, 1e-5);
}

TEST_F(deduction, leaves_offsets_to_their_sources) {
    const QEBQZCartesianPointH centre = point(40, 10), joint = point(40, 0);
    const QEBQZLineBdH edge = side(point(0, 0), joint);
    const QEBQZCircleBdH corner = arc({40, 10}, joint, point(50, 10));
    relate(Concentricity, centre, corner);
    relate(Tangency, edge, corner);
    // The second curve is an offset of the first, so its source is itself an offset. Both follow
    // the corner and have no freedom of their own.
    const QEBQZOffsetCurveBdH round = offset(corner), rounder = offset(round);
    const int constraints_before = count(QEBQZConstraint_Type);

    // Of these two only the sketch as a whole can move.
    dimension(Radius, 10, corner);
    QEBListValQEBQZGeometryH rigid{centre, rounder};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, rigid, nullptr, nullptr, DEDUCE_DIMENSIONS), S_OK);
    // The one constraint more is the radius given just above. The search itself must add none,
    // since the centre and the offset already follow the corner.
    EXPECT_EQ(count(QEBQZConstraint_Type), constraints_before + 1);

    const QEBQZOffsetCurveBdH straight = offset(edge);
    QEBListValQEBQZGeometryH drawn{centre, joint, edge, corner, straight, round, rounder};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, nullptr, nullptr,
                                         DEDUCE_LIMITS | DEDUCE_PAIRS | DEDUCE_DIMENSIONS),
              S_OK);
    // Goes through all constraints, the given ones too. The tie of an offset to its source is let
    // through, and so is an empty second element, which a constraint on a single curve has, such
    // as a radius.
    for (const QEBQZConstraintH found : members_of(model, QEBQZConstraint_Type))
        for (const QEBQZElementH &end : {found->GetElem1(), found->GetElem2()})
            EXPECT_TRUE(found->GetCstType() == Dependence || end.IsNull() ||
                        end->Type() != QEBQZOffsetCurveBd_Type);
}

TEST_F(deduction, levels_lines_though_the_axis_has_lost_one_of_its_own) {
    // The protection comes off first, then the upright line of the axis is erased, while the rest
    // of the axis stays.
    vertical()->SetProtection(0);
    vertical().Erase();
    QEBListValQEBQZGeometryH drawn{line({0, 0}, {40, 0.1}), line({50, 0}, {50.1, 40})};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_DIRECTIONS),
              S_OK);
    // Both lines are 0.1 out of true over 40. The first finds the level line of the axis, while
    // the second has lost the one that it would be parallel to, which must not stop the search.
    EXPECT_EQ(count(QEBQZParallel_Type), 1);
}

TEST_F(deduction, takes_what_is_long_for_no_endless_line) {
    QEBQZSplineBdH arch;
    arch.Create(model);
    for (const QEBQZCartesianPointH &control : {point(0, 0), point(6000, 500), point(12000, 0)})
        arch->Append(control, {}, 0, nullptr);
    arch->Compute();
    const QEBQZOffsetCurveBdH beside = offset(arch);
    // The rail is 12000 long and rises by 10, a slope of about 0.0008. Curves of this length still
    // have ends, so the offset must get its limit and the rail its direction.
    const QEBQZLineBdH rail = line({0, -100}, {12000, -90});
    QEBListValQEBQZGeometryH drawn{beside, rail};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS),
              S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(beside, RelimitEnd).IsNull());
    EXPECT_FALSE(QEBQZConstraintIterator::Find(horizontal(), rail, Parallelism).IsNull());
}

TEST_F(deduction, lays_the_axis_of_a_half_ellipse_along_its_base) {
    QEBQZEllipseBdH dome;
    dome.Create(model);
    // The half from 0 to 180 degrees, with its major axis 0.001 out of level. The base is fixed
    // and level at y = 0, so the ellipse has to turn, and turning must not cost it its minor
    // radius.
    dome->Create({0, 0}, 30, 20, 0, QEBPI, QEBQZMathDirection(1, 0.001));
    const QEBQZLineBdH base = line({-50, 0}, {50, 0});
    relate(Reference, base);
    QEBListValQEBQZGeometryH drawn{dome};
    EXPECT_EQ(editor().DeduceConstraints({base}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
              S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(dome, base, Parallelism).IsNull());
    EXPECT_NEAR(dome->GetDirection().GetY(), 0, 1e-9);
    EXPECT_NEAR(dome->GetMinorRadius(), 20, 1e-6);
}

TEST_F(deduction, lets_the_offsets_of_two_holes_touch) {
    // The centres are about 50.03 apart. Each hole has a radius of 22 and an offset 3 further out,
    // so the offsets touch at 25 + 25 = 50, and 0.03 has to be closed.
    const QEBQZCircleBdH left = circle(0, 0, 22), right = circle(30.05, 40, 22);
    const QEBQZOffsetCurveBdH around_left = offset(left), around_right = offset(right);
    QEBListValQEBQZGeometryH drawn{around_left, around_right, left, right};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS), S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(around_left, around_right, Tangency).IsNull());
    // The 6 stands for the two offsets of 3. The radii are read back from the circles, as the gap
    // may be closed by a change of radius as well as by a move.
    EXPECT_NEAR(left->GetCenter().DistanceTo(right->GetCenter()), left->GetRadius() + right->GetRadius() + 6,
                1e-6);
}

TEST_F(deduction, ties_no_offsets_where_their_sources_meet) {
    // They are listed before their sources, which nothing relates yet.
    const QEBQZLineBdH edge = line({0, 0}, {40.05, 0.04});
    const QEBQZCircleBdH corner = circle(0, 0, 0);
    // The arc begins straight below its centre at about (40, 0.07), some 0.06 from the end of the
    // edge at (40.05, 0.04).
    corner->Create({40, 10.05}, 9.98, -QEBPIBY2, 0, {1, 0});
    QEBListValQEBQZGeometryH drawn{offset(edge, -3), offset(corner, -3), edge, corner};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // Once edge and corner touch, their offsets at equal distance touch as a consequence. A
    // tangency between the offsets would say the same twice, so it has to be put off even though
    // they come first in the list.
    EXPECT_TRUE(QEBQZConstraintIterator::Find(drawn[1], drawn[2], Tangency).IsNull());
    EXPECT_FALSE(QEBQZConstraintIterator::Find(edge, corner, Tangency).IsNull());
}

TEST_F(deduction, ties_a_point_of_a_spline_to_the_line_on_which_it_is_drawn) {
    // The fourth lies on what would be the continuation of the line, and the third near the other line.
    const QEBQZCartesianPointH controls[] = {point(0, 10), point(10, 0), point(20, -10), point(30, 0),
                                             point(40, 12)};
    QEBQZSplineBdH wave;
    wave.Create(model);
    QEBListValQEBQZGeometryH drawn{wave};
    for (const QEBQZCartesianPointH &control : controls) {
        wave->Append(control, {}, 0, nullptr);
        drawn.Append(control);
    }
    wave->Compute();
    // The edge ends at x = 20, so the point at x = 10 is on it and the one at x = 30 is 10 beyond
    // its end. The other line passes 0.1 below the point at (20, -10), within the tolerance, and
    // still gets no tie.
    const QEBQZLineBdH edge = line({-10, 0}, {20, 0}), beside = line({0, -10.1}, {20, -10.1});
    drawn.Append(edge);
    drawn.Append(beside);
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS), S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(controls[1], edge, Coincidence).IsNull());
    EXPECT_EQ(count(QEBQZCoincident_Type), 1);
}

TEST_F(deduction, moves_a_rigid_set_as_one) {
    // The holes of a flange are drawn a little off two others, which are as far apart or not quite.
    for (const auto &[apart, radius] : {std::pair(40.0, 5.0), {39.9, 5.0}, {39.95, 3.02}, {39.79, 3.1}}) {
        // Puts each round at a height of its own, since they share one model: 0, 100, 50 and 210
        // for distances of 40, 39.9, 39.95 and 39.79.
        const double y = 1000 * (40 - apart);
        const QEBQZCircleBdH left = circle(0.1, y + 0.05, radius), right = circle(40.1, y + 0.05, radius);
        // From here on the two holes can only move together, 40 apart. When the fixed pair below
        // is 39.9 apart, one of them can be laid on its partner and the other cannot.
        rigid_set({left, right});
        const QEBQZCircleBdH below_left = circle(0, y, 3), below_right = circle(apart, y, 3);
        relate(Reference, below_left);
        relate(Reference, below_right);
        QEBListValQEBQZGeometryH drawn{left, right};
        EXPECT_EQ(editor().DeduceConstraints({below_left, below_right}, {}, drawn, &tolerance,
                                             &angular_tolerance, DEDUCE_PAIRS),
                  S_OK);
        // The set must neither stretch to fit the other pair nor settle between the two. It goes
        // to the left partner, which a shift of 0.1 and 0.05 reaches in every round.
        EXPECT_NEAR(left->GetCenter().DistanceTo(right->GetCenter()), 40, 1e-6);
        EXPECT_TRUE(is_near(left->GetCenter(), {0, y}));
        EXPECT_FALSE(QEBQZConstraintIterator::Find(left, below_left, Concentricity).IsNull());
    }
}

TEST_F(deduction, relates_the_members_of_a_set_that_is_not_active) {
    const QEBQZLineBdH rail = line({0, 0}, {40, 0.1});
    const QEBQZSetH loose = rigid_set({rail});
    // Makes the set inactive, so it no longer holds its member in place and the rail can be
    // levelled like a line outside any set.
    loose->SetUpdateNodes(0);
    QEBListValQEBQZGeometryH drawn{rail};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_NEAR(rail->GetDirection().GetY(), 0, 1e-9);
}

TEST_F(deduction, bends_no_set_whose_lines_are_nearly_level_and_upright) {
    // The first line is 0.4 / 40 = 0.01 out of level and the second is exactly upright. A turn of
    // the whole set can put one of them right, not both.
    const QEBQZLineBdH lower = line({0, 0}, {40, 0.4}), upright = line({60, 0}, {60, 40});
    rigid_set({lower, upright});
    QEBListValQEBQZGeometryH drawn{lower, upright};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // The product of the two drawn runs is 40 * 0 + 0.4 * 40 = 16. It stays 16 under any turn or
    // shift, and would be 0 if both lines had been set true by bending the set.
    EXPECT_NEAR((lower->GetEnd() - lower->GetBegin()) * (upright->GetEnd() - upright->GetBegin()), 16, 1e-6);
    EXPECT_EQ(count(QEBQZParallel_Type), 1); // It levels the whole set.
}

TEST_F(deduction, levels_a_line_together_with_a_loose_ellipse) {
    QEBQZEllipseBdH oval;
    oval.Create(model);
    // The ellipse leans by 0.01 radians, and the line below rises by 0.6 over 60, which is the
    // same slope, so the given parallelism holds from the start.
    oval->Create({0, 100}, 30, 20, QEBQZMathDirection(std::cos(0.01), std::sin(0.01)));
    const QEBQZLineBdH beside = line({-30, 140}, {30, 140.6});
    relate(Parallelism, beside, oval);
    ASSERT_EQ(solve(), S_OK);
    // The ellipse is not among the targets, but it is tied to the line and otherwise free, so
    // levelling the line has to turn both.
    QEBListValQEBQZGeometryH drawn{beside};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_NEAR(beside->GetDirection().GetY(), 0, 1e-9);
    EXPECT_NEAR(oval->GetDirection().GetY(), 0, 1e-9);
}

TEST_F(deduction, contradicts_no_given_angle) {
    QEBQZEllipseBdH leaning;
    leaning.Create(model);
    leaning->Create({0, 100}, 30, 20, QEBQZMathDirection(std::cos(0.01), std::sin(0.01)));
    // This dimension is the difference from the test before: the ellipse is now held at 0.01 from
    // level, and the line with it.
    dimension(Angle, 0.01, horizontal(), leaning);
    const QEBQZLineBdH beside = line({-30, 140}, {30, 140.6});
    relate(Parallelism, beside, leaning);
    ASSERT_EQ(solve(), S_OK);
    QEBListValQEBQZGeometryH drawn{beside};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // The one that was given. Another one to the axis would contradict the angle, so the line
    // stays as it is although it is within the tolerance.
    EXPECT_EQ(count(QEBQZParallel_Type), 1);
}

TEST_F(deduction, keeps_the_radius_of_a_wheel_though_another_would_slide) {
    // The other is to touch two nearly parallel edges.
    const QEBQZLineBdH floor = line({0, 0}, {1100, 0}), lid = line({1000, 20}, {1100, 20.06});
    const QEBQZCircleBdH wheel = circle(50, 10.05, 10), other = circle(1050, 10.01, 9.99);
    QEBListValQEBQZGeometryH drawn{wheel, other};
    EXPECT_EQ(
        editor().DeduceConstraints({floor, lid}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
        S_OK);
    EXPECT_EQ(count(QEBQZTangent_Type), 3);
    // The wheel merely has to sink by 0.05 to reach the floor. What is done to the radius of the
    // other circle must not be done to this one.
    EXPECT_NEAR(wheel->GetRadius(), 10, 1e-6);
    EXPECT_TRUE(is_near(other->GetCenter(), {1050, 10}, tolerance));
}

TEST_F(deduction, levels_a_line_after_another_has_been_set_upright) {
    // Searched one after the other in the same model, each beside the axis. The first result, a
    // line tied to the upright part of the axis, must not keep the second from being tied to the
    // level part.
    QEBListValQEBQZGeometryH upright{line({20, 5}, {20.1, 45})}, level{line({30, 10}, {80, 10.2})};
    for (QEBListValQEBQZGeometryH *drawn : {&upright, &level})
        EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, *drawn, &tolerance,
                                             &angular_tolerance, DEDUCE_PAIRS),
                  S_OK);
    EXPECT_NEAR(QEBQZLineBdH(upright[1])->GetDirection().GetX(), 0, 1e-9);
    EXPECT_NEAR(QEBQZLineBdH(level[1])->GetDirection().GetY(), 0, 1e-9);
}

TEST_F(deduction, lays_a_set_on_its_mirror_line) {
    // Without lean the right line is the exact counterpart of the left one, only 0.1 too far out.
    // With a lean of 0.05 the two cannot be mirror images, so the set can be laid on the line at
    // one height but not over its whole length.
    for (const double lean : {0.0, 0.05}) {
        const QEBQZLineBdH left = line({-20, 0}, {-20, 30}), right = line({20.1 + lean, 0}, {20.1, 30});
        rigid_set({left, right});
        QEBListValQEBQZGeometryH drawn{left, right};
        EXPECT_EQ(
            editor().DeduceConstraints({}, {vertical()}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
            S_OK);
        EXPECT_TRUE(is_near(left->GetBegin(), {-20, 0}, tolerance)) << lean;
        // The upper ends lie at -20 and 20.1. Shifting the set by 0.05 makes their sum 0, while
        // the lower end of the left line stays within the tolerance.
        EXPECT_NEAR(left->GetEnd().GetX() + right->GetEnd().GetX(), 0, 0.001) << lean;
    }
}

TEST_F(deduction, finds_the_mirror_line_of_two_sets_with_open_corners) {
    QEBListValQEBQZGeometryH drawn;
    // Multiplying x by -1 or 1 draws the same half twice as mirror images. In each half the corner
    // is open by 0.05, between (20, 0) and (20.04, -0.03).
    for (const double side : {-1.0, 1.0}) {
        QEBQZSetH half;
        half.Create(model);
        for (const QEBQZLineBdH &edge :
             {line({side * 60, 0.02}, {side * 20, 0}), line({side * 20.04, -0.03}, {side * 20.04, 30})}) {
            half->AddGeometry(edge);
            drawn.Append(edge);
        }
    }
    EXPECT_EQ(editor().DeduceConstraints({}, {vertical()}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_PAIRS),
              S_OK);
    // How many symmetries are needed is left open. Joining the corners and mirroring the halves in
    // one search has to give at least one, and a sketch that still solves.
    EXPECT_GT(count(QEBQZSymmetry_Type), 0);
    EXPECT_EQ(solve(), S_OK);
}

TEST_F(deduction, levels_a_set_beside_the_axis) {
    // The runs (40, 0.36) and (-0.36, 40) are at an exact right angle, so one turn by 0.009 puts
    // both lines true.
    const QEBQZLineBdH lower = line({0, 0}, {40, 0.36}), upright = line({60, 0}, {59.64, 40});
    rigid_set({lower, upright});
    QEBListValQEBQZGeometryH drawn{lower, upright};
    // The second round checks that nothing is added once the set lies on the axis: the numbers
    // after it are the same as after the first.
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, drawn, &tolerance,
                                             &angular_tolerance, DEDUCE_PAIRS),
                  S_OK);
        EXPECT_NEAR(lower->GetDirection().GetY(), 0, 1e-9);
        EXPECT_EQ(count(QEBQZCoincident_Type), 1); // It lies on the axis.
        // Lying on the axis already gives the lower line its direction, and the rigid set gives
        // the upright its own. Any parallel or perpendicular constraint would repeat that.
        EXPECT_EQ(count(QEBQZParallel_Type) + count(QEBQZPerpendicular_Type), 0);
    }
}

TEST_F(deduction, keeps_a_wheel_in_its_place_in_a_channel_that_narrows) {
    const QEBQZLineBdH floor = line({0, 0}, {50, 0}), lid = line({50, 20.05}, {0, 20});
    relate(Reference, floor);
    relate(Reference, lid);
    // The lid is 20.02 above the floor at x = 20, and the rim is 20 across. The set keeps its
    // radius, so it could touch both edges only near x = 0, after sliding 20 to the left. It
    // should take one contact and stay.
    const QEBQZCircleBdH rim = circle(20, 10.04, 10), hub = circle(20, 10.04, 4);
    rigid_set({rim, hub});
    QEBListValQEBQZGeometryH drawn{rim, hub};
    EXPECT_EQ(
        editor().DeduceConstraints({floor, lid}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
        S_OK);
    EXPECT_TRUE(is_near(rim->GetCenter(), {20, 10.04}, tolerance));
    EXPECT_EQ(count(QEBQZTangent_Type), 1);
}

TEST_F(deduction, turns_no_wheel_that_stands_on_a_floor) {
    const QEBQZLineBdH floor = line({-50, 0}, {50, 0});
    relate(Reference, floor);
    const QEBQZCircleBdH rim = circle(0, 10.05, 10), hub = circle(0.03, 10, 4), slit = circle(0, 10, 7);
    // The slit is an arc from 0.5 to 2.5 radians about a centre that is a few hundredths off those
    // of rim and hub. Its ends show whether the set has been turned, which the full circles could
    // not.
    slit->Create({-0.02, 10.03}, 7, 0.5, 2.5, {1, 0});
    const QEBQZMathPoint begin = slit->GetBegin();
    QEBListValQEBQZGeometryH drawn{rim, hub, slit};
    rigid_set(drawn);
    EXPECT_EQ(editor().DeduceConstraints({floor}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
              S_OK);
    // One contact with the floor is right for the rim. The hub and the slit stand well above the
    // floor and must not be used to turn the set.
    EXPECT_EQ(count(QEBQZTangent_Type), 1);
    EXPECT_TRUE(is_near(slit->GetBegin(), begin, tolerance));
}

TEST_F(deduction, says_nothing_more_of_a_rigid_plate_on_the_axis) {
    // The bottom line lies 0.02 above the axis and the other sides are out of true by similar
    // amounts. As the plate is rigid, a few ties fix it, and many more near matches remain that a
    // second search must pass over.
    QEBListValQEBQZGeometryH plate{line({37, 0.02}, {97.01, 0.02}), line({96.98, -0.02}, {96.99, 30.02}),
                                   line({96.98, 29.99}, {36.98, 29.99}), line({36.98, 29.99}, {36.99, 0.01})};
    rigid_set(plate);
    const double near = 0.05;
    const auto search = [&] {
        EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, plate, &near, &angular_tolerance,
                                             DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
                  S_OK);
        return count(QEBQZConstraint_Type);
    };
    const int found = search();
    EXPECT_EQ(search(), found);
}

TEST_F(deduction, bends_no_wave_that_is_drawn_up_to_its_limits) {
    QEBQZSplineBdH wave;
    wave.Create(model);
    QEBListValQEBQZGeometryH drawn{wave};
    // The crests at (5, 5) and (25, -5) lie on the two lines added below. Between its points the
    // curve may go a little beyond them, so making it touch both lines exactly would tempt a
    // solver to shift the points.
    const QEBQZMathPoint places[] = {{0, 0}, {5, 5}, {15, 0}, {25, -5}, {30, 0}};
    for (const QEBQZMathPoint &place : places) {
        const QEBQZCartesianPointH control = point(place.GetX(), place.GetY());
        wave->Append(control, {}, 0, nullptr);
        drawn.Append(control);
    }
    wave->Compute();
    drawn.Append(line({0, 5}, {40, 5}));
    drawn.Append(line({0, -5}, {40, -5}));
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_PAIRS), S_OK);
    // The spline is the first entry and its points follow, so point i is drawn[i + 2].
    for (int i = 0; i < 5; ++i)
        EXPECT_TRUE(is_near(QEBQZCartesianPointH(drawn[i + 2])->GetPoint(), places[i], tolerance)) << i;
}

TEST_F(deduction, keeps_the_arcs_of_a_slot_about_those_of_another) {
    QEBListValQEBQZGeometryH drawn;
    // The same slot is drawn twice, once inside the other. Each fills four places: lower line,
    // upper line, left bend and right bend, so a bend of the outer slot has its counterpart four
    // places on.
    for (const double radius : {12.0, 8.0}) {
        drawn.Append(line({0, -radius}, {40.02, -radius}));
        drawn.Append(line({40, radius}, {0, radius + 0.03}));
        for (const double x : {0.0, 40.0}) {
            const QEBQZCircleBdH bend = circle(x, 0, radius);
            // The left bend runs from 90 to 270 degrees and the right one from -90 to 90, so both
            // bulge outwards.
            const double begin = x > 0 ? -QEBPIBY2 : QEBPIBY2;
            bend->Create({x, 0.02}, radius, begin, begin + QEBPI, {1, 0});
            drawn.Append(bend);
        }
    }
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // Stretches the outer slot from about 40 to 60. The inner one has no dimension of its own and
    // has to follow through the centres that the bends share.
    dimension(Length, 60, drawn[1]);
    EXPECT_EQ(solve(), S_OK);
    for (const int bend : {3, 4})
        EXPECT_TRUE(
            is_near(QEBQZCircleBdH(drawn[bend])->GetCenter(), QEBQZCircleBdH(drawn[bend + 4])->GetCenter()))
            << bend;
}

TEST_F(deduction, leaves_a_round_plate_whose_slit_goes_through_its_hole) {
    QEBListValQEBQZGeometryH drawn;
    const auto draw_arc = [&](double radius, QEBQZMathPoint from, QEBQZMathPoint to) {
        const double begin = std::atan2(from.GetY(), from.GetX()), end = std::atan2(to.GetY(), to.GetX());
        QEBQZCircleBdH arc = circle(0, 0, radius);
        // atan2 answers between -pi and pi. When the end comes out below the begin, a full turn is
        // added so that the arc runs on anticlockwise: the first arc goes from 0.05 to -0.05,
        // which becomes 6.23, nearly the whole circle.
        arc->Create({0, 0}, radius, begin, begin < end ? end : end + QEB2PI, {1, 0});
        drawn.Append(arc);
    };
    const double slit = 0.5, inner = std::sqrt(6), outer = std::sqrt(99.75); // on circles of 2.5 and 10
    draw_arc(10, {outer, slit}, {outer, -slit});
    draw_arc(2.5, {inner, slit}, {-inner, slit});
    draw_arc(2.5, {-inner, -slit}, {inner, -slit});
    // The slit cuts the outer circle on the right, crosses the hole and ends at x = -5. Each of
    // its edges is therefore drawn in two pieces, which lie in one line on either side of the
    // hole.
    for (const double side : {slit, -slit}) {
        drawn.Append(line({inner, side}, {outer, side}));
        drawn.Append(line({-5, side}, {-inner, side}));
    }
    drawn.Append(line({-5, slit}, {-5, -slit}));
    const double near = 0.075, angle = 0.01;
    EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, drawn, &near, &angle,
                                         DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    // The arcs were put in first. All three have to keep the origin as their centre, though the
    // many ends on the slit could each pull them a little aside.
    for (int i = 1; i <= 3; ++i)
        EXPECT_TRUE(is_near(QEBQZCircleBdH(drawn[i])->GetCenter(), {0, 0}, 1e-6)) << i;
}

TEST_F(deduction, joins_the_curves_of_a_set_only_where_they_can_meet) {
    // Base and wall miss each other by about 0.09, and their lines cross near that corner, so this
    // pair of ends can be joined without bending the set.
    const QEBQZLineBdH base = line({0, 0.05}, {40, 0}), wall = line({0.04, -0.03}, {0, 30});
    const QEBQZCircleBdH bend = circle(40, 10, 10);
    // The arc begins at about (40.03, -0.04), near the end of the base, but there the base passes
    // 0.04 above the lowest point of the circle. The two cross about 0.9 to either side, far
    // beyond the tolerance, so these ends must stay apart.
    bend->Create({40.03, 9.96}, 10, -QEBPIBY2, 0, {1, 0});
    QEBListValQEBQZGeometryH drawn{base, wall, bend};
    rigid_set(drawn);
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance, DEDUCE_LIMITS), S_OK);
    // Three curves have six ends. One pair is joined and the others keep points of their own,
    // which appends five.
    EXPECT_EQ(drawn.Size(), 3 + 5);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_near(base->GetBegin(), wall->GetBegin()));
    EXPECT_TRUE(is_near(bend->GetCenter(), {40.03, 9.96}, tolerance));
}

TEST_F(deduction, leaves_the_open_ends_of_a_slanting_slot) {
    const double turn = 0.75;
    // Turns a place given along and across the slot into the sketch. At 0.75 radians, some 43
    // degrees, no side is close to level or upright, so the axis gives no help.
    const auto at = [&](double along, double across) {
        return QEBQZMathPoint(along * std::cos(turn) - across * std::sin(turn),
                              along * std::sin(turn) + across * std::cos(turn));
    };
    const QEBQZLineBdH lower = line(at(0, 0.05), at(40.03, 0.02)), upper = line(at(39.98, 19.96), at(0, 20));
    const QEBQZCircleBdH bend = circle(40, 10, 10);
    // The bend ends at 0 and 20 across the slot, while the lines arrive at 0.02 and 19.96. In the
    // rigid set the lines meet its circle about 0.6 and 0.9 from their drawn ends, too far to move
    // them there.
    bend->Create(at(40, 10), 10, turn - QEBPIBY2, turn + QEBPIBY2, {1, 0});
    QEBListValQEBQZGeometryH drawn{lower, upper, bend};
    rigid_set(drawn);
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_near(lower->GetEnd(), at(40.03, 0.02), tolerance));
    EXPECT_TRUE(is_near(upper->GetBegin(), at(39.98, 19.96), tolerance));
}

TEST_F(deduction, lays_rigid_plates_side_by_side) {
    // The first round draws plates that fit exactly, the second leaves a gap of 0.05 between them
    // and makes the second plate 0.05 higher.
    for (const bool by_hand : {false, true}) {
        QEBListValQEBQZGeometryH drawn;
        // With points, corner i ends one side and begins the next, and the points go into the set
        // ahead of the sides. Without them four loose lines are drawn whose ends the search has to
        // join itself.
        const auto add_plate = [&](const std::vector<QEBQZMathPoint> &corners, bool with_points) {
            std::vector<QEBQZCartesianPointH> points;
            QEBListValQEBQZGeometryH members;
            for (const QEBQZMathPoint &corner : corners)
                if (with_points)
                    members.Append(points.emplace_back(point(corner.GetX(), corner.GetY())));
            for (std::size_t i = 0; i < corners.size(); ++i) {
                const std::size_t next = (i + 1) % corners.size();
                members.Append(with_points ? side(points[i], points[next]) : line(corners[i], corners[next]));
            }
            QEBQZSetH plate;
            plate.Create(model);
            for (const QEBQZGeometryH &member : members) {
                plate->AddGeometry(member);
                drawn.Append(member);
            }
        };
        const double off = by_hand ? 0.05 : 0, y = by_hand ? 100 : 0;
        add_plate({{0, y}, {50, y}, {50, y + 30}, {0, y + 30}}, true);
        add_plate({{50 + off, y}, {100, y}, {100, y + 30 + off}, {50 + off, y + 30 + off}}, false);
        EXPECT_EQ(solve(), S_OK);
        EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                             DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
                  S_OK);
        EXPECT_EQ(solve(), S_OK);
        // The first plate fills places 1 to 4 with points and 5 to 8 with sides, the second 9 to
        // 12 with lines. So 6 is the right side of the first, 12 the left side of the second and
        // 10 its far side.
        const QEBQZLineBdH wall = drawn[6], joined = drawn[12], far = drawn[10];
        // The second plate's left side is drawn downwards, so it ends at the lower corner where
        // the wall begins. The upper corners may differ by 0.05 in height, so for them just x is
        // compared.
        EXPECT_TRUE(is_near(joined->GetEnd(), wall->GetBegin())) << by_hand;
        EXPECT_NEAR(joined->GetBegin().GetX(), wall->GetEnd().GetX(), 1e-6) << by_hand;
        EXPECT_TRUE(is_near(far->GetBegin(), {100, y}, tolerance)) << by_hand;
    }
}

TEST_F(deduction, turns_no_fixed_set_that_lies_beside_an_ellipse) {
    QEBQZEllipseBdH oval;
    oval.Create(model);
    oval->Create({25, 15}, 25, 15, {1, -0.002});
    const QEBQZLineBdH wall = line({50, 30}, {50.04, 0}), floor = line({50.04, 0}, {100, 0.07});
    // Fixing the wall fixes the set, and the floor with it. The floor is a target and nearly
    // level, as is the line below the ellipse, but neither may turn the set.
    relate(Reference, wall);
    rigid_set({wall, floor});
    EXPECT_EQ(solve(), S_OK);
    QEBListValQEBQZGeometryH drawn{oval, line({0, 0}, {50, -0.1}), floor, wall};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, drawn, &tolerance, &angular_tolerance,
                                         DEDUCE_DIRECTIONS | DEDUCE_PAIRS),
              S_OK);
    EXPECT_EQ(solve(), S_OK);
    // The far end would show even a small turn: levelling the floor would move it by 0.07.
    EXPECT_TRUE(is_near(floor->GetEnd(), {100, 0.07}));
}

TEST_F(deduction, goes_on_from_the_end_of_a_line_that_has_its_end_points) {
    const QEBQZCartesianPointH end = point(0, 30);
    // The second line begins where the first ends, but on its own, without a point. The search has
    // to use the end point that is already there as its limit and not make another in the same
    // place.
    const QEBQZLineBdH first = side(point(0, 0), end), next = line({0, 30}, {25, 30});
    QEBListValQEBQZGeometryH chain{first, next};
    EXPECT_EQ(editor().DeduceConstraints({}, {}, chain, &tolerance, &angular_tolerance,
                                         DEDUCE_LIMITS | DEDUCE_CHAINED),
              S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(next, end, RelimitBegin).IsNull());
}

} // namespace
} // namespace sketch_solver::testing_host
