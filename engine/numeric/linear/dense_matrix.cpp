/*
 * Does the arithmetic of vectors and row-by-row matrices that each keep their elements in one
 * block. The vector operations that return a new value copy this vector and apply the in-place
 * operation to the copy, while matrix sums and products work on whole rows through the inline
 * kernels of the header. Operands of the wrong size are met in two ways: some operations return
 * without changing anything, others only assert, so with assertions compiled out the caller alone
 * answers for the sizes.
 */
#include "engine/numeric/linear/dense_matrix.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// An insertion sort: the vectors are short, and unlike the library's sorts it is safe with NaNs.
template <class Precedes>
void insertion_sort(std::vector<double> &values, Precedes precedes) {
    // The elements before `next` are already in order, and each new one moves left while it
    // strictly precedes its neighbour, so equal elements keep their order. A NaN compares false
    // both ways and stops the movement: 3, NaN, 1 stays as it is when sorted ascending.
    for (std::size_t next = 1; next < values.size(); ++next)
        for (std::size_t i = next; i > 0 && precedes(values[i], values[i - 1]); --i)
            std::swap(values[i], values[i - 1]);
}

} // namespace

void dense_vector::assign(const dense_vector &other) {
    if (length() == other.length())
        elements = other.elements;
}

void dense_vector::fill(double value) { std::fill(elements.begin(), elements.end(), value); }

void dense_vector::add(const dense_vector &other) {
    assert(other.length() >= length());
    for (int i = 0; i < length(); ++i)
        (*this)[i] += other[i];
}

void dense_vector::subtract(const dense_vector &other) {
    assert(other.length() >= length());
    for (int i = 0; i < length(); ++i)
        (*this)[i] -= other[i];
}

void dense_vector::scale(double factor) {
    for (double &element : elements)
        element *= factor;
}

void dense_vector::sort_ascending() {
    insertion_sort(elements, [](double first, double second) { return first < second; });
}

void dense_vector::sort_descending() {
    insertion_sort(elements, [](double first, double second) { return first > second; });
}

double dense_vector::dot(const dense_vector &other) const {
    assert(other.length() >= length());
    return dot_product(data(), other.data(), length());
}

dense_vector dense_vector::scaled(double factor) const {
    dense_vector result = *this;
    result.scale(factor);
    return result;
}

dense_vector dense_vector::plus(const dense_vector &other) const {
    dense_vector result = *this;
    result.add(other);
    return result;
}

dense_vector dense_vector::minus(const dense_vector &other) const {
    dense_vector result = *this;
    result.subtract(other);
    return result;
}

dense_vector dense_vector::concatenate(const dense_vector &other) const {
    dense_vector result(length() + other.length());
    // The inner copy returns the place just behind this vector's own elements, and the outer one
    // continues there: {1, 2} and {3} give {1, 2, 3}.
    std::copy(other.begin(), other.end(), std::copy(begin(), end(), result.begin()));
    return result;
}

dense_matrix::dense_matrix(const double *values, int rows, int columns, int stride)
    : dense_matrix(rows, columns) {
    // With 2 columns and a stride of 3, row 1 starts at `values[3]` and `values[2]` is skipped.
    // The cast comes before the multiplication so that the offset is not computed in `int`.
    for (int i = 0; i < row_count; ++i)
        std::copy_n(values + static_cast<std::ptrdiff_t>(i) * stride, column_count, row(i));
}

// The first row sets the column count, and an empty list has no first row to ask. `row_count` is
// declared before `column_count`, so it is already set when the latter is initialized from it.
dense_matrix::dense_matrix(std::initializer_list<std::initializer_list<double>> rows)
    : row_count(static_cast<int>(rows.size())),
      column_count(row_count > 0 ? static_cast<int>(rows.begin()->size()) : 0) {
    for (const std::initializer_list<double> &values : rows) {
        assert(static_cast<int>(values.size()) == column_count);
        elements.insert(elements.end(), values);
    }
}

// Negative sizes count as 0, so 3 by -1 becomes 3 rows without elements. Old contents are lost
// even if the shape stays the same.
void dense_matrix::reshape(int rows, int columns) {
    row_count = std::max(rows, 0);
    column_count = std::max(columns, 0);
    elements.assign(static_cast<std::size_t>(row_count) * static_cast<std::size_t>(column_count), 0.0);
}

void dense_matrix::assign(const dense_matrix &other) {
    if (row_count == other.row_count && column_count == other.column_count)
        elements = other.elements;
}

