#pragma once

#include "solver/QEBQZConstraint2.h"

/// A point lies on a curve, or two geometries of one kind are the same.
class SKETCH_SOLVER_EXPORT QEBQZCoincident : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};

/// Circles and ellipses share their centre, with each other or with a point.
class SKETCH_SOLVER_EXPORT QEBQZConcentric : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};

/// Between lines and the main axes of conics.
class SKETCH_SOLVER_EXPORT QEBQZParallel : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};

/// Between lines and the main axes of conics.
class SKETCH_SOLVER_EXPORT QEBQZPerpendicular : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};

/// Two curves touch, near their help values.
class SKETCH_SOLVER_EXPORT QEBQZTangent : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};

/// The first two elements are mirror images in the third, a line.
class SKETCH_SOLVER_EXPORT QEBQZSymmetry : public QEBQZConstraint3 {
public:
    using QEBQZConstraint3::QEBQZConstraint3;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};

/// The third element, a point, is as far from the first as from the second.
class SKETCH_SOLVER_EXPORT QEBQZEquidistantPoint : public QEBQZConstraint3 {
public:
    using QEBQZConstraint3::QEBQZConstraint3;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};
