/*
 * Exercises the solver's editor through a test sketch: verdicts on failing constraints, side
 * swaps, membership in the solver, moves and drags, and misuse. Tests draw geometry, relate or
 * dimension it, evaluate, and then check the returned status, the diagnostics and the places. Many
 * first solve the sketch so that a later change starts from a settled state. Drags need a group
 * set beforehand, and their motions are measured from the place where that group was set. The last
 * tests let host callbacks solve, erase or close things while the editor is at work.
 */
#include "model/QEBQZConicCurveBd.h"
#include "tests/solver/host_sketch.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace sketch_solver::testing_host {
namespace {

/// A fixed base and an apex at two distances from its ends.
class triangle : public host_sketch {
protected:
    // The members below are initialised before this body runs, so both base points exist when they
    // are fixed.
    triangle() {
        relate(Reference, left);
        relate(Reference, right);
    }

    // The declaration order matters, because the distances use the points. The base is 8 wide, so
    // two distances of 5 put the apex at height sqrt(25 - 16) = 3. It is drawn at height 2, which
    // lets the tests tell a solved triangle from an untouched one.
    QEBQZCartesianPointH left = point(0, 0), right = point(8, 0), apex = point(4, 2);
    QEBQZConstraintH from_left = dimension(Distance, 5, left, apex);
    QEBQZConstraintH from_right = dimension(Distance, 5, right, apex);
};

using moving = host_sketch;

// ==== Diagnostics ====

TEST_F(triangle, reads_over_defined_until_the_surplus_leaves) {
    // Two distances already fix the apex at height 3, so a third one that demands height 2
    // contradicts them. The point shares the verdict with the constraint.
    const auto surplus = dimension(Distance, 2, apex, horizontal());
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_EQ(surplus->GetDiagnostic(), OverDefined);
    EXPECT_EQ(apex->GetDiagnostic(), OverDefined);
    EXPECT_EQ(editor().NotOverDefinedWorkSet(), E_FAIL);
    EXPECT_EQ(solve(), S_FALSE) << "an unchanged sketch is as bad as it was";

    // Measured, the surplus no longer takes part in the equations. It reads NotSolved and reports
    // the real height of 3.
    surplus->SetCstMode(Measured);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_EQ(surplus->GetDiagnostic(), NotSolved);
    EXPECT_NEAR(surplus->GetValue(), 3, 1e-9);
    EXPECT_EQ(editor().NotOverDefinedWorkSet(), S_OK);
}

TEST_F(triangle, that_cannot_close_reads_not_consistent_also_after_the_relaxed_retry) {
    const auto tail = point(4, 9);
    dimension(Distance, 3, apex, tail);
    // Both ends of this distance are fixed 8 apart, so there is nothing to move. It reads
    // NotChanged, and it does not keep the later change from returning S_OK.
    const auto between_fixed = dimension(Distance, 1, left, right);
    // Sides of 1 and 5 cannot span a base of 8. The apex must stay where it was drawn instead of
    // stopping at some compromise.
    from_left->SetValue(1);

    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_EQ(from_left->GetDiagnostic(), NotConsistent);
    EXPECT_EQ(apex->GetDiagnostic(), NotConsistent);
    EXPECT_EQ(between_fixed->GetDiagnostic(), NotChanged);
    EXPECT_TRUE(is_at(apex, 4, 2));

    EXPECT_EQ(change(from_left, 5), S_OK);
    EXPECT_TRUE(is_at(apex, 4, 3));
    // The tail hangs on a single distance from the apex, so it can still swing around it.
    EXPECT_EQ(tail->GetDiagnostic(), UnderDefined);
}

TEST_F(triangle, with_a_radius_that_the_model_refuses_is_taken_back) {
    const auto ring = circle(20, 20, 3);
    // The triangle could be solved by itself, yet the apex stays at height 2: when the model
    // refuses the radius, the whole result is given up, not just the ring's share.
    dimension(Radius, 2 * QEBQZTolerance::GetMaxRadius(), ring);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_NEAR(ring->GetRadius(), 3, 1e-6);
    EXPECT_TRUE(is_at(apex, 4, 2));
    EXPECT_EQ(solve(), S_FALSE) << "asking again does not make it a success";
}

TEST_F(moving, keeps_the_length_of_a_segment_that_turns_far) {
    // Three ways to ask for the same thing, an upright segment. None of them says anything about
    // its length.
    const std::function<void(const QEBQZLineBdH &)> ways_to_turn[] = {
        [this](const QEBQZLineBdH &segment) { relate(Parallelism, segment, vertical()); },
        [this](const QEBQZLineBdH &segment) { relate(Perpendicularity, horizontal(), segment); },
        [this](const QEBQZLineBdH &segment) { dimension(Angle, QEBPIBY2, horizontal(), segment); }};
    for (const double rise : {0.0, 0.7, 30.0})
        for (const int again : {0, 1})
            for (const auto &turn : ways_to_turn) {
                // The length is merely what was drawn, for instance 50 for a rise of 30. Making
                // the two x values equal without turning would leave 30, and a level segment would
                // shrink to a point, so the check shows that the segment has really turned.
                const auto segment = side(point(10, 5), point(50, 5 + rise));
                ASSERT_EQ(solve(), S_OK);
                const double length = segment->GetBegin().DistanceTo(segment->GetEnd());
                turn(segment);
                EXPECT_EQ(editor().Evaluate({}, again, MinimumMove), S_OK);
                EXPECT_NEAR(segment->GetBegin().GetX(), segment->GetEnd().GetX(), 1e-6);
                EXPECT_NEAR(segment->GetBegin().DistanceTo(segment->GetEnd()), length, 1e-6);
            }
}

TEST_F(moving, turns_a_new_line_where_it_lies) {
    const auto [corners, sides] = plate_at(0, 0, 80, 40);
    for (const bool is_listed : {false, true})
        for (const QEB2DCstType turn : {Parallelism, Perpendicularity}) {
            // The slant is chosen so that the new line has to turn by more than 80 degrees: a
            // steep line is made parallel to the level side, a shallow one perpendicular to it.
            const bool is_steep = turn == Parallelism;
            const auto begin = point(120, 10), end = is_steep ? point(124, 50) : point(160, 14);
            const auto fresh = side(begin, end);
            ASSERT_EQ(solve(), S_OK);
            const double length = begin->GetPoint().DistanceTo(end->GetPoint());
            relate(turn, sides[0], fresh);
            // Naming the new line or passing an empty list must give the same result: the plate
            // stays, and the line turns about its first point.
            EXPECT_EQ(
                editor().Evaluate(is_listed ? QEBListValQEBQZGeometryH{fresh} : QEBListValQEBQZGeometryH{}, 0,
                                  MinimumMove),
                S_OK);
            EXPECT_TRUE(is_at(corners[0], 0, 0) && is_at(corners[2], 80, 40));
            EXPECT_TRUE(is_at(begin, 120, 10));
            EXPECT_NEAR(end->GetPoint().DistanceTo(begin->GetPoint()), length, 1e-6);
        }

    // Turned upright, the plate keeps its shape.
    relate(Parallelism, sides[0], vertical());
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    EXPECT_NEAR(sides[0]->GetBegin().DistanceTo(sides[0]->GetEnd()), 80, 1e-6);
    EXPECT_NEAR(sides[1]->GetBegin().DistanceTo(sides[1]->GetEnd()), 40, 1e-6);
}

TEST_F(moving, turns_a_plate_about_the_corner_that_is_held) {
    // The place advances in the inner loop and is not reset by the outer one, so the sixteen
    // plates stand 300 apart.
    double place = 0;
    for (int held = 0; held < 4; ++held)
        for (int turned = 0; turned < 4; ++turned, place += 300) {
            const auto [corners, sides] = plate_at(place, 0, 80, 40);
            relate(Reference, corners[held]);
            ASSERT_EQ(solve(), S_OK);
            // Even sides are drawn level and odd ones upright. Each is sent to the other axis, so
            // every combination of held corner and chosen side asks for a quarter turn.
            relate(Parallelism, sides[turned], turned % 2 == 0 ? vertical() : horizontal());
            EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
            for (int i = 0; i < 4; ++i)
                EXPECT_NEAR(sides[i]->GetBegin().DistanceTo(sides[i]->GetEnd()), i % 2 == 0 ? 80 : 40, 1e-6)
                    << "side " << i << ", held by " << held << ", turned by " << turned;
        }
}

TEST_F(moving, leaves_a_triangle_its_height_when_a_side_is_made_level) {
    const auto left = point(0.3, 0.2), right = point(60.3, 0.7), top = point(19.8, 40.8);
    side(left, right);
    const auto slope = side(right, top);
    side(top, left);
    // Two sides have a length; the third is free. That leaves room for a false answer in which all
    // three corners fall onto one level line.
    dimension(Distance, 60, left, right);
    dimension(Distance, 57, right, top);
    ASSERT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    relate(Parallelism, slope, horizontal());
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    EXPECT_NEAR(right->GetPoint().GetY(), top->GetPoint().GetY(), 1e-6);
    // The triangle is drawn about 40 high, and a rest of more than 10 shows that it has not
    // collapsed.
    EXPECT_GT(std::abs(left->GetPoint().GetY() - top->GetPoint().GetY()), 10);
}

TEST_F(moving, brings_a_plate_back_whose_height_is_edited_up_and_down) {
    const auto [corners, sides] = plate_at(0, 0, 40, 25);
    dimension(Distance, 40, corners[0], corners[1]);
    const auto height = dimension(Distance, 25, corners[1], corners[2]);
    ASSERT_EQ(solve(), S_OK);
    // The last value is the first height again. The corners are compared with absolute places, so
    // a plate that drifts a little with every edit would be noticed.
    for (const double value : {60.0, 20.0, 25.0}) {
        EXPECT_EQ(editor().Modify(height, &value, 1, MinimumMove), S_OK);
        EXPECT_TRUE(is_at(corners[0], 0, 0) && is_at(corners[2], 40, value)) << "for " << value;
    }
}

TEST_F(moving, levels_a_line_where_it_begins_although_others_contradict_themselves) {
    const auto begin = point(0, 0), end = point(40, 2), other = point(100, 0), far = point(130, 0);
    const auto slope = side(begin, end);
    side(other, far);
    // One pair of points cannot be both 30 and 35 apart, so the sketch as a whole reads S_FALSE
    // before and after. The slope has no part in that and must still be levelled, its end dropping
    // from (40, 2) to (40, 0).
    dimension(Distance, 30, other, far);
    dimension(Distance, 35, other, far);
    ASSERT_EQ(solve(), S_FALSE);
    relate(Parallelism, slope, horizontal());
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_FALSE);
    EXPECT_TRUE(is_at(begin, 0, 0) && is_at(end, 40, 0));
}

