#pragma once

#include "host/export.h"

#include <cmath>

/// A free vector of the sketch plane; (1, 0) by default.
class SKETCH_SOLVER_EXPORT QEBQZMathVector {
public:
    constexpr QEBQZMathVector() = default;
    constexpr QEBQZMathVector(double x, double y) : _x(x), _y(y) {}
    explicit QEBQZMathVector(const double coordinates[2]);

    constexpr double GetX() const { return _x; }
    constexpr double GetY() const { return _y; }
    void GetCoord(double &x, double &y) const;
    void GetCoord(double coordinates[2]) const;
    void SetCoord(const double &x, const double &y);
    void SetCoord(const double coordinates[2]);

    QEBQZMathVector operator-() const;
    QEBQZMathVector operator+(const QEBQZMathVector &other) const;
    QEBQZMathVector operator-(const QEBQZMathVector &other) const;
    QEBQZMathVector &operator+=(const QEBQZMathVector &other);
    QEBQZMathVector &operator-=(const QEBQZMathVector &other);

    /// The dot product.
    double operator*(const QEBQZMathVector &other) const;
    /// The cross product. The operator binds more weakly than a comparison: write it in parentheses.
    double operator^(const QEBQZMathVector &other) const;

    /// This vector turned a quarter turn counter-clockwise.
    constexpr QEBQZMathVector Normal() const { return {-_y, _x}; }
    double SquareNorm() const;
    double Norm() const;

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

    double SquareDistanceTo(const QEBQZMathPoint &other) const;
    double DistanceTo(const QEBQZMathPoint &other) const;
};

/// A unit vector. Whatever is stored is normalised; what is too short for that becomes (1, 0).
class SKETCH_SOLVER_EXPORT QEBQZMathDirection : public QEBQZMathVector {
public:
    constexpr QEBQZMathDirection() = default;
    QEBQZMathDirection(double x, double y);
    explicit QEBQZMathDirection(const double coordinates[2]);
    QEBQZMathDirection(const QEBQZMathVector &vector);

    void SetCoord(const double &x, const double &y);
    void SetCoord(const double coordinates[2]);

    using QEBQZMathVector::operator-;
    QEBQZMathDirection operator-() const;
    QEBQZMathDirection &operator+=(const QEBQZMathVector &vector);
    QEBQZMathDirection &operator-=(const QEBQZMathVector &vector);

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
