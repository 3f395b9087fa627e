#include "engine/numeric/linear/rank_analysis.h"

#include "engine/base/resolution_context.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/singular_value_decomposition.h"
#include "engine/numeric/linear/sparse_elimination.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// The quotients of neighbouring singular values from which on the smaller one counts as zero.
struct gap_sizes {
    double certain; ///< for each unit of the largest element of the matrix
    double weak;
};

constexpr gap_sizes ordinary_gaps{500.0, 5.0};
constexpr gap_sizes small_system_gaps{5000.0, 50.0};
constexpr gap_sizes loose_gaps{50000.0, 500.0};

/// Below this size a system has so few singular values that wide gaps occur by chance.
constexpr int small_system_limit = 5;

/// Keeps the singular value at a gap clear of the threshold that is derived from it.
constexpr double threshold_margin = 0.99;

/// A row of which an elimination leaves less than this share depends on the others.
constexpr double least_remainder = 1e-7;

struct gap {
    int last_kept;      ///< the index of the smallest singular value that counts
    int weak_shift = 0; ///< from there to the same index for the weak gap
};

/// Looks for the uppermost gap among the singular values below 1, which come sorted, largest first.
gap find_gap(const dense_vector &sorted, gap_sizes sizes, double largest_element) {
    const double zero_level = angular_resolution();
    gap found{sorted.length() - 1};
    double smaller = 0.0;
    for (int i = sorted.length() - 1; i >= 0 && smaller < 1.0; --i) {
        if (smaller < zero_level || sorted[i] / smaller > sizes.certain * largest_element)
            found = {i};
        else if (sorted[i] / smaller > sizes.weak)
            found.weak_shift = i - found.last_kept;
        smaller = sorted[i];
    }
    return found;
}

dense_matrix padded(const dense_matrix &matrix, int rows, int columns) {
    dense_matrix result(rows, columns);
    result.add_block(matrix, 0, 0);
    return result;
}

/// Decomposes the matrix and sorts a copy of the singular values. False if none of them counts.
bool decompose_and_sort(const dense_matrix &matrix, dense_vector &singular_values, dense_vector &sorted,
                        dense_matrix *left_vectors, dense_matrix *right_vectors) {
    if (!svd_decompose(matrix, singular_values, left_vectors, right_vectors))
        return false;
    sorted = singular_values;
    sorted.sort_descending();
    return sorted[0] >= angular_resolution();
}

/// The left singular vector of a vanishing singular value is a combination of rows that gives zero.
void flag_independent_rows(const dense_matrix &left_vectors, const dense_vector &singular_values,
                           double threshold, std::vector<bool> &row_flags) {
    for (int j = 0; j < singular_values.length(); ++j) {
        if (singular_values[j] >= threshold)
            continue;
        for (int i = 0; i < left_vectors.columns(); ++i)
            if (std::abs(left_vectors(j, i)) > angular_resolution())
                row_flags[static_cast<std::size_t>(i)] = false;
    }
}

} // namespace

rank_result svd_rank(const dense_matrix &matrix, std::vector<bool> *row_flags, rank_options options) {
    const int size = std::max(matrix.rows(), matrix.columns());
    if (row_flags)
        row_flags->assign(static_cast<std::size_t>(size), false);

    const double largest_element = matrix.max_abs();
    dense_vector singular_values;
    dense_vector sorted;
    dense_matrix left_vectors;
    if (largest_element < epsilon || !decompose_and_sort(padded(matrix, size, size), singular_values, sorted,
                                                         row_flags ? &left_vectors : nullptr, nullptr))
        return {};

    const gap_sizes sizes = options.loose                           ? loose_gaps
                            : matrix.columns() < small_system_limit ? small_system_gaps
                                                                    : ordinary_gaps;
    const gap found = find_gap(sorted, sizes, largest_element);
    const int rank = found.last_kept + 1;

    if (row_flags) {
        row_flags->flip();
        const int last_flagged = found.last_kept + (options.widen ? found.weak_shift : 0);
        if (rank != size)
            flag_independent_rows(left_vectors, singular_values, threshold_margin * sorted[last_flagged],
                                  *row_flags);
    }
    return {rank, sorted[found.last_kept] / sorted[0], found.weak_shift};
}

bool can_afford_singular_values(const sparse_matrix &matrix) {
    constexpr int largest_decomposed = 100;
    return std::max(matrix.rows(), matrix.columns()) <= largest_decomposed;
}

rank_result find_rank(const sparse_matrix &matrix, std::vector<bool> *row_flags, rank_options options) {
    const int size = std::max(matrix.rows(), matrix.columns());
    if (can_afford_singular_values(matrix))
        return svd_rank(matrix.to_dense_square(), row_flags, options);

    std::vector<bool> independent;
    const int rank = sparse_elimination().find_rank(matrix, least_remainder, independent);
    independent.resize(static_cast<std::size_t>(size), false);
    if (row_flags)
        *row_flags = std::move(independent);
    return {.rank = rank};
}

std::vector<bool> find_surplus_rows(const sparse_matrix &matrix, const std::vector<bool> &can_go) {
    sparse_elimination elimination;
    std::vector<bool> surplus;
    const int rank = elimination.find_rank(matrix, least_remainder, surplus);
    const auto loses_needed_row = [&] {
        for (int row = 0; row < matrix.rows(); ++row)
            if (surplus[row] && !can_go[row])
                return true;
        return false;
    };
    const auto find_lost_rows = [&](const std::vector<bool> *wanted_late) {
        // A row that nearly depends on the others is a poor one to keep, if a later one can take its place.
        for (const double remainder : {1e-1, 1e-2, 1e-3, 1e-5, least_remainder}) {
            const bool is_enough = elimination.find_rank(matrix, remainder, surplus, wanted_late) == rank;
            for (int row = 0; row < matrix.rows(); ++row)
                surplus[row] = elimination.has_lost(row);
            if (is_enough && !(wanted_late && loses_needed_row()))
                break;
        }
    };
    find_lost_rows(nullptr);
    if (loses_needed_row())
        find_lost_rows(&can_go);
    return surplus;
}

bool svd_least_squares(const dense_matrix &matrix, const dense_vector &residuals, dense_vector &step) {
    const int size = std::max(matrix.rows(), matrix.columns());
    const double largest_element = matrix.max_abs();
    if (size > step.length() || largest_element < epsilon)
        return false;

    dense_vector singular_values;
    dense_vector sorted;
    dense_matrix left_vectors;
    dense_matrix right_vectors;
    if (!decompose_and_sort(padded(matrix, matrix.rows(), size), singular_values, sorted, &left_vectors,
                            &right_vectors))
        return false;

    const gap_sizes sizes = matrix.rows() < small_system_limit ? loose_gaps : ordinary_gaps;
    const double threshold = threshold_margin * sorted[find_gap(sorted, sizes, largest_element).last_kept];
    for (double &value : singular_values)
        if (value < threshold)
            value = 0.0;
    svd_back_substitute(left_vectors, singular_values, right_vectors, residuals, step);
    return true;
}

} // namespace sketch_solver
