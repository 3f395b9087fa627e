/*
 * Joins two points by an arc that can meet a parent curve at either end with a chosen continuity,
 * sense and tension. Points and curves live in _parents, the other choices in _ends, and the
 * setters mark the arc outdated. Compute and Regenerate lead to _Rebuild, which collects both ends
 * in a curve_joints, has the support build the arc and takes the limits from it. An adopted curve
 * without parents skips that.
 */
#include "model/QEBQZConnectBd.h"

#include "model/curve_joints.h"
#include "model/procedural_parents.h"

using namespace sketch_solver;

namespace {

/// From this version of a connecting curve on, it minds the sense of the curves that it meets.
constexpr int parent_sense_version = 1103;

/// The points fill the first two places, the curves the next two.
constexpr std::size_t first_curve_slot = 2;

// Any number but 1 leads to the second end here, so GetPoint and GetCurve test the number before
// they use it.
std::size_t side_of_end(int end) { return end == 1 ? 0 : 1; }

} // namespace

QEBQZConnectBd::QEBQZConnectBd(const QEBQZObjectH &work_set)
    : QEBQZProceduralCurveBd(work_set), _parents(*this,
                                                 {parent_slots::point_slot, parent_slots::point_slot,
                                                  parent_slots::curve_slot, parent_slots::curve_slot},
                                                 "QEBQZConnectBd") {
    _CreateSupport<QEBQZConnect>(work_set);
}

QEBQZConnectBd::~QEBQZConnectBd() = default;

const QEBQZType &QEBQZConnectBd::Type() const { return QEBQZConnectBd_Type; }

// ==== Definition ====

HRESULT QEBQZConnectBd::Create(QEBPCurve *curve) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    const HRESULT status = _Adopt(curve);
    if (SUCCEEDED(status))
        _support->GetParamExtents(&_start, &_end);
    return status;
}

HRESULT QEBQZConnectBd::Create(int version, const QEBQZCartesianPointH &start,
                               const QEBQZCurveBdH &start_curve, const QEBQZCartesianPointH &end,
                               const QEBQZCurveBdH &end_curve, int start_continuity, int end_continuity,
                               int start_orientation, int end_orientation, double start_tension,
                               double end_tension) {
    if (!is_in_open_model(*this))
        return E_INVALIDARG;
    const QEBQZGeometryH self(this), parents[] = {start, end, start_curve, end_curve};
    // _Rebuild compares the version, so it has to be set before Compute.
    SetVersion(version);
    {
        // A point that only changes its place must not be erased as left over in between.
        const kept_parents kept(parents);
        for (const int side : {1, 2})
            SetPoint(side, parents[side_of_end(side)]);
    }
    for (const int side : {1, 2})
        SetCurve(side, parents[first_curve_slot + side_of_end(side)]);
    _ends = {End{start_continuity, start_orientation, start_tension},
             End{end_continuity, end_orientation, end_tension}};
    const HRESULT status = Compute();
    _Outdate();
    return status;
}

HRESULT QEBQZConnectBd::SetPoint(int end, const QEBQZCartesianPointH &point) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    const HRESULT status = _parents.replace_point(side_of_end(end), point);
    if (SUCCEEDED(status))
        _Outdate();
    return status;
}

HRESULT QEBQZConnectBd::SetCurve(int end, const QEBQZCurveBdH &curve) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    const HRESULT status = _parents.replace(first_curve_slot + side_of_end(end), curve);
    if (SUCCEEDED(status))
        _Outdate();
    return status;
}

template <class Value>
HRESULT QEBQZConnectBd::_Set(int end, Value End::*field, Value value) {
    // std::exchange stores the value and yields the old one, so storing and comparing are one
    // step. Setting a tension of 1 where it is 1 already answers S_FALSE and does not outdate the
    // arc.
    if (std::exchange(_ends[side_of_end(end)].*field, value) == value)
        return S_FALSE;
    _Outdate();
    return S_OK;
}

HRESULT QEBQZConnectBd::SetOrient(int end, int orientation) {
    return _Set(end, &End::orientation, orientation);
}

HRESULT QEBQZConnectBd::SetContin(int end, int continuity) { return _Set(end, &End::continuity, continuity); }

HRESULT QEBQZConnectBd::SetTension(int end, double tension) { return _Set(end, &End::tension, tension); }

HRESULT QEBQZConnectBd::GetPoint(int end, QEBQZCartesianPointH &point) const {
    const bool is_end = end == 1 || end == 2;
    // An empty place at a valid end still answers S_OK, with a null handle; E_INVALIDARG stands
    // for a wrong number alone.
    point = is_end ? _parents[side_of_end(end)] : QEBQZGeometryH();
    return is_end ? S_OK : E_INVALIDARG;
}

