#include "engine/numeric/linear/sparse_elimination.h"

#include "engine/base/resolution_context.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <ranges>
#include <utility>

namespace sketch_solver {
namespace {

/// A pivot is at least this share of the largest element of its row. More would be safer, less sparser.
constexpr double least_pivot_share = 0.25;
/// One that has served before may have shrunk to this.
constexpr double least_repeated_pivot_share = 0.02;

/// A row is long with more elements than this, and than the root of the number of rows.
constexpr int longest_ordinary_row = 64;

/// A row with less weight than this in a dependency has no part in it.
constexpr double least_weight = 1e-9;

double largest_magnitude(std::span<const sparse_matrix::element> row) {
    double largest = 0.0;
    for (const sparse_matrix::element &stored : row)
        largest = std::max(largest, std::abs(stored.value));
    return largest;
}

double dot(const std::vector<double> &first, const std::vector<double> &second) {
    return std::transform_reduce(first.begin(), first.end(), second.begin(), 0.0);
}

} // namespace

bool sparse_elimination::run(const sparse_matrix &matrix, double least_remainder, const double *residuals) {
    if (repeat(matrix, least_remainder, residuals))
        return true;
    if (!load(matrix, residuals) || has_negligible_row())
        return false;
    while (std::ssize(pivot_order) < rows.count()) {
        const int row = next_row();
        if (!choose_pivot(row, least_remainder))
            return false;
        eliminate_with(row);
        pivot_order.push_back(row);
    }
    is_complete = true;
    return true;
}

/// Makes the subtractions of the last run once more, row by row. A no says nothing about the matrix.
bool sparse_elimination::repeat(const sparse_matrix &matrix, double least_remainder,
                                const double *residuals) {
    if (!is_complete || matrix.rows() != rows.count() || matrix.columns() != holders.count())
        return false;
    largest_element = 1.0;
    for (const int row : pivot_order) {
        row_states[row].right_hand_side = residuals ? -residuals[row] : 0.0;
        if (!repeat_row(row, matrix.row(row), least_remainder))
            return false;
        largest_element = std::max(largest_element, row_states[row].scale);
    }
    return !has_negligible_row();
}

bool sparse_elimination::repeat_row(int row, std::span<const element> given, double least_remainder) {
    row_state &state = row_states[row];
    state.scale = largest_magnitude(given);
    for (const auto [column, value] : given)
        spread_row[column] = value;
    for (int made = state.first_subtraction; made != none; made = subtractions[made].next)
        subtractions[made].multiplier = subtract_from_spread_row(row, subtractions[made].pivot_row);

    state.pivot.value = std::exchange(spread_row[state.pivot.column], 0.0);
    double sum = state.pivot.value;
    for (element &stored : rows[row])
        sum += stored.value = std::exchange(spread_row[stored.column], 0.0);

    const auto is_new = [this](const element &stored) { return spread_row[stored.column] != 0.0; };
    const double pivot = std::abs(state.pivot.value);
    const bool can_serve = takes_diagonal
                               ? pivot > 0.0
                               : pivot > least_remainder * state.scale &&
                                     pivot >= least_repeated_pivot_share * largest_magnitude(rows[row]);
    return can_serve && std::isfinite(sum) && std::ranges::none_of(given, is_new);
}

/// `update_row` for the row that is spread out. Its cost does not depend on the length of that.
double sparse_elimination::subtract_from_spread_row(int row, int pivot_row) {
    const row_state &source = row_states[pivot_row];
    const double multiplier = std::exchange(spread_row[source.pivot.column], 0.0) / source.pivot.value;
    for (const auto [column, value] : rows[pivot_row])
        spread_row[column] -= multiplier * value;
    row_states[row].right_hand_side -= multiplier * source.right_hand_side;
    return multiplier;
}

/// Makes up for all that the late rows have missed, and lets them join the elimination.
void sparse_elimination::eliminate_in_late_rows() {
    for (const int row : late_rows) {
        // What a later run repeats goes by the places of the elements, also of those that are zero this time.
        const long long update = ++updates;
        const auto is_held = [&](int column) { return column_states[column].last_met == update; };
        for (const auto [column, value] : rows[row]) {
            spread_row[column] = value;
            column_states[column].last_met = update;
        }
        for (const int pivot_row : pivot_order) {
            if (const int column = row_states[pivot_row].pivot.column; is_held(column)) {
                note_subtraction(row, pivot_row, subtract_from_spread_row(row, pivot_row));
                column_states[column].last_met = 0;
                for (const element &stored : rows[pivot_row])
                    column_states[stored.column].last_met = update;
            }
        }
        rows.resize(row, 0);
        for (int column = 0; column < holders.count(); ++column)
            if (is_held(column))
                rows.append(row, {column, std::exchange(spread_row[column], 0.0)});
        admit(row);
    }
    late_rows.clear();
}

void sparse_elimination::note_subtraction(int row, int pivot_row, double multiplier) {
    row_state &state = row_states[row];
    const int made = static_cast<int>(subtractions.size());
    (state.last_subtraction == none ? state.first_subtraction : subtractions[state.last_subtraction].next) =
        made;
    state.last_subtraction = made;
    subtractions.push_back({row, pivot_row, multiplier});
}

bool sparse_elimination::load(const sparse_matrix &matrix, const double *residuals,
                              const std::vector<bool> *wanted_late) {
    is_complete = false;
    subtractions.clear();
    late_rows.clear();
    spread_row.assign(matrix.columns(), 0.0);
    rows.reset(matrix.rows());
    holders.reset(matrix.columns());
    row_states.assign(matrix.rows(), {});
    column_states.assign(matrix.columns(), {});
    first_of_length.assign(matrix.columns() + 1, none);
    least_length = queued_rows = 0;
    pivot_order.clear();
    pivot_order.reserve(matrix.rows());

    largest_element = 1.0;
    const double longest = std::max<double>(longest_ordinary_row, std::sqrt(matrix.rows()));
    for (int row = 0; row < matrix.rows(); ++row) {
        for (const element &stored : matrix.row(row)) {
            if (!std::isfinite(stored.value))
                return false;
            if (stored.value != 0.0)
                rows.append(row, stored);
        }
        row_states[row].scale = largest_magnitude(rows[row]);
        row_states[row].right_hand_side = residuals ? -residuals[row] : 0.0;
        largest_element = std::max(largest_element, row_states[row].scale);
        if (rows.length(row) > longest || (wanted_late && (*wanted_late)[row]))
            late_rows.push_back(row);
        else
            admit(row);
    }
    return true;
}

void sparse_elimination::admit(int row) {
    for (const element &stored : rows[row]) {
        holders.append(stored.column, row);
        ++column_states[stored.column].open_rows;
    }
    enqueue(row);
}

bool sparse_elimination::has_negligible_row() const {
    return std::ranges::any_of(
        row_states, [this](const row_state &row) { return row.scale <= largest_element * epsilon; });
}

int sparse_elimination::find_rank(const sparse_matrix &matrix, double least_remainder,
                                  std::vector<bool> &independent, const std::vector<bool> *wanted_late) {
    independent.assign(matrix.rows(), false);
    if (!load(matrix, nullptr, wanted_late))
        return 0;

    std::vector<double> weights(matrix.rows());
    for (int left = rows.count(); left > 0; --left) {
        const int row = next_row();
        if (row_states[row].scale > largest_element * epsilon && choose_pivot(row, least_remainder)) {
            eliminate_with(row);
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
    for (const subtraction &made : std::views::reverse(subtractions)) {
        if (takes_part(made.row)) {
            weights[made.pivot_row] -= made.multiplier * weights[made.row];
            magnitudes[made.pivot_row] += std::abs(made.multiplier * weights[made.row]);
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
    ++queued_rows;
    least_length = std::min(least_length, rows.length(row));
}

void sparse_elimination::dequeue(int row) {
    const row_state &state = row_states[row];
    (state.previous == none ? first_of_length[rows.length(row)] : row_states[state.previous].next) =
        state.next;
    if (state.next != none)
        row_states[state.next].previous = state.previous;
    --queued_rows;
}

/// Takes the shortest row out of the queue.
int sparse_elimination::next_row() {
    if (queued_rows == 0)
        eliminate_in_late_rows();
    while (first_of_length[least_length] == none)
        ++least_length;
    const int row = first_of_length[least_length];
    dequeue(row);
    return row;
}

bool sparse_elimination::choose_pivot(int row, double least_remainder) {
    const std::span<element> elements = rows[row];
    const double largest = largest_magnitude(elements);
    if (largest <= least_remainder * row_states[row].scale)
        return false;

    const auto cost = [&](const element &candidate) {
        return std::pair(column_states[candidate.column].open_rows, -std::abs(candidate.value));
    };
    const auto can_serve = [&](const element &candidate) {
        return takes_diagonal ? candidate.column == row
                              : std::abs(candidate.value) >= least_pivot_share * largest;
    };
    element *best = nullptr;
    for (element &candidate : elements) {
        --column_states[candidate.column].open_rows;
        if (can_serve(candidate) && (!best || cost(candidate) < cost(*best)))
            best = &candidate;
    }
    if (!best || best->value == 0.0)
        return false;
    row_states[row].is_open = false;
    row_states[row].pivot = std::exchange(*best, elements.back());
    rows.resize(row, rows.length(row) - 1);
    return true;
}

void sparse_elimination::eliminate_with(int pivot_row) {
    const int column = row_states[pivot_row].pivot.column;
    for (const element &stored : rows[pivot_row])
        column_states[stored.column].pivot_row_value = stored.value;
    // By index, because an update may move the lists.
    for (int i = 0; i < holders.length(column); ++i) {
        if (const int row = holders[column][i]; row_states[row].is_open) {
            dequeue(row);
            note_subtraction(row, pivot_row, update_row(row, pivot_row));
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

/// Fills the columns that have pivots from the others, the free ones.
void sparse_elimination::substitute_back(std::vector<double> &values, double right_hand_side_share) const {
    for (const int row : std::views::reverse(pivot_order)) {
        const row_state &state = row_states[row];
        double rest = right_hand_side_share * state.right_hand_side;
        for (const auto [column, value] : rows[row])
            rest -= value * values[column];
        values[state.pivot.column] = rest / state.pivot.value;
    }
}

/// The transpose of that: leaves in each free column the product of `values` with the motion that it causes.
void sparse_elimination::gather_in_free_columns(std::vector<double> &values) const {
    for (const int row : pivot_order) {
        const element pivot = row_states[row].pivot;
        const double share = std::exchange(values[pivot.column], 0.0) / pivot.value;
        for (const auto [column, value] : rows[row])
            values[column] -= share * value;
    }
}

/// Conjugate gradients on the free columns. Every stage solves the equations, so the norm need not be met to
/// the last digit.
bool sparse_elimination::shorten_solution() {
    constexpr double negligible_squared_share = 1e-10;
    constexpr int passes_per_free_column = 5;
    const int most_passes = passes_per_free_column * (holders.count() - rows.count() + 1);
    std::vector<double> slope, direction(unknowns.size());
    double last_steepness = 1.0;
    for (int pass = 0; pass < most_passes; ++pass) {
        slope = unknowns;
        gather_in_free_columns(slope);
        const double steepness = dot(slope, slope);
        if (steepness <= negligible_squared_share * dot(unknowns, unknowns))
            return true;
        const double kept = steepness / last_steepness;
        last_steepness = steepness;
        std::ranges::transform(direction, slope, direction.begin(),
                               [kept](double old, double rise) { return kept * old - rise; });
        substitute_back(direction, 0.0);
        const double length = -dot(unknowns, direction) / dot(direction, direction);
        std::ranges::transform(unknowns, direction, unknowns.begin(),
                               [length](double value, double change) { return value + length * change; });
    }
    return false;
}

bool sparse_elimination::substitute(double *solution, int count) {
    unknowns.assign(column_states.size(), 0.0);
    substitute_back(unknowns, 1.0);
    if (rows.count() < holders.count() && !shorten_solution())
        return false;
    // A NaN passes every test for smallness, and must not reach the geometry as a step.
    if (!std::ranges::all_of(unknowns, [](double value) { return std::isfinite(value); }))
        return false;
    std::copy_n(unknowns.begin(), count, solution);
    return true;
}

void sparse_elimination::refine(const sparse_matrix &matrix, const double *residuals, double *solution,
                                int count) {
    for (int row = 0; row < matrix.rows(); ++row) {
        double rest = residuals[row];
        for (const auto [column, value] : matrix.row(row))
            rest += value * unknowns[column];
        row_states[row].right_hand_side = -rest;
    }
    for (const subtraction &made : subtractions)
        row_states[made.row].right_hand_side -= made.multiplier * row_states[made.pivot_row].right_hand_side;
    std::vector<double> correction(unknowns.size());
    substitute_back(correction, 1.0);
    for (int column = 0; column < count; ++column)
        solution[column] += correction[column];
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
