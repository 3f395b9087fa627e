#include "tests/support/repeated_figures.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

// So many repeats make the axes and the origin too crowded for a search to fan out at them.
TEST(repeated_figures, are_all_reduced_beside_crowded_axes) {
    int row = 0;
    for (const auto draw :
         {draw_row_of_rectangles, draw_row_of_centred_rectangles, draw_nested_rectangles, draw_row_of_slots,
          draw_row_of_mirrored_holes, draw_outline_with_midpoints, draw_row_of_mirrored_rectangles}) {
        SCOPED_TRACE(row++);
        sketch drawing;
        dimension &driving = draw(drawing, 60);
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved());
        drawing.set_value(driving, 1.01 * driving.value);
        drawing.engine().re_evaluate();
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }
}

} // namespace
} // namespace sketch_solver::test
