/*
 * Stores an affine map as the images of the two axes plus a translation, together with its kind
 * and its scale. New coefficients pass through the private constructor, which classifies them, so
 * the kind stays in step with the numbers. Other methods rely on that kind: a translation skips
 * the linear part, and a singular map is not inverted.
 */
#include "model/QEBQZMathTransformation.h"

#include "host/math_values.h"

#include <algorithm>

QEBQZMathTransformation::QEBQZMathTransformation(const QEBQZMathPoint &centre, const double &angle)
    : _x_image(std::cos(angle), std::sin(angle)), _y_image(_x_image.Normal()),
      _type(QEBQZMatrixType::Rotation) {
    // This choice leaves the centre fixed. A quarter turn about (1, 0) takes it to (0, 1), so the
    // translation is (1, -1). `_type` must already be Rotation, or `_Linear` would return its
    // argument unchanged.
    _translation = centre - _Linear(centre);
}

QEBQZMathTransformation::QEBQZMathTransformation(const QEBQZMathVector &x_image,
                                                 const QEBQZMathVector &y_image,
                                                 const QEBQZMathVector &translation)
    : _x_image(x_image), _y_image(y_image), _translation(translation) {
    // The call also fills in `_ratio`.
    _type = Type(_ratio);
}

QEBQZMathTransformation::QEBQZMathTransformation(const QEBQZMathVector &translation)
    : _translation(translation) {}

QEBQZMatrixType QEBQZMathTransformation::Type(double &ratio) const {
    // A translation drops its linear part, so only rounding may be taken for one: the smallest turn counts.
    const auto is_rounding = [](const QEBQZMathVector &error) {
        return std::abs(error.GetX()) <= QEBEpsilon && std::abs(error.GetY()) <= QEBEpsilon;
    };
    // Tested first, since the identity would pass the rotation test below as well.
    if (is_rounding(_x_image - QEBQZMathI) && is_rounding(_y_image - QEBQZMathJ)) {
        ratio = 1;
        return QEBQZMatrixType::Translation;
    }

    ratio = 0;
    const double determinant = _x_image ^ _y_image;
    const double area = std::abs(determinant);
    if (area <= QEBEpsg)
        return QEBQZMatrixType::Singular;

    // The tolerance grows with the area for large maps, but does not shrink for small ones.
    const double tolerance = QEBEpsg * std::max(1.0, area);
    // Asks whether the axis images are perpendicular and both have the squared length
    // `square_side`.
    const auto is_square_on = [&](double square_side) {
        return std::abs(_x_image * _y_image) <= tolerance &&
               std::abs(_x_image.SquareNorm() - square_side) <= tolerance &&
               std::abs(_y_image.SquareNorm() - square_side) <= tolerance;
    };
    if (is_square_on(1)) {
        ratio = std::copysign(1.0, determinant);
        return determinant < 0 ? QEBQZMatrixType::Symmetry : QEBQZMatrixType::Rotation;
    }
    // A map that keeps angles scales areas by the square of its scale, so `area` is the squared
    // length to expect. Images (0, 3) and (3, 0) have determinant -9, which gives area 9 and ratio
    // -3.
    if (!is_square_on(area))
        return QEBQZMatrixType::General;
    ratio = std::copysign(std::sqrt(area), determinant);
    return QEBQZMatrixType::Similarity;
}

// Assigning a whole new map, rather than single members, renews the kind and the ratio too.
void QEBQZMathTransformation::SetCoef(const double coefficients[6]) {
    *this = {QEBQZMathVector(coefficients), QEBQZMathVector(coefficients + 2),
             QEBQZMathVector(coefficients + 4)};
}

void QEBQZMathTransformation::GetCoef(double coefficients[6]) const {
    _x_image.GetCoord(coefficients);
    _y_image.GetCoord(coefficients + 2);
    _translation.GetCoord(coefficients + 4);
}

void QEBQZMathTransformation::SetTransfoH(const double matrix[3][3]) {
    // The first two columns are the axis images and the third is the translation.
    const auto column = [&](int index) { return QEBQZMathVector(matrix[0][index], matrix[1][index]); };
    *this = {column(0), column(1), column(2)};
}

void QEBQZMathTransformation::GetTransfoH(double matrix[3][3]) const {
    _x_image.GetCoord(matrix[0][0], matrix[1][0]);
    _y_image.GetCoord(matrix[0][1], matrix[1][1]);
    _translation.GetCoord(matrix[0][2], matrix[1][2]);
    matrix[2][0] = matrix[2][1] = 0;
    matrix[2][2] = 1;
}

QEBQZMathVector QEBQZMathTransformation::GetTranslation() const { return _translation; }

void QEBQZMathTransformation::ApplyTransfo(QEBQZMathPoint &point) const {
    point = _Linear(point) + _translation;
}

// A vector is a difference of points, in which the translation cancels.
void QEBQZMathTransformation::ApplyTransfo(QEBQZMathVector &vector) const { vector = _Linear(vector); }

void QEBQZMathTransformation::ApplyTransfo(QEBQZMathDirection &direction) const {
    direction = _Linear(direction);
}

int QEBQZMathTransformation::IsTranslation() const { return _type == QEBQZMatrixType::Translation; }

int QEBQZMathTransformation::IsSymmetry() const { return _type == QEBQZMatrixType::Symmetry; }

int QEBQZMathTransformation::IsSimilitude(double &ratio) const {
    // `ratio` is left untouched when the answer is 0.
    if (_type == QEBQZMatrixType::General || _type == QEBQZMatrixType::Singular)
        return 0;
    ratio = _ratio;
    return 1;
}

QEBQZMathTransformation QEBQZMathTransformation::operator*(const QEBQZMathTransformation &first) const {
    // The shortcut keeps the kind and ratio of `first` without classifying again, so a rotation by
    // 0 remains a rotation.
    if (IsTranslation()) {
        QEBQZMathTransformation shifted = first;
        shifted._translation += _translation;
        return shifted;
    }
    // The product is classified afresh, as its kind may match neither factor: two reflections make
    // a rotation or a translation.
    return {_Linear(first._x_image), _Linear(first._y_image), _Linear(first._translation) + _translation};
}

QEBQZMathTransformation QEBQZMathTransformation::Inverse() const {
    if (IsTranslation())
        return QEBQZMathTransformation(-_translation);
    // The determinant is about 0 here and must not reach the division below.
    if (_type == QEBQZMatrixType::Singular)
        return {};
    const double scale = 1 / (_x_image ^ _y_image);
    const auto undo = [&](const QEBQZMathVector &image) {
        // Cramer's rule: finds the vector that the linear part maps to `image`. With axis images
        // (2, 0) and (0, 2), `scale` is 1/4 and (1, 0) gives (0.5, 0).
        return scale * QEBQZMathVector(image ^ _y_image, _x_image ^ image);
    };
    // Undoing x' = L x + t gives x = L⁻¹ x' - L⁻¹ t, hence the negated last term.
    return {undo(QEBQZMathI), undo(QEBQZMathJ), -undo(_translation)};
}