TEST_F(moving, bends_a_chain_of_bars_without_stretching_them) {
    const std::vector joints{point(0, 0), point(25, 3), point(50, 0), point(75, 3)};
    std::vector<QEBQZLineBdH> bars;
    for (int i = 0; i < 3; ++i)
        bars.push_back(side(joints[i], joints[i + 1]));
    // The three bars are drawn with the same length, sqrt(25 * 25 + 3 * 3), about 25.18. The first
    // alone gets it as a dimension; the other two have to keep it because the move is to be small.
    const double length = joints[0]->GetPoint().DistanceTo(joints[1]->GetPoint());
    dimension(Distance, length, joints[0], joints[1]);
    // The second bar falls and the third rises by atan(3 / 25), so the angle starts at its drawn
    // value of about 0.24 before it is opened to 1.2.
    const auto bend = dimension(Angle, 2 * std::atan2(3, 25), bars[1], bars[2]);
    ASSERT_EQ(solve(), S_OK);
    const double angle = 1.2;
    EXPECT_EQ(editor().Modify(bend, &angle, 0, MinimumMove), S_OK);
    for (const QEBQZLineBdH &bar : bars)
        EXPECT_NEAR(bar->GetBegin().DistanceTo(bar->GetEnd()), length, 1e-3);
}

TEST_F(moving, turns_a_rigid_plate_where_it_lies) {
    // The walls stand on both sides of upright. Parallel lines have no sense of direction, so
    // between 89.9 and 90.1 degrees the shorter way to turn changes from one sense to the other.
    for (const double slant : {89.0, 89.9, 90.1, 95.0}) {
        const auto edge = line({20, 10}, {60, 10});
        const auto hole = circle(30, 20, 3);
        // The four edges and the hole move as one body, so turning the edge swings the hole as
        // well.
        rigid_set({edge, line({60, 10}, {60, 30}), line({60, 30}, {20, 30}), line({20, 30}, {20, 10}), hole});
        const double angle = slant * QEBPI / 180;
        const auto wall = line({70, -30}, {70 + 50 * std::cos(angle), -30 + 50 * std::sin(angle)});
        relate(Reference, wall);
        relate(Parallelism, edge, wall);
        dimension(Distance, 28, hole, vertical());
        EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
        // A quarter turn about the plate's middle (40, 20) carries the hole to (40, 10) or (40,
        // 30), and sliding it to x = 28 leaves it about 10 from its old place. The limit of 20
        // admits that but not a plate that is thrown away.
        EXPECT_TRUE(is_near(hole->GetCenter(), {30, 20}, 20)) << "at " << slant;
    }
}

TEST_F(moving, mends_roughly_drawn_notches_where_they_lie) {
    const std::vector<QEBQZMathPoint> drawn{{0.6, -0.6}, {9.4, 1},  {11.8, 4.6}, {14.8, 1}, {21, 0.8},
                                            {27.6, 1.2}, {31, 5.2}, {35, -1.2},  {40.4, -1}};
    std::vector<QEBQZCartesianPointH> corners;
    for (const QEBQZMathPoint &place : drawn)
        corners.push_back(point(place.GetX(), place.GetY()));
    std::vector<QEBQZLineBdH> sides;
    for (int i = 0; i < 8; ++i)
        sides.push_back(side(corners[i], corners[i + 1]));
    relate(Reference, corners[0]);
    // Each notch uses four sides in a row: the first level, the second and third at a right angle,
    // and the corner after them on the line of the very first side. For notch 4 that corner is
    // number 7.
    for (const int notch : {0, 4}) {
        relate(Parallelism, sides[notch], horizontal());
        relate(Perpendicularity, sides[notch + 1], sides[notch + 2]);
        relate(Coincidence, corners[notch + 3], sides[0]);
    }
    // This ties the second notch's slope to the first one's. Much remains free, so what is checked
    // is that no corner strays more than 10 from its drawn place.
    relate(Parallelism, sides[5], sides[1]);
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    for (int i = 0; i < 9; ++i)
        EXPECT_TRUE(is_near(corners[i]->GetPoint(), drawn[i], 10)) << "corner " << i;
}

TEST_F(moving, keeps_the_length_of_a_segment_that_turns_after_a_refused_swap) {
    const auto segment = side(point(10, 5), point(50, 5));
    const auto level = relate(Parallelism, side(point(0, 0), point(60, 0)), horizontal());
    ASSERT_EQ(solve(), S_OK);
    // A parallelism has no other side to go to. The refused request must leave nothing behind that
    // would make the next evaluation treat the segment differently.
    ASSERT_EQ(editor().SwapChirality(level, {}), E_FAIL);
    relate(Parallelism, segment, vertical());
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    EXPECT_NEAR(segment->GetBegin().DistanceTo(segment->GetEnd()), 40, 1e-6);
}

// The swap should mirror the apex from (4, 3) to (4, -3) while the same evaluation turns a line
// that has nothing to do with it. Neither task may push the other aside.
TEST_F(triangle, is_swapped_although_a_line_elsewhere_has_to_turn) {
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SwapChirality(from_left, {}), S_OK);
    const auto turned = side(point(20, 0), point(30, 0));
    relate(Parallelism, turned, vertical());
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    EXPECT_TRUE(is_at(apex, 4, -3));
    EXPECT_NEAR(turned->GetBegin().DistanceTo(turned->GetEnd()), 10, 1e-6);
}

TEST_F(triangle, is_swapped_although_a_slope_elsewhere_is_levelled) {
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SwapChirality(from_left, {}), S_OK);
    const auto first = point(20, 0), second = point(30, 0), third = point(26, 8);
    side(first, second);
    // The side from (30, 0) to (26, 8) is far from level, so the second triangle has to change a
    // good deal during the evaluation that carries out the swap.
    relate(Parallelism, side(second, third), horizontal());
    side(third, first);
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    EXPECT_TRUE(is_at(apex, 4, -3));
}

TEST_F(triangle, is_swapped_although_something_elsewhere_is_impossible) {
    const auto lone = point(20, 5);
    // The fixed points are 8 apart, so no point is at distance 1 from both. The result stays
    // S_FALSE, and the swap in the other triangle must take place all the same.
    dimension(Distance, 1, lone, left);
    dimension(Distance, 1, lone, right);
    ASSERT_EQ(solve(), S_FALSE);
    ASSERT_EQ(editor().SwapChirality(from_left, {}), S_OK);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_TRUE(is_at(apex, 4, -3));
}

TEST_F(triangle, is_swapped_although_something_elsewhere_has_just_become_impossible) {
    const auto lone = point(20, 5);
    dimension(Distance, 1, lone, left);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SwapChirality(from_left, {}), S_OK);
    // The second distance is added between the swap and the solve, so the failure appears for the
    // first time in the very solve that has to carry out the swap.
    dimension(Distance, 1, lone, right);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_TRUE(is_at(apex, 4, -3));
}

TEST_F(triangle, is_swapped_although_something_elsewhere_has_just_been_over_defined) {
    const auto first = point(20, 0), second = point(30, 0);
    dimension(Distance, 10, first, second);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SwapChirality(from_left, {}), S_OK);
    // Unlike the point that cannot be reached, this pair gets a second, contradicting value. It is
    // again added after the swap has been asked for.
    dimension(Distance, 12, first, second);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_TRUE(is_at(apex, 4, -3));
}

TEST_F(triangle, stays_on_its_side_if_a_swap_would_break_a_curve) {
    QEBQZConicCurveBdH arch;
    arch.Create(model);
    // The curve is built on the base points, the apex and two points above the base. With the apex
    // at (4, -3) it would have to follow to the other side of the base, away from those two
    // points.
    arch->Create(left, {}, right, {}, apex, {}, point(1, 1.5), {}, point(7, 1.5), {}, 0.5);
    ASSERT_EQ(solve(), S_OK);
    // The request itself is accepted. It is the following solve that keeps the apex at (4, 3), and
    // it still counts as a success.
    ASSERT_EQ(editor().SwapChirality(from_left, {}), S_OK);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(apex, 4, 3));
}

/// They stand farther apart than the other side allows.
TEST_F(host_sketch, ovals_stay_solved_where_a_swap_is_impossible) {
    QEBQZEllipseBdH wide, narrow;
    wide.Create(model);
    wide->Create({0, 0}, 20, 10, {1, 0});
    narrow.Create(model);
    narrow->Create({36, 0}, 12, 6, {0, 1});
    relate(Reference, wide);
    // The wide oval reaches to x = 20 and the narrow one begins at 36 - 6 = 30, so the gap of 10
    // holds as drawn and the first solve has nothing to move.
    const auto gap = dimension(Distance, 10, wide, narrow);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SwapChirality(gap, {}), S_OK);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_EQ(gap->GetDiagnostic(), WellDefined);
    EXPECT_TRUE(is_near(narrow->GetCenter(), {36, 0}));
}

TEST_F(host_sketch, an_oval_on_a_line_is_swapped_back) {
    const auto wall = line({-50, 0}, {50, 0});
    relate(Reference, wall);
    QEBQZEllipseBdH oval;
    oval.Create(model);
    oval->Create({0, 10}, 20, 10, {1, 0});
    const auto gap = dimension(Distance, 0, oval, wall);
    const double touch[2] = {0, 0};
    // The oval touches the wall at the origin, and the help point records that contact. Its centre
    // lies one minor radius away, at 10 on one side or -10 on the other.
    gap->SetHelpPoint(oval, touch);
    ASSERT_EQ(solve(), S_OK);
    // Three swaps in a row show that the oval can go over, return and go over again, with the
    // contact following each time.
    for (const double height : {-10, 10, -10}) {
        ASSERT_EQ(editor().SwapChirality(gap, {}), S_OK);
        EXPECT_EQ(solve(), S_OK);
        EXPECT_TRUE(is_near(oval->GetCenter(), {0, height}));
    }
}

TEST_F(triangle, stays_swapped_when_a_line_turns_after_a_move) {
    const auto turned = side(point(20, 0), point(30, 0));
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SwapChirality(from_left, {}), S_OK);
    QEBQZMathTransformation motion(QEBQZMathVector(5, 5));
    // Here the swap is carried out by a move of another line. It must count as done from then on:
    // the next evaluation may neither repeat it nor bring the apex back.
    ASSERT_EQ(editor().Transform({turned}, &motion, nullptr, nullptr, Standard, 0), S_OK);
    ASSERT_TRUE(is_at(apex, 4, -3));
    relate(Parallelism, turned, vertical());
    EXPECT_EQ(editor().Evaluate({}, 0, MinimumMove), S_OK);
    EXPECT_TRUE(is_at(apex, 4, -3));
}

TEST_F(moving, moves_little_although_something_elsewhere_cannot_turn) {
    const QEBQZLineBdH level = line({200, 0}, {210, 0}), upright = line({200, 0}, {200, 10});
    relate(Reference, level);
    relate(Reference, upright);
    // Two fixed lines at a right angle cannot become parallel. The status is left unchecked below,
    // because the test is about the other figure.
    relate(Parallelism, level, upright);
    const auto low = point(95, 5), high = point(90, 60), beside = point(150, 70);
    relate(Parallelism, side(low, high), vertical());
    side(high, beside);
    editor().Evaluate({}, 0, MinimumMove);
    EXPECT_NEAR(low->GetPoint().GetX(), high->GetPoint().GetX(), 1e-6);
    // Making the first side upright requires a move of 5 or less at its ends. The neighbour at
    // (150, 70) has no reason to follow.
    EXPECT_TRUE(is_near(beside->GetPoint(), {150, 70}));
}