void dense_matrix::copy_leading_block(const dense_matrix &other) {
    if (other.row_count < row_count || other.column_count < column_count)
        return;
    for (int i = 0; i < row_count; ++i)
        std::copy_n(other.row(i), column_count, row(i));
}

void dense_matrix::add_block(const dense_matrix &block, int first_row, int first_column) {
    assert(first_row >= 0 && first_column >= 0);
    // A block that sticks out is dropped whole, not clipped: a 2 x 2 block at (2, 2) in a 3 x 3
    // matrix needs row 4 > 3 and adds nothing.
    if (first_row + block.row_count > row_count || first_column + block.column_count > column_count)
        return;
    for (int i = 0; i < block.row_count; ++i)
        add_multiple(row(first_row + i) + first_column, 1.0, block.row(i), block.column_count);
}

void dense_matrix::subtract(const dense_matrix &other) {
    if (row_count != other.row_count || column_count != other.column_count)
        return;
    // Equal shapes put equal positions at equal indices, so one flat loop will do.
    for (std::size_t i = 0; i < elements.size(); ++i)
        elements[i] -= other.elements[i];
}

void dense_matrix::scale(double factor) {
    for (double &element : elements)
        element *= factor;
}

void dense_matrix::zero() { std::fill(elements.begin(), elements.end(), 0.0); }

void dense_matrix::set_identity() {
    zero();
    // The diagonal ends at the shorter side: a 2 x 3 matrix becomes {1, 0, 0}, {0, 1, 0}.
    for (int i = 0; i < std::min(row_count, column_count); ++i)
        (*this)(i, i) = 1.0;
}

double dense_matrix::max_abs() const {
    double largest = 0.0;
    // The order of the arguments matters: `std::max` returns its first one when the comparison is
    // false, so a NaN in second place leaves `largest` as it was.
    for (double element : elements)
        largest = std::max(largest, std::abs(element));
    return largest;
}

dense_matrix dense_matrix::product(const dense_matrix &other) const {
    assert(other.row_count >= column_count);
    dense_matrix result(row_count, other.column_count);
    // Builds each result row as a sum of multiples of the rows of `other`, which reads memory in
    // sequence and relies on the result starting at zero. The row {2, 3} times the rows {1, 0} and
    // {4, 1} gives 2 * {1, 0} + 3 * {4, 1} = {14, 3}.
    for (int i = 0; i < row_count; ++i)
        for (int k = 0; k < column_count; ++k)
            add_multiple(result.row(i), (*this)(i, k), other.row(k), other.column_count);
    return result;
}

dense_vector dense_matrix::times_vector(const dense_vector &vector) const {
    assert(vector.length() >= column_count);
    dense_vector result(row_count);
    for (int i = 0; i < row_count; ++i)
        result[i] = dot_product(row(i), vector.data(), column_count);
    return result;
}

// The matrix must have at least two rows and two columns; what lies beyond them is ignored.
vector2 dense_matrix::times_vector2(const vector2 &vector) const {
    const dense_matrix &self = *this;
    return {self(0, 0) * vector.x + self(0, 1) * vector.y, self(1, 0) * vector.x + self(1, 1) * vector.y};
}

dense_matrix dense_matrix::scaled(double factor) const {
    dense_matrix result = *this;
    result.scale(factor);
    return result;
}

dense_matrix dense_matrix::transposed() const {
    dense_matrix result(column_count, row_count);
    for (int i = 0; i < row_count; ++i)
        for (int j = 0; j < column_count; ++j)
            result(j, i) = (*this)(i, j);
    return result;
}

dense_matrix dense_matrix::plus(const dense_matrix &other) const {
    assert(other.row_count >= row_count && other.column_count >= column_count);
    // Working on a copy keeps the ranges of `add_multiple` apart even when `other` is this matrix.
    // The result has this matrix's shape, and whatever `other` has beyond that is not read.
    dense_matrix result = *this;
    for (int i = 0; i < row_count; ++i)
        add_multiple(result.row(i), 1.0, other.row(i), column_count);
    return result;
}

dense_matrix dense_matrix::minus(const dense_matrix &other) const {
    assert(other.row_count >= row_count && other.column_count >= column_count);
    dense_matrix result = *this;
    for (int i = 0; i < row_count; ++i)
        add_multiple(result.row(i), -1.0, other.row(i), column_count);
    return result;
}

} // namespace sketch_solver
