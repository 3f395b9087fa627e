/*
 * Checks that a difference of 1e-7 beside one of 2e-4 adds no rank, while one of equal size does.
 */
#include "tests/support/jacobian.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

TEST(row_space, takes_the_errors_of_a_slight_row_for_no_news) {
    constexpr double slight = 2e-4, error = 1e-7;
    // Less the first row, the second leaves (0, 2e-4, 1e-7), nearly a multiple of the third.
    EXPECT_EQ(row_space({{1.0, 0.0, 0.0}, {1.0, slight, error}, {0.0, 1.0, 0.0}}).rank(), 2);
    EXPECT_EQ(row_space({{1.0, 0.0, 0.0}, {1.0, slight, slight}, {0.0, 1.0, 0.0}}).rank(), 3);
}

} // namespace
} // namespace sketch_solver::test
