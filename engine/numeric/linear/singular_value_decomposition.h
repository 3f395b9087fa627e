#pragma once

namespace sketch_solver {

class dense_matrix;
class dense_vector;

/// Factors an m x n matrix as U diag(w) V^T. The n singular values w are not negative and not sorted.
/// The factors come transposed, so that singular vector j is row j of `left_vectors` (n x m) and of
/// `right_vectors` (n x n); a factor that is not asked for is not computed. All outputs are resized.
/// Answers false if the iteration does not converge; the outputs then mean nothing.
bool svd_decompose(const dense_matrix &matrix, dense_vector &singular_values,
                   dense_matrix *left_vectors = nullptr, dense_matrix *right_vectors = nullptr);

/// Solves A x = -b in the least-squares sense from the factors of A, into the first n entries of
/// `solution`. A direction whose singular value is exactly 0 is left out: the caller decides which.
void svd_back_substitute(const dense_matrix &left_vectors, const dense_vector &singular_values,
                         const dense_matrix &right_vectors, const dense_vector &right_hand_side,
                         dense_vector &solution);

/// The length of (x, y), without overflow in the squares.
double hypot_safe(double x, double y);

} // namespace sketch_solver
