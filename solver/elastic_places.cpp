/*
 * Keeps a least-squares system as a sparse triangle and answers from it by substitution. `loosen`
 * starts a row, `fix` rotates an equation into the rows it touches, `sum_of` solves forward for a
 * value with its error, and `likeliest` solves backward for the places themselves. Rows, values
 * and scratch places share one index, the unknown's number, so an unknown must be loosened before
 * anything else names it.
 */
#include "solver/elastic_places.h"

#include <cmath>
#include <functional>
#include <queue>

namespace sketch_solver {

void elastic_places::loosen(int unknown, double stiffness) {
    if (const std::size_t size = unknown + 1; triangle_.size() < size) {
        triangle_.resize(size);
        values_.resize(size);
        spread_.resize(size);
    }
    // Rows of smaller unknowns may still name this one, which is why its whole group has to be
    // loosened together.
    triangle_[unknown] = {{unknown, stiffness}};
    values_[unknown] = 0;
}

/// Solves the transposed triangle for the factors. Behind its diagonal element, each row begins with the next
/// unknown of its group, whose row reaches all others that this one does.
auto elastic_places::sum_of(const terms &measured) -> estimate {
    std::priority_queue<int, std::vector<int>, std::greater<>> reached;
    for (const auto &[column, factor] : measured) {
        spread_[column] = factor;
        reached.push(column);
    }
    estimate made;
    while (!reached.empty()) {
        const int column = reached.top();
        while (!reached.empty() && reached.top() == column)
            reached.pop();
        const terms &row = triangle_[column];
        // Taking the factor out also zeroes its scratch place for the next call. A lone unknown of
        // stiffness 2, measured with factor 1, gives 0.5, its error.
        const double own = std::exchange(spread_[column], 0.0) / row.front().second;
        made.value += own * values_[column];
        made.errors.emplace_back(column, own);
        for (auto term = row.begin() + 1; term != row.end(); ++term)
            spread_[term->first] -= term->second * own;
        if (row.size() > 1)
            reached.push(row[1].first);
    }
    return made;
}

double elastic_places::estimate::error() const { return std::sqrt(covariance(*this, *this)); }

double elastic_places::covariance(const estimate &first, const estimate &second) {
    double sum = 0;
    // Both lists ascend, since `sum_of` takes the smallest column first, so one pass finds the
    // shared columns. The others add nothing.
    for (auto a = first.errors.begin(), b = second.errors.begin();
         a != first.errors.end() && b != second.errors.end();)
        if (a->first == b->first)
            sum += (a++)->second * (b++)->second;
        else
            ++(a->first < b->first ? a : b);
    return sum;
}

void elastic_places::fix(terms sum, double value) {
    // So much more certain than where the drawing is.
    constexpr double certainty = 1e7;
    double size = 0;
    for (const auto &[column, factor] : sum)
        size = std::hypot(size, factor);
    // The length becomes the same whatever the factors were: 3 and 4 have size 5, so they and the
    // value grow by 2e6.
    for (auto &[column, factor] : sum)
        factor *= certainty / size;
    value *= certainty / size;

    terms kept, rest;
    while (!sum.empty()) {
        const int column = sum.front().first;
        terms &row = triangle_[column];
        // A rotation that rids the sum of its first term: 3 in the row and 4 in the sum give
        // length 5, cosine 0.6 and sine 0.8.
        const double length =
            std::sqrt(row.front().second * row.front().second + sum.front().second * sum.front().second);
        const double cosine = row.front().second / length, sine = sum.front().second / length;
        kept = {{column, length}};
        rest.clear();
        // Both results get the columns of either, so the remainder carries them all into the row
        // of the next unknown, as `sum_of` requires.
        for (auto a = row.begin() + 1, b = sum.begin() + 1; a != row.end() || b != sum.end();) {
            const int next = b == sum.end() || (a != row.end() && a->first <= b->first) ? a->first : b->first;
            const double of_row = a != row.end() && a->first == next ? (a++)->second : 0.0;
            const double of_sum = b != sum.end() && b->first == next ? (b++)->second : 0.0;
            kept.emplace_back(next, cosine * of_row + sine * of_sum);
            rest.emplace_back(next, cosine * of_sum - sine * of_row);
        }
        std::swap(row, kept);
        std::swap(sum, rest);
        const double old = values_[column];
        values_[column] = cosine * old + sine * value;
        value = cosine * value - sine * old;
    }
}

std::vector<double> elastic_places::likeliest(const std::vector<int> &group) {
    std::vector<double> result(group.size());
    // Last unknown first, since a row refers only to later ones, whose results already stand in
    // `spread_`. Two unknowns of stiffness 1 whose difference is fixed at 5 come out near 2.5 and
    // -2.5.
    for (std::size_t i = group.size(); i-- > 0;) {
        const terms &row = triangle_[group[i]];
        double value = values_[group[i]];
        for (auto term = row.begin() + 1; term != row.end(); ++term)
            value -= term->second * spread_[term->first];
        result[i] = spread_[group[i]] = value / row.front().second;
    }
    for (const int unknown : group)
        spread_[unknown] = 0;
    return result;
}

} // namespace sketch_solver
