/*
 * Keeps one limit of a bounded curve on a point. The begin and end variants share `_Synchronize`
 * and hand it the setter of their limit; it compares time stamps, moves the limit and remembers
 * whether that worked, which `_UpdateDiagnostic` uses later. `ChangePoint` takes the constraint
 * out of the manager, swaps the point and adds it again.
 */
#include "solver/QEBQZRelimit.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCurveBd.h"
#include "model/curve_arithmetic.h"
#include "model/environment_settings.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/engine_nodes.h"
#include "solver/kept_element.h"

using namespace sketch_solver;

namespace {

/// Calls the accessor of a limit; E_INVALIDARG for anything but a bounded curve.
template <class Accessor>
HRESULT with_limit_of(const QEBQZElementH &curve, Accessor access) {
    if (!is_bounded_curve(curve))
        return E_INVALIDARG;
    access(as<QEBQZCurveBd>(curve));
    return S_OK;
}

} // namespace

HRESULT QEBQZRelimit::GetHelpPoint(const QEBQZElementH &, double[2]) const { return S_FALSE; }
HRESULT QEBQZRelimit::SetHelpPoint(const QEBQZElementH &, const double[2]) { return S_FALSE; }

HRESULT QEBQZRelimit::_Synchronize(HRESULT (QEBQZCurveBd::*move_limit)(const QEBQZMathPoint &)) {
    const QEBQZElementH &curve = GetElem1(), &point = GetElem2();
    if (!IsAlive() || !is_live(curve) || !is_live(point))
        return S_OK;
    // A host may move the support by itself, and the end with it.
    const QEBQZCurveH support = as<QEBQZCurveBd>(curve).GetSupport();
    const unsigned long stamp = GetTimeStamp();
    // Nothing is done if this stamp is at least as new as those of curve, point and support. With
    // 12 here, 12 on the curve and 9 on the point the limit stays; once the point has 15 it is
    // moved. A stamp of 0 never skips.
    if (stamp != 0 && stamp >= curve->GetTimeStamp() && stamp >= point->GetTimeStamp() &&
        (support.IsNull() || stamp >= support->GetTimeStamp()))
        return S_OK;

    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    const QEBQZMathPoint place = as<QEBQZCartesianPoint>(point).GetPoint();
    // A point that is lost takes no curve along.
    const HRESULT status = is_finite(place) ? (as<QEBQZCurveBd>(curve).*move_limit)(place) : S_FALSE;
    // False also for a point that is not finite, where the curve was left untouched.
    _synchronized = status == S_OK;
    // Comes after the move, since the next call compares this stamp with the curve's, and is done
    // even on failure.
    SetUpToDate();
    return status;
}

void QEBQZRelimit::_UpdateDiagnostic(int status) {
    // Between fixed geometry the engine does not look whether the point lies on the curve.
    if (environment().check_relimitations && status == D_BETWEEN_FIXED && !_synchronized)
        SetDiagnostic(QEB2DCstDiag::NotConsistent);
    else
        QEBQZConstraint2::_UpdateDiagnostic(status);
}

void QEBQZRelimit::Erase() {
    // Copies of the handles, because both elements are still needed after the base class has
    // erased the constraint.
    const QEBQZElementH curve = GetElem1(), point = GetElem2();
    QEBQZConstraint2::Erase();
    if (is_live(curve) && curve->Autorization(PROTECTION_KEPT))
        curve.Erase();
    // Asked last, so that neither this constraint nor a curve erased just now counts as a use of
    // the point.
    if (QEBQZConstraintIterator::IsPointIsolated(point))
        point.Erase();
}

void QEBQZRelimit::ChangePoint(const QEBQZElementH &point) {
    if (point == _second || !IsAlive() || !is_live(point) || !is_point(point) ||
        point->GetModel() != GetModel())
        return;
    const QEBQZElementH self(this), new_point(point);
    // The manager lets go of the constraint while `_second` is still the old point. This may end
    // the constraint, hence the second look at `IsAlive`.
    if (QEBQZConstraintManager *manager = _GetManager())
        manager->RemoveConstraint(self);
    if (!IsAlive())
        return;
    {
        const kept_element kept(self);
        // The new link is made before the old one goes, and `_second` changes only after
        // `RemoveLink` has been given the old point.
        QEBQZLink::AddLink(new_point, self);
        QEBQZLink::RemoveLink(_second, self);
        _second = new_point;
    }
    ModifyAfter();
    MarkForRebuild();
    if (QEBQZConstraintManager *manager = _GetManager())
        manager->Add(self, QEBQZConstraintManager::WITH_CONNECTED);
}

const QEBQZType &QEBQZRelimitBegin::Type() const { return QEBQZRelimitBegin_Type; }
QEB2DCstType QEBQZRelimitBegin::GetCstType() const { return QEB2DCstType::RelimitBegin; }
HRESULT QEBQZRelimitBegin::Synchronize() { return _Synchronize(&QEBQZCurveBd::SetBegin); }

HRESULT QEBQZRelimitBegin::GetHelpParam(const QEBQZElementH &curve, double &param) const {
    // For anything but a bounded curve the lambda is not called and `param` keeps its value.
    return with_limit_of(curve, [&](const QEBQZCurveBd &bounded) { param = bounded.GetStartParam(); });
}

HRESULT QEBQZRelimitBegin::SetHelpParam(const QEBQZElementH &curve, const double &param) {
    return with_limit_of(curve, [&](QEBQZCurveBd &bounded) { bounded.SetStartParam(param); });
}

const QEBQZType &QEBQZRelimitEnd::Type() const { return QEBQZRelimitEnd_Type; }
QEB2DCstType QEBQZRelimitEnd::GetCstType() const { return QEB2DCstType::RelimitEnd; }
HRESULT QEBQZRelimitEnd::Synchronize() { return _Synchronize(&QEBQZCurveBd::SetEnd); }

HRESULT QEBQZRelimitEnd::GetHelpParam(const QEBQZElementH &curve, double &param) const {
    return with_limit_of(curve, [&](const QEBQZCurveBd &bounded) { param = bounded.GetEndParam(); });
}

HRESULT QEBQZRelimitEnd::SetHelpParam(const QEBQZElementH &curve, const double &param) {
    return with_limit_of(curve, [&](QEBQZCurveBd &bounded) { bounded.SetEndParam(param); });
}
