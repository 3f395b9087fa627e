#include "solver/elastic_places.h"

#include <cmath>

namespace sketch_solver {

elastic_places::elastic_places(const std::vector<double> &stiffness)
    : values_(stiffness.size(), 0.0), spread_(stiffness.size(), 0.0) {
    for (const double own : stiffness)
        triangle_.push_back({{static_cast<int>(triangle_.size()), own}});
}

/// Solves the transposed triangle for the factors.
auto elastic_places::sum_of(const terms &measured) -> estimate {
    for (const auto &[column, factor] : measured)
        spread_[column] = factor;
    double value = 0, variance = 0;
    for (std::size_t column = measured.empty() ? spread_.size() : measured.front().first;
         column < spread_.size(); ++column) {
        if (spread_[column] == 0.0)
            continue;
        const terms &row = triangle_[column];
        const double own = std::exchange(spread_[column], 0.0) / row.front().second;
        value += own * values_[column];
        variance += own * own;
        for (auto term = row.begin() + 1; term != row.end(); ++term)
            spread_[term->first] -= term->second * own;
    }
    return {value, std::sqrt(variance)};
}

void elastic_places::fix(terms sum, double value) {
    // So much more certain than where the drawing is.
    constexpr double certainty = 1e7;
    double size = 0;
    for (const auto &[column, factor] : sum)
        size = std::hypot(size, factor);
    for (auto &[column, factor] : sum)
        factor *= certainty / size;
    value *= certainty / size;

    terms kept, rest;
    while (!sum.empty()) {
        const int column = sum.front().first;
        terms &row = triangle_[column];
        const double length =
            std::sqrt(row.front().second * row.front().second + sum.front().second * sum.front().second);
        const double cosine = row.front().second / length, sine = sum.front().second / length;
        kept = {{column, length}};
        rest.clear();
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

std::vector<double> elastic_places::likeliest() const {
    std::vector<double> result = values_;
    for (std::size_t i = result.size(); i-- > 0;) {
        const terms &row = triangle_[i];
        for (auto term = row.begin() + 1; term != row.end(); ++term)
            result[i] -= term->second * result[term->first];
        result[i] /= row.front().second;
    }
    return result;
}

/// Behind its diagonal element, each row begins with the next unknown of its group.
std::vector<int> elastic_places::groups() const {
    std::vector<int> result(triangle_.size());
    for (int i = static_cast<int>(result.size()) - 1; i >= 0; --i)
        result[i] = triangle_[i].size() > 1 ? result[triangle_[i][1].first] : i;
    return result;
}

} // namespace sketch_solver
