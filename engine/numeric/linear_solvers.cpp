#include "engine/numeric/linear_solvers.h"

#include "engine/evaluation/resolution_context.h"

namespace sketch_solver {
namespace {

/// Of a dependent row the elimination leaves only rounding errors, though it may magnify them a good deal.
constexpr double clear_remainder = 1e-5;
constexpr double noticeable_remainder = 1e-10;

} // namespace

bool linear_solver::solve_linear_system(const sparse_matrix &matrix, const dense_vector &right_hand_side,
                                        dense_vector &solution, double damping) {
    assert(matrix.rows() <= right_hand_side.length() && matrix.columns() <= solution.length());
    bool is_regular = false;
    if (damping != 0.0 || matrix.rows() < matrix.columns()) {
        augment(matrix, right_hand_side, damping);
        is_regular = elimination.run(augmented, epsilon, augmented_right_hand_side.data());
    } else if (matrix.rows() == matrix.columns()) {
        is_regular = elimination.run(matrix, epsilon, right_hand_side.data());
    }
    return is_regular && elimination.substitute(solution.data(), matrix.columns());
}

/// The shortest solution is a combination of the rows: x + A^T y = 0 and A x - damping^2 y = -b. Taking x out
/// beforehand would leave A A^T, which is full wherever many rows share an unknown.
void linear_solver::augment(const sparse_matrix &matrix, const dense_vector &right_hand_side,
                            double damping) {
    const int unknowns = matrix.columns();
    const int size = unknowns + matrix.rows();
    augmented.reshape(size, size);
    augmented_right_hand_side.resize(size);
    for (int column = 0; column < unknowns; ++column) {
        augmented.append(column, column, 1.0);
        augmented_right_hand_side[column] = 0.0;
    }
    for (int row = 0; row < matrix.rows(); ++row) {
        for (const auto [column, value] : matrix.row(row)) {
            augmented.append(unknowns + row, column, value);
            augmented.append(column, unknowns + row, value);
        }
        augmented.append(unknowns + row, unknowns + row, -damping * damping);
        augmented_right_hand_side[unknowns + row] = right_hand_side[row];
    }
}

bool linear_solver::has_independent_rows(const sparse_matrix &matrix) {
    return matrix.rows() <= matrix.columns() && elimination.run(matrix, clear_remainder);
}

bool linear_solver::has_negative_determinant(const sparse_matrix &matrix) {
    assert(matrix.rows() == matrix.columns());
    return elimination.run(matrix, noticeable_remainder) && elimination.has_negative_determinant();
}

} // namespace sketch_solver
