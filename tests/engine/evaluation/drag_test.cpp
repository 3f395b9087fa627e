/*
 * Drags and moves geometries of small sketches and compares the result with places worked out by
 * hand. A test draws and constrains a sketch, hands the engine motions, and reads the new
 * positions from the same geometry objects. The steps of a drag build on each other: each motion
 * is measured from where the drag began, not from the last step, except through the older entry.
 * Undo takes back a step or the whole drag. The move tests make single moves, with an answer that
 * tells whether the target was reached.
 */
#include "tests/support/measures.h"
#include "tests/support/sketch.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

#include <limits>

namespace sketch_solver::test {
namespace {

void expect_at(const geometry &found, vector2 expected, double tolerance = 1e-9) {
    EXPECT_NEAR(found.position.x, expected.x, tolerance);
    EXPECT_NEAR(found.position.y, expected.y, tolerance);
}

/// Crank AB, coupler BC and rocker CD, solved as drawn.
struct linkage : sketch {
    // The base sketch is complete before these initialisers run, so they can already draw in it.
    // The references stay bound to the sketch's own objects, which is how a test sees a solution.
    geometry &a = fix(point({0.0, 0.0}));
    geometry &d = fix(point({10.0, 0.0}));
    geometry &b = point({1.0, 4.0});
    geometry &c = point({9.0, 5.0});

    linkage() {
        // The lengths are taken from the drawing, the roots of 17, 65 and 26, so the first
        // solution has nothing to move. Three distances on the four freedoms of B and C leave one
        // freedom, the turning of the crank.
        for (const auto &[from, to] : {std::pair{&a, &b}, {&b, &c}, {&c, &d}})
            distance(*from, *to, (from->position - to->position).length());
        engine().evaluate();
    }

    vector2 crank_end_towards(vector2 shift) const {
        // The point of the crank's circle that is nearest to the target, found by scaling the
        // target to the crank's length. A shift by (1, 0) aims at (2, 4) and gives about (1.844,
        // 3.688). The shift must not bring the target onto A at the origin, where there is no
        // direction.
        return std::sqrt(17.0) * unit_vector(vector2{1.0, 4.0} + shift);
    }

    drag_result drag_exactly(geometry &dragged, const motion_matrix &matrix) {
        const double *matrices[] = {matrix.data()};
        const int types[] = {GRX_DT_GENERAL};
        int result = -1;
        // Asks for the whole motion and not just for as much of it as is possible. There is one
        // geometry with a general matrix, and no radius is given.
        engine().dynamic_evaluate(1, &dragged.handle, matrices, nullptr, types, &result, GRX_DRAG_SPECIFIC,
                                  GRX_STANDARD_SOLVE);
        return static_cast<drag_result>(result);
    }
};

TEST(drag, a_point_comes_as_near_as_it_can_and_the_plan_is_kept) {
    for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE, GRX_WEIGHTED_STANDARD_SOLVE}) {
        linkage drawing;
        // The last target, (21, 4), is far out of reach of a crank about 4.12 long, and still
        // counts as a success. Only the first call of a drag needs a full evaluation.
        for (const double x : {1.0, 1.1, 1.2, 1.3, 20.0}) {
            EXPECT_EQ(drawing.drag(drawing.b, motion({x, 0.0}), GRX_DT_TRANSLATION, mode),
                      x == 1.0 ? GRX_FULL_EVAL : GRX_FULLY_INCREMENTAL_EVAL);
            EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED);
            expect_at(drawing.b, drawing.crank_end_towards({x, 0.0}));
        }
        // B has ended near (4.05, 0.77). C is the root of 65 from there and the root of 26 from D;
        // a second place fits both lengths, on the other side of the line BD, and must not be
        // taken.
        expect_at(drawing.c, {10.9033111194, 5.0183691596});
    }
}

TEST(drag, goes_on_after_a_target_out_of_reach_a_target_that_is_no_number_and_a_count) {
    linkage drawing;
    drawing.drag(drawing.b, motion({1.0, 0.0}));
    drawing.drag(drawing.b, motion({-20.0, 0.0}));
    EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED);
    EXPECT_TRUE(drawing.is_solved());
    const vector2 before = drawing.b.position;
    drawing.drag(drawing.b, motion({std::numeric_limits<double>::quiet_NaN(), 0.0}));
    EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_FAILED);
    // The failed step must leave the point exactly where it was, hence no tolerance.
    EXPECT_EQ(drawing.b.position, before);
    int geometry_freedoms = 0, constrained = 0, rigid = 0;
    // Counting in the middle of a drag must not disturb it: the step after this one is still
    // measured from (1, 4). The three constrained freedoms are those of the three distances.
    drawing.engine().constraint_balance(&geometry_freedoms, &constrained, &rigid);
    EXPECT_EQ(constrained, 3);

    drawing.drag(drawing.b, motion({2.0, 0.0}));
    EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED);
    expect_at(drawing.b, drawing.crank_end_towards({2.0, 0.0}));
    EXPECT_TRUE(drawing.is_solved());
}

