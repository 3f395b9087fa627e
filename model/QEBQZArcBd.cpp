/*
 * Keeps a stretch of a curve that is defined by three parents: the curve, and two points whose
 * feet on it are the limits. The setters fill a parent slot, take the support or the limits from
 * it, and then report the change. `Regenerate` has two modes: with an engine it only builds
 * `_trial`, through which the evaluators then see the moved support; without one it takes the
 * limits anew and notifies. `_trial` is dropped before either, and whenever the support is taken
 * again, so that it does not outlast the support it was made for.
 */
#include "model/QEBQZArcBd.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZConic.h"
#include "model/QEBQZPCurve.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"
#include "model/host_view.h"
#include "model/moved_parents.h"
#include "model/procedural_parents.h"
#include "solver/element_queries.h"

using namespace sketch_solver;

namespace {

// The constructor lists the kinds of slot in this same order, and `GetParents` hands out the
// parents in it.
enum arc_slot : std::size_t { arc_start, arc_end, arc_support };

/// So that an arc without curve answers like any curve without shape. In place: whoever hears of the erasure
/// may already ask the arc.
void give_up(QEBQZCurveH &support) {
    support = QEBQZCurveH(new QEBQZPCurve(NULL_handler));
    support->Release();
    QEBQZCurveH(support).Erase();
}

} // namespace

QEBQZArcBd::QEBQZArcBd(const QEBQZObjectH &work_set)
    : QEBQZCurveBd(work_set),
      _parents(*this, {parent_slots::point_slot, parent_slots::point_slot, parent_slots::curve_slot},
               "QEBQZArcBd", {231, 245, 259}) {
    give_up(_support);
}

QEBQZArcBd::~QEBQZArcBd() = default;

const QEBQZType &QEBQZArcBd::Type() const { return QEBQZArcBd_Type; }

// ==== Parents ====

HRESULT QEBQZArcBd::Create(const QEBQZCurveBdH &support, const QEBQZCartesianPointH &start,
                           const QEBQZCartesianPointH &end) {
    // Copies, since a notice may make the host drop its own handles.
    const QEBQZGeometryH self(this), curve = support, first = start, second = end;
    // All is checked before anything is set, so a refusal here leaves the arc as it was. The curve
    // goes first, because without it `SetPoint` has nothing to measure the limits on.
    if (!is_in_open_model(*this) || !is_bounded_curve(curve) || !is_point(first) || !is_point(second) ||
        !may_depend_on(*this, curve) || !may_depend_on(*this, first) || !may_depend_on(*this, second))
        return E_INVALIDARG;
    SetCurve(curve);
    SetPoint(1, first);
    SetPoint(2, second);
    return S_OK;
}

HRESULT QEBQZArcBd::SetCurve(const QEBQZCurveBdH &support) {
    if (!is_in_open_model(*this) || !is_live(support) || !is_bounded_curve(support))
        return E_INVALIDARG;
    if (const QEBQZGeometryH present = _parents[arc_support]; !present.IsNull())
        return present == support ? S_FALSE : E_NOTIMPL;
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    const HRESULT status = _parents.replace(arc_support, support);
    if (SUCCEEDED(status)) {
        _TakeSupportFromParents();
        _DefinitionChanged();
    }
    return status;
}

HRESULT QEBQZArcBd::SetPoint(int end, const QEBQZCartesianPointH &point) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    const HRESULT status =
        is_live(point) ? _parents.replace(end == 1 ? arc_start : arc_end, point) : E_INVALIDARG;
    // `S_FALSE` succeeds too, so giving the point that is already there still takes the limits
    // again and reports a change.
    if (SUCCEEDED(status)) {
        _TakeLimitsFromPoints();
        _DefinitionChanged();
    }
    return status;
}

void QEBQZArcBd::RemoveDependence(const QEBQZElementH &parent) {
    _parents.lose(parent);
    _TakeSupportFromParents();
    // Without a curve there is nothing to solve. With one, the flag is raised when no parent is
    // erased, and otherwise keeps its value.
    if (_parents[arc_support].IsNull())
        _is_solved = false;
    else if (std::ranges::none_of(_parents.all(), &QEBQZObjectH::Erased))
        _is_solved = true;
}

void QEBQZArcBd::GetParents(int deep, QEBListValQEBQZGeometryH &parents) const {
    parents.RemoveAll();
    for (const QEBQZGeometryH &parent : _parents.all())
        append_parent(parents, parent, deep);
}

void QEBQZArcBd::_TakeSupportFromParents() {
    _trial.reset();
    // An arc that is no longer alive lets go of its curve even while that is still a parent. The
    // test of the kind keeps a placeholder that is already there from being replaced by another.
    if (const QEBQZGeometryH curve = _parents[arc_support]; !curve.IsNull() && IsAlive())
        _support = curve;
    else if (_support->IsKindOf(QEBQZCurveBd_Type))
        give_up(_support);
}

// A bounded curve takes its support along, but this one is not the arc's own.
void QEBQZArcBd::Erase() {
    // The parents are held until the base class is done, and the support is dealt with before it
    // begins.
    const kept_parents kept(_parents.all());
    _TakeSupportFromParents();
    QEBQZCurveBd::Erase();
}

