/*
 * Keeps a matrix as column and value pairs listed by row. Element access searches its row from the
 * start, while transposing and the dense copy sweep the stored entries alone.
 */
#include "engine/numeric/sparse_matrix.h"

#include "engine/numeric/dense_matrix.h"

#include <cassert>

namespace sketch_solver {

void sparse_matrix::reshape(int rows, int columns) {
    elements.reset(rows);
    column_count = columns;
}

double &sparse_matrix::operator()(int i, int j) {
    assert(0 <= i && i < rows() && 0 <= j && j < columns());
    for (element &stored : elements[i])
        if (stored.column == j)
            return stored.value;
    // A missing entry is stored as 0.0 even if the caller only reads, because the caller gets a
    // reference.
    return elements.append(i, {j, 0.0}).value;
}

double sparse_matrix::operator()(int i, int j) const {
    for (const element &stored : row(i))
        if (stored.column == j)
            return stored.value;
    return 0.0;
}

void sparse_matrix::assign_transposed(const sparse_matrix &other) {
    // Reshaping comes before the reading, so the other matrix must not be this one.
    reshape(other.columns(), other.rows());
    for (int i = 0; i < other.rows(); ++i)
        for (const auto [column, value] : other.row(i))
            append(column, i, value);
}

dense_matrix sparse_matrix::to_dense_square() const {
    // A 2 by 5 matrix becomes 5 by 5.
    const int size = std::max(rows(), columns());
    dense_matrix dense(size, size);
    for (int i = 0; i < rows(); ++i)
        for (const auto [column, value] : row(i))
            dense(i, column) = value;
    return dense;
}

} // namespace sketch_solver