TEST(drag, undo_takes_back_one_step_or_the_whole_drag) {
    linkage drawing;
    for (int step = 1; step <= 200; ++step)
        drawing.drag(drawing.b, motion({0.01 * step, 0.0}));
    drawing.engine().undo_evaluation(GRX_UNDO_TO_PREVIOUS);
    // The last of the 200 steps was 2.00, so the one before it is 1.99.
    expect_at(drawing.b, drawing.crank_end_towards({1.99, 0.0}));
    drawing.engine().undo_evaluation(GRX_UNDO_TO_INITIAL);
    expect_at(drawing.b, {1.0, 4.0}, 1e-13);
    expect_at(drawing.c, {9.0, 5.0}, 1e-13);

    // The next drag counts from here, in its second call too.
    for (const double x : {1.0, 1.1})
        drawing.drag(drawing.b, motion({x, 0.0}));
    // The target is (2.1, 4). Measured from the first call it would have been (3.1, 4).
    expect_at(drawing.b, drawing.crank_end_towards({1.1, 0.0}));
}

TEST(drag, a_specific_drag_succeeds_exactly_when_the_whole_motion_is_made) {
    linkage drawing;
    // (-1, 4) is as far from A as (1, 4), so the crank can reach it. The next target, (2, 4), is
    // the root of 20 away instead of the root of 17, and cannot be reached.
    EXPECT_EQ(drawing.drag_exactly(drawing.b, motion({-2.0, 0.0})), GRX_DRAG_SUCCEEDED);
    EXPECT_EQ(drawing.drag_exactly(drawing.b, motion({1.0, 0.0})), GRX_DRAG_FAILED);
    EXPECT_EQ(drawing.drag_exactly(drawing.b, motion({}, -0.1, {0.0, 0.0})), GRX_DRAG_FAILED)
        << "the point is in its place, but has not turned";
}

TEST(drag, stops_shrinking_a_set_while_it_can_still_grow_back) {
    for (const drag_request request : {GRX_DRAG_POSSIBLE, GRX_DRAG_SPECIFIC}) {
        sketch drawing;
        geometry &wheel = drawing.circle({0.0, 0.0}, 1000.0), &rim = drawing.point({3000.0, 0.0});
        // In a scalable set all lengths grow and shrink together, so the rim has to stay three
        // radii from the centre of the wheel.
        drawing.add_set(GRX_SCALABLE_SET, {&wheel, &rim});
        const auto drag_radius = [&](double radius) {
            // The entry for the matrix is null, so the radius alone drives this drag.
            const double *no_matrix = nullptr;
            const int type = GRX_DT_RADIUS;
            int result = -1;
            drawing.engine().dynamic_evaluate(1, &wheel.handle, &no_matrix, &radius, &type, &result, request,
                                              GRX_STANDARD_SOLVE);
            return result;
        };
        // That far it could go. Only who insists on the radius is told that it has not been reached.
        EXPECT_EQ(drag_radius(1e-5), request == GRX_DRAG_POSSIBLE ? GRX_DRAG_SUCCEEDED : GRX_DRAG_FAILED);
        // The wheel stops at more than a ten-millionth of its size. From there the set must still
        // be able to return to its proportions.
        EXPECT_GT(wheel.radius, 1e-4);
        EXPECT_EQ(drag_radius(500.0), GRX_DRAG_SUCCEEDED);
        EXPECT_NEAR(wheel.radius, 500.0, 1e-6);
        // Half the radius of 1000 goes with half the distance of 3000.
        EXPECT_NEAR((rim.position - wheel.position).length(), 1500.0, 1e-6);
    }
}

