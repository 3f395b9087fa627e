#pragma once

#include "model/QEBQZMathVector.h"

enum class QEBQZMatrixType : int {
    General = 0,
    Singular = 1,
    Translation = 2,
    Rotation = 3,
    Symmetry = 4,  ///< keeps lengths, reverses orientation
    Similarity = 5 ///< keeps angles, changes lengths; may reverse orientation
};

/// The affine map x' = a11 x + a12 y + tx, y' = a21 x + a22 y + ty.
class SKETCH_SOLVER_EXPORT QEBQZMathTransformation {
public:
    /// The identity.
    QEBQZMathTransformation() = default;
    explicit QEBQZMathTransformation(const QEBQZMathVector &translation);
    /// A counter-clockwise rotation. It never counts as a translation, not even for the angle 0.
    QEBQZMathTransformation(const QEBQZMathPoint &centre, const double &angle);

    /// The coefficients in the order a11, a21, a12, a22, tx, ty.
    void SetCoef(const double coefficients[6]);
    void GetCoef(double coefficients[6]) const;
    /// The homogeneous matrix, row by row. Its third row is (0, 0, 1) and is never read.
    void SetTransfoH(const double matrix[3][3]);
    void GetTransfoH(double matrix[3][3]) const;
    QEBQZMathVector GetTranslation() const;

    void ApplyTransfo(QEBQZMathPoint &point) const;
    void ApplyTransfo(QEBQZMathVector &vector) const;
    void ApplyTransfo(QEBQZMathDirection &direction) const;

    int IsTranslation() const;
    int IsSymmetry() const;
    /// Whether the map keeps angles. If so `ratio` becomes its scale, negative when it reverses orientation.
    int IsSimilitude(double &ratio) const;

    /// The map that applies `first`, then this one.
    QEBQZMathTransformation operator*(const QEBQZMathTransformation &first) const;
    /// The inverse map; the identity when there is none.
    QEBQZMathTransformation Inverse() const;

private:
    SKETCH_SOLVER_INTERNAL QEBQZMathTransformation(const QEBQZMathVector &x_image,
                                                   const QEBQZMathVector &y_image,
                                                   const QEBQZMathVector &translation);

    QEBQZMatrixType Type(double &ratio) const;

    QEBQZMathVector _Linear(const QEBQZMathVector &vector) const {
        return IsTranslation() ? vector : vector.GetX() * _x_image + vector.GetY() * _y_image;
    }

    QEBQZMathVector _x_image{1, 0}; ///< (a11, a21)
    QEBQZMathVector _y_image{0, 1}; ///< (a12, a22)
    QEBQZMathVector _translation{0, 0};
    double _ratio = 1;
    QEBQZMatrixType _type = QEBQZMatrixType::Translation;
};
