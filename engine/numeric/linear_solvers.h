#pragma once

#include "engine/numeric/dense_matrix.h"

#include <vector>

namespace sketch_solver {

/// Computes Newton steps. The object holds nothing but work storage: keep one for a whole iteration
/// and no step after the first allocates.
class linear_solver {
public:
    /// Solves A x = -b, A being the leading `rows` x `columns` block of `matrix`. With fewer rows than
    /// columns x is the solution of least norm. Only the first `columns` entries of `solution` are
    /// written. Answers false, and leaves `solution` alone, if the system is numerically singular.
    bool solve(int rows, int columns, const dense_matrix &matrix, const dense_vector &right_hand_side,
               dense_vector &solution);

private:
    /// A non-zero element of one column.
    struct column_entry {
        int row;
        double value;
    };

    static constexpr int no_pivot = -1;

    void form_gram_matrix(int rows, int columns, const dense_matrix &matrix);
    bool solve_square();
    bool solve_by_cramer();
    bool find_row_scales();
    int find_pivot_row(int column) const;
    void swap_rows(int upper, int lower);
    void eliminate_below(int pivot);
    void substitute_backwards();
    int &row_end(int row) { return row_ends[static_cast<std::size_t>(row)]; }

    dense_matrix work;         ///< the square system, reduced to upper triangular form in place
    dense_vector values;       ///< -b at first, the solution of the square system at last
    dense_vector row_scales;   ///< the largest magnitude in each row before the elimination
    std::vector<int> row_ends; ///< each row of `work` is zero from this column on
    std::vector<column_entry> column_entries;
};

/// `linear_solver::solve` for a caller that has only one system to solve.
bool solve_linear_system(int rows, int columns, const dense_matrix &matrix,
                         const dense_vector &right_hand_side, dense_vector &solution);

} // namespace sketch_solver
