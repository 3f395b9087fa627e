#pragma once

#include "solver/QEBQZConstraint2.h"

/// The first element, a procedural curve, is computed from the second, its parent.
class SKETCH_SOLVER_EXPORT QEBQZDependence : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

protected:
    /// The curve loses the parent, and the parent is erased unless it is kept.
    void Erase() override;
};

/// The first element, a set, has the second as a member.
class SKETCH_SOLVER_EXPORT QEBQZSetDependence : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

protected:
    /// The set loses the member; both stay in the model.
    void Erase() override;

private:
    QEBQZElementH _Addressee() const override { return GetElem1(); }
};
