/*
 * Checks dense vectors and matrices on small whole numbers, whose sums and products are exact in a
 * double, so results are compared without a tolerance. elements_of() flattens either type into a
 * plain vector, which lets one comparison cover all elements and their order. Operands that do not
 * fit are part of the contract: they leave the target unchanged.
 */
#include "engine/numeric/linear/dense_matrix.h"

#include <gtest/gtest.h>

#include <limits>

namespace sketch_solver {
namespace {

using numbers = std::vector<double>;

numbers elements_of(const dense_vector &vector) { return {vector.begin(), vector.end()}; }

numbers elements_of(const dense_matrix &matrix) {
    numbers elements;
    // Goes through the pointer of each row, so a matrix whose stride is wider than its columns
    // would not bring its padding along.
    for (int i = 0; i < matrix.rows(); ++i)
        elements.insert(elements.end(), matrix.row(i), matrix.row(i) + matrix.columns());
    return elements;
}

TEST(dense_vector, arithmetic_covers_every_element) {
    const dense_vector first{1, 2, 3, 4, 5, 6};
    const dense_vector second{6, 5, 4, 3, 2, 1};
    EXPECT_EQ(first.dot(second), 56.0);
    EXPECT_EQ(first.squared_norm(), 91.0);
    // Works out as 3 * first - second, so the first element is 3 - 6 = -3 and the last 18 - 1 =
    // 17.
    EXPECT_EQ(elements_of(first.scaled(2.0).minus(second).plus(first)), (numbers{-3, 1, 5, 9, 13, 17}));
    EXPECT_EQ(elements_of(dense_vector{1, 2}.concatenate({3})), (numbers{1, 2, 3}));
    // A negative size counts as empty.
    EXPECT_EQ(dense_vector(-3).squared_norm(), 0.0);
}

TEST(dense_vector, growing_again_brings_zeros_not_old_values) {
    dense_vector vector{1, 2, 3};
    vector.resize(1);
    // The elements 2 and 3 may still lie in the storage after the shrink; growing must overwrite
    // them.
    vector.resize(4);
    EXPECT_EQ(elements_of(vector), (numbers{1, 0, 0, 0}));
}

TEST(dense_vector, sorts_both_ways) {
    dense_vector vector{1, 3, 2, 3};
    vector.sort_descending();
    EXPECT_EQ(elements_of(vector), (numbers{3, 3, 2, 1}));
    vector.sort_ascending();
    EXPECT_EQ(elements_of(vector), (numbers{1, 2, 3, 3}));
}

TEST(dense_matrix, products_of_oblong_matrices) {
    const dense_matrix matrix{{1, 2, 3}, {4, 5, 6}};
    EXPECT_EQ(elements_of(matrix.product(matrix.transposed())), (numbers{14, 32, 32, 77}));
    EXPECT_EQ(elements_of(matrix.times_vector({1, 0, -1})), (numbers{-2, -2}));
    // Two numbers meet three columns: the first two are used and the third is left out, giving 1 +
    // 20 = 21 and 4 + 50 = 54.
    EXPECT_EQ(matrix.times_vector2({1, 10}), (vector2{21, 54}));
    EXPECT_EQ(elements_of(matrix.scaled(3.0).minus(matrix)), elements_of(matrix.plus(matrix)));
}

TEST(dense_matrix, blocks_follow_the_stride_of_each_matrix) {
    const double values[] = {1, 2, 9, 3, 4, 9};
    dense_matrix large(3, 3);
    large.set_identity();
    // The stride of 3 skips the nines. The block {1, 2}, {3, 4} lands on rows 1 and 2, where the
    // identity's middle 1 becomes 1 + 2 = 3.
    large.add_block(dense_matrix(values, 2, 2, 3), 1, 0);
    EXPECT_EQ(elements_of(large), (numbers{1, 0, 0, 1, 3, 0, 3, 4, 1}));
    dense_matrix corner(2, 2);
    corner.copy_leading_block(large);
    EXPECT_EQ(elements_of(corner), (numbers{1, 0, 1, 3}));
}

TEST(dense_matrix, operands_that_do_not_fit_change_nothing) {
    dense_matrix matrix{{1, 2}, {3, 4}};
    matrix.add_block(dense_matrix{{1, 1}, {1, 1}}, 1, 1);
    // Has four elements like the target but another shape, so comparing the counts alone would let
    // it through.
    matrix.assign(dense_matrix(1, 4));
    matrix.subtract(dense_matrix{{1, 1, 1, 1}});
    matrix.copy_leading_block(dense_matrix(1, 5));
    EXPECT_EQ(elements_of(matrix), (numbers{1, 2, 3, 4}));

    dense_vector vector{1, 2, 3};
    vector.assign(dense_vector(4));
    EXPECT_EQ(elements_of(vector), (numbers{1, 2, 3}));
}

TEST(dense_matrix, largest_magnitude_passes_over_nan) {
    // The extra parentheses keep the macro from splitting its argument at the commas within the
    // braces.
    EXPECT_EQ((dense_matrix{{-7, std::numeric_limits<double>::quiet_NaN(), 3}}).max_abs(), 7.0);
}

} // namespace
} // namespace sketch_solver
