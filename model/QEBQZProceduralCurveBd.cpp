/*
 * Keeps the list of control points and decides whether the computed shape still matches them. A
 * change of the definition ends in _Outdate, which clears the stored stamp, and a computation ends
 * in _Regenerated, which sets it again unless the shape is a trial. IsSynchronized then compares
 * the stamps of the points with it.
 */
#include "model/QEBQZProceduralCurveBd.h"

#include "model/procedural_parents.h"
#include "solver/element_queries.h"

using namespace sketch_solver;

QEBQZProceduralCurveBd::QEBQZProceduralCurveBd(const QEBQZObjectH &work_set) : QEBQZPCurveBd(work_set) {}

QEBQZProceduralCurveBd::~QEBQZProceduralCurveBd() = default;

// ==== Control points ====

int QEBQZProceduralCurveBd::GetNumberOfControlPoints() const { return _points.Size(); }

void QEBQZProceduralCurveBd::GetControlPoint(int position, QEBQZCartesianPointH &point) const {
    point = _HasPosition(position) ? _points[position] : QEBQZGeometryH();
}

int QEBQZProceduralCurveBd::GetIndex(const QEBQZCartesianPointH &point) const {
    return _points.Locate(point);
}

bool QEBQZProceduralCurveBd::_CanInsertAfter(int position, const QEBQZCartesianPointH &point) const {
    // Position 0 stands for the place before the first point. _InsertAfter checks nothing itself,
    // so this test has to come first.
    return is_in_open_model(*this) && (position == 0 || _HasPosition(position)) && is_point(point) &&
           may_depend_on(*this, point);
}

void QEBQZProceduralCurveBd::_InsertAfter(int position, const QEBQZCartesianPointH &point) {
    _points.InsertAt(position + 1, point);
    tie_parent(*this, point);
}

void QEBQZProceduralCurveBd::_Remove(int position) {
    // The handle is copied because the list gives up its own before the point is erased. By the
    // time of Erase, GetIndex no longer finds this entry.
    const QEBQZGeometryH point = _points[position];
    _points.RemovePosition(position);
    point.Erase();
}

// A closed curve may list a point twice.
void QEBQZProceduralCurveBd::RemoveDependence(const QEBQZElementH &parent) {
    // The position is looked up again in each round because a removal shifts the later ones. Each
    // Remove must really shorten the list, or the loop would not end.
    while (is_point(parent) && GetIndex(parent) > 0)
        Remove(GetIndex(parent));
}

void QEBQZProceduralCurveBd::GetParents(int, QEBListValQEBQZGeometryH &parents) const { parents = _points; }

// ==== Following the parents ====

int QEBQZProceduralCurveBd::IsProcedural() const { return 1; }

int QEBQZProceduralCurveBd::IsSolved() const { return _is_solved; }

bool QEBQZProceduralCurveBd::_IsNewer(const QEBQZElementH &parent) const {
    // A parent with the same stamp counts as unchanged, and a null parent is never newer.
    return !parent.IsNull() && parent->GetTimeStamp() > _computed_at;
}

int QEBQZProceduralCurveBd::IsSynchronized() const {
    // With an empty list none_of is true, so the two stamps alone decide.
    return GetTimeStamp() != 0 && _computed_at != 0 &&
           std::ranges::none_of(_points, [&](const QEBQZGeometryH &point) { return _IsNewer(point); });
}

void QEBQZProceduralCurveBd::_Outdate() {
    // Cleared before the notice, so whatever it sets off finds the shape outdated.
    _computed_at = 0;
    _DefinitionChanged();
}

HRESULT QEBQZProceduralCurveBd::_Regenerated(HRESULT status, const dimension_system *engine) {
    _is_solved = SUCCEEDED(status);
    // Cleared before the status is tested, so both a failure and a trial with an engine leave the
    // curve unsynchronized.
    _computed_at = 0;
    if (!_is_solved)
        return status;
    _is_adopted = false;
    SetUpToDate();
    // The stamp is read after SetUpToDate and before ModifyAfter, so a listener to the notice can
    // already see the new state.
    if (!engine)
        _computed_at = GetTimeStamp();
    ModifyAfter();
    return status;
}

HRESULT QEBQZProceduralCurveBd::_Adopt(QEBPCurve *curve) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // A null curve fails like one that cannot be taken, and both flags then keep their values.
    const HRESULT status = curve ? _TakeWholeCurve(*curve) : E_FAIL;
    if (SUCCEEDED(status))
        _is_solved = _is_adopted = true;
    return status;
}
