#pragma once

#include "engine/base/vector2.h"

#include <cassert>
#include <cstddef>
#include <initializer_list>
#include <vector>

namespace sketch_solver {

/// A vector of doubles in one block of memory. Copies are deep; assignment reuses the storage.
/// An operand must be at least as long as this vector unless the operation says otherwise.
class dense_vector {
public:
    dense_vector() = default;
    /// All elements are 0. A length below 1 gives the empty vector.
    explicit dense_vector(int length) { resize(length); }
    dense_vector(const double *values, int length) : elements(values, values + length) {}
    dense_vector(std::initializer_list<double> values) : elements(values) {}

    int length() const { return static_cast<int>(elements.size()); }
    double *data() { return elements.data(); }
    const double *data() const { return elements.data(); }
    double *begin() { return data(); }
    double *end() { return data() + elements.size(); }
    const double *begin() const { return data(); }
    const double *end() const { return data() + elements.size(); }

    double &operator[](int i) {
        assert(0 <= i && i < length());
        return data()[i];
    }
    double operator[](int i) const {
        assert(0 <= i && i < length());
        return data()[i];
    }

    /// Keeps the leading elements and appends zeros. Shrinking keeps the storage.
    void resize(int length) { elements.resize(length > 0 ? static_cast<std::size_t>(length) : 0); }
    /// Copies `other` if it has the same length; does nothing otherwise.
    void assign(const dense_vector &other);
    void fill(double value);
    void zero() { fill(0.0); }
    void add(const dense_vector &other);
    void subtract(const dense_vector &other);
    void scale(double factor);
    void sort_descending();

    double dot(const dense_vector &other) const;
    double squared_norm() const { return dot(*this); }
    [[nodiscard]] dense_vector scaled(double factor) const;
    [[nodiscard]] dense_vector minus(const dense_vector &other) const;

    // Nothing here calls these.

    void sort_ascending();
    [[nodiscard]] dense_vector plus(const dense_vector &other) const;
    /// This vector followed by `other`, which may have any length.
    [[nodiscard]] dense_vector concatenate(const dense_vector &other) const;

private:
    std::vector<double> elements;
};

/// A matrix of doubles, row after row in one block of memory. Copies are deep; assignment and
/// `reshape` reuse the storage.
class dense_matrix {
public:
    dense_matrix() = default;
    /// All elements are 0.
    dense_matrix(int rows, int columns) { reshape(rows, columns); }
    /// Row i is read from `values + i * stride`.
    dense_matrix(const double *values, int rows, int columns, int stride);
    /// The rows must be equally long.
    dense_matrix(std::initializer_list<std::initializer_list<double>> rows);

    int rows() const { return row_count; }
    int columns() const { return column_count; }

    double *row(int i) { return elements.data() + row_start(i); }
    const double *row(int i) const { return elements.data() + row_start(i); }
    double &operator()(int i, int j) {
        assert(0 <= j && j < column_count);
        return row(i)[j];
    }
    double operator()(int i, int j) const {
        assert(0 <= j && j < column_count);
        return row(i)[j];
    }

    /// Becomes the zero matrix of the given shape.
    void reshape(int rows, int columns);
    /// Copies `other` if it has the same shape; does nothing otherwise.
    void assign(const dense_matrix &other);
    /// Adds `block` with its top left corner at the given place; does nothing if it does not fit.
    void add_block(const dense_matrix &block, int first_row, int first_column);
    /// Subtracts `other` if it has the same shape; does nothing otherwise.
    void subtract(const dense_matrix &other);
    void scale(double factor);
    void zero();
    void set_identity();

    /// The largest magnitude of an element; NaNs are passed over.
    double max_abs() const;
    [[nodiscard]] dense_matrix transposed() const;

    // Nothing here calls these.

    /// Fills this matrix from the top left corner of `other`; does nothing if that is too small.
    void copy_leading_block(const dense_matrix &other);
    [[nodiscard]] dense_matrix product(const dense_matrix &other) const;
    [[nodiscard]] dense_vector times_vector(const dense_vector &vector) const;
    /// Applies the leading 2 x 2 block.
    [[nodiscard]] vector2 times_vector2(const vector2 &vector) const;
    [[nodiscard]] dense_matrix scaled(double factor) const;
    /// `other` must be at least as large as this matrix, here and in `minus`.
    [[nodiscard]] dense_matrix plus(const dense_matrix &other) const;
    [[nodiscard]] dense_matrix minus(const dense_matrix &other) const;

private:
    std::size_t row_start(int i) const {
        assert(0 <= i && i < row_count);
        return static_cast<std::size_t>(i) * static_cast<std::size_t>(column_count);
    }

    std::vector<double> elements;
    int row_count = 0;
    int column_count = 0;
};

/// The sum of `first[i] * second[i]` over `count` elements.
inline double dot_product(const double *first, const double *second, int count) {
    // Four independent sums keep the processor's pipeline full; one sum waits for each addition.
    double sums[4] = {};
    int i = 0;
    for (; i + 4 <= count; i += 4)
        for (int lane = 0; lane < 4; ++lane)
            sums[lane] += first[i + lane] * second[i + lane];
    for (; i < count; ++i)
        sums[0] += first[i] * second[i];
    return (sums[0] + sums[1]) + (sums[2] + sums[3]);
}

/// Adds `factor * source[i]` to `target[i]` for `count` elements. The ranges must not overlap.
inline void add_multiple(double *target, double factor, const double *source, int count) {
    // Reading four elements before writing any lets the compiler use vector instructions without
    // having to prove that the ranges are apart.
    int i = 0;
    for (; i + 4 <= count; i += 4) {
        double sums[4];
        for (int lane = 0; lane < 4; ++lane)
            sums[lane] = target[i + lane] + factor * source[i + lane];
        for (int lane = 0; lane < 4; ++lane)
            target[i + lane] = sums[lane];
    }
    for (; i < count; ++i)
        target[i] += factor * source[i];
}

} // namespace sketch_solver
