#include "solver/elastic_places.h"

#include <cmath>
#include <functional>
#include <queue>

namespace sketch_solver {

elastic_places::elastic_places(const std::vector<double> &stiffness)
    : values_(stiffness.size(), 0.0), spread_(stiffness.size(), 0.0) {
    for (const double own : stiffness)
        triangle_.push_back({{static_cast<int>(triangle_.size()), own}});
}

auto elastic_places::project(const equation &measured) -> equation {
    equation result;
    std::priority_queue<int, std::vector<int>, std::greater<>> waiting;
    const auto add = [&](int column, double value) {
        if (spread_[column] == 0.0)
            waiting.push(column);
        spread_[column] += value;
    };
    for (const auto &[column, factor] : measured)
        add(column, factor);
    for (; !waiting.empty(); waiting.pop()) {
        const int column = waiting.top();
        const equation &row = triangle_[column];
        const double own = std::exchange(spread_[column], 0.0) / row.front().second;
        if (own == 0.0)
            continue;
        result.emplace_back(column, own);
        for (auto term = row.begin() + 1; term != row.end(); ++term)
            add(term->first, -term->second * own);
    }
    return result;
}

double elastic_places::product(const equation &first, const equation &second) {
    double sum = 0;
    for (auto a = first.begin(), b = second.begin(); a != first.end() && b != second.end();)
        if (a->first == b->first)
            sum += (a++)->second * (b++)->second;
        else
            a->first < b->first ? ++a : ++b;
    return sum;
}

double elastic_places::expected(const equation &projected) const {
    double sum = 0;
    for (const auto &[column, value] : projected)
        sum += value * values_[column];
    return sum;
}

void elastic_places::fix(equation terms, double value) {
    // So much more certain than where the drawing is.
    constexpr double certainty = 1e7;
    double size = 0;
    for (const auto &[column, factor] : terms)
        size = std::hypot(size, factor);
    for (auto &[column, factor] : terms)
        factor *= certainty / size;
    value *= certainty / size;

    equation kept, rest;
    while (!terms.empty()) {
        const int column = terms.front().first;
        equation &row = triangle_[column];
        const double length =
            std::sqrt(row.front().second * row.front().second + terms.front().second * terms.front().second);
        const double cosine = row.front().second / length, sine = terms.front().second / length;
        kept = {{column, length}};
        rest.clear();
        for (auto a = row.begin() + 1, b = terms.begin() + 1; a != row.end() || b != terms.end();) {
            const int next =
                b == terms.end() || (a != row.end() && a->first <= b->first) ? a->first : b->first;
            const double of_row = a != row.end() && a->first == next ? (a++)->second : 0.0;
            const double of_terms = b != terms.end() && b->first == next ? (b++)->second : 0.0;
            kept.emplace_back(next, cosine * of_row + sine * of_terms);
            rest.emplace_back(next, cosine * of_terms - sine * of_row);
        }
        std::swap(row, kept);
        std::swap(terms, rest);
        const double old = values_[column];
        values_[column] = cosine * old + sine * value;
        value = cosine * value - sine * old;
    }
}

std::vector<double> elastic_places::likeliest() const {
    std::vector<double> result = values_;
    for (std::size_t i = result.size(); i-- > 0;) {
        const equation &row = triangle_[i];
        for (auto term = row.begin() + 1; term != row.end(); ++term)
            result[i] -= term->second * result[term->first];
        result[i] /= row.front().second;
    }
    return result;
}

} // namespace sketch_solver