TEST(drag, leaves_a_sketch_whose_freedoms_can_be_asked_for_and_goes_on_afterwards) {
    linkage drawing;
    geometry &tail = drawing.point({12.0, 9.0});
    // The tail is drawn 3 across and 4 up from C, so the distance of 5 already holds. The linkage
    // was solved before the tail existed and is evaluated again to take it in.
    drawing.distance(drawing.c, tail, 5.0);
    drawing.engine().evaluate();
    const auto check = [&](const geometry &from, const geometry &to) {
        return drawing.engine().check_type(GRX_DISTANCE, from.handle, to.handle);
    };
    for (const double x : {0.2, 0.4, 0.6, 0.8, 1.0}) {
        drawing.drag(drawing.b, motion({x, 0.0}));
        expect_at(drawing.b, drawing.crank_end_towards({x, 0.0}));
        // The lengths of the crank and the coupler are given and leave no room for another
        // distance. D to B changes as the linkage turns, and the tail can swing about C.
        EXPECT_EQ(check(drawing.a, drawing.b), GRX_CHECK_NOT_POSSIBLE);
        EXPECT_EQ(check(drawing.b, drawing.c), GRX_CHECK_NOT_POSSIBLE);
        EXPECT_EQ(check(drawing.d, drawing.b), GRX_CHECK_POSSIBLE);
        EXPECT_EQ(check(drawing.b, tail), GRX_CHECK_POSSIBLE);
        EXPECT_EQ(drawing.breach_after_solve() + drawing.untold_status(), "");
    }
    drawing.undo(GRX_UNDO_TO_INITIAL);
    // One undo goes back over all five steps, whatever was asked between them.
    expect_at(drawing.c, {9.0, 5.0});
}

TEST(drag, does_not_turn_to_iteration_when_that_is_switched_off) {
    for (const bool may_iterate : {true, false}) {
        sketch arm;
        arm.engine().set_non_algebraic(may_iterate);
        geometry &elbow = arm.point({0.0, 4.0}), &wrist = arm.point({3.0, 8.0}),
                 &hand = arm.point({7.0, 5.0});
        arm.distance(arm.fix(arm.point({0.0, 0.0})), elbow, 4.0);
        arm.distance(elbow, wrist, 5.0);
        arm.distance(wrist, hand, 5.0);
        // The hand is to go to (12, 0), within the arm's reach of 14. With the hand there, the
        // elbow and the wrist have four coordinates for three lengths, so the lengths alone do not
        // settle the pose.
        arm.drag(hand, motion({5.0, -5.0}));
        EXPECT_EQ(arm.last_drag_result(), may_iterate ? GRX_DRAG_SUCCEEDED : GRX_DRAG_FAILED);
    }
}

TEST(drag, the_older_entry_moves_on_from_the_last_step) {
    sketch drawing;
    geometry &rail = drawing.fix(drawing.line({0.0, 0.0}, {1.0, 0.0})), &slider = drawing.point({1.0, 0.0});
    drawing.add(GRX_COINCIDENT, {&slider, &rail});
    const motion_matrix step = motion({1.0, 0.0});
    for (int call = 1; call <= 4; ++call) {
        int result = -1;
        drawing.engine().old_transform_and_evaluate_mode(1, &slider.handle, step.data(), nullptr,
                                                         GRX_DRAG_POSSIBLE, &result, GRX_STANDARD_SOLVE);
        // The same matrix is handed over each time and each call adds its whole shift, so the
        // slider is at 5 after four calls. In dynamic_evaluate the same matrix would mean the same
        // target.
        expect_at(slider, {1.0 + call, 0.0});
    }
}

TEST(drag, a_geometry_that_is_listed_twice_is_not_left_fixed) {
    linkage drawing;
    const motion_matrix matrix = motion({1.0, 0.0});
    // Both entries name the same node with the same matrix, so they do not contradict each other.
    g_node *const nodes[] = {drawing.b.handle, drawing.b.handle};
    const double *matrices[] = {matrix.data(), matrix.data()};
    const int types[] = {GRX_DT_GENERAL, GRX_DT_GENERAL};
    drawing.engine().dynamic_evaluate(2, nodes, matrices, nullptr, types, nullptr, GRX_DRAG_POSSIBLE,
                                      GRX_STANDARD_SOLVE);
    expect_at(drawing.b, drawing.crank_end_towards({1.0, 0.0}));
    drawing.engine().evaluate();
    // Anything fixed for the duration of the drag has to be released again; B then has the
    // linkage's one freedom left.
    EXPECT_EQ(drawing.status(drawing.b), G_UNDER_DEFINED);
}

