#include "model/QEBQZMathVector.h"

#include "host/math_values.h"
#include "model/curve_arithmetic.h"

using namespace sketch_solver;

constinit const QEBQZMathDirection QEBQZMathI;
constinit const QEBQZMathDirection QEBQZMathJ = QEBQZMathDirection().Normal();
constinit const QEBQZMathPoint QEBQZMathO(0, 0);

double QEBQZMathVector::AngleTo(const QEBQZMathVector &other) const {
    const double cross = *this ^ other;
    const double dot = *this * other;
    return cross == 0 && dot == 0 ? 0 : within_turn(std::atan2(cross, dot));
}

void QEBQZMathDirection::_Normalize() {
    const double length = Norm();
    if (length > QEBEpsilon) {
        _x /= length;
        _y /= length;
    } else {
        *this = QEBQZMathDirection();
    }
}

namespace {

/// `scale` is the product of the lengths of the two vectors.
int relation_of(const QEBQZMathVector &first, const QEBQZMathVector &second, double scale, double tolerance) {
    const double limit = scale * (tolerance <= QEBEpsilon ? tolerance : std::abs(std::sin(tolerance)));
    if (std::abs(first * second) <= limit)
        return RELATION_PERPENDICULAR;
    return std::abs(first ^ second) <= limit ? RELATION_PARALLEL : RELATION_NONE;
}

} // namespace

int SpecialAngle(const QEBQZMathDirection &first, const QEBQZMathDirection &second, const double &tolerance) {
    return relation_of(first, second, 1, tolerance);
}

int SpecialAngle(const QEBQZMathVector &first, const QEBQZMathVector &second, const double &tolerance) {
    if (first.SquareNorm() <= QEBEpsilon || second.SquareNorm() <= QEBEpsilon)
        return RELATION_NONE;
    return relation_of(first, second, first.Norm() * second.Norm(), tolerance);
}
