#pragma once

#include <cmath>

namespace sketch_solver {

/// A point or a vector of the plane. A direction is a vector that its producer has normalised.
struct vector2 {
    double x = 0.0;
    double y = 0.0;

    constexpr double dot(vector2 other) const { return x * other.x + y * other.y; }
    /// Positive when `other` lies anticlockwise of this vector.
    constexpr double cross(vector2 other) const { return x * other.y - y * other.x; }
    constexpr double length_squared() const { return dot(*this); }
    double length() const { return std::sqrt(length_squared()); }
    /// The vector turned a quarter turn clockwise.
    constexpr vector2 perpendicular() const { return {y, -x}; }
    bool is_finite() const { return std::isfinite(x) && std::isfinite(y); }

    /// Both coordinates differ by less than the linear resolution of the instance at work.
    bool equals(vector2 other) const;
    /// A coordinate differs by more than that resolution.
    bool differs(vector2 other) const;

    constexpr vector2 operator-() const { return {-x, -y}; }
    constexpr vector2 operator+(vector2 other) const { return {x + other.x, y + other.y}; }
    constexpr vector2 operator-(vector2 other) const { return {x - other.x, y - other.y}; }
    constexpr vector2 operator*(double factor) const { return {x * factor, y * factor}; }
    constexpr vector2 operator/(double divisor) const { return {x / divisor, y / divisor}; }
    constexpr vector2 &operator+=(vector2 other) { return *this = *this + other; }
    constexpr vector2 &operator-=(vector2 other) { return *this = *this - other; }
    constexpr vector2 &operator*=(double factor) { return *this = *this * factor; }
    constexpr vector2 &operator/=(double divisor) { return *this = *this / divisor; }
    constexpr bool operator==(const vector2 &) const = default;
};

constexpr vector2 operator*(double factor, vector2 v) { return v * factor; }
constexpr double dot(vector2 a, vector2 b) { return a.dot(b); }
constexpr double cross(vector2 a, vector2 b) { return a.cross(b); }

/// `from` at 0, `to` at 1.
constexpr vector2 interpolate(vector2 from, vector2 to, double fraction) {
    return from + fraction * (to - from);
}

/// The direction of `v`, however short or long it is; (1, 0) for the zero vector. NaN stays NaN.
inline vector2 unit_vector(vector2 v) {
    const double squared = v.length_squared();
    const double length = std::isnormal(squared) ? std::sqrt(squared) : std::hypot(v.x, v.y);
    return length == 0.0 ? vector2{1.0, 0.0} : v / length;
}

} // namespace sketch_solver
