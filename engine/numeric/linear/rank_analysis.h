#pragma once

#include <vector>

namespace sketch_solver {

class dense_matrix;
class dense_vector;
class sparse_matrix;

struct rank_options {
    /// Demand a much wider gap between the singular values before the smaller ones count as zero.
    bool loose = false;
    /// Flag the rows against the weaker gap, the one that gives the rank `rank + extra`.
    bool widen = false;
};

struct rank_result {
    int rank = 0;
    /// The smallest singular value that counts, divided by the largest; 0 for rank 0.
    double ratio = 0.0;
    /// 0 or negative: what a weaker criterion for the gap would add to `rank`.
    int extra = 0;
};

/// The numerical rank, found at a gap between the singular values. A matrix that is negligible or
/// cannot be decomposed has rank 0.
/// `row_flags`, if given, gets max(rows, columns) entries: true for an independent row, false for a
/// row that takes part in a dependency. Asking for them makes the call about twice as dear.
rank_result svd_rank(const dense_matrix &matrix, std::vector<bool> *row_flags = nullptr,
                     rank_options options = {});

/// Their cost grows with the cube of the longer side.
bool can_afford_singular_values(const sparse_matrix &matrix);

/// `svd_rank` while that is affordable. The rank of a large matrix is found by elimination, which knows no
/// ratio and no weak gap.
rank_result find_rank(const sparse_matrix &matrix, std::vector<bool> *row_flags, rank_options options);

/// True for rows without which the others are independent and say as much, as elimination finds them: rows
/// that `can_go`, wherever a dependency has one.
std::vector<bool> find_surplus_rows(const sparse_matrix &matrix, const std::vector<bool> &can_go);

/// The least-squares solution of `matrix * step = -residuals` without the directions whose singular
/// values lie below the gap. Answers false, and leaves `step` alone, if `step` is shorter than
/// max(rows, columns) or the matrix is negligible or cannot be decomposed.
bool svd_least_squares(const dense_matrix &matrix, const dense_vector &residuals, dense_vector &step);

} // namespace sketch_solver
