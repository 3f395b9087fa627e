#pragma once

#include "solver/QEBQZDimension.h"

/// The length of a bounded line, along another line if it has a direction. The engine sees a distance
/// between the two points that limit the line.
class SKETCH_SOLVER_EXPORT QEBQZLength : public QEBQZDimension {
public:
    using QEBQZDimension::QEBQZDimension;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    const QEBQZElementH &GetDirection() const override;
    /// A bounded line of the same model, or null; anything else is ignored. So is the line once it is erased.
    void SetDirection(const QEBQZElementH &line);

    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void RemoveNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

private:
    QEBQZElementH _direction;
};
