#pragma once

#include "solver/QEBQZConstraint2.h"

/// The second element, a point, is the middle of the first, a bounded line.
///
/// Its own node only puts the point on the line. For as long as it has that node it has a companion in the
/// work set, a `QEBQZEquidistantPoint` over the end points of the line.
class SKETCH_SOLVER_EXPORT QEBQZMidPoint : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    void SetCstMode(QEB2DCstMode mode) override;

    /// S_FALSE when the engine has satisfied both nodes away from the middle, as it can on a line of no
    /// length.
    SKETCH_SOLVER_INTERNAL HRESULT Synchronize() override;

    /// Null erases the companion. While there is one, any other value only asks for both nodes anew.
    void SetNode(void *node) override;
    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void RemoveNode(sketch_solver::dimension_system *engine) override;
    /// The worse of its own status and the companion's.
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

protected:
    void Erase() override;

private:
    SKETCH_SOLVER_INTERNAL void _CreateCompanion(sketch_solver::dimension_system *engine);
    SKETCH_SOLVER_INTERNAL void _EraseCompanion();

    QEBQZConstraintH _companion;
};
