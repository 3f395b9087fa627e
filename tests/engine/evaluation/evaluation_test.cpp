/*
 * Runs whole evaluations on small drawings and checks where the geometry ends up and which
 * statuses come back. A sketch builds the drawing, a test edits its geometry and dimension objects
 * in place, and then evaluate, re_evaluate, drag or undo_evaluation works on them through the
 * engine. Several tests share the triangle, whose solution is known in closed form, so that they
 * can break something, restore it and ask for the same solution again. The last tests compare one
 * drawing at two places and run long random edit sequences, where only general rules can be
 * checked because no solution is known beforehand.
 */
#include "tests/support/measures.h"
#include "tests/support/sketch.h"

#include "engine/base/callback_table.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

namespace sketch_solver::test {
namespace {

void expect_at(const geometry &found, vector2 expected, double tolerance = 1e-9) {
    EXPECT_NEAR(found.position.x, expected.x, tolerance);
    EXPECT_NEAR(found.position.y, expected.y, tolerance);
}

/// A 6-8-10 triangle on a fixed line, drawn a little off.
struct triangle : sketch {
    // The initialisers below run in order of declaration and use the members above them, so the
    // geometry has to stay ahead of the dimensions.
    geometry &a = fix(point({0.0, 0.0}));
    geometry &base = fix(line({0.0, 0.0}, {1.0, 0.0}));
    geometry &b = point({9.0, 1.0});
    geometry &c = point({3.0, 6.0});
    dimension &on_base = add(GRX_COINCIDENT, {&b, &base});
    dimension &ab = distance(a, b, 10.0);
    dimension &ac = distance(a, c, 8.0);
    dimension &bc = distance(b, c, 6.0);

