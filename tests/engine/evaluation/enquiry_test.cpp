/*
 * Asks the engine questions that must not change the sketch. The balance tests count freedoms
 * before and after a solution. The trial tests ask whether one more dimension would be possible
 * between given geometries, which separates what the sketch already settles from what can still
 * move. Each test draws its own sketch, evaluates it and then puts its questions; where it
 * matters, statuses or positions are compared afterwards.
 */
#include "tests/support/sketch.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

// The counts are, in order, the freedoms of the geometries, those taken by dimensions, and those
// of a motion of the whole as a rigid body.
std::array<int, 3> balance_of(sketch &drawing) {
    std::array<int, 3> counts{};
    drawing.engine().constraint_balance(&counts[0], &counts[1], &counts[2]);
    return counts;
}

TEST(balance, is_the_same_before_and_after_solving) {
    struct balance_case {
        const char *name;
        void (*draw)(sketch &);
        std::array<int, 3> expected;
    };
    // The third count is not simply the first less the second. It leaves out freedoms that change
    // the shape, as the last two cases show.
    const balance_case cases[] = {
        {"one point",
         [](sketch &s) {
             s.point({1.0, 1.0});
         },
         {2, 0, 2}},
        {"a free bar",
         [](sketch &s) {
             s.distance(s.point({0.0, 0.0}), s.point({3.0, 1.0}), 5.0);
         },
         {4, 1, 3}},
        {"a pendulum",
         [](sketch &s) {
             s.distance(s.fix(s.point({0.0, 0.0})), s.point({3.0, 1.0}), 5.0);
         },
         {2, 1, 1}},
        {"two points in one",
         [](sketch &s) {
             s.add(GRX_COINCIDENT, {&s.point({0.0, 0.0}), &s.point({1.0, 0.0})});
         },
         {4, 2, 2}},
        {"a radius",
         [](sketch &s) {
             s.add(GRX_RADIUS, {&s.circle({0.0, 0.0}, 1.0)}, 2.0);
         },
         {3, 1, 2}},
        {"a symmetry",
         [](sketch &s) {
             // Of the two freedoms left, one slides both points along the fixed mirror line and is
             // rigid; the other changes their distance from it.
             s.add(GRX_SYMMETRIC,
                   {&s.point({-1.0, 0.0}), &s.point({2.0, 0.0}), &s.fix(s.line({0.0, 0.0}, {0.0, 1.0}))});
         },
         {4, 2, 1}},
        {"equal distances",
         [](sketch &s) {
             // Seven freedoms are left, but only two shifts and a turn move all four points as one
             // body.
             s.add(GRX_EQUAL_DISTANCE,
                   {&s.point({0.0, 0.0}), &s.point({2.0, 0.0}), &s.point({0.0, 5.0}), &s.point({3.0, 5.0})});
         },
         {8, 1, 3}},
    };
    for (const balance_case &each : cases) {
        sketch drawing;
        each.draw(drawing);
        EXPECT_EQ(balance_of(drawing), each.expected) << each.name;
        drawing.engine().evaluate();
        // Makes sure that the second count is taken from a solved sketch and not from a failed
        // evaluation.
        EXPECT_TRUE(drawing.is_solved()) << each.name;
        EXPECT_EQ(balance_of(drawing), each.expected) << each.name;
    }
}

TEST(balance, counting_changes_no_status) {
    sketch drawing;
    geometry &end = drawing.point({3.0, 1.0});
    const dimension &bar = drawing.distance(drawing.point({0.0, 0.0}), end, 5.0);
    drawing.engine().evaluate();
    // This distance is added after the evaluation and not solved, so the statuses below must still
    // be those of the earlier solution.
    drawing.distance(end, drawing.point({9.0, 9.0}), 1.0);
    balance_of(drawing);
    EXPECT_EQ(drawing.status(bar), D_SOLVED);
    EXPECT_EQ(drawing.status(end), G_UNDER_DEFINED);
}