TEST_F(moving, keeps_the_ends_of_a_half_circle_apart) {
    // The centre gives way, although the end alone could pass it and leave the arc no width.
    const auto centre = point(19.5, 0), end = point(21, 0), start = point(18, 0);
    const auto arc = circle(19.5, 0, 1.5);
    relate(Coincidence, centre, horizontal());
    relate(Concentricity, centre, arc);
    relate(Coincidence, end, arc);
    relate(Coincidence, start, arc);
    const auto reach = dimension(Distance, 21, end, vertical());
    ASSERT_EQ(solve(), S_OK);
    // The end has to pass x = 19.5, where the centre is drawn. Moving the end alone would satisfy
    // the distance with a radius of 0.6, but the end would then lie on the start's side of the
    // centre.
    reach->SetValue(18.9);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_NEAR(end->GetPoint().GetX(), 18.9, 1e-4);
    EXPECT_GT(end->GetPoint().GetX(), centre->GetPoint().GetX());
    EXPECT_LT(start->GetPoint().GetX(), centre->GetPoint().GetX());
}

TEST_F(moving, in_relaxation_solves_what_the_first_attempt_could_not) {
    // The bar must swing to a place where the short link can reach its end; as drawn it is too far away.
    const auto pivot = point(0, 0), anchor = point(10, 0), knee = point(0, 6), tip = point(5, 8);
    relate(Reference, pivot);
    relate(Reference, anchor);
    dimension(Distance, 6, pivot, knee);
    dimension(Distance, 3, knee, tip);
    // The three links reach 6 + 3 + 3 = 12, enough for the 10 between the fixed points. As drawn,
    // though, the knee is about 11.7 from the anchor, while the last two links span 6.
    const auto link = dimension(Distance, 3, tip, anchor);

    ASSERT_EQ(editor().Modify(link, nullptr, 0, Standard), S_FALSE) << "this one does not try again";
    EXPECT_EQ(link->GetDiagnostic(), NotConsistent);

    // An unchanged sketch keeps its verdict, so the link is marked as changed before the sketch is
    // solved again.
    link->MarkForRebuild();
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZElementH &constraint : members_of(model, QEBQZConstraint_Type))
        EXPECT_EQ(constraint->GetDiagnostic(), WellDefined);
    // Three distances leave one freedom in the four coordinates of knee and tip. The constraints
    // can be well defined while the points are not.
    EXPECT_EQ(knee->GetDiagnostic(), UnderDefined);
    EXPECT_EQ(tip->GetDiagnostic(), UnderDefined);
    EXPECT_NEAR(knee->GetPoint().Norm(), 6, 1e-4);
    EXPECT_NEAR(tip->GetPoint().DistanceTo(knee->GetPoint()), 3, 1e-4);
    EXPECT_NEAR(tip->GetPoint().DistanceTo(anchor->GetPoint()), 3, 1e-4);
}

TEST_F(moving, solves_what_was_redrawn_before_yet_another_change_of_something_else) {
    const auto rail = line({6, -14}, {-8, -18});
    const auto tie = relate(Coincidence, rail, point(1, 2));
    // Small figures share a partition of the engine, which would be solved as a whole.
    for (int i = 0; i < 10; ++i)
        relate(Coincidence, rail, point(i, 5));
    const auto size = dimension(Radius, 7, circle(-16, 40, 7));
    ASSERT_EQ(solve(), S_OK);
    for (int i = 1; i <= 4; ++i) {
        // The rail is redrawn without telling the editor, and the change that follows names just
        // the circle's radius. The points on the rail must still be brought back onto it.
        rail->SetEndPoints({6, -14.0 + i}, {-8.0 + i, -18});
        EXPECT_EQ(change(size, 7 + i, 1), S_OK);
        EXPECT_LT(miss_of(tie), 1e-5) << i;
    }
}

TEST_F(moving, solves_what_was_put_back_from_where_it_lies) {
    const auto pivot = point(0, 0), tip = point(-60, 0);
    relate(Reference, pivot);
    const auto reach = dimension(Distance, 60, pivot, tip);
    ASSERT_EQ(solve(), S_OK);
    // Redrawn and lengthened, the tip settles on the slanting ray towards (-40, -40), at distance
    // 80.
    tip->PutPoint({-40, -40});
    reach->SetValue(80);
    ASSERT_EQ(solve(), S_OK);

    tip->PutPoint({-60, 0});
    reach->SetValue(60);
    // Starting from the last result would put the tip near (-42.4, -42.4), also 60 from the pivot.
    // The check at (-60, 0) shows that the solve starts from where the point has been put.
    ASSERT_EQ(editor().Evaluate({}, 1, Standard), S_OK);
    EXPECT_TRUE(is_at(tip, -60, 0));
}

TEST_F(triangle, takes_the_side_on_which_it_is_redrawn_and_comes_back_when_that_is_undone) {
    ASSERT_EQ(solve(), S_OK);
    for (const int again : {0, 1}) {
        // With 6 and 5 the apex lies at x = 4.6875 and height 3.745 above or below the base. The
        // redrawn place below decides for the lower one.
        apex->PutPoint({5, -4});
        from_left->SetValue(6);
        ASSERT_EQ(editor().Evaluate({}, again, Standard), S_OK);
        EXPECT_LT(apex->GetPoint().GetY(), 0) << again;

        apex->PutPoint({4, 3});
        from_left->SetValue(5);
        // Putting the old place and value back has to restore the upper side, whichever flag was
        // used on the way down.
        ASSERT_EQ(editor().Evaluate({}, 1, Standard), S_OK);
        EXPECT_TRUE(is_at(apex, 4, 3)) << again;
    }
}

TEST_F(triangle, leaves_unchanged_what_hangs_on_a_failure) {
    const auto beyond = point(4, 9);
    // The point beyond depends on the apex and on a fixed point. When the apex finds no place,
    // there is nothing to build on, so this point is left alone.
    dimension(Distance, 3, apex, beyond);
    const auto to_left = dimension(Distance, 7, left, beyond);
    EXPECT_EQ(change(from_left, 1), S_FALSE);
    EXPECT_EQ(apex->GetDiagnostic(), NotConsistent);
    EXPECT_EQ(beyond->GetDiagnostic(), NotChanged);
    // From (0, 0) to (4, 9) it is about 9.85, not 7. The verdict comes from checking the untouched
    // places, not from an attempt to solve them.
    EXPECT_EQ(to_left->GetDiagnostic(), NotConsistent) << "it was never reached, and does not hold";
    EXPECT_TRUE(is_at(beyond, 4, 9));
}

TEST_F(triangle, reports_what_the_engine_refuses_and_solves_the_rest) {
    const auto lost = point(std::numeric_limits<double>::quiet_NaN(), 0);
    const auto tie = dimension(Distance, 2, left, lost);
    // The second solve shows that the refused point is neither forgotten nor reported as good
    // later on.
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(solve(), S_FALSE);
    EXPECT_EQ(lost->GetDiagnostic(), NotConsistent);
    EXPECT_EQ(tie->GetDiagnostic(), NotConsistent);
    EXPECT_TRUE(is_at(apex, 4, 3));

    // With a usable place the point is taken up again, and it is drawn in from 5 to 2 on the same
    // side of the fixed point.
    lost->PutPoint({-5, 0});
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(lost, -2, 0));
    EXPECT_EQ(tie->GetDiagnostic(), WellDefined);
}

TEST_F(triangle, keeps_a_distance_whose_direction_is_erased) {
    const auto guide = line({0, 9}, {1, 9});
    relate(Reference, guide);
    from_right.Erase();
    // Measured along the level guide, 4.5 from x = 8 gives x = 3.5, whatever the height of the
    // apex.
    dimension(Distance, 4.5, right, apex, guide);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(apex->GetPoint().GetX(), 3.5, 1e-6);

    // The distance outlives the guide and turns into a plain one between the two points, with the
    // same value of 4.5.
    guide.Erase();
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(apex->GetPoint().DistanceTo(right->GetPoint()), 4.5, 1e-6);
    expect_all_well_defined();
}

TEST_F(triangle, follows_a_direction_that_is_out_of_the_solver_when_it_is_solved_again) {
    const auto guide = line({0, 9}, {1, 9});
    from_right.Erase();
    dimension(Distance, 4.5, right, apex, guide);
    // Out of the solver, the guide still lends its direction to the distance; it just cannot be
    // moved.
    editor().Remove(guide);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(apex->GetPoint().GetX(), 3.5, 1e-6);

    // Turned upright, the guide makes the same 4.5 a difference in height. The sign is left open,
    // because the apex may lie on either side of the base.
    guide->SetEndPoints({0, 9}, {0, 10});
    ASSERT_EQ(editor().Evaluate({}, 1, Standard), S_OK);
    EXPECT_NEAR(std::abs(apex->GetPoint().GetY()), 4.5, 1e-6);

    guide.Erase();
    ASSERT_EQ(editor().Evaluate({}, 1, Standard), S_OK);
    EXPECT_NEAR(apex->GetPoint().DistanceTo(right->GetPoint()), 4.5, 1e-6);
}

TEST_F(triangle, is_solved_together_with_a_direction_that_comes_back_into_the_solver) {
    // The guide is drawn with a slope of one in four. The apex reaches x = 3.5 only if the
    // distance follows the guide's new level direction, not the one from before it came back.
    const auto guide = line({0, 9}, {4, 10});
    from_right.Erase();
    dimension(Distance, 4.5, right, apex, guide);
    editor().Remove(guide);
    ASSERT_EQ(solve(), S_OK);

    editor().Add(guide);
    relate(Parallelism, guide, horizontal());
    ASSERT_EQ(editor().Evaluate({}, 1, Standard), S_OK);
    EXPECT_NEAR(apex->GetPoint().GetX(), 3.5, 1e-6);
}

TEST_F(triangle, does_not_count_as_solved_when_a_point_protected_late_had_to_move) {
    ASSERT_EQ(solve(), S_OK);
    // The protection arrives when the solver already knows the apex as movable. A length of 6
    // would need it at x = 4.6875, so the change must fail and leave the point in place.
    apex->SetProtection(PROTECTION_FIXED);
    EXPECT_EQ(change(from_left, 6), S_FALSE);
    EXPECT_TRUE(is_at(apex, 4, 3));
    EXPECT_EQ(from_left->GetDiagnostic(), NotConsistent);
}

