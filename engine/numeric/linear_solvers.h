#pragma once

#include "engine/numeric/dense_matrix.h"
#include "engine/numeric/sparse_elimination.h"

namespace sketch_solver {

/// Computes Newton steps. The object holds nothing but work storage: keep one for a whole iteration.
class linear_solver {
public:
    /// Solves A x = -b; with fewer rows than columns x is the solution of least norm. With `damping` x makes
    /// |A x + b|^2 + |damping * x|^2 smallest instead. The vectors may be longer than the matrix needs.
    /// Answers false, and leaves `solution` alone, if the system is numerically singular.
    bool solve_linear_system(const sparse_matrix &matrix, const dense_vector &right_hand_side,
                             dense_vector &solution, double damping = 0.0);

    /// Whether the rows are independent beyond doubt. For a no, only the singular values can tell.
    bool has_independent_rows(const sparse_matrix &matrix);

    /// Whether the determinant of a square matrix is clearly below zero.
    bool has_negative_determinant(const sparse_matrix &matrix);

private:
    void augment(const sparse_matrix &matrix, const dense_vector &right_hand_side, double damping);

    sparse_elimination elimination;
    sparse_matrix augmented;
    dense_vector augmented_right_hand_side;
};

} // namespace sketch_solver