TEST(drag, a_line_gives_up_only_what_the_sketch_forbids) {
    struct line_case {
        const char *name;
        dimension_type_code held_by; ///< COINCIDENT: through the origin; PARALLEL: to the x axis
        drag_type type;
        figure expected;
    };
    const vector2 turned{std::cos(0.3), std::sin(0.3)};
    // The whole motion lifts the line by 2 and turns it by 0.3. Held at the origin it can only
    // turn, and under a mere translation it may not even do that. Held parallel to a fixed line it
    // can only rise.
    const line_case cases[] = {
        {"pivots", GRX_COINCIDENT, GRX_DT_GENERAL, {GRX_LINE, {0.0, 0.0}, turned}},
        {"may not turn", GRX_COINCIDENT, GRX_DT_TRANSLATION, {GRX_LINE, {0.0, 0.0}, {1.0, 0.0}}},
        {"shifts", GRX_PARALLEL, GRX_DT_TRANSLATION, {GRX_LINE, {0.0, 2.0}, {1.0, 0.0}}},
        {"shifts without turning", GRX_PARALLEL, GRX_DT_GENERAL, {GRX_LINE, {0.0, 2.0}, {1.0, 0.0}}},
    };
    for (const line_case &each : cases) {
        sketch drawing;
        geometry &dragged = drawing.line({0.0, 0.0}, {1.0, 0.0});
        geometry &anchor =
            each.held_by == GRX_PARALLEL ? drawing.line({0.0, -5.0}, {1.0, 0.0}) : drawing.point({0.0, 0.0});
        drawing.add(each.held_by, {&dragged, &drawing.fix(anchor)});
        // The parts are fractions of one motion from the start, not shares to be added up, so the
        // last one decides the result.
        for (const double part : {0.5, 0.75, 1.0})
            drawing.drag(dragged, motion({0.0, 2.0 * part}, 0.3 * part), each.type);
        EXPECT_LT(difference(dragged, each.expected), 1e-9) << each.name;
        EXPECT_TRUE(drawing.is_solved()) << each.name;
    }
}

TEST(drag, a_circle_rolls_along_its_line_and_takes_a_radius_unless_it_has_one) {
    sketch drawing;
    geometry &floor = drawing.fix(drawing.line({0.0, 0.0}, {1.0, 0.0})),
             &wheel = drawing.circle({0.0, 2.0}, 2.0);
    drawing.add(GRX_TANGENT, {&wheel, &floor});
    for (const double radius : {2.5, 2.75, 3.0})
        drawing.drag(wheel, motion({}), GRX_DT_RADIUS, GRX_STANDARD_SOLVE, radius);
    // Tangency to the floor puts the centre one radius above it, so it rises from 2 to 3 with the
    // radius.
    EXPECT_LT(difference(wheel, {GRX_CIRCLE, {0.0, 3.0}, {1.0, 0.0}, 3.0}), 1e-9);

    drawing.add(GRX_RADIUS, {&wheel}, 3.0);
    // The radius is now given, so asking for 5 changes nothing. Of the shift (4, 1) that follows,
    // only the part along the floor can be made.
    drawing.drag(wheel, motion({}), GRX_DT_RADIUS, GRX_STANDARD_SOLVE, 5.0);
    for (const double x : {1.0, 2.0, 4.0})
        drawing.drag(wheel, motion({x, 1.0}));
    EXPECT_LT(difference(wheel, {GRX_CIRCLE, {4.0, 3.0}, {1.0, 0.0}, 3.0}), 1e-9);
    EXPECT_TRUE(drawing.is_solved());
}

TEST(move, the_answer_tells_whether_the_target_was_reached) {
    linkage drawing;
    EXPECT_EQ(drawing.move(drawing.c, motion({1.0, 1.0})), GRX_M_AND_E_SOLVED);
    // The target (10, 6) is straight above D, so C stops at its own length from D, the root of 26
    // or about 5.1. That is solved, but not exactly.
    expect_at(drawing.c, {10.0, std::sqrt(26.0)});
    drawing.engine().undo_evaluation(GRX_UNDO_TO_INITIAL);
    expect_at(drawing.c, {9.0, 5.0});
    // A turn about D keeps C on its circle, so this target can be met exactly.
    EXPECT_EQ(drawing.move(drawing.c, motion({}, -0.17453292519943295, {10.0, 0.0}), GRX_MINIMUM_MOVE_SOLVE),
              GRX_M_AND_E_SOLVED_EXACTLY);
    expect_at(drawing.b, {1.9559613209, 3.6296301893});
    drawing.engine().undo_evaluation(GRX_UNDO_TO_PREVIOUS);
    expect_at(drawing.b, {1.0, 4.0});

    // Sides are those of the drawing, however far the move goes.
    drawing.move(drawing.c, motion({-8.0, 3.0}), GRX_MINIMUM_MOVE_SOLVE);
    // C stops near (6.19, 3.39). Two places for B have the right distances from A and C; this is
    // the one to the left of the line from A to C, as in the drawing.
    expect_at(drawing.b, {-1.8681674000, 3.6755884652});

    // The coupler already has the root of 65 as its length, so a second distance of 1 contradicts
    // it and no move can succeed.
    drawing.distance(drawing.b, drawing.c, 1.0);
    EXPECT_EQ(drawing.move(drawing.c, motion({1.0, 1.0})), GRX_M_AND_E_FAILED);
}