TEST(trial, tells_what_a_rigid_body_fixes_from_what_it_leaves_free) {
    sketch drawing;
    geometry &a = drawing.point({0.0, 0.0}), &b = drawing.point({4.0, 0.5}), &c = drawing.point({2.0, 3.0}),
             &d = drawing.point({6.0, 3.0}), &tail = drawing.point({9.0, 4.0});
    // The triangles ABC and BCD share the side BC, so five distances on eight coordinates leave
    // one rigid body with three freedoms. The distance from A to D is settled although no
    // dimension states it. The tail hangs on D alone and can swing.
    for (const auto &[from, to] : {std::pair{&a, &b}, {&a, &c}, {&b, &c}, {&b, &d}, {&c, &d}, {&d, &tail}})
        drawing.distance(*from, *to, 4.0);
    const auto check = [&](const geometry &from, const geometry &to) {
        return drawing.engine().check_type(GRX_DISTANCE, from.handle, to.handle);
    };
    EXPECT_EQ(check(a, d), GRX_CHECK_NOT_EVALUATED);

    // Without classification there is no disturbed solution, and the check has to make one.
    for (const bool classify : {true, false}) {
        drawing.engine().re_evaluate(0, nullptr, classify);
        EXPECT_EQ(check(a, d), GRX_CHECK_NOT_POSSIBLE);
        EXPECT_EQ(check(a, tail), GRX_CHECK_POSSIBLE);
        EXPECT_TRUE(drawing.is_solved());
    }
    drawing.engine().undo_evaluation(GRX_UNDO_TO_INITIAL);
    // One undo returns to the drawing, past both evaluations and the checks made between them.
    EXPECT_NEAR(tail.position.x, 9.0, 1e-12);
}

TEST(trial, no_two_free_points_look_tied) {
    sketch drawing;
    for (int index = 0; index < 25; ++index)
        drawing.point({1.0 * index, 0.5 * (index % 3)});
    drawing.engine().evaluate();
    for (const geometry &first : drawing.geometries())
        for (const geometry &second : drawing.geometries())
            EXPECT_EQ(drawing.engine().check_type(GRX_DISTANCE, first.handle, second.handle),
                      &first == &second ? GRX_CHECK_NOT_POSSIBLE : GRX_CHECK_POSSIBLE);
}

TEST(trial, a_radius_is_free_until_something_gives_it) {
    sketch drawing;
    geometry &given = drawing.circle({0.0, 0.0}, 1.0), &equal = drawing.circle({5.0, 0.0}, 2.0),
             &loose = drawing.circle({9.0, 0.0}, 2.0);
    drawing.add(GRX_RADIUS, {&given}, 3.0);
    // The second circle gets its radius only by way of the first, and must still be seen as
    // settled.
    drawing.add(GRX_EQUAL_RADIUS, {&given, &equal});
    drawing.engine().evaluate();
    EXPECT_EQ(drawing.engine().check_type(GRX_RADIUS, equal.handle), GRX_CHECK_NOT_POSSIBLE);
    EXPECT_EQ(drawing.engine().check_type(GRX_RADIUS, loose.handle), GRX_CHECK_POSSIBLE);
}

TEST(trial, a_curve_moves_with_what_it_is_derived_from) {
    for (const bool is_held : {false, true}) {
        sketch drawing;
        geometry &curve = drawing.add(bezier_chain({{0, 0}, {2, 4}, {4, 4}, {6, 0}}));
        for (int i = 0; i < 4; ++i) {
            // Each point is drawn on the control point that depends on it, so the first solution
            // has no reason to move the curve. Fixing all four points fixes the curve without
            // naming it.
            geometry &point = drawing.point(curve.control_points[i]);
            if (is_held)
                drawing.fix(point);
            dimension dependence;
            dependence.type = GRX_DEPENDENCE;
            dependence.ends = {&curve, &point};
            dependence.control_point = i;
            drawing.add(dependence);
        }
        // A real dimension tells where it would meet the curve.
        const dimension &other = drawing.distance(drawing.point({9, 9}), curve, 8);
        geometry &anchor = drawing.fix(drawing.point({3, 9}));
        drawing.engine().evaluate();
        const std::vector<vector2> drawn = curve.control_points;
        // Tries the existing distance between the anchor and the curve instead. The anchor is
        // fixed, so the answer depends on whether the curve can move.
        EXPECT_EQ(drawing.engine().check_dimension(other.handle, anchor.handle, curve.handle),
                  is_held ? GRX_CHECK_NOT_POSSIBLE : GRX_CHECK_POSSIBLE);
        // Whatever a trial does to the control points has to be taken back exactly.
        EXPECT_EQ(curve.control_points, drawn);
        drawing.engine().re_evaluate(0, nullptr, false);
        // The other end of the dimension is the free point drawn at (9, 9), so a distance from the
        // anchor is possible even when the curve is held. After an evaluation without
        // classification this trial must also leave the curve as it was.
        EXPECT_EQ(drawing.engine().check_type(GRX_DISTANCE, anchor.handle, other.ends[0]->handle),
                  GRX_CHECK_POSSIBLE);
        EXPECT_EQ(curve.control_points, drawn);
    }
}

} // namespace
} // namespace sketch_solver::test
