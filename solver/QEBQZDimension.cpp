/*
 * Stores and reads the values of dimensions on one element or between two. Setting a value goes
 * through one shared routine, which checks it, stores it, tells the manager and only then sends
 * the notice. Reading returns the stored value, except in measured mode, where each call computes
 * it from the geometry and leaves the stored one alone.
 */
#include "solver/QEBQZDimension.h"

#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/engine_nodes.h"

#include <cmath>

using namespace sketch_solver;

HRESULT QEBQZConstraint::_StoreValue(double &stored, double value) {
    // This test comes first because a NaN compares unequal to everything and would pass the next
    // one as a new value.
    if (!std::isfinite(value))
        return E_INVALIDARG;
    // The comparison is exact: setting 25.0 over 25.0 ends here without a notice, while 25.0000001
    // counts as a change.
    if (value == stored)
        return S_FALSE;
    const QEBQZElementH self(this); // The notice may make the host drop its own handle.
    stored = value;
    // Before the notice, in which the host may already solve.
    if (QEBQZConstraintManager *manager = _GetManager())
        manager->ValueChanged(self);
    ModifyAfter();
    if (_mode == QEB2DCstMode::Driving)
        MarkForRebuild();
    return S_OK;
}

void QEBQZConstraint::_StoreDirection(QEBQZElementH &stored, const QEBQZElementH &line) {
    const QEBQZElementH self(this);
    // Null skips both tests and so clears the direction. A refused line leaves the old one, with
    // neither renewal nor notice.
    if (!line.IsNull() && !(is_bounded_line(line) && in_same_model(line, self)))
        return;
    stored = line;
    if (QEBQZConstraintManager *manager = _GetManager())
        manager->Renew(self);
    ModifyAfter();
}

QEBQZDimension::QEBQZDimension(const QEBQZObjectH &work_set) : QEBQZConstraint(work_set) {}
QEBQZDimension::~QEBQZDimension() = default;

void QEBQZDimension::Create1(const QEBQZElementH &element, const double &value) {
    QEBQZConstraint::Create1(element);
    _value = value;
    ModifyAfter();
}

double QEBQZDimension::GetValue() {
    if (GetCstMode() != QEB2DCstMode::Measured)
        return _value;
    const optional_direction direction(GetDirection());
    return QEBQZConstraintAnalysis::Measure(GetCstType(), GetElem1(), NULL_element, direction.get());
}

HRESULT QEBQZDimension::SetValue(const double &value) { return _StoreValue(_value, value); }

QEBQZDimension2::QEBQZDimension2(const QEBQZObjectH &work_set) : QEBQZConstraint2(work_set) {}
QEBQZDimension2::~QEBQZDimension2() = default;

void QEBQZDimension2::Create2(const QEBQZElementH &first, const QEBQZElementH &second, const double &value) {
    _Link(first, second);
    _value = value;
    ModifyAfter();
}

double QEBQZDimension2::GetValue() {
    if (GetCstMode() != QEB2DCstMode::Measured)
        return _value;
    const QEBQZElementH self(this); // Storing a help value sends a notice.
    double param1 = 0.0, param2 = 0.0;
    const bool has_help1 = GetHelpParam(GetElem1(), param1) == S_OK;
    const bool has_help2 = GetHelpParam(GetElem2(), param2) == S_OK;
    const optional_direction direction(GetDirection());
    const double measured =
        QEBQZConstraintAnalysis::Measure(GetCstType(), GetElem1(), GetElem2(), direction.get(),
                                         has_help1 ? &param1 : nullptr, has_help2 ? &param2 : nullptr);
    // Measure receives pointers to these parameters and may move them. Only a help value that
    // existed before is written back, so measuring creates none.
    if (has_help1)
        SetHelpParam(GetElem1(), param1);
    if (has_help2)
        SetHelpParam(GetElem2(), param2);
    return measured;
}

HRESULT QEBQZDimension2::SetValue(const double &value) { return _StoreValue(_value, value); }
