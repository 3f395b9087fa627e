#pragma once

#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_elimination.h"

namespace sketch_solver {

/// Computes Newton steps. The object holds nothing but work storage: keep one for a whole iteration.
class linear_solver {
public:
    /// Solves A x = -b; with fewer rows than columns x is the solution of least norm. With `damping` x makes
    /// |A x + b|^2 + |damping * x|^2 smallest instead. The vectors may be longer than the matrix needs.
    /// With `weights`, the square of each unknown counts that many times in the norm.
    /// Answers false, and leaves `solution` alone, if the system is numerically singular.
    bool solve_linear_system(const sparse_matrix &matrix, const dense_vector &right_hand_side,
                             dense_vector &solution, double damping = 0.0,
                             const dense_vector *weights = nullptr);

    /// The same for a system that may be singular: the solution leaves out what the matrix cannot tell. False
    /// if the matrix is negligible. `solution` must be as long as the longer side of the matrix.
    bool solve_least_squares(const sparse_matrix &matrix, const dense_vector &right_hand_side,
                             dense_vector &solution);

    /// Whether the rows are independent beyond doubt. For a no, only the singular values can tell.
    bool has_independent_rows(const sparse_matrix &matrix);

    /// Whether the determinant of A B^T is clearly below zero, for two matrices of one shape.
    bool has_opposite_orientation(const sparse_matrix &first, const sparse_matrix &second);

    void forget_pivots() {
        elimination.forget_pivots();
        augmented_elimination.forget_pivots();
        damped_elimination.forget_pivots();
    }

private:
    void augment(const sparse_matrix &matrix, const sparse_matrix &transposed, double damping,
                 const dense_vector *weights = nullptr);

    // One for each kind of matrix, so that all keep their pivots.
    sparse_elimination elimination;
    sparse_elimination augmented_elimination;
    sparse_elimination damped_elimination{sparse_elimination::pivots::diagonal};
    sparse_matrix augmented;
    dense_vector augmented_right_hand_side;
};

} // namespace sketch_solver
