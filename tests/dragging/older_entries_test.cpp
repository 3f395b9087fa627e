// The earlier forms of dragging and re-evaluating: every call goes on from the last one.

#include "tests/support/measures.h"
#include "tests/support/sketch.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

/// One call of the untyped entry; true when it has succeeded.
bool step(sketch &drawing, geometry &pulled, const motion_matrix *matrix, double radius = 0.0) {
    // Without a matrix the engine still gets a list of one entry, and that entry is null. The test
    // that leaves out the whole list calls another entry itself.
    const double *numbers = matrix ? matrix->data() : nullptr;
    int result = -1;
    drawing.engine().old_transform_and_evaluate2(1, &pulled.handle, &numbers, &radius, GRX_DRAG_POSSIBLE,
                                                 &result, GRX_STANDARD_SOLVE);
    // The engine's own word is not enough: the drawing must also count as solved and show no
    // breach.
    return result == GRX_DRAG_SUCCEEDED && drawing.is_solved() && drawing.breach_after_solve().empty();
}

TEST(older_drag, a_circle_takes_a_radius_a_motion_or_both) {
    sketch drawing;
    geometry &wheel = drawing.circle({0.0, 2.0}, 2.0);
    drawing.add(GRX_TANGENT, {&wheel, &drawing.fix(drawing.line({0.0, 0.0}, {1.0, 0.0}))});
    // The wheel touches the fixed line y = 0 from above, so its radius must equal the height of
    // its centre. One point thus describes the whole expected circle.
    const auto miss = [&](vector2 centre) {
        return difference(wheel, {GRX_CIRCLE, centre, {1.0, 0.0}, centre.y});
    };
    const motion_matrix up_and_on = motion({1.0, 1.0});

    for (const double radius : {2.5, 3.0})
        EXPECT_TRUE(step(drawing, wheel, nullptr, radius));
    EXPECT_LT(miss({0.0, 3.0}), 1e-9);
    // The motion is applied to where the last call left the wheel, so the centre goes from (0, 3)
    // to (1, 4) and then to (2, 5).
    for (int call = 0; call < 2; ++call)
        EXPECT_TRUE(step(drawing, wheel, &up_and_on));
    EXPECT_LT(miss({2.0, 5.0}), 1e-9);
    // Both cannot be had; the radius goes first.
    for (int call = 0; call < 2; ++call)
        EXPECT_TRUE(step(drawing, wheel, &up_and_on, 4.0));
    // Radius 4 holds the centre at height 4, but the motion to the right is still followed: 2 + 1
    // + 1 = 4.
    EXPECT_LT(miss({4.0, 4.0}), 1e-9);
}

TEST(older_drag, one_matrix_is_left_out_where_only_a_radius_changes) {
    sketch drawing;
    geometry &wheel = drawing.circle({0.0, 2.0}, 2.0);
    drawing.add(GRX_TANGENT, {&wheel, &drawing.fix(drawing.line({0.0, 0.0}, {1.0, 0.0}))});
    const double radius = 3.0;
    int result = -1;
    // Here the list of matrices itself is null, not just its entry. The tangency then lifts the
    // centre from 2 to 3 as the radius grows.
    drawing.engine().old_transform_and_evaluate_mode(1, &wheel.handle, nullptr, &radius, GRX_DRAG_SPECIFIC,
                                                     &result, GRX_STANDARD_SOLVE);
    EXPECT_EQ(result, GRX_DRAG_SUCCEEDED);
    EXPECT_LT(difference(wheel, {GRX_CIRCLE, {0.0, 3.0}, {1.0, 0.0}, radius}), 1e-9);
}

TEST(older_drag, a_line_through_a_fixed_point_pivots) {
    sketch drawing;
    geometry &lever = drawing.line({3.0, 0.0}, {1.0, 0.0});
    drawing.add(GRX_COINCIDENT, {&lever, &drawing.fix(drawing.point({0.0, 0.0}))});
    // Lifted by 4 without turning, the line would miss the fixed point, so it can only answer by
    // turning. The expected slope is 1, not the 4/3 that would take it through (3, 4).
    const motion_matrix up = motion({0.0, 4.0});
    EXPECT_TRUE(step(drawing, lever, &up));
    EXPECT_LT(difference(lever, {GRX_LINE, {0.0, 0.0}, {1.0, 1.0}}), 1e-9);
}

