/*
 * Arithmetic for plane vectors, with points and unit directions built on it, and a test for
 * parallel or perpendicular pairs. Setters and compound operators build a new value and assign it
 * whole, so on a direction they pass through a normalising constructor. Norms and angles come down
 * to the dot and cross products, and so does `relation_of`, which both `SpecialAngle` overloads
 * supply with the scale of their operands.
 */
#include "model/QEBQZMathVector.h"

#include "host/math_values.h"
#include "model/curve_arithmetic.h"

using namespace sketch_solver;

constinit const QEBQZMathDirection QEBQZMathI;
// Turned from the default (1, 0) because that path is constexpr; the constructor from coordinates
// normalises at run time and cannot initialise a constinit object.
constinit const QEBQZMathDirection QEBQZMathJ = QEBQZMathDirection().Normal();
constinit const QEBQZMathPoint QEBQZMathO(0, 0);

QEBQZMathVector::QEBQZMathVector(const double coordinates[2]) : _x(coordinates[0]), _y(coordinates[1]) {}

void QEBQZMathVector::GetCoord(double &x, double &y) const {
    x = _x;
    y = _y;
}

void QEBQZMathVector::GetCoord(double coordinates[2]) const { GetCoord(coordinates[0], coordinates[1]); }

void QEBQZMathVector::SetCoord(const double &x, const double &y) { *this = {x, y}; }

void QEBQZMathVector::SetCoord(const double coordinates[2]) { SetCoord(coordinates[0], coordinates[1]); }

QEBQZMathVector QEBQZMathVector::operator-() const { return {-_x, -_y}; }

QEBQZMathVector QEBQZMathVector::operator+(const QEBQZMathVector &other) const {
    return {_x + other._x, _y + other._y};
}

QEBQZMathVector QEBQZMathVector::operator-(const QEBQZMathVector &other) const {
    return {_x - other._x, _y - other._y};
}

QEBQZMathVector &QEBQZMathVector::operator+=(const QEBQZMathVector &other) { return *this = *this + other; }

QEBQZMathVector &QEBQZMathVector::operator-=(const QEBQZMathVector &other) { return *this = *this - other; }

double QEBQZMathVector::operator*(const QEBQZMathVector &other) const {
    return _x * other._x + _y * other._y;
}

double QEBQZMathVector::operator^(const QEBQZMathVector &other) const {
    return _x * other._y - _y * other._x;
}

double QEBQZMathVector::SquareNorm() const { return *this * *this; }

double QEBQZMathVector::Norm() const { return std::sqrt(SquareNorm()); }

double QEBQZMathVector::AngleTo(const QEBQZMathVector &other) const {
    const double cross = *this ^ other;
    const double dot = *this * other;
    // Zero vectors are caught first, since with signed zeros atan2 can answer pi for them. From
    // (1, 0) to (0, -1) the cross product is -1 and the dot product 0, so atan2 gives -pi/2, which
    // becomes 3 pi/2.
    return cross == 0 && dot == 0 ? 0 : within_turn(std::atan2(cross, dot));
}

double QEBQZMathPoint::SquareDistanceTo(const QEBQZMathPoint &other) const {
    return (other - *this).SquareNorm();
}

double QEBQZMathPoint::DistanceTo(const QEBQZMathPoint &other) const { return (other - *this).Norm(); }

QEBQZMathDirection::QEBQZMathDirection(double x, double y) : QEBQZMathVector(x, y) { _Normalize(); }

QEBQZMathDirection::QEBQZMathDirection(const double coordinates[2]) : QEBQZMathVector(coordinates) {
    _Normalize();
}

QEBQZMathDirection::QEBQZMathDirection(const QEBQZMathVector &vector) : QEBQZMathVector(vector) {
    _Normalize();
}

void QEBQZMathDirection::SetCoord(const double &x, const double &y) { *this = {x, y}; }

void QEBQZMathDirection::SetCoord(const double coordinates[2]) { SetCoord(coordinates[0], coordinates[1]); }

QEBQZMathDirection QEBQZMathDirection::operator-() const { return Normal().Normal(); }

QEBQZMathDirection &QEBQZMathDirection::operator+=(const QEBQZMathVector &vector) {
    return *this = *this + vector;
}

QEBQZMathDirection &QEBQZMathDirection::operator-=(const QEBQZMathVector &vector) {
    return *this = *this - vector;
}

void QEBQZMathDirection::_Normalize() {
    // The squares of large coordinates overflow, and would leave a direction without a length.
    const double length = std::hypot(_x, _y);
    // NaN fails the comparison too, so it ends as (1, 0), like a tiny or infinite length.
    if (length > QEBEpsilon && std::isfinite(length)) {
        _x /= length;
        _y /= length;
    } else {
        *this = QEBQZMathDirection();
    }
}

namespace {

/// `scale` is the product of the lengths of the two vectors.
int relation_of(const QEBQZMathVector &first, const QEBQZMathVector &second, double scale, double tolerance) {
    // Between unit vectors the dot product is, in size, the sine of the deviation from a right
    // angle, and the cross product that of the deviation from parallel, so one limit serves both.
    // Lengths 2 and 3 with a tolerance of 0.1 give 6 * 0.0998, about 0.6.
    const double limit = scale * (tolerance <= QEBEpsilon ? tolerance : std::abs(std::sin(tolerance)));
    // Tested first, so it wins when a tolerance near pi/4 or above lets both tests pass.
    if (std::abs(first * second) <= limit)
        return RELATION_PERPENDICULAR;
    return std::abs(first ^ second) <= limit ? RELATION_PARALLEL : RELATION_NONE;
}

} // namespace

int SpecialAngle(const QEBQZMathDirection &first, const QEBQZMathDirection &second, const double &tolerance) {
    return relation_of(first, second, 1, tolerance);
}

int SpecialAngle(const QEBQZMathVector &first, const QEBQZMathVector &second, const double &tolerance) {
    // Squares are compared here, so a length up to the root of QEBEpsilon counts as zero.
    if (first.SquareNorm() <= QEBEpsilon || second.SquareNorm() <= QEBEpsilon)
        return RELATION_NONE;
    return relation_of(first, second, first.Norm() * second.Norm(), tolerance);
}
