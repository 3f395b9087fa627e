/*
 * Draws outlines whose halves mirror each other in an axis, disturbs them, and checks that the
 * solver restores them and keeps them symmetrical through later edits. The drawing as first made
 * counts as the solution, so draw_roughly copies it before it moves whatever is not fixed.
 * is_solved_and_symmetric then judges the result by the pairs and the axis of the outline. Value
 * changes and drags follow a first evaluation. One dice per seed decides options, outline and
 * disturbance, so a failing seed can be repeated.
 */
#include "tests/support/mirrored_outline.h"

#include "tests/support/measures.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

// The braces evaluate the draws from top to bottom, so a seed gives the same options each time;
// adding a draw changes what every seed tests. edges runs from 2 to 6.
outline_options any_options(axis_hold axis, dice &random) {
    return {.edges = 2 + static_cast<int>(random.below(5)),
            .axis = axis,
            .mirrored = static_cast<mirrored_parts>(random.below(3)),
            .half = static_cast<dimensioned_half>(random.below(3)),
            .fillets = random.one_in(2),
            .square_edges = random.one_in(2),
            .own_end_points = random.one_in(2)};
}

/// Answers where the geometries stood.
std::vector<figure> draw_roughly(sketch &drawing, dice &random) {
    const std::vector<figure> solution(drawing.geometries().begin(), drawing.geometries().end());
    for (geometry &each : drawing.geometries())
        if (!each.fixed_at)
            drawing.redraw(each, disturbed(each, 0.1, random));
    return solution;
}

/// Also where no SYMMETRIC says so.
testing::AssertionResult is_solved_and_symmetric(const sketch &drawing, const mirrored_outline &outline) {
    if (!drawing.is_solved())
        return testing::AssertionFailure() << "not solved";
    if (const std::string breach = drawing.breach_after_solve(); !breach.empty())
        return testing::AssertionFailure() << breach;
    // Written as "not less than", so that a NaN difference fails too.
    for (const auto &[original, image] : outline.pairs)
        if (!(difference(mirrored(*original, *outline.axis), *image) < drawing.tolerance()))
            return testing::AssertionFailure() << "the halves differ";
    return testing::AssertionSuccess();
}

class mirrored_outlines : public testing::TestWithParam<axis_hold> {};

TEST_P(mirrored_outlines, solve_from_a_rough_drawing_and_follow_a_change_on_either_half) {
    for (unsigned seed = 0; seed < 60; ++seed) {
        dice random(seed);
        sketch drawing;
        const mirrored_outline outline =
            draw_mirrored_outline(drawing, any_options(GetParam(), random), random);
        const std::vector<figure> solution = draw_roughly(drawing, random);
        SCOPED_TRACE(sketch_text(drawing));

        drawing.engine().evaluate();
        ASSERT_TRUE(is_solved_and_symmetric(drawing, outline));
        // With a free axis the outline may settle elsewhere, so only its symmetry is judged. The
        // index relies on geometries() keeping its order through the evaluation.
        for (std::size_t i = 0; i < solution.size() && GetParam() != axis_hold::free; ++i) {
            const geometry &solved = drawing.geometries()[i];
            ASSERT_LT(difference(solved, solution[i]), drawing.tolerance());
            ASSERT_EQ(drawing.status(solved), solved.fixed_at ? G_FIXED : G_WELL_DEFINED);
        }

        for (int change = 0; change < 3; ++change) {
            dimension &changed = *random.pick(outline.dimensions);
            // The changes add up over the three rounds, and the solution recorded above no longer
            // applies after the first.
            drawing.set_value(changed, changed.value + (changed.type == GRX_ANGLE ? 0.02 : 0.2));
            drawing.engine().re_evaluate();
            ASSERT_TRUE(is_solved_and_symmetric(drawing, outline));
        }
    }
}

TEST_P(mirrored_outlines, without_all_dimensions_follow_a_drag_of_either_half) {
    for (unsigned seed = 0; seed < 40; ++seed) {
        dice random(seed);
        sketch drawing;
        outline_options options = any_options(GetParam(), random);
        options.under_defined = true;
        const mirrored_outline outline = draw_mirrored_outline(drawing, options, random);
        draw_roughly(drawing, random);
        SCOPED_TRACE(sketch_text(drawing));
        drawing.engine().evaluate();
        ASSERT_TRUE(is_solved_and_symmetric(drawing, outline));

        // Picks a pair, then one of its two, so that the original or the image may be pulled.
        geometry &dragged = *random.pick(random.pick(outline.pairs));
        const vector2 step = random.within(0.1);
        for (int steps = 1; steps <= 3; ++steps) {
            drawing.drag(dragged, motion(steps * step));
            ASSERT_NE(drawing.last_drag_result(), GRX_DRAG_FAILED);
        }
        for (const dimension &each : drawing.dimensions())
            ASSERT_LT(violation(each), drawing.tolerance());
    }
}

INSTANTIATE_TEST_SUITE_P(axes, mirrored_outlines,
                         testing::Values(axis_hold::fixed, axis_hold::dimensioned, axis_hold::free));

TEST(a_mirrored_outline, may_be_too_long_for_its_repetitions_to_be_found_by_equations) {
    dice random(1);
    sketch drawing;
    // The other tests have at most 6 edges; here the sheer length is what is tried.
    const mirrored_outline outline =
        draw_mirrored_outline(drawing, {.edges = 150, .fillets = true, .square_edges = true}, random);
    draw_roughly(drawing, random);
    drawing.engine().evaluate();
    EXPECT_TRUE(is_solved_and_symmetric(drawing, outline));
}

} // namespace
} // namespace sketch_solver::test
