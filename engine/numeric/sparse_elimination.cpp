#include "engine/numeric/sparse_elimination.h"

#include "engine/evaluation/resolution_context.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

namespace sketch_solver {
namespace {

/// A pivot is at least this share of the largest element of its row. More would be safer, less sparser.
constexpr double least_pivot_share = 0.25;

/// A row with less weight than this in a dependency has no part in it.
constexpr double least_weight = 1e-9;

double largest_magnitude(std::span<const sparse_matrix::element> row) {
    double largest = 0.0;
    for (const sparse_matrix::element &stored : row)
        largest = std::max(largest, std::abs(stored.value));
    return largest;
}

} // namespace

bool sparse_elimination::run(const sparse_matrix &matrix, double least_remainder, const double *residuals) {
    if (!load(matrix, residuals) || has_negligible_row())
        return false;
    while (std::ssize(pivot_order) < rows.count()) {
        const int row = shortest_row();
        dequeue(row);
        if (!choose_pivot(row, least_remainder))
            return false;
        eliminate_with(row);
        pivot_order.push_back(row);
    }
    return true;
}

bool sparse_elimination::load(const sparse_matrix &matrix, const double *residuals) {
    rows.reset(matrix.rows());
    holders.reset(matrix.columns());
    row_states.assign(matrix.rows(), {});
    column_states.assign(matrix.columns(), {});
    first_of_length.assign(matrix.columns() + 1, none);
    least_length = 0;
    pivot_order.clear();
    pivot_order.reserve(matrix.rows());

    largest_element = 1.0;
    for (int row = 0; row < matrix.rows(); ++row) {
        for (const element &stored : matrix.row(row)) {
            if (!std::isfinite(stored.value))
                return false;
            if (stored.value == 0.0)
                continue;
            rows.append(row, stored);
            holders.append(stored.column, row);
            ++column_states[stored.column].open_rows;
        }
        row_states[row].scale = largest_magnitude(rows[row]);
        row_states[row].right_hand_side = residuals ? -residuals[row] : 0.0;
        largest_element = std::max(largest_element, row_states[row].scale);
        enqueue(row);
    }
    return true;
}

bool sparse_elimination::has_negligible_row() const {
    return std::ranges::any_of(
        row_states, [this](const row_state &row) { return row.scale <= largest_element * epsilon; });
}

int sparse_elimination::find_rank(const sparse_matrix &matrix, double least_remainder,
                                  std::vector<bool> &independent) {
    independent.assign(matrix.rows(), false);
    if (!load(matrix, nullptr))
        return 0;

    subtractions.clear();
    std::vector<double> weights(matrix.rows());
    for (int left = rows.count(); left > 0; --left) {
        const int row = shortest_row();
        dequeue(row);
        if (row_states[row].scale > largest_element * epsilon && choose_pivot(row, least_remainder)) {
            eliminate_with(row, &subtractions);
            pivot_order.push_back(row);
        } else {
            discard(row);
            // Unrelated to each other, so that no two dependencies cancel on a row that they share.
            weights[row] = 1.5 + 0.5 * std::sin(1.0 + row);
        }
    }
    trace_dependencies(std::move(weights), independent);
    return static_cast<int>(pivot_order.size());
}

void sparse_elimination::discard(int row) {
    row_states[row].is_open = false;
    for (const element &stored : rows[row])
        --column_states[stored.column].open_rows;
}

/// The lost rows with their `weights` add up to zero. Taking the subtractions back, the last first, writes
/// that sum in the rows of the matrix as it was given.
void sparse_elimination::trace_dependencies(std::vector<double> weights,
                                            std::vector<bool> &independent) const {
    // What has gone into a weight tells whether it is more than the rounding error of a cancellation.
    std::vector<double> magnitudes(weights.size(), 1.0);
    const auto takes_part = [&](int row) { return std::abs(weights[row]) > least_weight * magnitudes[row]; };
    for (const auto [row, pivot_row, multiplier] : std::views::reverse(subtractions)) {
        if (takes_part(row)) {
            weights[pivot_row] -= multiplier * weights[row];
            magnitudes[pivot_row] += std::abs(multiplier * weights[row]);
        }
    }
    for (int row = 0; row < rows.count(); ++row)
        independent[row] = !takes_part(row);
}

void sparse_elimination::enqueue(int row) {
    int &first = first_of_length[rows.length(row)];
    row_states[row].previous = none;
    row_states[row].next = first;
    if (first != none)
        row_states[first].previous = row;
    first = row;
    least_length = std::min(least_length, rows.length(row));
}

void sparse_elimination::dequeue(int row) {
    const row_state &state = row_states[row];
    (state.previous == none ? first_of_length[rows.length(row)] : row_states[state.previous].next) =
        state.next;
    if (state.next != none)
        row_states[state.next].previous = state.previous;
}

int sparse_elimination::shortest_row() {
    while (first_of_length[least_length] == none)
        ++least_length;
    return first_of_length[least_length];
}

bool sparse_elimination::choose_pivot(int row, double least_remainder) {
    const std::span<element> elements = rows[row];
    const double largest = largest_magnitude(elements);
    if (largest <= least_remainder * row_states[row].scale)
        return false;

    const auto cost = [&](const element &candidate) {
        return std::pair(column_states[candidate.column].open_rows, -std::abs(candidate.value));
    };
    element *best = nullptr;
    for (element &candidate : elements) {
        --column_states[candidate.column].open_rows;
        if (std::abs(candidate.value) >= least_pivot_share * largest &&
            (!best || cost(candidate) < cost(*best)))
            best = &candidate;
    }
    row_states[row].is_open = false;
    row_states[row].pivot = std::exchange(*best, elements.back());
    rows.resize(row, rows.length(row) - 1);
    return true;
}

void sparse_elimination::eliminate_with(int pivot_row, std::vector<subtraction> *record) {
    const int column = row_states[pivot_row].pivot.column;
    for (const element &stored : rows[pivot_row])
        column_states[stored.column].pivot_row_value = stored.value;
    // By index, because an update may move the lists.
    for (int i = 0; i < holders.length(column); ++i) {
        if (const int row = holders[column][i]; row_states[row].is_open) {
            dequeue(row);
            const double multiplier = update_row(row, pivot_row);
            if (record)
                record->push_back({row, pivot_row, multiplier});
            enqueue(row);
        }
    }
    for (const element &stored : rows[pivot_row])
        column_states[stored.column].pivot_row_value = 0.0;
}

/// Subtracts the multiple of the pivot row that takes the pivot's unknown out of `row`, and answers the
/// factor.
double sparse_elimination::update_row(int row, int pivot_row) {
    const element pivot = row_states[pivot_row].pivot;
    const std::span<element> before = rows[row];
    element &cleared = *std::ranges::find(before, pivot.column, &element::column);
    const double multiplier = std::exchange(cleared, before.back()).value / pivot.value;
    int length = rows.length(row) - 1;
    row_states[row].right_hand_side -= multiplier * row_states[pivot_row].right_hand_side;

    const long long update = ++updates;
    int incoming = rows.length(pivot_row);
    for (element &stored : before.first(length)) {
        column_state &column = column_states[stored.column];
        stored.value -= multiplier * column.pivot_row_value;
        column.last_met = update;
        incoming -= column.pivot_row_value != 0.0;
    }

    // The unknowns that only the pivot row holds come in.
    rows.reserve(row, length + incoming);
    element *const after = rows[row].data();
    for (const element &stored : rows[pivot_row]) {
        if (column_state &column = column_states[stored.column]; column.last_met != update) {
            after[length++] = {stored.column, -multiplier * stored.value};
            holders.append(stored.column, row);
            ++column.open_rows;
        }
    }
    rows.resize(row, length);
    return multiplier;
}

bool sparse_elimination::substitute(double *solution, int count) {
    unknowns.resize(column_states.size());
    for (auto row = pivot_order.rbegin(); row != pivot_order.rend(); ++row) {
        const row_state &state = row_states[*row];
        double rest = state.right_hand_side;
        for (const auto [column, value] : rows[*row])
            rest -= value * unknowns[column];
        unknowns[state.pivot.column] = rest / state.pivot.value;
    }
    // A NaN passes every test for smallness, and must not reach the geometry as a step.
    if (!std::ranges::all_of(unknowns, [](double value) { return std::isfinite(value); }))
        return false;
    std::copy_n(unknowns.begin(), count, solution);
    return true;
}

/// The product of the pivots, with the sign of the permutation that takes each row to its pivot's column.
bool sparse_elimination::has_negative_determinant() const {
    bool negative = false;
    std::vector<bool> is_counted(row_states.size());
    for (int start = 0; start < rows.count(); ++start) {
        for (int row = start; !is_counted[row]; row = row_states[row].pivot.column) {
            is_counted[row] = true;
            negative ^= (row != start) != (row_states[row].pivot.value < 0.0);
        }
    }
    return negative;
}

} // namespace sketch_solver
