/*
 * Checks the linear solver, the search for dependent rows and the singular value decomposition on
 * matrices whose answers are known beforehand. Many tests choose the answer first, multiply it by
 * the matrix and compare what comes back within a tolerance. A step solves `matrix * step +
 * residuals = 0`, which is why a known effect is negated before it is passed in. The fixture gives
 * each of its tests a random sequence and a solver of its own, so only calls within one test can
 * influence each other.
 */
#include "engine/numeric/linear/linear_solvers.h"
#include "engine/numeric/linear/rank_analysis.h"
#include "engine/numeric/linear/singular_value_decomposition.h"
#include "tests/support/engine_test.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace sketch_solver {
namespace {

constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();

class linear_algebra : public engine_test {
protected:
    // Lies between -1 and 1 in steps of 0.0001: a remainder of 15000 gives 1.5 - 1 = 0.5. A
    // remainder of 10000 gives exactly zero, which `sparse` then leaves out.
    double random_value() { return static_cast<double>(random() % 20001) / 10000.0 - 1.0; }
    // The count must be positive, since it is the divisor.
    int random_index(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

    dense_matrix random_matrix(int rows, int columns) {
        dense_matrix matrix(rows, columns);
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j)
                matrix(i, j) = random_value();
        return matrix;
    }

    /// A few elements in each row, as in a Jacobian. One large one in each, well off the diagonal, keeps
    /// the rows independent and forces the solver to exchange them.
    dense_matrix mostly_zero_matrix(int rows, int columns) {
        dense_matrix matrix(rows, columns);
        for (int i = 0; i < rows; ++i) {
            // The three columns may repeat, and a later value then replaces the earlier one.
            for (int k = 0; k < 3; ++k)
                matrix(i, random_index(columns)) = random_value();
            // With 40 columns, row 0 gets its 4 in column (39 + 13) % 40 = 12, row 12 in column 0
            // and row 13 in column 39. No two rows share a column as long as there are no more
            // rows than columns. The other elements of a row add up to 3 at most, less than 4, and
            // this dominance is what makes the rows independent.
            matrix(i, (columns - 1 - i + columns / 3) % columns) = 4.0;
        }
        return matrix;
    }

    dense_vector random_vector(int length) { return {random_matrix(1, length).row(0), length}; }