HRESULT QEBQZConnectBd::GetCurve(int end, QEBQZCurveBdH &curve) const {
    const bool is_end = end == 1 || end == 2;
    curve = is_end ? _parents[first_curve_slot + side_of_end(end)] : QEBQZGeometryH();
    return is_end ? S_OK : E_INVALIDARG;
}

int QEBQZConnectBd::GetNumberOfControlPoints() const { return !_parents[0].IsNull() + !_parents[1].IsNull(); }

void QEBQZConnectBd::GetControlPoint(int index, QEBQZCartesianPointH &point) const {
    // With the start missing, index 1 leads to the end point, so a lone point is found at 1
    // whichever end it belongs to. If nothing is found, the caller's handle keeps its value.
    const QEBQZGeometryH found = _parents[index == 1 && !_parents[0].IsNull() ? 0 : 1];
    if ((index == 1 || index == 2) && !found.IsNull())
        point = found;
}

void QEBQZConnectBd::Remove(int) {}

void QEBQZConnectBd::CheckQZData(const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                                 const QEBQZElementH &) {}

void QEBQZConnectBd::GetParents(int level, QEBListValQEBQZGeometryH &parents) const {
    parents.RemoveAll();
    // Level 1 lists the two points alone; other levels list the curves too.
    for (const QEBQZGeometryH &parent :
         std::span(_parents.all()).first(level == 1 ? first_curve_slot : _parents.all().size()))
        append_parent(parents, parent, level);
}

void QEBQZConnectBd::RemoveDependence(const QEBQZElementH &parent) {
    // The copy tells which places the parent held, since lose may have emptied them by the time
    // the ends are compared.
    const std::vector<QEBQZGeometryH> before = _parents.all();
    _parents.lose(parent);
    // An end that lost its curve has no tangent or curvature left to match, so it falls back to
    // meeting the point. Both ends are tested, as one curve may serve both.
    for (std::size_t side = 0; side < _ends.size(); ++side)
        if (before[first_curve_slot + side] == parent && _parents[first_curve_slot + side].IsNull())
            _ends[side].continuity = MEET_POSITION;
    if (_parents.is_empty() && !_is_adopted)
        _is_solved = false;
}

void QEBQZConnectBd::Erase() {
    const kept_parents kept(_parents.all());
    QEBQZProceduralCurveBd::Erase();
}

// ==== Following the parents ====

HRESULT QEBQZConnectBd::Compute() { return Regenerate(nullptr, 1); }

HRESULT QEBQZConnectBd::Regenerate(dimension_system *engine, int) {
    return _is_adopted && _parents.is_empty() ? S_FALSE : _Regenerated(_Rebuild(engine), engine);
}

HRESULT QEBQZConnectBd::_Rebuild(dimension_system *engine) {
    // Both ends are collected before the support is touched, so a missing point or a failed meet
    // leaves the old shape in place.
    curve_joints joints;
    for (std::size_t side = 0; side < _ends.size(); ++side) {
        if (_parents[side].IsNull())
            return E_FAIL;
        const QEBQZCurveBdH curve = _parents[first_curve_slot + side];
        const auto &[continuity, orientation, tension] = _ends[side];
        // Below version 1103 this stays false whichever way the parent curve runs.
        const bool is_reversed =
            !curve.IsNull() && GetVersion() >= parent_sense_version && moved_sense(curve, engine) < 0;
        joints.add(moved_point(_parents[side], engine), tension);
        // An orientation of 0 gives 1 whatever the sense. Otherwise a reversed curve flips the
        // sign: orientation -1 gives -1 on a forward curve and 1 on a reversed one, while
        // orientation 1 gives 1 and -1.
        if (!joints.meet(curve, continuity, orientation != 0 && (orientation < 0) != is_reversed ? -1 : 1,
                         engine))
            return E_FAIL;
    }
    const HRESULT status = QEBQZConnectH(_support)->CreateConnect(
        joints.points.data(), joints.tangents.data(), joints.tensions.data(), joints.sides.data(),
        joints.curvatures.data(), joints.continuities.data());
    return FAILED(status) ? status : _support->GetParamExtents(&_start, &_end);
}

void QEBQZConnectBd::_UpdateDiagnostic(dimension_system *engine) { _UpdateProceduralDiagnostic(engine); }

int QEBQZConnectBd::IsSynchronized() const { return 0; }

// ==== Limits ====

HRESULT QEBQZConnectBd::GetParamExtents(double *low, double *high) const {
    // The answer comes from the support and not from _start and _end, so an erased support has to
    // be ruled out before it is asked.
    return _support.Erased() ? E_INVALIDARG : _support->GetParamExtents(low, high);
}

// The ends come from the parent points, so placing them directly is refused.
HRESULT QEBQZConnectBd::SetBegin(const QEBQZMathPoint &) { return E_FAIL; }

HRESULT QEBQZConnectBd::SetEnd(const QEBQZMathPoint &) { return E_FAIL; }
