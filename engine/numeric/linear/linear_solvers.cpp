#include "engine/numeric/linear/linear_solvers.h"

#include "engine/base/resolution_context.h"
#include "engine/numeric/linear/rank_analysis.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Of a dependent row the elimination leaves only rounding errors, though it may magnify them a good deal.
constexpr double clear_remainder = 1e-5;
constexpr double noticeable_remainder = 1e-10;

/// Its square stands well clear of the rounding errors, and it holds back only what is all but singular.
constexpr double least_squares_damping = 1e-5;

/// Then it is cheaper to shorten some solution than to eliminate in the augmented matrix, which fills up far
/// more.
bool is_large_with_few_freedoms(const sparse_matrix &matrix) {
    constexpr int least_columns = 200;
    return matrix.columns() >= least_columns &&
           matrix.columns() - matrix.rows() <= 2.0 * std::sqrt(matrix.columns());
}

} // namespace

bool linear_solver::solve_linear_system(const sparse_matrix &matrix, const dense_vector &right_hand_side,
                                        dense_vector &solution, double damping, const dense_vector *weights) {
    assert(matrix.rows() <= right_hand_side.length() && matrix.columns() <= solution.length());
    if (damping == 0.0 && matrix.rows() > matrix.columns())
        return false;
    if (damping == 0.0 && (matrix.rows() == matrix.columns() || is_large_with_few_freedoms(matrix))) {
        if (!elimination.run(matrix, epsilon, right_hand_side.data()))
            return false;
        if (elimination.substitute(solution.data(), matrix.columns()))
            return true;
    }
    augment(matrix, matrix, damping, weights);
    augmented_right_hand_side.resize(augmented.rows());
    augmented_right_hand_side.zero();
    std::copy_n(right_hand_side.begin(), matrix.rows(), augmented_right_hand_side.begin() + matrix.columns());
    // With damping the two parts of the diagonal have opposite signs, and keep them in any order of pivots.
    sparse_elimination &suited = damping == 0.0 ? augmented_elimination : damped_elimination;
    if (!suited.run(augmented, epsilon, augmented_right_hand_side.data()) ||
        !suited.substitute(solution.data(), matrix.columns()))
        return false;
    if (damping != 0.0)
        suited.refine(augmented, augmented_right_hand_side.data(), solution.data(), matrix.columns());
    return true;
}

bool linear_solver::solve_least_squares(const sparse_matrix &matrix, const dense_vector &right_hand_side,
                                        dense_vector &solution) {
    assert(matrix.rows() <= right_hand_side.length() && matrix.columns() <= solution.length());
    return can_afford_singular_values(matrix)
               ? svd_least_squares(matrix.to_dense_square(), right_hand_side, solution)
               : solve_linear_system(matrix, right_hand_side, solution, least_squares_damping);
}

/// The shortest solution is a combination of the rows: W x + B^T y = 0 and A x - damping^2 y = -b, with B =
/// A. Taking x out beforehand would leave A B^T, which is full wherever many rows share an unknown.
void linear_solver::augment(const sparse_matrix &matrix, const sparse_matrix &transposed, double damping,
                            const dense_vector *weights) {
    assert(matrix.rows() == transposed.rows() && matrix.columns() == transposed.columns());
    const int unknowns = matrix.columns();
    const int size = unknowns + matrix.rows();
    augmented.reshape(size, size);
    for (int column = 0; column < unknowns; ++column)
        augmented.append(column, column, weights ? (*weights)[column] : 1.0);
    for (int row = 0; row < matrix.rows(); ++row) {
        for (const auto [column, value] : matrix.row(row))
            augmented.append(unknowns + row, column, value);
        for (const auto [column, value] : transposed.row(row))
            augmented.append(column, unknowns + row, value);
        if (damping != 0.0)
            augmented.append(unknowns + row, unknowns + row, -damping * damping);
    }
}

bool linear_solver::has_independent_rows(const sparse_matrix &matrix) {
    return matrix.rows() <= matrix.columns() && elimination.run(matrix, clear_remainder);
}

/// The determinant of the augmented matrix is that of -A B^T.
bool linear_solver::has_opposite_orientation(const sparse_matrix &first, const sparse_matrix &second) {
    augment(first, second, 0.0);
    return augmented_elimination.run(augmented, noticeable_remainder) &&
           augmented_elimination.has_negative_determinant() != (first.rows() % 2 != 0);
}

} // namespace sketch_solver
