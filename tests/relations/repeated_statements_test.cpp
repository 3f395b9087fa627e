/*
 * Solves nine kinds of sketch in which the same statement can recur along a row, then raises the
 * driving dimension by a tenth and solves again. A drawing function fills an empty sketch with the
 * given count and returns the dimension that drives it. Judgement falls after the second solve: no
 * breach, and every geometry either fixed or well defined.
 */
#include "tests/support/repeated_statements.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace sketch_solver::test {
namespace {

// The rules take other ways round a geometry with many links than round one with few.
TEST(repeated_statements, are_seen_through_in_short_rows_and_in_long_ones) {
    int row = 0;
    for (const auto draw : {draw_holes_in_a_strip, draw_equal_slots, draw_equal_squares,
                            draw_collinear_segments, draw_equal_spokes, draw_mirrored_holes,
                            draw_points_about_two_axes, draw_mirrored_ladder, draw_mirrored_fan}) {
        // The functions carry no name at run time, so the trace gives their place in the list,
        // counted from 1.
        ++row;
        for (const int count : {3, 120}) {
            SCOPED_TRACE(testing::Message() << "row " << row << " of " << count);
            sketch drawing;
            dimension &driving = draw(drawing, count);
            drawing.engine().evaluate();
            drawing.set_value(driving, 1.1 * driving.value);
            drawing.engine().re_evaluate();
            EXPECT_TRUE(drawing.is_solved());
            EXPECT_EQ(drawing.breach_after_solve(), "");
            EXPECT_TRUE(std::ranges::all_of(drawing.geometries(), [&](const geometry &g) {
                return drawing.status(g) == (g.fixed_at ? G_FIXED : G_WELL_DEFINED);
            }));
        }
    }
}

} // namespace
} // namespace sketch_solver::test