TEST_F(triangle, does_not_count_as_solved_when_a_curve_with_a_protected_support_had_to_move) {
    const auto ring = circle(20, 20, 3);
    // The protection sits on the support, not on the bounded circle itself, and has to be
    // respected there too.
    ring->GetSupport()->SetProtection(PROTECTION_FIXED);
    relate(Concentricity, ring, left);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_TRUE(is_near(ring->GetCenter(), {20, 20}));
}

TEST_F(host_sketch, answers_the_limit_point_that_the_host_has_tied_while_another_was_being_made) {
    const auto bar = line({0, 0}, {5, 0});
    const auto chosen = point(-1, 0);
    // The callback is a plain function pointer, so its lambda can capture nothing; a static
    // function object carries the test's own data to it.
    static std::function<void()> on_creation;
    on_creation = [&] { relate(RelimitBegin, bar, chosen); };
    const auto former = std::exchange(QEBQZModel::CreateCallback, [](QEBQZEditor *, const QEBQZElementH &) {
        // The stored function is taken out before it is called. Relating the point may create
        // elements itself, and the callback would otherwise run into itself.
        if (on_creation)
            std::exchange(on_creation, nullptr)();
    });
    const std::size_t points_before = members_of(model, QEBQZCartesianPoint_Type).size();
    QEBQZCartesianPointH start, end;
    EXPECT_EQ(QEBQZConstraintAnalysis::GetLimits(bar, start, end), S_OK);
    // The callback is shared by the whole model class, so the former one is put back before the
    // checks.
    QEBQZModel::CreateCallback = former;

    EXPECT_TRUE(start == chosen);
    // One point is new, for the far end. The near end must be answered with the point that the
    // host has tied, not with a second one made for it.
    EXPECT_EQ(members_of(model, QEBQZCartesianPoint_Type).size(), points_before + 1);
}

TEST_F(host_sketch, solves_again_what_the_host_has_solved_before_all_of_it_had_entered) {
    const auto begin = point(0, 0), end = point(4, 0);
    const auto held = relate(Reference, begin);
    ASSERT_EQ(solve(), S_OK);
    // Taking the constraint out and putting it back makes it enter the solver anew, which produces
    // the notice that the test waits for.
    editor().Remove(held);
    editor().Add(held);
    const auto length = dimension(Distance, 5, begin, end);

    // The reference tells the host that it is well defined as soon as it enters, before the distance does.
    watch(held);
    on_notice = [&](const QEBQZElementH &) {
        // Emptying the notice first keeps the inner solve from triggering it again, and the local
        // copy keeps the running function alive until it returns.
        const auto once = std::exchange(on_notice, nullptr);
        solve();
    };
    ASSERT_EQ(editor().SetGroup({end}, 0), S_OK);
    // An empty notice proves that the host has really solved in the middle of SetGroup.
    EXPECT_FALSE(on_notice);

    EXPECT_EQ(solve(), S_OK);
    EXPECT_EQ(length->GetDiagnostic(), WellDefined);
    EXPECT_NEAR(begin->GetPoint().DistanceTo(end->GetPoint()), 5, 1e-6);
}

TEST_F(triangle, reports_an_end_that_cannot_reach_its_fixed_point) {
    const auto base = line({0, 1}, {8, 1});
    relate(Reference, base);
    relate(RelimitBegin, base, left);
    // An end can slide along its line but not leave it. The line is fixed at height 1 and the
    // point at -1, so no limit can meet it, and the second solve has to say so again.
    left->PutPoint({0, -1});
    EXPECT_EQ(solve(), E_UNEXPECTED);
    EXPECT_EQ(solve(), E_UNEXPECTED);
}

TEST_F(triangle, a_line_still_starts_at_its_point_after_its_support_has_slid) {
    const auto base = line({0, 0}, {8, 0});
    relate(RelimitBegin, base, left);
    ASSERT_EQ(solve(), S_OK);
    QEBQZMathTransformation slide(QEBQZMathVector(4, 0));
    // The slide moves the underlying line and its limits behind the editor's back. The solve has
    // to notice this and set the beginning again at the fixed point.
    base->GetSupport()->ApplyTransfo(slide);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_NEAR(base->GetBegin().DistanceTo(left->GetPoint()), 0, 1e-6);
}

TEST_F(host_sketch, a_point_away_from_a_line_of_no_length_is_not_its_middle) {
    const auto begin = point(0, 0), end = point(4, 0), middle = point(61, 0);
    const auto halving = relate(MidPoint, side(begin, end), middle);
    // The line is made while its ends are 4 apart and closes up afterwards, so at solving time it
    // has no direction. Its middle can then be nowhere but at the origin, 61 away from where the
    // distance puts the point.
    end->PutPoint({0, 0});
    relate(Reference, begin);
    relate(Reference, end);
    dimension(Distance, 61, begin, middle);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_EQ(halving->GetDiagnostic(), NotConsistent);
}

TEST_F(host_sketch, a_drag_away_from_the_middle_of_a_line_of_no_length_does_not_succeed) {
    const auto begin = point(0, 0), end = point(4, 0), middle = point(2, 0);
    const QEBQZLineBdH short_line = side(begin, end);
    dimension(Length, 0, short_line);
    relate(MidPoint, short_line, middle);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({middle}, 0), S_OK);
    // Two outcomes are accepted: the drag is refused, or the middle is still within 1e-4 of the
    // line's end. Success with the point torn off would be wrong.
    EXPECT_TRUE(drag_by(3, 1) == E_UNEXPECTED || middle->GetPoint().DistanceTo(begin->GetPoint()) < 1e-4);
}

TEST_F(triangle, swaps_the_side_of_a_distance) {
    from_right.Erase();
    const auto height = dimension(Distance, 3, apex, horizontal());
    ASSERT_EQ(solve(), S_OK);
    EXPECT_EQ(editor().SwapChirality(height, {}), S_OK);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(apex, 4, -3));
    // Fixing a point has no second side, so the request is rejected as an invalid argument.
    EXPECT_EQ(editor().SwapChirality(QEBQZConstraintIterator::Find(left, Reference), {}), E_INVALIDARG);
}

// ==== What takes part ====

TEST_F(triangle, solves_again_when_a_removed_point_comes_back) {
    // Taking the point out also takes out the distances that need it, so the solve succeeds
    // without moving anything.
    ASSERT_EQ(editor().Remove(apex), S_OK);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(apex, 4, 2));
    EXPECT_EQ(from_left->GetNode(), nullptr);

    // Adding the point alone is enough: its distances come back with it, and the apex rises to
    // height 3.
    ASSERT_EQ(editor().Add(apex), S_OK);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(apex, 4, 3));

    // Given the model, the two calls act on everything in it. No element may keep a node after the
    // removal.
    ASSERT_EQ(editor().Remove(model), S_OK);
    for (const QEBQZElementH &element : members_of(model))
        EXPECT_EQ(element->GetNode(), nullptr);
    ASSERT_EQ(editor().Add(model), S_OK);
    EXPECT_EQ(solve(), S_OK);
    expect_all_well_defined();
}

TEST_F(triangle, that_is_out_of_the_solver_reads_as_before_its_first_solve) {
    const auto ring = circle(20, 20, 3);
    // One constraint of each of four kinds: a distance, a radius, a middle and a fixed point. Each
    // must lose its verdict as soon as it is taken out, without another solve.
    const QEBQZConstraintH constraints[] = {from_left, dimension(Radius, 3, ring),
                                            relate(MidPoint, side(left, right), point(4, 0)),
                                            QEBQZConstraintIterator::Find(left, Reference)};
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZConstraintH &constraint : constraints) {
        EXPECT_EQ(constraint->GetDiagnostic(), WellDefined);
        editor().Remove(constraint);
        EXPECT_EQ(constraint->GetDiagnostic(), NotSolved);
    }
    // The distance loses one of its points and reads NotSolved. The point itself is no longer held
    // by anything in the solver, although its reference still exists in the model.
    editor().Remove(right);
    EXPECT_EQ(from_right->GetDiagnostic(), NotSolved);
    EXPECT_EQ(right->GetDiagnostic(), UnderDefined);

    editor().Add(model);
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZConstraintH &constraint : constraints)
        EXPECT_EQ(constraint->GetDiagnostic(), WellDefined);
}

TEST_F(moving, an_end_point_out_of_the_solver_and_back_keeps_the_length) {
    const auto end = point(3, 0);
    const auto bar = side(point(0, 0), end);
    dimension(Length, 5, bar);
    // The bar is solved while it lacks one end. That intermediate state must not be remembered
    // once the point is back.
    editor().Remove(end);
    solve();
    editor().Add(end);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(bar->GetBegin().DistanceTo(bar->GetEnd()), 5, 1e-6);
}

TEST_F(moving, a_line_off_its_end_point_has_neither_length_nor_middle) {
    const auto start = point(0, 0), end = point(8, 6);
    const auto bar = side(start, end);
    relate(Reference, start);
    const QEBQZConstraintH over_both_ends[] = {dimension(Length, 10, bar),
                                               relate(MidPoint, bar, point(4, 3))};
    ASSERT_EQ(solve(), S_OK);

    // The end can be cut off in two ways: by taking out the constraint that ties it to the bar, or
    // by taking out the point. Both have to look the same to what depends on the two ends.
    for (const QEBQZElementH &taken_out :
         {QEBQZConstraintIterator::Find(bar, RelimitEnd), QEBQZElementH(end)}) {
        editor().Remove(taken_out);
        // The point goes to distance 15 while it is out. When it returns, the length of 10 has to
        // draw it back, which shows that the dimension works again.
        end->PutPoint({12, 9});
        ASSERT_EQ(solve(), S_OK);
        for (const QEBQZConstraintH &constraint : over_both_ends)
            EXPECT_EQ(constraint->GetDiagnostic(), NotSolved);

        editor().Add(taken_out);
        ASSERT_EQ(solve(), S_OK);
        EXPECT_NEAR(bar->GetBegin().DistanceTo(bar->GetEnd()), 10, 1e-6);
        for (const QEBQZConstraintH &constraint : over_both_ends)
            EXPECT_EQ(constraint->GetDiagnostic(), WellDefined);
    }
}

TEST_F(moving, along_a_long_chain_does_not_recurse) {
    const auto first = point(0, 0);
    auto last = first;
    for (int i = 1; i <= 30000; ++i) {
        const auto next = point(i, 0);
        dimension(Distance, 1, last, next);
        last = next;
    }
    // Adding the first point calls in its distance, that one the next point, and so on through
    // 30000 links. Following the chain by nested calls would need as many stack frames.
    editor().Remove(model);
    editor().Add(first);
    EXPECT_TRUE(last->WantsNode());
}