    // With ab = 10 on the base, b is (10, 0). Then c has x = (8² - 6² + 10²) / 20 = 6.4 and y =
    // √(64 - 40.96) = 4.8. The mirror images, such as b at (-10, 0), meet the same dimensions, so
    // the positions are checked as well as the status: the solver has to stay on the drawn side.
    void expect_solution() {
        expect_at(b, {10.0, 0.0});
        expect_at(c, {6.4, 4.8});
        EXPECT_TRUE(is_solved());
        EXPECT_EQ(breach_after_solve(), "");
    }
};

TEST(evaluation, re_evaluate_keeps_the_plan_only_while_mode_and_model_stay) {
    triangle drawing;
    dimension_system &engine = drawing.engine();
    // The first call has no plan to keep, the second finds mode and model as they were, and the
    // third differs from the second in its mode.
    EXPECT_EQ(engine.re_evaluate(), GRX_FULL_EVAL);
    EXPECT_EQ(engine.re_evaluate(), GRX_FULLY_INCREMENTAL_EVAL);
    EXPECT_EQ(engine.re_evaluate(0, nullptr, true, GRX_MINIMUM_MOVE_SOLVE), GRX_FULL_EVAL);
    // Here the mode stays and only the model changes, so the full evaluation is due to the
    // erasure. Without bc, c has just its distance from a and can swing around it.
    drawing.erase(drawing.bc);
    engine.re_evaluate(0, nullptr, true, GRX_MINIMUM_MOVE_SOLVE);
    EXPECT_EQ(engine.last_evaluation_type_g(drawing.c.handle), GRX_FULL_EVAL);
    EXPECT_EQ(drawing.status(drawing.c), G_UNDER_DEFINED);
}

TEST(evaluation, a_new_direction_or_multiplier_spoils_the_plan) {
    sketch drawing;
    geometry &origin = drawing.fix(drawing.point({0.0, 0.0})), &slope = drawing.line({0.0, 9.0}, {0.6, 0.8});
    geometry &next = drawing.point({2.0, 0.0}), &last = drawing.point({4.0, 0.0});
    geometry &row = drawing.add_pattern(drawing.fix(drawing.line({0.0, 0.0}, {1.0, 0.0})));
    drawing.patterned(origin, next, row, 1);
    dimension &repeated = drawing.patterned(origin, last, row, 2);
    drawing.distance(origin, next, 3.0);
    dimension &reach = drawing.distance(origin, drawing.point({5.0, 4.0}), 6.0);
    drawing.engine().evaluate();

    // To be called after the dimension was edited: it announces the edit, and a re-evaluation must
    // then plan afresh and still reach a solution.
    const auto expect_followed = [&drawing](const dimension &changed) {
        drawing.engine().changed_d(changed.handle, CHANGED_UNTIL_RE_EVALUATE);
        drawing.engine().re_evaluate();
        EXPECT_EQ(drawing.engine().last_evaluation_type_d(changed.handle), GRX_FULL_EVAL);
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
    };
    reach.direction_kind = GRX_FIXED_DIRECTION;
    // The first round changes the kind of direction together with the vector. The second changes
    // the vector alone, which has to spoil the plan just the same.
    for (const vector2 direction : {vector2{1.0, 0.0}, vector2{0.0, 1.0}}) {
        reach.direction = direction;
        expect_followed(reach);
    }
    // The slope is the one line here that is not fixed, so the direction now comes from geometry
    // that is itself part of the solve.
    reach.direction_kind = GRX_PARALLEL_TO_LINE;
    reach.direction_line = &slope;
    expect_followed(reach);
    repeated.multiplier = 3;
    expect_followed(repeated);
}

TEST(evaluation, a_value_that_keeps_changing_is_followed_also_through_a_failure) {
    triangle drawing;
    drawing.engine().evaluate();
    // Announced once before the loop; the new lengths are then picked up by each re_evaluate
    // without another call of changed_d.
    drawing.engine().changed_d(drawing.ac.handle, CHANGED_UNTIL_EVALUATE);
    // With sides of 10 and 6 the third must lie between 4 and 16, so 100 is the one length that
    // fails. The 9 after it shows that the failure does not stick, and the closing 8 brings back
    // the original solution.
    for (const double length : {7.0, 7.5, 100.0, 9.0, 8.0}) {
        drawing.ac.value = length;
        drawing.engine().re_evaluate(0, nullptr, false);
        EXPECT_EQ(drawing.is_solved(), length < 100.0) << length;
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }
    drawing.expect_solution();
}

TEST(evaluation, listed_geometry_of_a_floating_part_stays_where_it_is) {
    for (const std::size_t kept : {0u, 1u, 2u}) {
        sketch drawing;
        geometry &a = drawing.point({0.0, 0.0}), &b = drawing.point({9.0, 1.0}),
                 &c = drawing.point({3.0, 6.0});
        drawing.distance(a, b, 10.0);
        drawing.distance(a, c, 8.0);
        drawing.distance(b, c, 6.0);
        // A copy, because it has to keep the position from before the solve. Nothing in this
        // sketch is fixed, so the listed handle is all that ties the triangle to a place.
        const geometry drawn = drawing.geometries()[kept];
        drawing.engine().evaluate(1, &drawn.handle);
        EXPECT_TRUE(drawing.is_solved());
        expect_at(drawing.geometries()[kept], drawn.position);
    }
}

TEST(evaluation, undo_puts_back_geometry_and_statuses_and_a_second_one_redoes) {
    // After a single evaluation the initial and the previous state are the same, so both modes
    // must give the same result.
    for (const undo_mode mode : {GRX_UNDO_TO_INITIAL, GRX_UNDO_TO_PREVIOUS}) {
        triangle drawing;
        drawing.engine().evaluate();
        drawing.engine().undo_evaluation(mode);
        expect_at(drawing.b, {9.0, 1.0}, 1e-14);
        expect_at(drawing.c, {3.0, 6.0}, 1e-14);
        EXPECT_EQ(drawing.c.told_status, G_UNKNOWN);
        EXPECT_EQ(drawing.ab.told_status, D_UNKNOWN);

        drawing.engine().undo_evaluation(mode);
        drawing.expect_solution();
        EXPECT_EQ(drawing.c.told_status, G_WELL_DEFINED);
    }
}

TEST(evaluation, undo_of_a_failed_solve_moves_nothing) {
    triangle drawing;
    // From a, b is 10 away and c is 8 away, so the two cannot come closer than 2 to each other and
    // a length of 1 has no solution.
    drawing.bc.value = 1.0;
    drawing.engine().evaluate();
    drawing.engine().undo_evaluation(GRX_UNDO_TO_INITIAL);
    // Compared exactly, without a tolerance, since nothing may have moved at all.
    EXPECT_EQ(drawing.b.position, (vector2{9.0, 1.0}));
    EXPECT_EQ(drawing.c.position, (vector2{3.0, 6.0}));
}

TEST(evaluation, numbers_that_are_not_finite_move_nothing_and_leave_the_instance_usable) {
    for (const double bad :
         {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
        for (const bool in_value : {false, true}) {
            triangle drawing;
            drawing.engine().evaluate();
            // A copy of the solved state, to compare with after the failing calls.
            const figure b = drawing.b;
            double &spoilt = in_value ? drawing.ac.value : drawing.c.position.x;
            // The reference reaches either the value of ac or the x of c, so one line spoils and
            // another restores whichever is under test.
            const double good = std::exchange(spoilt, bad);
            // A finite change made along with the bad number. If part of the drawing were solved
            // in spite of it, b would go to (11, 0), and the check of its position would show
            // that.
            drawing.ab.value = 11.0;

            drawing.engine().re_evaluate();
            drawing.engine().evaluate();
            EXPECT_EQ(drawing.move(drawing.b, motion({1.0, 0.0})), GRX_M_AND_E_FAILED);
            drawing.drag(drawing.b, motion({1.0, 0.0}));
            EXPECT_EQ(drawing.last_drag_result(), GRX_DRAG_FAILED);
            EXPECT_EQ(drawing.b.position, b.position);
            // The blame lies with whatever holds the bad number: the dimension ac when its value
            // is spoilt, the point c when its coordinate is. The other one is only reported as not
            // solved or not changed.
            EXPECT_EQ(drawing.ac.told_status, in_value ? D_NOT_CONSISTENT_UNKNOWN : D_NOT_SOLVED);
            EXPECT_EQ(drawing.c.told_status, in_value ? G_NOT_CHANGED : G_NOT_CONSISTENT_UNKNOWN);

            spoilt = good;
            drawing.ab.value = 10.0;
            drawing.engine().re_evaluate();
            drawing.expect_solution();
        }
    }
}

// Kept outside the test because the abort callback is a lambda without captures. With 2 here, two
// polls let the solver go on and the third stops it.
int polls_until_abort = 0;

// Neighbouring doubles near 1e6 are about 1e-10 apart, well below the 1e-8 given to the sketch.
// The point at (1, 1) must drop straight down to (1, 0), although the line's own point is a
// million units away.
TEST(evaluation, works_as_far_out_as_rounding_stays_below_the_resolution) {
    sketch drawing(1e-8, 1000.0);
    geometry &near = drawing.point({1.0, 1.0});
    drawing.add(GRX_COINCIDENT, {&near, &drawing.fix(drawing.line({1e6, 0.0}, {1.0, 0.0}))});
    drawing.distance(drawing.fix(drawing.point({5e5, 0.0})), drawing.point({5e5 + 8.0, 1.0}), 10.0);
    drawing.engine().evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_EQ(drawing.breach_after_solve(), "");
    EXPECT_NEAR(near.position.x, 1.0, 1e-8);
}

TEST(evaluation, blames_the_dimensions_on_fixed_geometry_that_cannot_be_resolved) {
    sketch drawing(1e-8, 1000.0);
    // Near 1e12 neighbouring doubles are about 1e-4 apart, far coarser than 1e-8. As the line is
    // fixed, the dimension on it takes the blame.
    geometry &line = drawing.fix(drawing.line({1e12, 0.0}, {1.0, 0.0}));
    const dimension &on_it = drawing.add(GRX_COINCIDENT, {&drawing.point({1.0, 1.0}), &line});
    drawing.engine().evaluate();
    EXPECT_EQ(drawing.status(on_it), D_NOT_CONSISTENT_UNKNOWN);
}

TEST(evaluation, an_abort_at_any_poll_moves_nothing_and_the_next_evaluation_works) {
    for (const bool dragging : {false, true}) {
        // Each round lets one more poll pass on a fresh triangle, so the abort comes once at each
        // poll in turn. The loop ends with the first run that gets through without being aborted.
        for (int allowed = 0;; ++allowed) {
            triangle drawing;
            frustum_functions table = sketch::callbacks();
            table.abort = [] { return static_cast<decltype(table.abort())>(polls_until_abort-- <= 0); };
            drawing.engine().register_frustum_functions(&table);
            drawing.engine().set_option(GRX_OP_ABORT_ON);
            polls_until_abort = allowed;
            if ((dragging ? drawing.drag(drawing.c, motion({1.0, 0.0})) : drawing.engine().evaluate()) !=
                GRX_EVAL_ABORTED)
                break;

            drawing.engine().undo_evaluation(GRX_UNDO_TO_INITIAL);
            EXPECT_EQ(drawing.c.position, (vector2{3.0, 6.0}));
            // The counter is already used up, so any further poll would abort again and the
            // evaluation below could not finish.
            drawing.engine().set_option(GRX_OP_ABORT_OFF);
            drawing.engine().re_evaluate();
            drawing.expect_solution();
            EXPECT_EQ(drawing.status(drawing.c), G_WELL_DEFINED);
        }
    }
}

TEST(evaluation, contradicting_directions_blame_their_cycle_only) {
    sketch drawing;
    geometry &first = drawing.line({0.0, 0.0}, {1.0, 0.0}), &second = drawing.line({0.0, 1.0}, {1.0, 0.1}),
             &third = drawing.line({0.0, 2.0}, {0.1, 1.0});
    geometry &outside = drawing.line({0.0, 5.0}, {1.0, 0.0});
    // The first two make all three lines parallel, which the third denies. Any two of them can be
    // met together, so the contradiction belongs to the three as a whole.
    const std::array cycle{&drawing.add(GRX_PARALLEL, {&first, &second}),
                           &drawing.add(GRX_PARALLEL, {&second, &third}),
                           &drawing.add(GRX_PERPENDICULAR, {&third, &first})};
    // Hangs on the cycle at one end only, so it takes no part in the contradiction and must not be
    // blamed for it.
    const dimension &branch = drawing.add(GRX_PARALLEL, {&outside, &first});
    drawing.engine().evaluate();
    for (const dimension *member : cycle)
        EXPECT_EQ(drawing.status(*member), D_OVER_DEFINED);
    EXPECT_NE(drawing.status(branch), D_OVER_DEFINED);
    EXPECT_EQ(drawing.breach_after_solve(), "");
}

/// Does one thing at random to a sketch of points and lines, many of them fixed.
void edit_at_random(sketch &drawing, std::mt19937 &random) {
    // Gives 0 to 19.99 in steps of 0.01.
    const auto number = [&random] { return static_cast<double>(random() % 2000) / 100.0; };
    // Answers null for an empty list and also when the choice falls on an erased object, which
    // stays in its list. The step then often does nothing, which is harmless.
    const auto any_of = [&random](auto &objects) {
        auto *chosen = objects.empty() ? nullptr : &objects[random() % objects.size()];
        return chosen && !chosen->erased ? chosen : nullptr;
    };
    geometry *first = any_of(drawing.geometries()), *second = any_of(drawing.geometries());
    dimension *connection = any_of(drawing.dimensions());
    // Out of 16, three numbers add a point and four a distance, so sketches tend to grow. 13
    // evaluates, and 14 and 15 re-evaluate.
    const auto action = random() % 16;
    if (action < 3)
        drawing.point({number(), number()});
    else if (action == 3)
        drawing.fix(drawing.line({number(), number()}, {1.0, static_cast<double>(random() % 2)}));
    else if (action < 8 && first && second && first != second)
        drawing.distance(*first, *second, 1.0 + number());
    else if (action == 8 && first)
        drawing.fix(*first);
    else if (action == 9 && first)
        drawing.erase(*first);
    else if (action == 10 && connection)
        drawing.erase(*connection);
    else if (action == 11)
        drawing.engine().constraint_balance(nullptr, nullptr, nullptr);
    else if (action == 12 && first && !first->fixed_at)
        drawing.drag(*first, motion({0.3, 0.2}));
    else if (action > 12) {
        action == 13 ? drawing.engine().evaluate() : drawing.engine().re_evaluate();
        // These assertions leave only this function, so the caller has to look for fatal failures
        // itself to stop the run.
        ASSERT_EQ(drawing.breach_after_solve(), "");
        for (const dimension &each : drawing.dimensions())
            ASSERT_TRUE(each.erased ||
                        (drawing.status(each) != D_UNKNOWN && each.told_status == drawing.status(each)));
    }
}

/// Two lines through three points, of which the first point is to be 0.8 from the second line. As a host may,
/// it gives each line the point that is nearest to the origin.
std::vector<vector2> solved_bend_at(vector2 place) {
    sketch drawing;
    std::vector<geometry *> corners;
    for (const vector2 corner : {vector2{0.0, 0.0}, vector2{2.2, 0.9}, vector2{4.5, -0.2}})
        corners.push_back(&drawing.point(place + corner));
    std::vector<geometry *> sides;
    for (std::size_t i = 0; i < 2; ++i) {
        const vector2 start = corners[i]->position, along = unit_vector(corners[i + 1]->position - start);
        // For the second side at place (0, 0) this gives about (0.76, 1.59). At (1000, 0) the
        // first side's point lies some 925 units from its corners, which is what puts the solver's
        // accuracy to the test.
        sides.push_back(&drawing.line(start - dot(start, along) * along, along));
        drawing.add(GRX_COINCIDENT, {corners[i], sides[i]});
        drawing.add(GRX_COINCIDENT, {corners[i + 1], sides[i]});
    }
    drawing.distance(*corners[0], *sides[1], 0.8);
    drawing.engine().evaluate();
    EXPECT_TRUE(drawing.is_solved());

    std::vector<vector2> solved;
    // Taking the place off again makes results from different places comparable.
    for (const geometry *corner : corners)
        solved.push_back(corner->position - place);
    return solved;
}

TEST(evaluation, a_drawing_solves_the_same_wherever_it_lies) {
    // Nothing is fixed in either drawing, so this also demands that both settle on the same one of
    // the possible solutions.
    const std::vector<vector2> near = solved_bend_at({}), far = solved_bend_at({1000.0, 0.0});
    for (std::size_t i = 0; i < near.size(); ++i)
        EXPECT_LT((far[i] - near[i]).length(), 1e-6);
}

TEST(evaluation, edits_in_any_order_leave_honest_statuses) {
    for (unsigned seed = 0; seed < 60; ++seed) {
        // Seed and step together are enough to find a failing edit again.
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        sketch drawing;
        for (int step = 0; step < 150; ++step)
            ASSERT_NO_FATAL_FAILURE(edit_at_random(drawing, random)) << "step " << step;
        drawing.close();
        EXPECT_EQ(drawing.breach(), "");
    }
}

} // namespace
} // namespace sketch_solver::test
