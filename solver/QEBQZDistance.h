#pragma once

#include "solver/QEBQZDimension.h"

/// The distance between two geometries, along a line if it has a direction.
/// Only parallel lines have a distance, so between two lines even a measured one keeps them parallel.
class SKETCH_SOLVER_EXPORT QEBQZDistance : public QEBQZDimension2 {
public:
    using QEBQZDimension2::QEBQZDimension2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    const QEBQZElementH &GetDirection() const override;
    /// A bounded line of the same model, or null; anything else is ignored. So is the line once it is erased.
    void SetDirection(const QEBQZElementH &line);

    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

private:
    QEBQZElementH _direction;
};

/// The counter-clockwise angle from the direction of the first element to that of the second.
class SKETCH_SOLVER_EXPORT QEBQZAngle : public QEBQZDimension2 {
public:
    using QEBQZDimension2::QEBQZDimension2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    /// Stores the value reduced into [0, 2 pi).
    HRESULT SetValue(const double &value) override;
};