TEST_F(triangle, has_one_solver_for_all_its_editors) {
    std::optional<QEBQZEditor> second(model), copy(editor());
    open_editor.reset();
    second.reset();
    // Two of the three editors are gone. The model's solver must live on with the remaining one.
    EXPECT_EQ(model->GetEditor(), &*copy);
    EXPECT_EQ(copy->Evaluate({}, 0, Standard), S_OK);

    *copy = QEBQZEditor(QEBQZModelH());
    EXPECT_EQ(model->GetEditor(), nullptr);
    EXPECT_EQ(apex->GetNode(), nullptr);
    // Lengths of sqrt(41) and 5 over a base of 8 meet at (5, 4), so an apex at x = 5 proves that
    // the new solver has taken up the whole sketch.
    EXPECT_EQ(change(from_left, std::sqrt(41.0)), S_OK) << "a new editor starts afresh";
    EXPECT_NEAR(apex->GetPoint().GetX(), 5, 1e-6);
}

// ==== Moving and dragging ====

TEST_F(moving, gives_each_geometry_its_own_motion_and_radius) {
    const auto lone = circle(0, 0, 1), held = circle(10, 0, 2);
    const auto centre = point(10, 0), fixed = point(50, 50);
    relate(Concentricity, held, centre);
    relate(Reference, fixed);
    // Motions and radii are matched to the listed geometries by position. The middle entry belongs
    // to the fixed point, which stays where it is; its radius entry of 0 has no meaning for a
    // point.
    QEBQZMathTransformation motions[] = {QEBQZMathTransformation(QEBQZMathVector(1, 1)),
                                         QEBQZMathTransformation(QEBQZMathVector(2, 2)),
                                         QEBQZMathTransformation(QEBQZMathVector(3, 3))};
    const double radii[] = {4, 0, 6};
    ASSERT_EQ(editor().Transform({lone, fixed, held}, motions, radii, nullptr, Standard, 0), S_OK);
    // A quarter of the way round, a circle of radius 4 about (1, 1) passes through (1, 5), so one
    // check covers both the centre and the radius.
    EXPECT_TRUE(is_near(lone->PointAt(QEBPIBY2), {1, 5}));
    EXPECT_TRUE(is_at(fixed, 50, 50));
    EXPECT_TRUE(is_at(centre, 13, 3));
    EXPECT_NEAR(held->GetRadius(), 6, 1e-9);

    const double doubling[6] = {2, 0, 0, 2, 0, 0};
    motions[1].SetCoef(doubling);
    // One scaling motion spoils the request as a whole. The first circle's own motion is
    // acceptable, yet it must not be carried out.
    EXPECT_EQ(editor().Transform({lone, held}, motions, nullptr, nullptr, Standard, 0), E_INVALIDARG);
    EXPECT_TRUE(is_near(lone->GetCenter(), {1, 1}));
}

TEST_F(moving, with_radii_keeps_the_shape) {
    const auto begin = point(0, -5), end = point(40, -5);
    const auto bar = side(begin, end);
    const auto left = circle(0, 0, 5), right = circle(40, 0, 5);
    for (const auto &[wheel, place] : {std::pair(left, begin), std::pair(right, end)}) {
        relate(Tangency, bar, wheel);
        relate(Coincidence, place, wheel);
        dimension(Radius, 5, wheel);
    }
    ASSERT_EQ(solve(), S_OK);
    std::vector<QEBQZMathTransformation> shifts(5, QEBQZMathTransformation(QEBQZMathVector(20, 10)));
    // The two last entries repeat the present radii. Stating what already holds must not disturb a
    // shift that the figure can follow exactly.
    const double present[] = {0, 0, 0, 5, 5};
    ASSERT_EQ(
        editor().Transform({begin, end, bar, left, right}, shifts.data(), present, nullptr, Standard, 0),
        S_OK);
    EXPECT_TRUE(is_near(left->GetCenter(), {20, 10}));
    EXPECT_TRUE(is_near(right->GetCenter(), {60, 10}));
}

TEST_F(moving, shrinks_a_circle_to_its_centre) {
    const auto bore = circle(0, 0, 3), mark = circle(20, 0, 4);
    dimension(Distance, 13, bore, mark);
    ASSERT_EQ(solve(), S_OK);
    QEBQZMathTransformation motions[2];
    std::ranges::fill(motions, QEBQZMathTransformation(QEBQZMathVector(6, 4)));
    // For a circle 0 is a real radius, not a blank. The rims stay 13 apart: before the move 20 - 3
    // - 4, after it 20 - 7 - 0, so the centres can both go along unchanged.
    const double radii[] = {7, 0};
    ASSERT_EQ(editor().Transform({bore, mark}, motions, radii, nullptr, Standard, 0), S_OK);
    EXPECT_TRUE(is_near(bore->GetCenter(), {6, 4}));
    EXPECT_TRUE(is_near(mark->GetCenter(), {26, 4}));
    EXPECT_NEAR(bore->GetRadius(), 7, 1e-6);
    EXPECT_NEAR(mark->GetRadius(), 0, 1e-6);
}

TEST_F(moving, gives_either_end_of_a_slot_a_new_radius) {
    const auto a = point(0, -10), b = point(50, -10), c = point(50, 10), d = point(0, 10);
    const auto [bottom, top, right, left] = slot_between(a, b, c, d);
    relate(Parallelism, bottom, top);
    ASSERT_EQ(solve(), S_OK);
    double radius = 10;
    for (const auto &end : {right, left}) {
        // The motion is the identity, so the radius is the sole wish. It grows to 12.5 at the
        // right end and then to 15 at the left, and the other end has to give way.
        QEBQZMathTransformation stays;
        radius += 2.5;
        ASSERT_EQ(editor().Transform({end}, &stays, &radius, nullptr, Standard, 0), S_OK);
        EXPECT_NEAR(end->GetRadius(), radius, 1e-6);
    }
}

/// Also where it says nothing of radii: the hole cannot come nearer to the edge, only shrink to nothing.
TEST_F(moving, a_hole_near_a_fixed_edge_keeps_its_radius) {
    const auto edge = side(point(0, 0), point(60, 0));
    relate(Reference, edge);
    const auto hole = circle(20, 25, 5);
    // The distance counts from the rim: 25 - 5 = 20. Eight units lower it could not hold with
    // radius 5, so the hole has to stay away from the requested place.
    dimension(Distance, 20, hole, edge);
    ASSERT_EQ(solve(), S_OK);
    const double present = 5;
    // The radius is once stated and once left out. The hole must not buy its way down by shrinking
    // in either case.
    for (const double *radius : {&present, static_cast<const double *>(nullptr)}) {
        QEBQZMathTransformation nearer(QEBQZMathVector(0, -8));
        ASSERT_EQ(editor().Transform({hole}, &nearer, radius, nullptr, Standard, 0), S_OK);
        EXPECT_NEAR(hole->GetRadius(), 5, 1e-6);
    }
}

/// Where both go as one, nothing else takes the help points along.
TEST_F(moving, bores_keep_the_level_distance_between_their_far_rims) {
    const auto left = circle(0, 0, 2), right = circle(20, 5, 3);
    dimension(Radius, 2, left);
    dimension(Radius, 3, right);
    const auto span = dimension(Distance, 25, left, right, horizontal());
    // Between the far rims it is 23 - (-2) = 25. The help points tell this reading of the distance
    // from the one between the near rims, so they must travel with the circles.
    const double left_rim[] = {-2, 0}, right_rim[] = {23, 5};
    span->SetHelpPoint(left, left_rim);
    span->SetHelpPoint(right, right_rim);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({left, right}, 0), S_OK);
    for (const double way : {5.0, 10.0, 0.0}) {
        EXPECT_EQ(drag_by(way, 0), S_OK);
        EXPECT_TRUE(is_near(left->GetCenter(), {way, 0}));
        EXPECT_TRUE(is_near(right->GetCenter(), {20 + way, 5}));
    }
}

/// The wheel rolls along the ring and past the point on it, whose help point the application has not heard
/// of.
TEST_F(moving, a_wheel_with_help_points_rolls_along) {
    struct {
        double x, y;
        bool moves_ring;
    } const cases[] = {{4, 4, true}, {8, 4, true}, {-4, -4, false}, {4, -8, false}};
    // Every case draws a fresh set of circles. In two of them the ring is moved and in two the
    // point, while the other parts have to follow.
    for (const auto &[x, y, moves_ring] : cases) {
        const auto ring = circle(0, 0, 5), wheel = circle(7, 0, 2);
        const auto rider = point(7, 2);
        dimension(Radius, 2, wheel);
        const double contact[] = {5, 0}, top[] = {7, 2};
        const auto touching = relate(Tangency, ring, wheel);
        touching->SetHelpPoint(ring, contact);
        touching->SetHelpPoint(wheel, contact);
        relate(Coincidence, rider, wheel)->SetHelpPoint(wheel, top);
        ASSERT_EQ(solve(), S_OK);
        QEBQZMathTransformation motion(QEBQZMathVector(x, y));
        const QEBQZGeometryH moved = moves_ring ? QEBQZGeometryH(ring) : QEBQZGeometryH(rider);
        EXPECT_EQ(editor().Transform({moved}, &motion, nullptr, nullptr, MinimumMove, 0), S_OK)
            << x << ' ' << y;
        // The wheel's radius is fixed, so a distance of 2 from its centre means that the point is
        // still on its rim.
        EXPECT_NEAR(wheel->GetCenter().DistanceTo(rider->GetPoint()), 2, 1e-5);
    }
}

/// What is tied to it is loose, and comes along.
TEST_F(moving, an_ellipse_keeps_its_size) {
    for (const bool has_tangent : {false, true}) {
        QEBQZEllipseBdH oval;
        oval.Create(model);
        oval->Create({0, 0}, 5, 3, {1, 0});
        // The oval is tied to something in one of two ways. The point fits as drawn, since 9 / 25
        // + 5.76 / 9 = 1, and the line touches the top at height 3.
        if (has_tangent)
            relate(Tangency, oval, line({-6, 3}, {6, 3}));
        else
            relate(Coincidence, point(3, 2.4), oval);
        ASSERT_EQ(solve(), S_OK);
        QEBQZMathTransformation motion(QEBQZMathVector(10, -4));
        ASSERT_EQ(editor().Transform({oval}, &motion, nullptr, nullptr, MinimumMove, 0), S_OK);
        EXPECT_TRUE(is_near(oval->GetCenter(), {10, -4}));
        EXPECT_NEAR(oval->GetMajorRadius(), 5, 1e-6);
        EXPECT_NEAR(oval->GetMinorRadius(), 3, 1e-6);
    }
}

/// At the new place the other edge of the ellipse is nearer to one of them.
TEST_F(moving, an_ellipse_stays_between_its_tangents) {
    QEBQZEllipseBdH oval;
    oval.Create(model);
    oval->Create({0, 0}, 5, 3, {1, 0});
    const auto below = line({-6, -3}, {6, -3}), above = line({-6, 3}, {6, 3});
    relate(Tangency, oval, below);
    relate(Tangency, oval, above);
    relate(Parallelism, below, above);
    ASSERT_EQ(solve(), S_OK);
    // After the move the oval spans heights -23 to -17. Its top is then nearer to the lower line's
    // old height of -3 than its bottom is, so choosing the contact by nearness would swap the
    // lines.
    QEBQZMathTransformation motion(QEBQZMathVector(4, -20));
    ASSERT_EQ(editor().Transform({oval}, &motion, nullptr, nullptr, MinimumMove, 0), S_OK);
    EXPECT_NEAR(below->GetBegin().GetY(), -23, 1e-6);
    EXPECT_NEAR(above->GetBegin().GetY(), -17, 1e-6);
}

