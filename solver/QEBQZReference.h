#pragma once

#include "solver/QEBQZConstraint.h"

/// Holds a geometry where it stands. It has no engine node of its own: it fixes the geometry's and shares it.
class SKETCH_SOLVER_EXPORT QEBQZReference : public QEBQZConstraint {
public:
    explicit QEBQZReference(const QEBQZObjectH &work_set);

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void RemoveNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

private:
    /// The engine's `fix` toggles, so a node that was fixed already must be left alone, coming and going.
    bool _has_fixed_node = false;
};
