/*
 * Tries the engine on sketches with hundreds of elements: solving from a rough drawing, dragging,
 * aborting and diagnosing surplus dimensions. The drawers build a sketch of about a given size and
 * return the geometry that the drag tests then pull and the surplus test measures to. The grid
 * with midpoints is drawn here at several sizes, so that different ways of finding the rank must
 * agree on constraints that partly follow from each other.
 */
#include "tests/support/large_clusters.h"

#include <gtest/gtest.h>

#include <cmath>

namespace sketch_solver::test {
namespace {

/// Too many for singular values, in each of the sketches.
constexpr int count = 400;

const std::pair<const char *, large_drawer> all_sketches[] = {
    {"pinned truss", draw_pinned_truss},
    {"loose chain", draw_loose_chain},
    {"hinged outline", draw_hinged_outline},
    {"rigid outline", draw_rigid_outline},
    {"stepped outline", draw_stepped_outline},
    {"rectangle grid", draw_rectangle_grid},
    {"dimensioned grid", draw_dimensioned_grid},
    {"tiled rectangles", draw_tiled_rectangles},
    {"parallelogram grid", draw_parallelogram_grid}};

TEST(large_clusters, solve_from_a_rough_drawing) {
    for (const auto &[name, draw] : all_sketches) {
        SCOPED_TRACE(name);
        sketch drawing;
        draw(drawing, count);
        double phase = 0.0;
        for (geometry &each : drawing.geometries()) {
            figure rough = each;
            phase += 1.0;
            // Shifts each position by at most 0.02 in x and in y, differently for each geometry
            // but alike in every run. Fixed geometry is left as drawn.
            rough.position += 0.02 * vector2{std::sin(1.7 * phase), std::cos(2.9 * phase)};
            if (!each.fixed_at)
                drawing.redraw(each, rough);
        }
        drawing.engine().evaluate(0, nullptr, GRX_RELAXATION_SOLVE);
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }
}

TEST(large_clusters, that_are_rigid_turn_about_their_pin_towards_the_target) {
    for (const large_drawer draw :
         {draw_pinned_truss, draw_rigid_outline, draw_dimensioned_grid, draw_tiled_rectangles}) {
        sketch drawing;
        geometry &pulled = draw(drawing, count);
        drawing.engine().evaluate();
        const vector2 pin = drawing.geometries().front().position, start = pulled.position;
        for (const vector2 shift : {vector2{0.5, -1.0}, {-2.0, 3.0}, {-3.0, 9.0}}) {
            drawing.drag(pulled, motion(shift), GRX_DT_TRANSLATION);
            // A rigid sketch can only turn about its pin, so the pulled geometry stays on a
            // circle, and the best place is where the ray from the pin to the target meets it.
            // With the pin at (0, 0), the start at (5, 0) and a shift of (1, 8), the target is (6,
            // 8) and the nearest place (3, 4). Targets count from `start` for every shift.
            const vector2 nearest = pin + (start - pin).length() * unit_vector(start + shift - pin);
            EXPECT_LT((pulled.position - nearest).length(), 1e-4) << drawing.dimensions().size();
            EXPECT_TRUE(drawing.is_solved());
            EXPECT_EQ(drawing.breach_after_solve(), "");
        }
    }
}

/// Lines and their crossings, each of which lies half way between its neighbours. Many of these follow from
/// the others.
void draw_grid_with_midpoints(sketch &drawing, int side) {
    std::vector<geometry *> points, rows, columns;
    for (int i = 0; i < side; ++i) {
        rows.push_back(&drawing.line({0.0, 10.0 * i}, {1.0, 0.0}));
        columns.push_back(&drawing.line({10.0 * i, 0.0}, {0.0, 1.0}));
    }
    for (int i = 0; i < side * side; ++i) {
        points.push_back(&drawing.point({10.0 * (i % side), 10.0 * (i / side)}));
        drawing.add(GRX_COINCIDENT, {points[i], columns[i % side]});
        drawing.add(GRX_COINCIDENT, {points[i], rows[i / side]});
        // The last entry is the middle one. With a side of 4, point 6 is in column 2 of row 1, and
        // point 5 must lie half way between 4 and 6. Looking back two places uses only points that
        // are already drawn.
        if (i % side >= 2)
            drawing.add(GRX_MIDPOINT, {points[i - 2], points[i], points[i - 1]});
        if (i / side >= 2)
            drawing.add(GRX_MIDPOINT, {points[i - 2 * side], points[i], points[i - side]});
    }
}

// The rank of the small ones is found from singular values, that of the large ones by elimination.
TEST(grid_with_midpoints, is_solved_at_every_size) {
    for (const int side : {4, 7, 8, 9, 12}) {
        sketch drawing;
        draw_grid_with_midpoints(drawing, side);
        drawing.engine().evaluate();
        // The implied constraints must count as solved too, not as over-defined.
        for (const dimension &d : drawing.dimensions())
            ASSERT_EQ(drawing.status(d), D_SOLVED) << side << ' ' << d.name;
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }
}

// Each round draws a fresh sketch and lets one more poll pass before aborting, until an evaluation
// runs to its end. Thus every poll gets its turn as the place of the abort, and the sketch must
// never count as solved after one.
TEST(grid_with_midpoints, can_be_aborted_at_any_step_of_its_analysis) {
    // Static, so that the callback can use it without a capture; only a lambda without captures
    // converts to a plain function pointer.
    static int polls_left;
    evaluation_type answer = GRX_EVAL_ABORTED;
    for (int polls = 0; answer == GRX_EVAL_ABORTED; ++polls) {
        sketch drawing;
        draw_grid_with_midpoints(drawing, 3);
        frustum_functions table = sketch::callbacks();
        table.abort = [] { return int{polls_left-- <= 0}; };
        drawing.engine().register_frustum_functions(&table);
        drawing.engine().set_option(GRX_OP_ABORT_ON);
        // Set right before the evaluation. With 2, the callback answers no twice and then yes.
        polls_left = polls;
        answer = drawing.engine().evaluate();
        EXPECT_EQ(drawing.is_solved(), answer != GRX_EVAL_ABORTED) << polls;
    }
}

TEST(a_few_tiled_rectangles, turn_although_some_of_their_constraints_are_implied) {
    sketch drawing;
    geometry &pulled = draw_tiled_rectangles(drawing, 45);
    drawing.engine().evaluate();
    // A quarter turn about the origin, which keeps the distance from it. The target can therefore
    // be reached exactly, and the drag must end there.
    const vector2 start = pulled.position, turned{-start.y, start.x};
    drawing.drag(pulled, motion(turned - start), GRX_DT_TRANSLATION);
    EXPECT_LT((pulled.position - turned).length(), 1e-5);
    EXPECT_TRUE(drawing.is_solved());
}

// The far corners creep so slowly that a trial drag takes them for still, but their lines must follow.
TEST(a_hinged_outline, follows_a_long_drag) {
    sketch drawing;
    geometry &pulled = draw_hinged_outline(drawing, 100);
    drawing.engine().evaluate(0, nullptr, GRX_RELAXATION_SOLVE);
    for (int step = 1; step <= 500; ++step) {
        // The shifts run round a circle of radius 1 that passes through zero. At 0.1 radians a
        // step, 500 steps make almost eight rounds.
        drawing.drag(pulled, motion({std::sin(0.1 * step), 1.0 - std::cos(0.1 * step)}), GRX_DT_TRANSLATION,
                     GRX_RELAXATION_SOLVE);
        ASSERT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED) << step;
    }
}

// Where corners are pairs of coincident points, the surplus shows only once these lie on each other.
TEST(large_clusters, blame_a_surplus_dimension_whatever_its_value) {
    for (const large_drawer draw :
         {draw_pinned_truss, draw_rigid_outline, draw_dimensioned_grid, draw_tiled_rectangles}) {
        // With 1 the extra distance agrees with the drawing, with 1.01 it contradicts it; it is
        // surplus either way.
        for (const double factor : {1.0, 1.01}) {
            sketch drawing;
            // The drawer has to run first, since `geometries()[1]` exists only afterwards. The
            // declarators are evaluated from left to right, so their order matters.
            geometry &far = draw(drawing, count), &near = drawing.geometries()[1];
            const dimension &surplus =
                drawing.distance(near, far, factor * (far.position - near.position).length());
            drawing.engine().evaluate();
            EXPECT_EQ(drawing.status(surplus), D_OVER_DEFINED) << drawing.dimensions().size();
            EXPECT_EQ(drawing.breach_after_solve(), "");
        }
    }
}

} // namespace
} // namespace sketch_solver::test