TEST_F(moving, stretches_a_bent_line) {
    const auto a = point(0, 0), b = point(10, 25), c = point(60, 40), d = point(70, 0);
    side(a, b);
    side(b, c);
    side(c, d);
    ASSERT_EQ(solve(), S_OK);
    const QEBQZMathTransformation stays, shift(QEBQZMathVector(20, 0));
    // Two points are told to stay and two to shift. Listing the ones that stay keeps them from
    // being carried along.
    QEBQZMathTransformation motions[] = {stays, stays, shift, shift};
    ASSERT_EQ(editor().Transform({a, b, c, d}, motions, nullptr, nullptr, Standard, 0), S_OK);
    EXPECT_TRUE(is_at(b, 10, 25));
    EXPECT_TRUE(is_at(c, 80, 40));
    EXPECT_TRUE(is_at(d, 90, 0));
}

/// One listed place follows from the others, which a drag that holds them one by one does not see.
TEST_F(moving, lengthens_a_slot_all_of_which_is_listed) {
    const auto a = point(0, 0), b = point(60, 0), c = point(60, 14), d = point(0, 14);
    const auto [bottom, top, right, left] = slot_between(a, b, c, d);
    dimension(Radius, 7, right);
    relate(Parallelism, bottom, horizontal());
    ASSERT_EQ(solve(), S_OK);
    const QEBQZMathTransformation near(QEBQZMathVector(8, 4)), far(QEBQZMathVector(20, 4));
    // The entries follow the order a, b, c, d, right, left. The left end shifts by 8 and the right
    // one by 20, so the slot grows from 60 to 72 and rises by 4 as a whole.
    QEBQZMathTransformation motions[] = {near, far, far, near, far, near};
    ASSERT_EQ(editor().Transform({a, b, c, d, right, left}, motions, nullptr, nullptr, Relaxation, 0), S_OK);
    EXPECT_TRUE(is_at(a, 8, 4));
    EXPECT_TRUE(is_at(c, 80, 18));
}

/// The right end of the slot cannot follow, and neither end is to go to the other instead.
TEST_F(moving, does_not_close_a_slot_that_cannot_be_lengthened) {
    const auto a = point(0, 0), b = point(75, 0), c = point(75, 10), d = point(0, 10);
    const auto [bottom, top, right, left] = slot_between(a, b, c, d);
    relate(Parallelism, bottom, horizontal());
    // The fixed corner holds the right end, although its arc is told to go 22 to the right.
    relate(Reference, c);
    ASSERT_EQ(solve(), S_OK);
    const QEBQZMathTransformation stays, half(QEBQZMathVector(11, 0)), whole(QEBQZMathVector(22, 0));
    QEBQZMathTransformation motions[] = {half, whole, half, stays};
    const double radii[] = {0, 5, 0, 5};
    ASSERT_EQ(editor().Transform({bottom, right, top, left}, motions, radii, nullptr, MinimumMove, 0), S_OK);
    // The slot is 75 long at the start. The straight sides ask for half the way, and a compromise
    // that pulls the ends together must not be taken.
    EXPECT_GT(a->GetPoint().DistanceTo(b->GetPoint()), 70);
}

TEST_F(moving, does_not_throw_a_truss_whose_joints_are_to_go_different_ways) {
    struct strut {
        int from, to;
        double length;
    };
    std::vector<QEBQZCartesianPointH> joints;
    std::vector<strut> struts;
    for (int i = 0; i < 60; ++i) {
        joints.push_back(point(10 * i, i % 2 * 15));
        // Each joint is braced to the two before it, which gives 117 struts for 60 joints. That is
        // 2 * 60 - 3, so the truss can move as a whole but not bend.
        for (int from = std::max(i - 2, 0); from < i; ++from) {
            struts.push_back({from, i, joints[from]->GetPoint().DistanceTo(joints[i]->GetPoint())});
            dimension(Distance, struts.back().length, joints[from], joints[i]);
        }
    }
    ASSERT_EQ(solve(), S_OK);
    QEBListValQEBQZGeometryH listed;
    std::vector<QEBQZMathTransformation> motions;
    std::vector<QEBQZMathPoint> drawn;
    for (const auto &joint : joints) {
        listed.Append(joint);
        drawn.push_back(joint->GetPoint());
        // The size is read before the new entry is added, so joints 0 and 1 go up, 2 and 3 down,
        // and so on. A stiff truss cannot obey; it has to keep its lengths and stay near its
        // place.
        motions.emplace_back(QEBQZMathVector(0, motions.size() % 4 < 2 ? 2 : -2));
    }
    ASSERT_EQ(editor().Transform(listed, motions.data(), nullptr, nullptr, Standard, 0), S_OK);
    for (std::size_t i = 0; i < joints.size(); ++i)
        EXPECT_LT(joints[i]->GetPoint().DistanceTo(drawn[i]), 20) << i;
    for (const auto &[from, to, length] : struts)
        EXPECT_NEAR(joints[from]->GetPoint().DistanceTo(joints[to]->GetPoint()), length, 1e-6);
}

TEST_F(moving, all_corners_of_a_long_closed_outline_arrive) {
    constexpr int count = 2600;
    QEBListValQEBQZGeometryH corners;
    std::vector<QEBQZMathPoint> drawn;
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * std::numbers::pi * i / count;
        drawn.emplace_back(100 * std::cos(angle), 100 * std::sin(angle));
        corners.Append(point(drawn[i].GetX(), drawn[i].GetY()));
    }
    // The list counts from 1. The last side runs from corner 2600 to (2599 + 1) % 2600 + 1 = 1 and
    // closes the outline. A length without a value keeps the drawn one.
    for (int i = 0; i < count; ++i)
        relate(Length, side(corners[i + 1], corners[(i + 1) % count + 1]));
    ASSERT_EQ(solve(), S_OK);
    const QEBQZMathVector way(30, 7);
    std::vector<QEBQZMathTransformation> motions(count, QEBQZMathTransformation(way));
    ASSERT_EQ(editor().Transform(corners, motions.data(), nullptr, nullptr, Standard, 0), S_OK);
    // The first miss ends the test, since a failed move would otherwise report thousands of
    // corners.
    for (int i = 0; i < count; ++i)
        ASSERT_LT(QEBQZCartesianPointH(corners[i + 1])->GetPoint().DistanceTo(drawn[i] + way), 1e-6) << i;
}

TEST_F(moving, edges_take_the_corners_between_them_along) {
    constexpr int count = 17;
    std::vector<QEBQZCartesianPointH> corners;
    std::vector<QEBQZMathPoint> drawn;
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * std::numbers::pi * i / count;
        drawn.emplace_back(85 * std::cos(angle), 85 * std::sin(angle));
        corners.push_back(point(drawn[i].GetX(), drawn[i].GetY()));
    }
    QEBListValQEBQZGeometryH edges;
    for (int i = 0; i < count; ++i) {
        edges.Append(side(corners[i], corners[(i + 1) % count]));
        // Every second edge gets its length, and with 17 edges the first and the last both do, so
        // neighbours with and without a length occur. The list counts from 1, so i + 1 is the edge
        // just added.
        if (i % 2 == 0)
            relate(Length, edges[i + 1]);
    }
    ASSERT_EQ(solve(), S_OK);
    const QEBQZMathVector way(9, 5);
    QEBQZMathTransformation shift(way);
    ASSERT_EQ(editor().SetGroup(edges, 0), S_OK);
    ASSERT_EQ(editor().Transform(shift, Standard, nullptr), S_OK);
    // The corners are not listed, but each lies between two listed edges that go the same way, so
    // it has to arrive exactly.
    for (int i = 0; i < count; ++i)
        EXPECT_LT(corners[i]->GetPoint().DistanceTo(drawn[i] + way), 1e-6) << i;
}

TEST_F(moving, what_comes_to_a_listed_part_leaves_it_in_place) {
    const auto bracket = [this](double x, double y) {
        const auto corner = point(x, y), end = point(x + 40, y + 10), top = point(x - 5, y + 20);
        const auto base = side(corner, end), upright = side(corner, top);
        relate(Perpendicularity, base, upright);
        for (const auto &edge : {base, upright})
            relate(Length, edge);
        // The order of this list matters below, where it is read from 1: entry 1 is the base, 2
        // the upright, 3 the corner and 4 the end.
        return QEBListValQEBQZGeometryH{base, upright, corner, end, top};
    };
    const auto first = bracket(0, 0), second = bracket(80, 30);
    // The first base and the second upright are drawn almost at a right angle. One bracket has to
    // turn a long way, and since the second is listed, it must be the first.
    relate(Parallelism, first[1], second[2]);
    ASSERT_EQ(editor().Evaluate(second, 0, Standard), S_OK);
    EXPECT_TRUE(is_at(second[3], 80, 30));
    EXPECT_TRUE(is_at(second[4], 120, 40));
}

TEST_F(moving, listed_corners_do_not_tilt_what_a_listed_side_keeps_level) {
    const auto [corners, sides] = plate_at(0, 0, 100, 50);
    const auto height = dimension(Distance, 50, corners[1], corners[2]);
    ASSERT_EQ(solve(), S_OK);
    // The listed corners are drawn 50 apart in height. Holding both while the height becomes 55
    // would be possible by tilting the plate, which the listed top side is to prevent.
    height->SetValue(55);
    ASSERT_EQ(editor().Evaluate({sides[2], corners[2], corners[0]}, 0, Standard), S_OK);
    EXPECT_NEAR(sides[0]->GetDirection().GetY(), 0, 1e-9);
}