    // The seed is the same for every test, so none depends on which others ran. An additional draw
    // changes all matrices that come after it in the same test.
    std::mt19937 random{7};
    // Kept through a whole test on purpose: whatever it carries over from one system must not
    // spoil the next.
    linear_solver solver;
};

// Becomes NaN when an element is NaN, and a comparison with a tolerance then fails as it should.
double distance(const dense_vector &first, const dense_vector &second) {
    return std::sqrt(first.minus(second).squared_norm());
}

dense_matrix diagonal_matrix(const dense_vector &values) {
    dense_matrix matrix(values.length(), values.length());
    for (int i = 0; i < values.length(); ++i)
        matrix(i, i) = values[i];
    return matrix;
}

// NaN differs from zero, so it is kept as an element and reaches the solver.
sparse_matrix sparse(const dense_matrix &dense) {
    sparse_matrix matrix(dense.rows(), dense.columns());
    for (int i = 0; i < dense.rows(); ++i)
        for (int j = 0; j < dense.columns(); ++j)
            if (dense(i, j) != 0.0)
                matrix(i, j) = dense(i, j);
    return matrix;
}

TEST_F(linear_algebra, one_solver_finds_the_least_norm_step_of_systems_of_changing_size) {
    // The largest system comes first and small ones follow, so anything left over from 200 rows
    // would show in the system with one.
    for (auto [rows, columns] :
         {std::pair{200, 200}, {1, 1}, {2, 2}, {3, 3}, {11, 11}, {1, 2}, {2, 5}, {60, 63}}) {
        for (const dense_matrix &matrix : {random_matrix(rows, columns), mostly_zero_matrix(rows, columns)}) {
            // A combination of the rows is the shortest of all steps that have its effect.
            const dense_vector expected = matrix.transposed().times_vector(random_vector(rows));
            dense_vector step(columns);
            ASSERT_TRUE(
                solver.solve_linear_system(sparse(matrix), matrix.times_vector(expected).scaled(-1.0), step));
            EXPECT_LT(distance(step, expected), 1e-8) << rows << " x " << columns;
        }
    }
}

// The third residual, 99, belongs to no row and must be ignored, and the third element of the step
// must stay 5. The rest can be checked by hand: 1 - 2 = -1 and 3 - 4 = -1, the negated residuals.
TEST_F(linear_algebra, the_vectors_may_be_longer_than_the_system) {
    const dense_matrix matrix{{1, 2}, {3, 4}};
    dense_vector step{0, 0, 5};
    ASSERT_TRUE(solver.solve_linear_system(sparse(matrix), {1, 1, 99}, step));
    EXPECT_LT(distance(step, {1, -1, 5}), 1e-15);
}

// Measured against its row, the 2 is only 2e-13, while the ones below are as large as anything in
// theirs. Eliminating with the 2 would subtract 5e12 from elements of size one, and at that
// magnitude doubles lie about 0.001 apart, far too coarse for the tolerance of 1e-12.
TEST_F(linear_algebra, the_pivot_is_chosen_by_the_scale_of_its_row) {
    // After the large first row, a comparison with unscaled magnitudes would keep its negligible element.
    const dense_matrix matrix{{2, 1e13, 1e13}, {1, 1, 0}, {1, 0, 1}};
    const dense_vector expected{0.3, 0.7, -0.1};
    dense_vector step(3);
    ASSERT_TRUE(solver.solve_linear_system(sparse(matrix), matrix.times_vector(expected).scaled(-1.0), step));
    EXPECT_LT(distance(step, expected), 1e-12);
}

TEST_F(linear_algebra, singular_systems_fail_and_leave_the_step_alone) {
    // In turn: a negligible element, a multiple, a zero row, a zero column, a sum of two rows,
    // dependent rows in a wide matrix, more rows than columns, and NaN on and off the diagonal.
    const dense_matrix singular[] = {
        {{1e-16}},
        {{1, 2}, {2, 4}},
        {{1, 2, 3}, {0, 0, 0}, {3, 1, 2}},
        {{1, 0, 3}, {2, 0, 1}, {3, 0, 2}},
        {{1, 2, 3}, {4, 5, 6}, {5, 7, 9}},
        {{1, 2, 3}, {2, 4, 6}},
        {{1, 0}, {0, 1}, {1, 1}},
        {{1, 0}, {0, not_a_number}},
        {{1, 0, 0}, {0, 1, not_a_number}, {0, 0, 1}},
    };
    for (const dense_matrix &matrix : singular) {
        dense_vector step{7, 7, 7};
        EXPECT_FALSE(solver.solve_linear_system(sparse(matrix), {1, 1, 1}, step));
        EXPECT_EQ(distance(step, {7, 7, 7}), 0.0);
    }
}

TEST_F(linear_algebra, a_damped_step_balances_what_it_leaves_against_its_length) {
    constexpr double damping = 0.3;
    // Of rank 5 at most, as it passes through five dimensions. Damping still gives it a single
    // solution.
    const dense_matrix singular = random_matrix(12, 5).product(random_matrix(5, 12));
    for (const dense_matrix &matrix : {mostly_zero_matrix(30, 30), mostly_zero_matrix(20, 31), singular}) {
        const dense_vector residuals = random_vector(matrix.rows());
        dense_vector step(matrix.columns());
        ASSERT_TRUE(solver.solve_linear_system(sparse(matrix), residuals, step, damping));
        // The step minimizes |matrix * step + residuals|² + damping² * |step|². Where the gradient
        // of that vanishes, the transposed matrix times the remaining error equals -0.09 times the
        // step.
        const dense_vector pull = matrix.transposed().times_vector(matrix.times_vector(step).plus(residuals));
        EXPECT_LT(distance(pull, step.scaled(-damping * damping)), 1e-10);
    }
}

TEST_F(linear_algebra, a_row_that_is_made_of_others_is_never_taken_for_independent) {
    for (int trial = 0; trial < 50; ++trial) {
        dense_matrix matrix = mostly_zero_matrix(40, 40 + trial % 4);
        EXPECT_TRUE(solver.has_independent_rows(sparse(matrix)));
        dense_vector weights = random_vector(40);
        const int replaced = random_index(40);
        // Without this the combination would contain the old row itself, and the new one could
        // still be independent of the other 39.
        weights[replaced] = 0.0;
        std::ranges::copy(matrix.transposed().times_vector(weights), matrix.row(replaced));
        EXPECT_FALSE(solver.has_independent_rows(sparse(matrix)));
    }
}

TEST_F(linear_algebra, exchanging_two_rows_changes_the_orientation) {
    for (const int rows : {14, 15}) {
        const dense_matrix original = mostly_zero_matrix(rows, 17);
        dense_matrix matrix = original;
        for (int exchanges = 0; exchanges < rows - 1; ++exchanges) {
            // The matrix has gone through `exchanges` swaps by now. Each reverses the orientation,
            // so an odd number leaves it opposite.
            EXPECT_EQ(solver.has_opposite_orientation(sparse(matrix), sparse(original)), exchanges % 2 == 1);
            // Picks a row below the current one, never the same row, which would be no exchange.
            // With 14 rows the last pass has `exchanges` = 12 and can only pick row 13.
            const int other = exchanges + 1 + random_index(rows - 1 - exchanges);
            std::swap_ranges(matrix.row(exchanges), matrix.row(exchanges) + 17, matrix.row(other));
        }
    }
}

// The solver keeps its pivots from one system to the next, and must notice when they no longer serve.
TEST_F(linear_algebra, one_solver_follows_a_matrix_whose_elements_come_and_go) {
    for (const int columns : {220, 230}) {
        dense_matrix matrix = mostly_zero_matrix(220, columns);
        // Two full rows among sparse ones, one near the top and one further down.
        std::ranges::copy(random_vector(columns), matrix.row(7));
        std::ranges::copy(random_vector(columns), matrix.row(90));
        for (int change = 0; change < 40; ++change) {
            // Even changes may add a new element. Of the odd ones, 1, 5, 9 and so on enlarge the
            // greatest element of the row by a tenth, while 3, 7, 11 and so on all but remove it:
            // a 4 becomes 4e-12, useless as a pivot.
            const int row = random_index(220);
            if (change % 2 == 0)
                matrix(row, random_index(columns)) += random_value();
            else
                *std::max_element(matrix.row(row), matrix.row(row) + columns) *=
                    change % 4 == 1 ? 1.1 : 1e-12;
            matrix(row, row) += 1.0;

            const dense_vector expected = matrix.transposed().times_vector(random_vector(220));
            const dense_vector effect = matrix.times_vector(expected);
            dense_vector step(columns);
            ASSERT_TRUE(solver.solve_linear_system(sparse(matrix), effect.scaled(-1.0), step));
            EXPECT_LT(distance(matrix.times_vector(step), effect), 1e-8) << change;
            // Looser than the check of the effect, because the matrix may become ill-conditioned
            // as changes pile up, and small errors in the effect then mean larger ones in the
            // step.
            EXPECT_LT(distance(step, expected), 1e-4 * std::sqrt(expected.squared_norm())) << change;
        }
    }
}

TEST_F(linear_algebra, a_large_singular_system_has_a_least_squares_step) {
    dense_matrix matrix = mostly_zero_matrix(300, 300);
    // Two equal rows make the matrix singular, but the right side is computed from a step and so
    // contradicts nothing. The expected step is a combination of rows and therefore the shortest
    // solution.
    std::copy_n(matrix.row(3), 300, matrix.row(200));
    const dense_vector expected = matrix.transposed().times_vector(random_vector(300));
    dense_vector step(300);
    ASSERT_TRUE(solver.solve_least_squares(sparse(matrix), matrix.times_vector(expected).scaled(-1.0), step));
    EXPECT_LT(distance(step, expected), 1e-6);
}

TEST_F(linear_algebra, of_rows_that_depend_on_each_other_one_is_surplus_that_can_go) {
    dense_matrix matrix = random_matrix(6, 8);
    for (int column = 0; column < 8; ++column)
        matrix(5, column) = matrix(0, column) - matrix(2, column) + 0.5 * matrix(3, column);
    for (const int only : {0, 2, 3, 5}) {
        std::vector<bool> can_go(6);
        // Row 1 may go but takes no part in the dependency, so it has to stay. As just one row of
        // the dependency may go, there is only one right answer.
        can_go[1] = can_go[only] = true;
        std::vector<bool> expected(6);
        expected[only] = true;
        EXPECT_EQ(find_surplus_rows(sparse(matrix), can_go), expected) << only;
    }
}

TEST(sparse_matrix, sums_what_is_accumulated_in_long_rows) {
    // Row 0 is filled from the left and row 1 from the right, three times over. Column 0 of row 1
    // receives 99 each time and must end at 297. Column 0 of row 0 sums to zero and still counts
    // among the 100 elements.
    sparse_matrix matrix(2, 100);
    for (int round = 0; round < 3; ++round)
        for (int column = 0; column < 100; ++column)
            for (const int row : {0, 1})
                matrix.accumulate(row, row == 0 ? column : 99 - column, column);
    matrix.merge_repeated();
    for (const int row : {0, 1}) {
        EXPECT_EQ(matrix.row(row).size(), 100u);
        for (const auto [column, value] : matrix.row(row))
            EXPECT_EQ(value, 3.0 * (row == 0 ? column : 99 - column));
    }
}

TEST_F(linear_algebra, singular_vectors_are_orthonormal_and_give_the_matrix_back) {
    const dense_matrix matrices[] = {
        {{-3}},
        dense_matrix(3, 3),
        {{0, 1, 0}, {0, 0, 1}, {0, 0, 0}},
        random_matrix(7, 4),
        random_matrix(4, 7),
        random_matrix(1, 5),
        random_matrix(12, 5).product(random_matrix(5, 12)),
        mostly_zero_matrix(40, 40),
    };
    for (const dense_matrix &matrix : matrices) {
        dense_vector values;
        dense_matrix left;
        dense_matrix right;
        ASSERT_TRUE(svd_decompose(matrix, values, &left, &right));
        // The singular vectors are the rows of `left` and `right`, hence the transposed first
        // factor.
        EXPECT_LT(left.transposed().product(diagonal_matrix(values)).product(right).minus(matrix).max_abs(),
                  1e-12);

        dense_matrix identity(matrix.columns(), matrix.columns());
        identity.set_identity();
        EXPECT_LT(right.product(right.transposed()).minus(identity).max_abs(), 1e-13);
        // `left` has one row for each column of the matrix. For a 1 x 5 matrix these are five
        // vectors of length one, which cannot be orthogonal to each other.
        if (matrix.rows() >= matrix.columns()) {
            EXPECT_LT(left.product(left.transposed()).minus(identity).max_abs(), 1e-13);
        }
        for (double value : values)
            EXPECT_GE(value, 0.0);

        // Leaving out the vectors must not change the values in the least, so no tolerance is
        // given.
        dense_vector values_alone;
        ASSERT_TRUE(svd_decompose(matrix, values_alone));
        EXPECT_EQ(distance(values_alone, values), 0.0);
    }
}

TEST_F(linear_algebra, lengths_do_not_overflow) {
    EXPECT_EQ(hypot_safe(0.0, 0.0), 0.0);
    // The square of 4e200 is beyond the largest double, about 1.8e308, though the length itself is
    // not.
    EXPECT_DOUBLE_EQ(hypot_safe(3e200, -4e200), 5e200);
}

// In {1e9, 2} the ratio of 2e-9 ends nothing, since 2 lies above one, whereas {10, 1e-6} is cut
// after the 10. Where `extra` is -1, the rank counts a value below a doubtful gap: {1, 1e-3} has
// rank 2, and 2 - 1 values lie above the gap. NaN gives rank zero.
TEST_F(linear_algebra, the_rank_ends_at_the_uppermost_gap_below_one) {
    const struct {
        dense_vector values;
        bool loose;
        int rank;
        int extra;
        double ratio;
    } cases[] = {
        {{0, 0}, false, 0, 0, 0.0},
        {{1e-11}, false, 0, 0, 0.0},
        {{2, 1}, false, 2, 0, 0.5},
        {{10, 5, 1e-20}, false, 2, 0, 0.5},
        {{10, 1e-6}, false, 1, 0, 1.0},
        {{1e9, 2}, false, 2, 0, 2e-9},
        {{1, 1e-3}, false, 2, -1, 1e-3},
        {{1, 1, 1, 1, 1e-3}, false, 4, 0, 1.0},
        {{1, 1, 1, 1, 1e-3}, true, 5, -1, 1e-3},
        {{1, 1, 1, 1e-4, 1e-8}, false, 3, 0, 1.0},
        {{1, not_a_number}, false, 0, 0, 0.0},
    };
    for (const auto &expected : cases) {
        const rank_result found =
            svd_rank(diagonal_matrix(expected.values), nullptr, {.loose = expected.loose});
        // The difference of the addresses is the index of the case, which works only because the
        // loop takes its elements by reference.
        EXPECT_EQ(found.rank, expected.rank) << &expected - cases;
        EXPECT_EQ(found.extra, expected.extra) << &expected - cases;
        EXPECT_DOUBLE_EQ(found.ratio, expected.ratio) << &expected - cases;
    }
}

TEST_F(linear_algebra, exactly_the_rows_of_a_dependency_are_flagged) {
    dense_matrix matrix = random_matrix(6, 8);
    for (int j = 0; j < matrix.columns(); ++j)
        matrix(4, j) = matrix(0, j) - 2.0 * matrix(2, j);
    std::vector<bool> flags;
    EXPECT_EQ(svd_rank(matrix, &flags).rank, 5);
    // True stands for a row outside the dependency. There are eight flags, as many as columns, and
    // the last two belong to no row.
    EXPECT_EQ(flags, (std::vector<bool>{false, true, false, true, false, true, false, false}));
}

TEST_F(linear_algebra, widening_flags_the_rows_below_the_weak_gap) {
    const dense_matrix matrix = diagonal_matrix({1, 1e-3, 0});
    std::vector<bool> flags;
    svd_rank(matrix, &flags);
    EXPECT_EQ(flags, (std::vector<bool>{true, true, false}));
    // Row 1, with 1e-3, now counts as dependent along with the zero row.
    svd_rank(matrix, &flags, {.widen = true});
    EXPECT_EQ(flags, (std::vector<bool>{true, false, false}));
}

TEST_F(linear_algebra, least_squares_split_a_conflict_and_leave_free_directions_alone) {
    dense_vector step(3);
    // The rows ask for sums of -1 and -3. The compromise is -2, and the shortest step shares it
    // equally between the two unknowns.
    ASSERT_TRUE(svd_least_squares({{1, 1, 0}, {1, 1, 0}}, {1, 3}, step));
    EXPECT_LT(distance(step, {-1, -1, 0}), 1e-14);
    // Here -1 and -2 are averaged to -1.5. Obeying the 1e-9 would take a step of -1e9, so that
    // direction counts as free, and its element must be reset from the -1 of the previous solution
    // to 0.
    ASSERT_TRUE(svd_least_squares({{1, 0}, {0, 1e-9}, {1, 0}}, {1, 1, 2}, step));
    EXPECT_LT(distance(step, {-1.5, 0, 0}), 1e-14);

    dense_vector too_short(2);
    // Two elements would do for the two columns, but the step must be as long as the three rows
    // too.
    EXPECT_FALSE(svd_least_squares({{1, 0}, {0, 1}, {1, 1}}, {1, 1, 1}, too_short));
    EXPECT_FALSE(svd_least_squares(dense_matrix(2, 2), {1, 1}, step));
}

} // namespace
} // namespace sketch_solver
