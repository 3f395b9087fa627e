#pragma once

#include "engine/numeric/linear/packed_lists.h"

#include <cassert>

namespace sketch_solver {

class dense_matrix;

/// A matrix that stores only the elements that were written: an equation touches a handful of unknowns,
/// however many the cluster has. Copies are deep; assignment and `reshape` reuse the storage.
class sparse_matrix {
public:
    struct element {
        int column;
        double value;
    };

    sparse_matrix() = default;
    sparse_matrix(int rows, int columns) { reshape(rows, columns); }

    /// Becomes the zero matrix of the given shape.
    void reshape(int rows, int columns);

    int rows() const { return elements.count(); }
    int columns() const { return column_count; }
    /// The stored elements in no particular order; some may be 0. Valid until another is stored.
    std::span<const element> row(int i) const { return elements[i]; }

    /// Stores the element if it is not yet. The reference is valid until another is stored.
    double &operator()(int i, int j);
    double operator()(int i, int j) const;
    /// Stores an element that is known not to be stored yet, without a search.
    void append(int i, int j, double value) {
        assert(0 <= i && i < rows() && 0 <= j && j < columns());
        elements.append(i, {j, value});
    }

    /// Adds to an element at a cost that does not grow with its row. A long row may then hold a column more
    /// than once, and is of no use until `merge_repeated` has been called.
    void accumulate(int i, int j, double value);
    void merge_repeated();

    /// Filled up with zeros to a square.
    dense_matrix to_dense_square() const;

private:
    packed_lists<element> elements;
    int column_count = 0;
};

} // namespace sketch_solver
