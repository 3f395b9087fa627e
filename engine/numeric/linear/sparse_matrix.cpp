/*
 * Finds elements by a linear search through their row, except that accumulating into a long row
 * only appends, and a later merging pass adds up the repeated columns.
 */
#include "engine/numeric/linear/sparse_matrix.h"

#include "engine/numeric/linear/dense_matrix.h"

#include <cassert>

namespace sketch_solver {
namespace {

// Accumulating and merging must share this limit: up to 32 elements a row is searched before each
// addition, so it gains no repeats and merging can skip it.
constexpr int longest_searched_row = 32;

} // namespace

void sparse_matrix::reshape(int rows, int columns) {
    elements.reset(rows);
    column_count = columns;
}

double &sparse_matrix::operator()(int i, int j) {
    assert(0 <= i && i < rows() && 0 <= j && j < columns());
    for (element &stored : elements[i])
        if (stored.column == j)
            return stored.value;
    return elements.append(i, {j, 0.0}).value;
}

double sparse_matrix::operator()(int i, int j) const {
    for (const element &stored : row(i))
        if (stored.column == j)
            return stored.value;
    return 0.0;
}

void sparse_matrix::accumulate(int i, int j, double value) {
    if (elements.length(i) > longest_searched_row)
        append(i, j, value);
    else
        (*this)(i, j) += value;
}

void sparse_matrix::merge_repeated() {
    std::vector<int> places; // of the columns in the row at hand, and stale ones from earlier rows
    for (int i = 0; i < rows(); ++i) {
        if (elements.length(i) <= longest_searched_row)
            continue;
        places.resize(columns());
        const std::span<element> merged = elements[i];
        int length = 0;
        for (const element stored : merged) {
            // A place that is stale or still 0 counts only if it lies in the merged part and holds
            // the same column. Columns 5, 7, 5 take places 0 and 1, then the third adds to place
            // 0, leaving length 2.
            if (int &place = places[stored.column]; place < length && merged[place].column == stored.column)
                merged[place].value += stored.value;
            else
                merged[place = length++] = stored;
        }
        elements.resize(i, length);
    }
}

dense_matrix sparse_matrix::to_dense_square() const {
    const int size = std::max(rows(), columns());
    dense_matrix dense(size, size);
    for (int i = 0; i < rows(); ++i)
        for (const auto [column, value] : row(i))
            dense(i, column) = value;
    return dense;
}

} // namespace sketch_solver