TEST_F(moving, what_cannot_turn_keeps_its_size) {
    const auto turn = [this](const plate &turned, const QEBQZMathPoint &centre) {
        QEBListValQEBQZGeometryH all;
        for (int i = 0; i < 4; ++i) {
            all.Append(turned.corners[i]);
            all.Append(turned.sides[i]);
        }
        // Four corners and four sides get the same quarter turn about the given centre.
        std::vector<QEBQZMathTransformation> quarter(all.Size(), {centre, QEBPIBY2});
        EXPECT_EQ(editor().Transform(all, quarter.data(), nullptr, nullptr, Standard, 1), S_OK);
    };
    const plate level = plate_at(10, 100, 60, 30), beside = plate_at(100, 100, 60, 30),
                on_axis = plate_at(10, 0, 60, 30);
    // One plate is tied to the axis, one to its neighbour and one by two corners on the axis, so
    // the requested turn is impossible for each in a different way.
    relate(Parallelism, level.sides[0], horizontal());
    relate(Parallelism, beside.sides[0], level.sides[0]);
    relate(Coincidence, on_axis.corners[0], horizontal());
    relate(Coincidence, on_axis.corners[1], horizontal());
    ASSERT_EQ(solve(), S_OK);

    // These centres are the middles of the plates: (100 + 30, 100 + 15) here and (10 + 30, 15) for
    // the next. A middle turned about itself stays, so the plates stay too.
    turn(beside, {130, 115});
    EXPECT_TRUE(is_at(beside.corners[0], 100, 100));
    EXPECT_TRUE(is_at(beside.corners[2], 160, 130));
    turn(on_axis, {40, 15});
    EXPECT_TRUE(is_at(on_axis.corners[0], 10, 0));
    EXPECT_TRUE(is_at(on_axis.corners[2], 70, 30));
    // Turned about (0, 115), the middle (40, 115) goes to (0, 155). The unturned plate around it
    // has its first corner at (0 - 30, 155 - 15).
    turn(level, {0, 115});
    EXPECT_TRUE(is_at(level.corners[0], -30, 140)) << "it goes where its middle would go";
    EXPECT_TRUE(is_at(level.corners[2], 30, 170));
}

TEST_F(moving, a_drag_goes_on_when_the_host_solves_or_edits_between_its_steps) {
    const auto end = point(0, 0), other = point(0, 30);
    dimension(Distance, 30, end, other);
    const auto size = dimension(Radius, 5, circle(50, 50, 5));
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({end}, 0), S_OK);
    // The shifts count from where the group was set, even with a solve between the steps. Added up
    // they would lead to 40, but the point must end at 0.
    for (const double x : {10, 20, 10, 0}) {
        ASSERT_EQ(drag_by(x, 0), S_OK);
        ASSERT_EQ(solve(), S_OK);
        EXPECT_TRUE(is_at(end, x, 0));
    }
    EXPECT_TRUE(is_at(other, 0, 30)) << "all comes back with the mouse";

    ASSERT_EQ(drag_by(5, 0), S_OK);
    // The edit concerns a circle that is not dragged. The group and its starting place must
    // outlive it, and likewise the new point drawn further down.
    ASSERT_EQ(change(size, 6, 1), S_OK);
    ASSERT_EQ(drag_by(6, 0), S_OK);
    EXPECT_TRUE(is_at(end, 6, 0));
    point(80, 80);
    ASSERT_EQ(drag_by(7, 0), S_OK);
    EXPECT_TRUE(is_at(end, 7, 0));
    QEBQZMathTransformation motion(QEBQZMathVector(8, 0));
    ASSERT_EQ(editor().Transform(motion, Relaxation, nullptr), S_OK);
    EXPECT_TRUE(is_at(end, 8, 0)) << "in another mode";
}

TEST_F(moving, an_unsolved_sketch_is_dragged_while_the_host_draws_and_remains_to_be_solved) {
    const auto end = point(0, 0), beside = point(50, 0), far = point(50, 20);
    dimension(Distance, 30, end, point(0, 30));
    // This pair is drawn 20 apart and not part of the drag. Successful steps must not make the
    // sketch pass for solved, so that the final solve still stretches it to 30.
    dimension(Distance, 30, beside, far);
    ASSERT_EQ(editor().SetGroup({end}, 0), S_OK);
    for (const double x : {1, 2, 3, 4}) {
        ASSERT_EQ(drag_by(x, 0), S_OK);
        EXPECT_TRUE(is_at(end, x, 0));
        point(x, 80);
    }
    ASSERT_EQ(drag_by(5, 0), S_OK);
    // Resetting the editor in the middle of the drag must not lose the group or its starting
    // place.
    editor().Reset();
    ASSERT_EQ(drag_by(6, 0), S_OK);
    EXPECT_TRUE(is_at(end, 6, 0));
    far->PutPoint({50, 20});
    ASSERT_EQ(drag_by(7, 0), S_OK);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(beside->GetPoint().DistanceTo(far->GetPoint()), 30, 1e-6);
}

TEST_F(moving, a_loose_point_keeps_the_constraint_that_it_gets_while_it_is_dragged) {
    const auto loose = point(0, 0), post = point(0, 30);
    relate(Reference, post);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({loose}, 0), S_OK);
    ASSERT_EQ(drag_by(3, 0), S_OK);
    // At (3, 0) the point is about 30.15 from the post. The group was set when nothing tied the
    // point, so the new distance has to be taken into the running drag.
    dimension(Distance, 30, loose, post);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(drag_by(10, 0), S_OK);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(loose->GetPoint().DistanceTo(post->GetPoint()), 30, 1e-6);
}

TEST_F(moving, a_group_without_outside_constraints_follows_the_whole_motion_with_its_help_points) {
    const auto ring = circle(10, 0, 2);
    const auto on_rim = point(12, 0);
    double param = 0;
    const QEBQZConstraintH contact =
        QEBQZConstraintFactory::Create(model, ring, on_rim, {}, Coincidence, nullptr, &param);
    // The ring is listed twice, which must not turn it twice.
    ASSERT_EQ(editor().SetGroup({ring, on_rim, ring}, 1), S_OK);
    // The angles are totals from the start, so the last one alone decides: (12, 0) turned by a
    // quarter is (0, 12).
    for (const double angle : {0.3, 1.0, QEBPIBY2}) {
        QEBQZMathTransformation turn(QEBQZMathO, angle);
        ASSERT_EQ(editor().Transform(turn, Standard, nullptr), S_OK);
    }
    EXPECT_TRUE(is_at(on_rim, 0, 12));
    double help[2];
    ASSERT_EQ(contact->GetHelpPoint(ring, help), S_OK);
    // The help point has to turn with the ring; left behind at (12, 0), it would mark the wrong
    // place on the rim.
    EXPECT_TRUE(is_near(QEBQZMathPoint(help), {0, 12}));

    editor().ResetGroup();
    // Without a group there is nothing to drag, and an axis alone does not make a group. Both
    // answer S_FALSE, not an error.
    EXPECT_EQ(drag_by(1, 1), S_FALSE);
    EXPECT_EQ(editor().SetGroup({horizontal()}, 1), S_FALSE);
}

/// A new plan on the way has to see that the sides of the belt touch the pulleys opposite each other.
TEST_F(moving, a_belt_with_help_points_comes_back_from_a_turn) {
    const QEBQZCircleBdH pulleys[] = {circle(0, 0, 10), circle(50, 0, 10)};
    // The second pulley gets no radius of its own; the two belt sides have to keep it at 10.
    dimension(Radius, 10, pulleys[0]);
    for (const double y : {10.0, -10.0}) {
        const auto belt = line({0, y}, {50, y});
        for (const QEBQZCircleBdH &pulley : pulleys) {
            const double contact[] = {pulley->GetCenter().GetX(), y};
            relate(Tangency, belt, pulley)->SetHelpPoint(pulley, contact);
        }
    }
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({pulleys[0], pulleys[1]}, 0), S_OK);
    // The turns are about the middle between the pulleys and end at 0, so the drawn position must
    // come back, including the undimensioned radius.
    for (const double angle : {0.6, 1.2, 0.6, 0.0}) {
        QEBQZMathTransformation turn({25, 0}, angle);
        EXPECT_EQ(editor().Transform(turn, Standard, nullptr), S_OK);
    }
    EXPECT_TRUE(is_near(pulleys[1]->GetCenter(), {50, 0}));
    EXPECT_NEAR(pulleys[1]->GetRadius(), 10, 1e-6);
}

/// The same for rollers between two rails.
TEST_F(moving, rollers_with_help_points_come_back_between_their_rails) {
    const QEBQZLineBdH rails[] = {side(point(-20, -5), point(60, -5)), side(point(-20, 5), point(60, 5))};
    relate(Parallelism, rails[0], rails[1]);
    const QEBQZCircleBdH rollers[] = {circle(0, 0, 5), circle(40, 0, 5)};
    for (const QEBQZCircleBdH &roller : rollers) {
        for (const QEBQZLineBdH &rail : rails) {
            const double contact[] = {roller->GetCenter().GetX(), rail->GetBegin().GetY()};
            relate(Tangency, rail, roller)->SetHelpPoint(roller, contact);
        }
    }
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({rollers[0]}, 0), S_OK);
    // The motion goes out by (20, -8) and returns in halves. The second roller is not in the
    // group, so its return to (40, 0) shows that the small moves add up to nothing.
    for (const double share : {1.0, 0.5, 0.0}) {
        QEBQZMathTransformation motion(QEBQZMathVector(20 * share, -8 * share));
        EXPECT_EQ(editor().Transform(motion, MinimumMove, nullptr), S_OK);
    }
    EXPECT_TRUE(is_near(rollers[1]->GetCenter(), {40, 0}));
    EXPECT_NEAR(rollers[1]->GetRadius(), 5, 1e-6);
}

TEST_F(moving, a_line_takes_along_what_is_measured_along_it) {
    const auto guide = line({0, 9}, {1, 9});
    const auto from = point(0, 0), to = point(4, 1);
    // Along the level guide the two points are 4 apart, although one is also 1 higher.
    dimension(Distance, 4, from, to, guide);
    ASSERT_EQ(solve(), S_OK);
    ASSERT_EQ(editor().SetGroup({guide}, 0), S_OK);
    QEBQZMathTransformation turn(QEBQZMathPoint(0, 9), 0.3);
    ASSERT_EQ(editor().Transform(turn, Standard, nullptr), S_OK);
    EXPECT_NEAR(QEBQZMathI.AngleTo(guide->GetDirection()), 0.3, 1e-6);
    // The product with the guide's direction is the distance along it. It stays 4 only if the
    // points follow the turn of a line they are not on.
    EXPECT_NEAR((to->GetPoint() - from->GetPoint()) * guide->GetDirection(), 4, 1e-4);
}

TEST_F(moving, so_far_that_rounding_would_break_the_constraints_is_refused) {
    const auto first = point(0, 0), second = point(3, 0);
    dimension(Distance, 3, first, second);
    ASSERT_EQ(editor().SetGroup({first, second}, 0), S_OK);
    // At such a distance a double cannot tell two places 3 apart, so the points would fall
    // together. The move is refused before anything changes.
    EXPECT_EQ(drag_by(1e299, 0), E_INVALIDARG);
    EXPECT_TRUE(is_at(second, 3, 0));
}

TEST_F(moving, a_group_without_outside_constraints_is_scaled_only_while_it_has_no_length) {
    const auto end = point(10, 0);
    const auto bar = side(point(0, 0), end);
    const auto length = dimension(Length, 10, bar);
    QEBQZMathTransformation doubling;
    const double coefficients[6] = {2, 0, 0, 2, 0, 0};
    doubling.SetCoef(coefficients);
    ASSERT_EQ(editor().SetGroup({bar}, 1), S_OK);
    // Doubling would make the bar 20 long against its dimension of 10. Once the length is
    // measured, the same motion is accepted and the end goes to (20, 0).
    EXPECT_EQ(editor().Transform(doubling, Standard, nullptr), E_INVALIDARG);
    EXPECT_TRUE(is_at(end, 10, 0));

    length->SetCstMode(Measured);
    EXPECT_EQ(editor().Transform(doubling, Standard, nullptr), S_OK);
    EXPECT_TRUE(is_at(end, 20, 0));
}

