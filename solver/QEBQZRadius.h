#pragma once

#include "solver/QEBQZDimension.h"

/// The radius of a circle.
class SKETCH_SOLVER_EXPORT QEBQZRadius : public QEBQZDimension {
public:
    using QEBQZDimension::QEBQZDimension;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void RemoveNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;
};

/// The radius of an ellipse along its direction.
class SKETCH_SOLVER_EXPORT QEBQZMajorRadius : public QEBQZRadius {
public:
    using QEBQZRadius::QEBQZRadius;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};

/// The radius of an ellipse across its direction.
class SKETCH_SOLVER_EXPORT QEBQZMinorRadius : public QEBQZRadius {
public:
    using QEBQZRadius::QEBQZRadius;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;
};
