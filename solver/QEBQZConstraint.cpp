/*
 * Holds what constraints have in common: the link to the first element, the mode, the diagnostic
 * and plain defaults for a constraint with one element and no value. A change of mode takes the
 * constraint out of the manager and enters it again. The engine's status for the node is
 * translated into a diagnostic, which stays until the next reading or change of mode.
 */
#include "solver/QEBQZConstraint.h"

#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/engine_nodes.h"

using namespace sketch_solver;

namespace {

/// From this sketch version on, a constraint that the engine gave up on counts as not consistent.
constexpr int strict_unsolved_version = 1400;

} // namespace

QEBQZConstraint::QEBQZConstraint(const QEBQZObjectH &work_set) : QEBQZElement(work_set) {}
QEBQZConstraint::~QEBQZConstraint() = default;

// The handle and the link are set together; `Erase` finds the link to remove through `_first`.
void QEBQZConstraint::Create1(const QEBQZElementH &element) {
    _first = element;
    QEBQZLink::AddLink(element, this);
}

void QEBQZConstraint::Erase() {
    if (const QEBQZElementH work_set = GetWorkSet(); !work_set.IsNull())
        work_set->MarkForRebuild();
    QEBQZLink::RemoveLink(_first, this);
    QEBQZElement::Erase();
}

const QEBQZElementH &QEBQZConstraint::GetElem1() const { return _first; }
const QEBQZElementH &QEBQZConstraint::GetElem2() const { return NULL_element; }
const QEBQZElementH &QEBQZConstraint::GetElem3() const { return NULL_element; }
const QEBQZElementH &QEBQZConstraint::GetDirection() const { return NULL_element; }

HRESULT QEBQZConstraint::GetElements(QEBQZElementH &first, QEBQZElementH &second,
                                     QEBQZElementH &third) const {
    first = _first;
    second = third = NULL_element;
    return S_OK;
}

double QEBQZConstraint::GetValue() { return 0.0; }
// There is no value to set here. `SetCstMode` ignores this failure and changes the mode all the
// same.
HRESULT QEBQZConstraint::SetValue(const double &) { return E_FAIL; }
HRESULT QEBQZConstraint::Synchronize() { return S_OK; }

QEB2DCstMode QEBQZConstraint::GetCstMode() const { return _mode; }

void QEBQZConstraint::SetCstMode(QEB2DCstMode mode) {
    // Modes other than these two are ignored without a report, as is the present one.
    if (mode == _mode || (mode != QEB2DCstMode::Measured && mode != QEB2DCstMode::Driving))
        return;
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // Takes the measured value over as the driving one while the old mode still holds: a length
    // measured as 25 goes on to drive 25.
    if (mode == QEB2DCstMode::Driving)
        SetValue(GetValue());

    // The mode decides whether the constraint has a node, and of which kind.
    _diagnostic = QEB2DCstDiag::NotSolved;
    // The removal has to see the old mode and the adding the new one, so the assignment stands
    // between them.
    if (QEBQZConstraintManager *manager = _GetManager())
        manager->RemoveConstraint(self);
    _mode = mode;
    if (QEBQZConstraintManager *manager = _GetManager())
        manager->Add(self, QEBQZConstraintManager::WITH_CONNECTED);

    ModifyAfter();
    MarkForRebuild();
}

HRESULT QEBQZConstraint::GetHelpParam(const QEBQZElementH &, double &) const { return S_FALSE; }
HRESULT QEBQZConstraint::SetHelpParam(const QEBQZElementH &, const double &) { return S_FALSE; }
HRESULT QEBQZConstraint::GetHelpPoint(const QEBQZElementH &, double[2]) const { return S_FALSE; }
HRESULT QEBQZConstraint::SetHelpPoint(const QEBQZElementH &, const double[2]) { return S_FALSE; }

// Carries the help points that constraints keep on a bounded ellipse along with a transformation
// of it. Another kind of element gives E_FAIL and changes nothing.
HRESULT QEBQZConstraint::TransformHelpPoints(const QEBQZElementH &element,
                                             QEBQZMathTransformation &transformation) {
    if (!is_live(element) || !is_bounded_ellipse(element))
        return E_FAIL;
    for (QEBQZConstraintIterator constraint(element); constraint();) {
        double coordinates[2];
        // The default answer S_FALSE is a success code but leaves the coordinates unset, so only
        // S_OK may pass.
        if (constraint->GetHelpPoint(element, coordinates) != S_OK)
            continue;
        QEBQZMathPoint point(coordinates);
        transformation.ApplyTransfo(point);
        point.GetCoord(coordinates);
        constraint->SetHelpPoint(element, coordinates);
    }
    return S_OK;
}

QEB2DCstDiag QEBQZConstraint::_DiagnosticOf(int status) const {
    switch (status) {
    case D_BETWEEN_FIXED:
    case D_NOT_CHANGED:
        return QEB2DCstDiag::NotChanged;
    case D_BETWEEN_SET_MEMBERS:
        return QEB2DCstDiag::InsideOneSet;
    case D_OVER_DEFINED:
    case D_NON_ALGEBRAIC:
        return QEB2DCstDiag::OverDefined;
    case D_NOT_CONSISTENT:
    case D_NOT_CONSISTENT_DIMENSIONS:
    case D_NOT_CONSISTENT_OTHER:
    case D_NOT_CONSISTENT_UNKNOWN:
        return QEB2DCstDiag::NotConsistent;
    case D_NOT_SOLVED: {
        // Sketch version 1399 gives NotSolved and 1400 gives NotConsistent. Without a live model
        // there is no version to ask, and the answer is NotSolved.
        const QEBQZModelH model = GetModel();
        return is_live(model) && model->GetSketchVersion() >= strict_unsolved_version
                   ? QEB2DCstDiag::NotConsistent
                   : QEB2DCstDiag::NotSolved;
    }
    case D_SOLVED:
        return QEB2DCstDiag::WellDefined;
    default:
        return QEB2DCstDiag::NotSolved;
    }
}

void QEBQZConstraint::_UpdateDiagnostic(int status) { SetDiagnostic(_DiagnosticOf(status)); }

QEBQZConstraintManager *QEBQZConstraint::_GetManager() const {
    const QEBQZModelH model = GetModel();
    return model.IsNull() ? nullptr : model->GetConstraintManager();
}

void QEBQZConstraint::_RemoveDimensionNode(dimension_system *engine) {
    if (!GetNode())
        return;
    d_node *node = node_of<d_node>(*this);
    // The constraint forgets its node before the engine erases it, so it does not point to an
    // erased one. Without an engine the node is only forgotten.
    SetNode(nullptr);
    if (node && engine)
        engine->erase_d(node);
}

void QEBQZConstraint::_ReadDimensionStatus(dimension_system *engine) {
    // Without a node or an engine the last diagnostic stands.
    if (d_node *node = node_of<d_node>(*this); node && engine)
        _UpdateDiagnostic(engine->status_d(node));
}