TEST_F(moving, an_edge_on_a_fixed_end_is_dragged_by_the_other) {
    const auto hinge = point(0, 0), corner = point(0, 20), far = point(60, 0);
    const auto edge = side(hinge, corner);
    side(corner, far);
    relate(Reference, hinge);
    ASSERT_EQ(solve(), S_OK);
    // One end of the edge is fixed, so the edge cannot be shifted as asked. The free end takes the
    // whole motion and the edge changes length and direction.
    ASSERT_EQ(editor().SetGroup({edge}, 1), S_OK);
    QEBQZMathPoint last = far->GetPoint();
    for (int step = 1; step <= 30; ++step) {
        ASSERT_EQ(drag_by(-4 * step, -2 * step), S_OK);
        EXPECT_TRUE(is_at(corner, -4 * step, 20 - 2 * step));
        // A step of (-4, -2) is about 4.47 long, so the loose far end may move up to 5 but must
        // not jump.
        EXPECT_LT(far->GetPoint().DistanceTo(last), 5.0) << "farther than the mouse";
        last = far->GetPoint();
    }
}

TEST_F(moving, one_circle_can_change_its_radius) {
    const auto ring = circle(0, 5, 5);
    relate(Tangency, ring, horizontal());
    ASSERT_EQ(editor().SetGroup({ring}, 0), S_OK);
    for (const double radius : {6.0, 8.0}) {
        // The ring touches the axis from above, so its centre must be as high as its radius. The
        // shift of radius - 5 asks for just that.
        ASSERT_EQ(drag_by(3, radius - 5, &radius), S_OK);
        EXPECT_TRUE(is_near(ring->GetCenter(), {3, radius}));
        EXPECT_NEAR(ring->GetRadius(), radius, 1e-6);
    }
}

TEST_F(moving, a_circle_takes_a_radius_that_nothing_forces_whether_or_not_its_centre_can_follow) {
    for (const bool is_held : {false, true}) {
        const auto ring = circle(0, 5, 10);
        const auto centre = point(0, 5);
        relate(Concentricity, ring, centre);
        // Held, the centre cannot follow the shift, but nothing stops the radius, so 15, 16 and 17
        // must be reached in both cases.
        if (is_held)
            relate(Reference, centre);
        ASSERT_EQ(editor().SetGroup({ring}, 0), S_OK);
        for (const double shift : {0.0, 1.0, 2.0}) {
            const double radius = 15 + shift;
            ASSERT_EQ(drag_by(shift, 0, &radius), S_OK);
            EXPECT_NEAR(ring->GetRadius(), radius, 1e-6);
            EXPECT_TRUE(is_at(centre, is_held ? 0 : shift, 5));
        }
    }
}

// ==== Wrong use ====

TEST_F(triangle, refuses_what_is_null_erased_foreign_or_meaningless) {
    QEBQZModelH other = QEBQZOpenModel(1500, 1500, nullptr);
    QEBQZCartesianPointH stranger;
    stranger.Create(other);
    const QEBQZConstraintH foreign = QEBQZConstraintFactory::Create(other, stranger, {}, {}, Reference);
    from_right.Erase();

    // A null handle, an erased constraint, one from another model and a point taken for a
    // constraint are all rejected in the same way.
    for (const QEBQZConstraintH &wrong : {QEBQZConstraintH(), from_right, foreign, QEBQZConstraintH(apex)}) {
        EXPECT_EQ(change(wrong, 1), E_INVALIDARG);
        EXPECT_EQ(editor().SwapChirality(wrong, {}), E_INVALIDARG);
    }
    for (const QEBQZElementH wrong : {from_right, foreign}) {
        EXPECT_EQ(editor().Add(wrong), E_INVALIDARG);
        EXPECT_EQ(editor().Remove(wrong), E_INVALIDARG);
    }
    // These answer differently from the erased and foreign ones above: a null element and the
    // model's own axis give E_UNEXPECTED.
    for (const QEBQZElementH &wrong : {QEBQZElementH(), QEBQZElementH(model->GetAbsoluteAxis())}) {
        EXPECT_EQ(editor().Add(wrong), E_UNEXPECTED);
        EXPECT_EQ(editor().Remove(wrong), E_UNEXPECTED);
    }
    EXPECT_EQ(editor().AddToSet(left, apex), E_UNEXPECTED);
    EXPECT_EQ(change(from_left, std::numeric_limits<double>::quiet_NaN()), E_INVALIDARG);
    EXPECT_EQ(editor().Evaluate({stranger}, 0, Standard), E_INVALIDARG);
    EXPECT_EQ(editor().Evaluate({}, 0, QEB2DSolvingMode(7)), E_INVALIDARG);
    EXPECT_EQ(editor().SetGroup({stranger}, 0), E_INVALIDARG);
    EXPECT_EQ(editor().Transform({apex}, nullptr, nullptr, nullptr, Standard, 0), E_INVALIDARG);
    // The apex still lies where it was drawn, so none of the refused calls has begun to solve.
    EXPECT_TRUE(is_at(apex, 4, 2));

    // A null entry and the bare support of an axis do no harm in a list; the evaluation goes on
    // and solves the triangle.
    EXPECT_EQ(editor().Evaluate({{}, horizontal()->GetSupport()}, 0, Standard), S_OK);
    EXPECT_NEAR(apex->GetPoint().DistanceTo(left->GetPoint()), 5, 1e-6);
    QEBQZCloseModel(other);
}

TEST(null_handle, raises_an_error_when_it_is_followed) {
    EXPECT_THROW(QEBQZCartesianPointH()->GetPoint(), QEBError);
    EXPECT_THROW(NULL_handler->Type(), QEBError);
}

TEST_F(triangle, fails_every_operation_once_the_model_is_closed) {
    // The group is set while the model is open, so the later calls meet an editor with a drag
    // under way.
    editor().SetGroup({apex}, 0);
    QEBQZCloseModel(model);
    int count = 0;
    for (const HRESULT status :
         {solve(), change(from_left, 1), drag_by(1, 1), editor().SetGroup({apex}, 0), editor().Add(apex),
          editor().NotOverDefinedWorkSet(), editor().GetConstraintBalance(count, count, count)})
        EXPECT_TRUE(FAILED(status));
    // These calls report no status. They have to return quietly, and the value of a constraint in
    // a closed model reads 0.
    editor().Reset();
    from_left->SetCstMode(Measured);
    EXPECT_EQ(from_left->GetValue(), 0);
}

TEST_F(triangle, lets_a_dragged_point_be_erased) {
    from_right.Erase();
    editor().SetGroup({apex}, 0);
    ASSERT_EQ(drag_by(0, 1), S_OK);
    apex.Erase();
    // The group held nothing but the erased point, so the drag has nothing left to move.
    EXPECT_EQ(drag_by(0, 2), S_FALSE);
}

TEST_F(triangle, lets_the_closing_notice_solve_again_and_close_everything) {
    watch(model);
    int depth = 0;
    on_notice = [&](const QEBQZElementH &) {
        // The change below can raise the same notice again. The counter lets the inner one return
        // at once, so the model is closed a single time and from the outer notice.
        if (depth++ > 0)
            return;
        EXPECT_EQ(change(from_left, 6), S_OK);
        open_editor.reset();
        QEBQZCloseModel(model);
    };
    // The solve had done its work when the notice came, and it reports so even though the editor
    // and the model are gone when it returns.
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(model.IsNull());
}

TEST_F(host_sketch, the_next_editor_keeps_what_it_solves_while_the_last_one_closes) {
    const QEBQZLineBdH line = side(point(0, 0), point(8, 0));
    relate(MidPoint, line, point(4, 0));
    const QEBQZConstraintH held = relate(Reference, line);
    ASSERT_EQ(solve(), S_OK);

    // The callback cannot capture, so the new editor is static. That also makes it outlive the
    // test body unless it is emptied at the end.
    static std::optional<QEBQZEditor> next;
    QEBQZModel::EraseCallback = [](QEBQZEditor *, const QEBQZElementH &companion) {
        EXPECT_EQ(next.emplace(companion->GetModel()).Evaluate({}, 0, Standard), S_OK);
    };
    // Closing the last editor erases something and so calls the host, which opens the next editor
    // and solves while the old one is still on its way out.
    open_editor.reset();
    ASSERT_TRUE(next);
    // The old editor must not strip the nodes that the new one has just handed out. A fixed line
    // and its reference share one node.
    for (const QEBQZElementH &constraint : members_of(model, QEBQZConstraint_Type))
        EXPECT_TRUE(constraint->HasNode()) << static_cast<char *>(constraint->Type());
    EXPECT_EQ(held->GetNode(), line->GetNode());
    next.reset();
}

/// A host that sets its callback while it holds the notices back is called from inside the engine.
class interrupted : public triangle, public ::testing::WithParamInterface<int> {};

TEST_P(interrupted, solve_survives_whatever_the_host_does) {
    // The test parameter is the index into this list, so the range at the end must match its
    // length of seven.
    const std::function<void()> deeds[] = {
        [&] { std::exchange(apex, {}).Erase(); },
        [&] { std::exchange(from_left, {}).Erase(); },
        [&] { from_left->SetCstMode(Measured), from_left->SetCstMode(Driving); },
        [&] { EXPECT_EQ(solve(), E_UNEXPECTED); },
        [&] {
            apex->PutPoint({1, 1});
        },
        [&] { open_editor.reset(), std::exchange(apex, {}).Erase(); },
        [&] { QEBQZCloseModel(model); },
    };
    // Closing the model empties the member, so a second handle is kept to switch the notices back
    // on afterwards.
    const QEBQZModelH held = model;
    editor();
    held->SetClientSynchrone(0);
    watch(apex);
    bool done = false;
    on_notice = [&](const QEBQZElementH &) {
        // The deed is done at the first notice alone; later notices of the same solve find the
        // flag set.
        if (!std::exchange(done, true))
            deeds[GetParam()]();
    };
    solve();
    held->SetClientSynchrone(1);
    EXPECT_TRUE(done);

    // Whatever was erased or changed, the rest must solve. The distance to the right point is not
    // touched by the deeds, so it holds wherever the apex still exists.
    if (!model.IsNull()) {
        EXPECT_EQ(solve(), S_OK);
        for (const QEBQZElementH &constraint : members_of(model, QEBQZConstraint_Type))
            EXPECT_EQ(constraint->GetDiagnostic(), WellDefined);
        if (!apex.IsNull()) {
            EXPECT_NEAR(apex->GetPoint().DistanceTo(right->GetPoint()), 5, 1e-6);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(deeds, interrupted, ::testing::Range(0, 7));

} // namespace
} // namespace sketch_solver::testing_host
