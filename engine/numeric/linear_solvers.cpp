#include "engine/numeric/linear_solvers.h"

#include "engine/evaluation/resolution_context.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

bool linear_solver::solve(int rows, int columns, const dense_matrix &matrix,
                          const dense_vector &right_hand_side, dense_vector &solution) {
    assert(rows <= matrix.rows() && columns <= matrix.columns() && columns <= solution.length());
    values.resize(rows);
    for (int i = 0; i < rows; ++i)
        values[i] = -right_hand_side[i];
    work.reshape(rows, rows);

    if (rows == columns) {
        work.copy_leading_block(matrix);
        if (!solve_square())
            return false;
        std::copy(values.begin(), values.end(), solution.begin());
        return true;
    }

    // The solution of least norm is a combination of the rows: x = A^T y with (A A^T) y = -b.
    form_gram_matrix(rows, columns, matrix);
    if (!solve_square())
        return false;
    std::fill_n(solution.begin(), columns, 0.0);
    for (int i = 0; i < rows; ++i)
        add_multiple(solution.data(), values[i], matrix.row(i), columns);
    return true;
}

/// An unknown occurs in few rows, so A A^T is summed up column by column from the non-zero elements.
void linear_solver::form_gram_matrix(int rows, int columns, const dense_matrix &matrix) {
    for (int column = 0; column < columns; ++column) {
        column_entries.clear();
        for (int i = 0; i < rows; ++i)
            if (const double value = matrix(i, column); value != 0.0)
                column_entries.push_back({i, value});
        for (const column_entry &first : column_entries)
            for (const column_entry &second : column_entries)
                work(first.row, second.row) += first.value * second.value;
    }
}

/// Replaces `values` by the solution of `work * x = values`.
bool linear_solver::solve_square() {
    const int size = work.rows();
    if (size == 1) {
        if (std::abs(work(0, 0)) < epsilon)
            return false;
        values[0] /= work(0, 0);
    } else if (size == 2) {
        if (!solve_by_cramer())
            return false;
    } else {
        if (!find_row_scales())
            return false;
        for (int column = 0; column < size; ++column) {
            const int pivot = find_pivot_row(column);
            if (pivot == no_pivot)
                return false;
            swap_rows(column, pivot);
            eliminate_below(column);
        }
        substitute_backwards();
    }
    // A NaN passes every test for smallness, and must not reach the geometry as a step.
    return std::all_of(values.begin(), values.end(), [](double value) { return std::isfinite(value); });
}

bool linear_solver::solve_by_cramer() {
    const double determinant = work(1, 1) * work(0, 0) - work(1, 0) * work(0, 1);
    const double largest = work.max_abs();
    if (largest < epsilon || std::abs(determinant) <= largest * epsilon)
        return false;
    const double first = (work(1, 1) * values[0] - work(0, 1) * values[1]) / determinant;
    values[1] = (work(0, 0) * values[1] - work(1, 0) * values[0]) / determinant;
    values[0] = first;
    return true;
}

/// Also finds where each row ends. Fails if a row is negligible beside the others.
bool linear_solver::find_row_scales() {
    const int size = work.rows();
    row_scales.resize(size);
    row_ends.resize(static_cast<std::size_t>(size));
    double largest = 0.0;
    for (int i = 0; i < size; ++i) {
        const double *row = work.row(i);
        int end = size;
        while (end > 0 && row[end - 1] == 0.0)
            --end;
        double scale = 0.0;
        for (int j = 0; j < end; ++j)
            scale = std::max(scale, std::abs(row[j]));
        row_end(i) = end;
        row_scales[i] = scale;
        largest = std::max(largest, scale);
    }
    return largest >= epsilon && std::all_of(row_scales.begin(), row_scales.end(),
                                             [&](double scale) { return scale > largest * epsilon; });
}

/// The row whose element in the column is largest for the scale of that row.
int linear_solver::find_pivot_row(int column) const {
    int pivot = no_pivot;
    double best = epsilon;
    for (int i = column; i < work.rows(); ++i) {
        const double magnitude = std::abs(work(i, column));
        if (magnitude > best * row_scales[i]) {
            best = magnitude / row_scales[i];
            pivot = i;
        }
    }
    return pivot != no_pivot && row_scales[pivot] >= epsilon ? pivot : no_pivot;
}

/// `upper` is the row of the next pivot: what stands left of it is not read again.
void linear_solver::swap_rows(int upper, int lower) {
    if (upper == lower)
        return;
    const int end = std::max(row_end(upper), row_end(lower));
    std::swap_ranges(work.row(upper) + upper, work.row(upper) + end, work.row(lower) + upper);
    std::swap(row_end(upper), row_end(lower));
    std::swap(row_scales[upper], row_scales[lower]);
    std::swap(values[upper], values[lower]);
}

/// A Jacobian is mostly zeros: only the rows that hold the pivot's unknown change, and only as far as
/// the pivot's row reaches.
void linear_solver::eliminate_below(int pivot) {
    const double *pivot_row = work.row(pivot);
    const int first = pivot + 1;
    const int end = row_end(pivot);
    for (int i = first; i < work.rows(); ++i) {
        double *row = work.row(i);
        if (row[pivot] == 0.0)
            continue;
        const double multiplier = row[pivot] / pivot_row[pivot];
        add_multiple(row + first, -multiplier, pivot_row + first, end - first);
        values[i] -= multiplier * values[pivot];
        row_end(i) = std::max(row_end(i), end);
    }
}

void linear_solver::substitute_backwards() {
    for (int i = work.rows() - 1; i >= 0; --i) {
        const double *row = work.row(i);
        const int first = i + 1;
        values[i] =
            (values[i] - dot_product(row + first, values.data() + first, row_end(i) - first)) / row[i];
    }
}

bool solve_linear_system(int rows, int columns, const dense_matrix &matrix,
                         const dense_vector &right_hand_side, dense_vector &solution) {
    return linear_solver().solve(rows, columns, matrix, right_hand_side, solution);
}

} // namespace sketch_solver
