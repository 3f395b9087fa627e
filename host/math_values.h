#pragma once

#include "host/export.h"

#include <cmath>
#include <limits>
#include <numbers>

/// The numeric zero. A turn by less counts as none, and its root as distance 0: it must not grow.
inline constexpr double QEBEpsilon = 1e-12;
inline constexpr double QEBSquareEpsilon = 1e-24;
/// The geometric zero: above the rounding of coordinates of 1e5, with a root below the model's resolution.
inline constexpr double QEBEpsg = 1e-10;
inline constexpr double QEBSqrtEpsg = 1e-5;
inline constexpr double QEBdoubleMax = std::numeric_limits<double>::max();
inline constexpr double QEBMathInfinite = 1e30;

inline constexpr double QEBPI = std::numbers::pi;
inline constexpr double QEBPIBY2 = QEBPI / 2;
inline constexpr double QEB3PIBY2 = 3 * QEBPIBY2;
inline constexpr double QEB2PI = 2 * QEBPI;

/// A vector in the coordinates (u, v) of a plane.
struct QEBMathVector2D {
    double u = 0.0;
    double v = 0.0;

    constexpr QEBMathVector2D operator+(QEBMathVector2D other) const { return {u + other.u, v + other.v}; }
    constexpr QEBMathVector2D operator-(QEBMathVector2D other) const { return {u - other.u, v - other.v}; }
    constexpr QEBMathVector2D operator*(double factor) const { return {u * factor, v * factor}; }
    constexpr double Dot(QEBMathVector2D other) const { return u * other.u + v * other.v; }
    constexpr double Cross(QEBMathVector2D other) const { return u * other.v - v * other.u; }
    /// Turned a quarter turn anticlockwise.
    constexpr QEBMathVector2D Left() const { return {-v, u}; }
    double Norm() const { return std::sqrt(Dot(*this)); }
    /// Not finite for the zero vector.
    QEBMathVector2D Unit() const { return *this * (1.0 / Norm()); }
    bool IsFinite() const { return std::isfinite(u) && std::isfinite(v); }
};

/// A point of a plane, in the plane's coordinates. On the sketch plane these are the sketch coordinates.
using QEBSurParam = QEBMathVector2D;

/// An affine map of a plane into itself, given by the images of the two unit vectors and of the origin.
struct SKETCH_SOLVER_EXPORT QEBMathTransformation2D {
    QEBMathVector2D first{1.0, 0.0};
    QEBMathVector2D second{0.0, 1.0};
    QEBSurParam origin;

    /// Turns anticlockwise by `angle`, then carries the origin to `place`.
    static QEBMathTransformation2D Placement(QEBSurParam place, double angle);

    constexpr QEBMathVector2D MapVector(QEBMathVector2D vector) const {
        return first * vector.u + second * vector.v;
    }
    constexpr QEBSurParam MapPoint(QEBSurParam point) const { return origin + MapVector(point); }
    /// Applies `other` first.
    constexpr QEBMathTransformation2D operator*(const QEBMathTransformation2D &other) const {
        return {MapVector(other.first), MapVector(other.second), MapPoint(other.origin)};
    }

    /// Finite, and the plane stays a plane.
    bool IsRegular() const;
    /// Regular, and circles stay circles.
    bool IsSimilarity() const;
};

/// A vector of space.
struct QEBMathVector {
    double x = 0.0;
    double y = 0.0;
    double z = 0.0;

    constexpr QEBMathVector operator+(QEBMathVector other) const {
        return {x + other.x, y + other.y, z + other.z};
    }
    constexpr QEBMathVector operator-(QEBMathVector other) const {
        return {x - other.x, y - other.y, z - other.z};
    }
    constexpr QEBMathVector operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
    constexpr double Dot(QEBMathVector other) const { return x * other.x + y * other.y + z * other.z; }
    double Norm() const { return std::sqrt(Dot(*this)); }
    constexpr double SquareDistanceTo(QEBMathVector other) const {
        return (other - *this).Dot(other - *this);
    }
};

using QEBMathPoint = QEBMathVector;
using QEBMathDirection = QEBMathVector;

/// A plane of space with an origin and two perpendicular unit directions, so that lengths in its
/// coordinates are lengths in space.
class SKETCH_SOLVER_EXPORT QEBMathPlane {
public:
    /// The plane z = 0.
    QEBMathPlane() = default;
    /// Keeps the direction of `first` and takes of `second` what is perpendicular to it. Raises a `QEBError`
    /// when the two span no plane or a number is not finite.
    QEBMathPlane(QEBMathPoint origin, QEBMathVector first, QEBMathVector second);

    QEBMathPoint EvalPoint(QEBSurParam place) const { return _origin + _first * place.u + _second * place.v; }
    /// The coordinates of the foot of `point`.
    QEBSurParam Projection(QEBMathPoint point) const {
        return {(point - _origin).Dot(_first), (point - _origin).Dot(_second)};
    }
    /// From the coordinates of `other` to those of the feet on this plane.
    QEBMathTransformation2D ProjectionFrom(const QEBMathPlane &other) const;

private:
    QEBMathPoint _origin;
    QEBMathVector _first{1.0, 0.0, 0.0};
    QEBMathVector _second{0.0, 1.0, 0.0};
};
