#pragma once

#include "host/export.h"

#include <cmath>

/// A free vector of the sketch plane; (1, 0) by default.
class SKETCH_SOLVER_EXPORT QEBQZMathVector {
public:
    constexpr QEBQZMathVector() = default;
    constexpr QEBQZMathVector(double x, double y) : _x(x), _y(y) {}
    constexpr explicit QEBQZMathVector(const double coordinates[2])
        : _x(coordinates[0]), _y(coordinates[1]) {}

    constexpr double GetX() const { return _x; }
    constexpr double GetY() const { return _y; }
    constexpr void GetCoord(double &x, double &y) const {
        x = _x;
        y = _y;
    }
    constexpr void GetCoord(double coordinates[2]) const { GetCoord(coordinates[0], coordinates[1]); }
    constexpr void SetCoord(const double &x, const double &y) { *this = {x, y}; }
    constexpr void SetCoord(const double coordinates[2]) { SetCoord(coordinates[0], coordinates[1]); }

    constexpr QEBQZMathVector operator-() const { return {-_x, -_y}; }
    constexpr QEBQZMathVector operator+(const QEBQZMathVector &other) const {
        return {_x + other._x, _y + other._y};
    }
    constexpr QEBQZMathVector operator-(const QEBQZMathVector &other) const {
        return {_x - other._x, _y - other._y};
    }
    constexpr QEBQZMathVector &operator+=(const QEBQZMathVector &other) { return *this = *this + other; }
    constexpr QEBQZMathVector &operator-=(const QEBQZMathVector &other) { return *this = *this - other; }

    /// The dot product.
    constexpr double operator*(const QEBQZMathVector &other) const { return _x * other._x + _y * other._y; }
    /// The cross product. The operator binds more weakly than a comparison: write it in parentheses.
    constexpr double operator^(const QEBQZMathVector &other) const { return _x * other._y - _y * other._x; }

    /// This vector turned a quarter turn counter-clockwise.
    constexpr QEBQZMathVector Normal() const { return {-_y, _x}; }
    constexpr double SquareNorm() const { return *this * *this; }
    double Norm() const { return std::sqrt(SquareNorm()); }

    /// The counter-clockwise angle from this vector to `other`, in [0, 2 pi); 0 when either is zero.
    double AngleTo(const QEBQZMathVector &other) const;

protected:
    double _x = 1;
    double _y = 0;
};

constexpr QEBQZMathVector operator*(double factor, const QEBQZMathVector &vector) {
    return {factor * vector.GetX(), factor * vector.GetY()};
}

/// A position in the sketch plane. Like a vector it is (1, 0) by default, not the origin.
class SKETCH_SOLVER_EXPORT QEBQZMathPoint : public QEBQZMathVector {
public:
    using QEBQZMathVector::QEBQZMathVector;
    constexpr QEBQZMathPoint() = default;
    constexpr QEBQZMathPoint(const QEBQZMathVector &position) : QEBQZMathVector(position) {}

    constexpr double SquareDistanceTo(const QEBQZMathPoint &other) const {
        return (other - *this).SquareNorm();
    }
    double DistanceTo(const QEBQZMathPoint &other) const { return (other - *this).Norm(); }
};

/// A unit vector. Whatever is stored is normalised; what is too short for that becomes (1, 0).
class SKETCH_SOLVER_EXPORT QEBQZMathDirection : public QEBQZMathVector {
public:
    constexpr QEBQZMathDirection() = default;
    QEBQZMathDirection(double x, double y) : QEBQZMathVector(x, y) { _Normalize(); }
    explicit QEBQZMathDirection(const double coordinates[2]) : QEBQZMathVector(coordinates) { _Normalize(); }
    QEBQZMathDirection(const QEBQZMathVector &vector) : QEBQZMathVector(vector) { _Normalize(); }

    void SetCoord(const double &x, const double &y) { *this = {x, y}; }
    void SetCoord(const double coordinates[2]) { SetCoord(coordinates[0], coordinates[1]); }

    using QEBQZMathVector::operator-;
    constexpr QEBQZMathDirection operator-() const { return Normal().Normal(); }
    QEBQZMathDirection &operator+=(const QEBQZMathVector &vector) { return *this = *this + vector; }
    QEBQZMathDirection &operator-=(const QEBQZMathVector &vector) { return *this = *this - vector; }

    /// This direction turned a quarter turn counter-clockwise.
    constexpr QEBQZMathDirection Normal() const {
        QEBQZMathDirection turned;
        turned._x = -_y;
        turned._y = _x;
        return turned;
    }

private:
    void _Normalize();
};

/// The unit axes and the origin of the sketch plane.
extern SKETCH_SOLVER_EXPORT const QEBQZMathDirection QEBQZMathI;
extern SKETCH_SOLVER_EXPORT const QEBQZMathDirection QEBQZMathJ;
extern SKETCH_SOLVER_EXPORT const QEBQZMathPoint QEBQZMathO;

/// What `SpecialAngle` answers.
enum direction_relation_code : int { RELATION_NONE = 0, RELATION_PARALLEL = 1, RELATION_PERPENDICULAR = 2 };

/// Whether two directions are perpendicular or parallel (in either sense) within the angle `tolerance`.
SKETCH_SOLVER_EXPORT int SpecialAngle(const QEBQZMathDirection &first, const QEBQZMathDirection &second,
                                      const double &tolerance);

/// The same for vectors of any length. One that is practically zero has no relation to anything.
SKETCH_SOLVER_EXPORT int SpecialAngle(const QEBQZMathVector &first, const QEBQZMathVector &second,
                                      const double &tolerance);