TEST(move, a_floating_part_goes_with_the_moved_geometry) {
    sketch drawing;
    geometry &a = drawing.point({0.0, 0.0}), &b = drawing.point({3.0, 4.0});
    drawing.distance(a, b, 5.0);
    EXPECT_EQ(drawing.move(a, motion({10.0, 0.0})), GRX_M_AND_E_SOLVED_EXACTLY);
    EXPECT_EQ(drawing.move(b, motion({0.0, 10.0})), GRX_M_AND_E_SOLVED_EXACTLY);
    EXPECT_EQ(drawing.breach_after_solve(), "");
}

TEST(move, a_reshaped_curve_may_be_moved_to_where_its_constraints_hold) {
    sketch drawing;
    // The middle of the drawn curve is at (5, 3.75), below the fixed point, so the curve itself
    // has to move for the constraint to hold.
    geometry &curve = drawing.add(bezier_chain({{0.0, 0.0}, {3.0, 5.0}, {7.0, 5.0}, {10.0, 0.0}}));
    drawing.add(GRX_COINCIDENT, {&drawing.fix(drawing.point({5.0, 5.0})), &curve});
    const auto answer =
        drawing.engine().move_and_evaluate(1, &curve.handle, nullptr, nullptr, nullptr, GRX_STANDARD_SOLVE);
    EXPECT_EQ(answer, GRX_M_AND_E_SOLVED_EXACTLY);
    EXPECT_TRUE(drawing.is_solved());
}

TEST(move, a_reshaped_curve_is_regenerated_before_anything_is_solved) {
    sketch drawing;
    frustum_functions table = sketch::callbacks();
    // The lambda captures nothing and can therefore serve as a plain function pointer; it reaches
    // the curve through its argument. It lifts the flat curve from 0 to 5.
    table.parametric_regenerate = [](void *g) {
        for (vector2 &point : static_cast<geometry *>(g)->control_points)
            point.y = 5.0;
    };
    drawing.engine().register_frustum_functions(&table);
    geometry &curve =
        drawing.fix(drawing.add(bezier_chain({{0.0, 0.0}, {3.0, 0.0}, {7.0, 0.0}, {10.0, 0.0}})));
    geometry &point = drawing.point({4.0, 0.0});
    drawing.add(GRX_COINCIDENT, {&point, &curve});
    drawing.engine().evaluate();
    drawing.engine().move_and_evaluate(1, &curve.handle, nullptr, nullptr, nullptr, GRX_STANDARD_SOLVE);
    // A point solved against the old shape would have stayed at 0.
    EXPECT_NEAR(point.position.y, 5.0, 1e-9);
}

TEST(move, a_point_keeps_its_side_of_a_curve_that_has_been_continued) {
    sketch drawing;
    frustum_functions table = sketch::callbacks();
    table.parametric_regenerate = [](void *g) {
        std::vector<vector2> &points = static_cast<geometry *>(g)->control_points;
        // The first control point is kept and three are added for each arch, which makes ten
        // points and three pieces.
        points.resize(1);
        for (const double start : {0.0, 10.0, 20.0})
            points.insert(points.end(), {{start + 3.0, 6.0}, {start + 7.0, 6.0}, {start + 10.0, 0.0}});
    };
    drawing.engine().register_frustum_functions(&table);
    geometry &arches =
        drawing.fix(drawing.add(bezier_chain({{0.0, 0.0}, {3.0, 6.0}, {7.0, 6.0}, {10.0, 0.0}})));
    geometry &below_the_third = drawing.point({25.0, 4.0});
    dimension apart;
    apart.ends = {&below_the_third, &arches};
    apart.value = 1.0;
    // The parameter 2.5 is the middle of the third arch, which does not exist before the curve has
    // been regenerated: the drawn curve ends at 1.
    apart.help = {{&arches, {}, 2.5}};
    drawing.add(apart);
    drawing.engine().move_and_evaluate(1, &arches.handle, nullptr, nullptr, nullptr, GRX_STANDARD_SOLVE);
    // The third arch is at (25, 4.5) in its middle. The point is drawn below it at 4 and has to
    // end at 3.5; on the other side it would be 5.5.
    expect_at(below_the_third, {25.0, 3.5});
}

} // namespace
} // namespace sketch_solver::test