// ==== Following them ====

int QEBQZArcBd::IsProcedural() const { return 1; }

int QEBQZArcBd::IsSolved() const { return _is_solved; }

void QEBQZArcBd::_TakeLimitsFromPoints() {
    if (_parents[arc_support].IsNull())
        return;
    for (const arc_slot slot : {arc_start, arc_end})
        if (const QEBQZCartesianPointH point = _parents[slot]; !point.IsNull())
            _support->EvalDistance(point->GetPoint(), slot == arc_start ? _start : _end);
    if (carrier_of(*this).IsPeriodic() && _support->IsClosed()) {
        // The end has to follow the start with the parameter: on a circle with a period of 2 pi, a
        // start of 5 and an end of 1 give a sweep of 2.283 and thus an end of 7.283. Two feet in
        // the same place mean the whole turn, not an arc of no length.
        const double sweep = within_period(_end - _start, GetPeriod());
        _end = _start + (sweep > QEBEpsg ? sweep : GetPeriod());
    }
}

HRESULT QEBQZArcBd::Compute() { return Regenerate(nullptr, 1); }

HRESULT QEBQZArcBd::Regenerate(dimension_system *engine, int) {
    _trial.reset();
    if (!IsAlive() || _parents[arc_support].IsNull())
        return S_OK;
    if (std::ranges::none_of(_parents.all(), &QEBQZObjectH::Erased))
        _is_solved = true;
    // The engine is not held to the limits, so it needs only the shape.
    if (engine) {
        _trial = std::make_unique<moved_curve>(_support, engine);
    } else {
        _TakeLimitsFromPoints();
        ModifyAfter();
    }
    return S_OK;
}

void QEBQZArcBd::_UpdateDiagnostic(dimension_system *engine) { _UpdateProceduralDiagnostic(engine); }

void QEBQZArcBd::Remove(int) {}

int QEBQZArcBd::IsSynchronized() const { return 0; }

// ==== As a curve ====

int QEBQZArcBd::GetSizeOfData() const { return _LimitsSize; }

void QEBQZArcBd::GetData(double *data) const {
    if (data)
        _GetLimits(data);
}

void QEBQZArcBd::PutData(const double *data) {
    if (!data)
        return;
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // `Compute` takes the limits from the points again where it can, so of the data only what the
    // points do not decide will last.
    _PutLimits(data);
    Compute();
}

HRESULT QEBQZArcBd::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    const QEBQZCurve &carrier = carrier_of(*this);
    const std::optional<QEBCrvLimits> range = extents_of(*this);
    if (!range)
        return E_FAIL;
    if (carrier.IsKindOf(QEBQZConic_Type))
        return static_cast<const QEBQZConic &>(carrier).GetResultGeometry(plane, geometry, range->low,
                                                                          range->high);
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) -> QEBPCurve * {
        if (carrier.IsKindOf(QEBQZLine_Type))
            return factory.CreatePLine(plane, to_host(PointAt(range->low)), to_host(PointAt(range->high)));
        const host_view view(carrier, *range);
        // A carrier that is neither a conic, a line nor a `QEBQZPCurve` is fitted over the range,
        // to the resolution of the factory. A copied curve keeps its full shape and is only
        // limited afterwards, which leaves the carrier's own curve alone.
        if (!carrier.IsKindOf(QEBQZPCurve_Type))
            return factory.CreateCopy(
                plane, QEBFrFNurbsMultiForm::Fit(view.range(), factory.GetResolution()).GetCurve());
        QEBPCurve *copy = factory.CreateCopy(plane, *view.range().curve);
        copy->SetLimits(*range);
        return copy;
    });
}

void QEBQZArcBd::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                     double *third) const {
    if (_trial)
        write_optional(_trial->at(param), point, first, second, third);
    else
        QEBQZCurveBd::ParametricEvaluator(param, point, first, second, third);
}

HRESULT QEBQZArcBd::GetDiscontinuityData(unsigned long index, int side, double *param, double *point,
                                         double *first, double *second) const {
    const HRESULT status = QEBQZCurveBd::GetDiscontinuityData(index, side, param, point, first, second);
    if (FAILED(status) || !_trial)
        return status;
    // The base class has answered for the support as it is stored, so the motion of the trial is
    // applied on top, in place. Derivatives are mapped as vectors, since a shift must not change
    // them.
    if (point)
        write_optional(point, _trial->map().MapPoint({point[0], point[1]}));
    for (double *derivative : {first, second})
        if (derivative)
            write_optional(derivative, _trial->map().MapVector({derivative[0], derivative[1]}));
    return status;
}

// Inherited behaviour under names of this class, which hosts link against.

HRESULT QEBQZArcBd::SetBegin(const QEBQZMathPoint &point) { return QEBQZCurveBd::SetBegin(point); }

HRESULT QEBQZArcBd::SetEnd(const QEBQZMathPoint &point) { return QEBQZCurveBd::SetEnd(point); }