TEST(older_drag, one_matrix_carries_a_whole_body) {
    sketch drawing;
    geometry &a = drawing.point({0.0, 0.0}), &b = drawing.point({4.0, 0.0}), &c = drawing.point({0.0, 3.0});
    // The three distances make a rigid triangle of sides 3, 4 and 5. Only a and b are handed over
    // below, so c has to follow through its distances.
    drawing.distance(a, b, 4.0);
    drawing.distance(a, c, 3.0);
    drawing.distance(b, c, 5.0);
    g_node *const carried[] = {a.handle, b.handle};
    const motion_matrix quarter_turn = motion({}, std::acos(0.0), {1.0, 1.0});
    for (int call = 0; call < 2; ++call) {
        int result = -1;
        // This entry takes the numbers of one matrix for all nodes, not a list of pointers. Its
        // return value is expected to be false on the first call and true on the second, while
        // `result` reports success both times.
        EXPECT_EQ(drawing.engine().old_transform_and_evaluate_mode(2, carried, quarter_turn.data(), nullptr,
                                                                   GRX_DRAG_SPECIFIC, &result,
                                                                   GRX_STANDARD_SOLVE),
                  call > 0);
        EXPECT_EQ(result, GRX_DRAG_SUCCEEDED);
    }
    // Each call turns c by a quarter about (1, 1): from (0, 3) to (-1, 0), then to (2, -1).
    EXPECT_LT((c.position - vector2{2.0, -1.0}).length(), 1e-9);
}

TEST(older_drag, stretches_a_chain_and_undoes_its_last_step) {
    sketch drawing;
    geometry *end = &drawing.fix(drawing.point({0.0, 0.0}));
    for (const vector2 link : {vector2{3.0, 4.0}, {3.0, -4.0}, {3.0, 4.0}}) {
        geometry &next = drawing.point(end->position + link);
        // The exchange hands the old end to the distance and makes the new point the end in one
        // go. The chain runs through (3, 4) and (6, 0) to (9, 4), each link 5 long.
        drawing.distance(*std::exchange(end, &next), next, 5.0);
    }
    const motion_matrix on = motion({1.0, 0.0});
    const double *matrix = on.data();
    const int type = GRX_DT_TRANSLATION;
    vector2 before;
    // The fifth step asks for (14, 4), about 14.56 from the fixed point, which three links of 5
    // can just about reach.
    for (int call = 1; call <= 5; ++call) {
        int result = -1;
        // Overwritten on every call, so after the loop it holds the place before the last step
        // only.
        before = end->position;
        drawing.engine().old_transform_and_evaluate3(1, &end->handle, &matrix, nullptr, &type,
                                                     GRX_DRAG_POSSIBLE, &result, GRX_STANDARD_SOLVE);
        EXPECT_EQ(result, GRX_DRAG_SUCCEEDED);
        EXPECT_LT((end->position - vector2{9.0 + call, 4.0}).length(), 1e-9);
    }
    // Each call of this entry counts as a drag of its own, so even the undo to the initial state
    // goes back one step, from 14 to 13, and must do so exactly.
    drawing.undo(GRX_UNDO_TO_INITIAL);
    EXPECT_EQ(end->position, before);
}

TEST(older_re_evaluate, keeps_the_plan_and_can_be_undone) {
    sketch drawing;
    geometry &end = drawing.point({3.0, 0.0});
    dimension &rod = drawing.distance(drawing.fix(drawing.point({0.0, 0.0})), end, 5.0);
    // The first call is expected to answer false, and those after a mere change of value true.
    EXPECT_FALSE(drawing.engine().old_re_evaluate(0, nullptr, true, GRX_STANDARD_SOLVE));
    for (const double length : {6.0, 7.0}) {
        drawing.set_value(rod, length);
        EXPECT_TRUE(drawing.engine().old_re_evaluate(0, nullptr, true, GRX_STANDARD_SOLVE));
        // The rod's length alone would let the end lie anywhere on a circle; it is expected to
        // move straight outwards.
        EXPECT_LT((end.position - vector2{length, 0.0}).length(), 1e-9);
        EXPECT_EQ(drawing.status(end), G_UNDER_DEFINED);
    }
    drawing.undo(GRX_UNDO_TO_PREVIOUS);
    EXPECT_NEAR(end.position.x, 6.0, 1e-12);
    // Unlike in the chain above, the initial state lies before all the calls: the end returns to
    // 3, where it was drawn, and not to the rod's first length of 5.
    drawing.undo(GRX_UNDO_TO_INITIAL);
    EXPECT_EQ(end.position.x, 3.0);
}

} // namespace
} // namespace sketch_solver::test
