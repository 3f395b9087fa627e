/*
 * Builds planes and plane maps and tests them for degeneracy. The tests compare with the lengths
 * of the vectors involved, so that the scale of a drawing does not sway them.
 */
#include "host/math_values.h"

#include "host/errors.h"

namespace {

/// The direction of `vector`, which must be longer than `least`.
QEBMathVector direction_of(QEBMathVector vector, double least) {
    const double length = vector.Norm();
    if (!std::isfinite(length) || length <= least)
        throw QEBError("the directions span no plane");
    return vector * (1.0 / length);
}

} // namespace

QEBMathTransformation2D QEBMathTransformation2D::Placement(QEBSurParam place, double angle) {
    const double cosine = std::cos(angle);
    const double sine = std::sin(angle);
    return {{cosine, sine}, {-sine, cosine}, place};
}

// The cross product over both lengths is the sine of the angle between the images. A zero vector
// or NaN fails the strict comparison.
bool QEBMathTransformation2D::IsRegular() const {
    return origin.IsFinite() && std::abs(first.Cross(second)) > QEBEpsg * first.Norm() * second.Norm();
}

bool QEBMathTransformation2D::IsSimilarity() const {
    const double area = first.Dot(first);
    return IsRegular() && std::abs(first.Dot(second)) <= QEBEpsg * area &&
           std::abs(second.Dot(second) - area) <= QEBEpsg * area;
}

// `_second` is computed from the finished `_first`, so the members must stay declared in this
// order. With first (1, 0, 0) and second (3, 4, 0), the remainder (0, 4, 0) gives (0, 1, 0).
QEBMathPlane::QEBMathPlane(QEBMathPoint origin, QEBMathVector first, QEBMathVector second)
    : _origin(origin), _first(direction_of(first, QEBEpsilon)),
      _second(direction_of(second - _first * second.Dot(_first), QEBEpsg * second.Norm())) {
    if (!std::isfinite(origin.Norm()))
        throw QEBError("the origin of a plane is not finite");
}

QEBMathTransformation2D QEBMathPlane::ProjectionFrom(const QEBMathPlane &other) const {
    return {{other._first.Dot(_first), other._first.Dot(_second)},
            {other._second.Dot(_first), other._second.Dot(_second)},
            Projection(other._origin)};
}
