#pragma once

// Numbers that carry their derivatives along. A formula that is written once in them gives its value, its
// gradient or its curvature, exactly, by the order that it is called with.

#include "engine/base/vector2.h"

#include <array>
#include <cmath>
#include <cstddef>

namespace sketch_solver {

/// A value with its derivatives up to `Order` (0, 1 or 2) by `Size` variables.
template <std::size_t Size, int Order>
class jet {
public:
    jet(double constant = 0.0) : value(constant) {}
    /// Variable `index`, at 0.
    static jet variable([[maybe_unused]] std::size_t index) {
        jet made;
        if constexpr (Order >= 1)
            made.first[index] = 1.0;
        return made;
    }

    double value;
    double derivative(std::size_t i) const { return first[i]; }
    double second_derivative(std::size_t i, std::size_t j) const {
        return i >= j ? second[i * (i + 1) / 2 + j] : second_derivative(j, i);
    }

    friend jet operator+(const jet &a, const jet &b) {
        return combine(a.value + b.value, 1.0, a, 1.0, b, 0.0);
    }
    friend jet operator-(const jet &a, const jet &b) {
        return combine(a.value - b.value, 1.0, a, -1.0, b, 0.0);
    }
    friend jet operator*(const jet &a, const jet &b) {
        return combine(a.value * b.value, b.value, a, a.value, b, 1.0);
    }
    friend jet operator*(double factor, const jet &a) { return a.mapped(factor * a.value, factor, 0.0); }
    jet operator-() const { return -1.0 * *this; }

    /// f of this number, given f and its two derivatives there.
    jet mapped(double result, double slope, double bend) const {
        return combine(result, slope, *this, 0.0, *this, 0.5 * bend);
    }

private:
    /// The chain rule for a function of `a` and `b` whose only second derivative is the `mixed` one.
    static jet combine(double result, double by_a, const jet &a, double by_b, const jet &b, double mixed) {
        jet made(result);
        for (std::size_t i = 0; i < made.first.size(); ++i)
            made.first[i] = by_a * a.first[i] + by_b * b.first[i];
        if constexpr (Order >= 2) {
            for (std::size_t at = 0; at < made.second.size(); ++at)
                made.second[at] = by_a * a.second[at] + by_b * b.second[at];
            for (std::size_t i = 0, at = 0; mixed != 0.0 && i < Size; ++i)
                for (std::size_t j = 0; j <= i; ++j)
                    made.second[at++] += mixed * (a.first[i] * b.first[j] + a.first[j] * b.first[i]);
        }
        return made;
    }

    std::array<double, (Order >= 1 ? Size : 0)> first{};
    /// The lower triangle, row by row.
    std::array<double, (Order >= 2 ? Size * (Size + 1) / 2 : 0)> second{};
};

/// `vector2` in jets.
template <class Number>
struct jet_vector {
    jet_vector(const Number &along_x, const Number &along_y) : x(along_x), y(along_y) {}
    jet_vector(vector2 constant) : x(constant.x), y(constant.y) {}
    /// `factor` times a constant vector.
    jet_vector(const Number &factor, vector2 constant) : x(constant.x * factor), y(constant.y * factor) {}

    Number x;
    Number y;

    vector2 value() const { return {x.value, y.value}; }
    /// Turned a quarter turn clockwise.
    jet_vector perpendicular() const { return {y, -x}; }

    friend jet_vector operator+(const jet_vector &a, const jet_vector &b) { return {a.x + b.x, a.y + b.y}; }
    friend jet_vector operator-(const jet_vector &a, const jet_vector &b) { return {a.x - b.x, a.y - b.y}; }
    friend jet_vector operator*(const Number &factor, const jet_vector &v) {
        return {factor * v.x, factor * v.y};
    }
    friend jet_vector operator*(double factor, const jet_vector &v) { return {factor * v.x, factor * v.y}; }
    friend Number dot(const jet_vector &a, const jet_vector &b) { return a.x * b.x + a.y * b.y; }
    friend Number cross(const jet_vector &a, const jet_vector &b) { return a.x * b.y - a.y * b.x; }

    /// Up to the length `least` it has no derivatives.
    Number length(double least) const {
        const Number squared = dot(*this, *this);
        const double root = std::sqrt(squared.value);
        return root <= least ? Number(root)
                             : squared.mapped(root, 0.5 / root, -0.25 / (root * squared.value));
    }

    /// Up to the length `least` it is the vector itself.
    jet_vector unit(double least) const {
        const Number squared = dot(*this, *this);
        if (squared.value <= least * least)
            return *this;
        const double inverse = 1.0 / std::sqrt(squared.value);
        const double slope = -0.5 * inverse / squared.value;
        return squared.mapped(inverse, slope, -1.5 * slope / squared.value) * *this;
    }
};

} // namespace sketch_solver
