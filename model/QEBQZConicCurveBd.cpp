/*
 * Builds a conic arc from parent points and curves, and builds it again when it is regenerated.
 * The setters change a place in _parents or the shape and mark the arc outdated. Compute and
 * Regenerate lead to _Rebuild, which gathers the points present and the tangents at them, passes
 * them to the support and reads the limits back. An arc adopted from a host curve is left as it is
 * while it has no parents.
 */
#include "model/QEBQZConicCurveBd.h"

#include "model/curve_arithmetic.h"
#include "model/moved_parents.h"
#include "model/procedural_parents.h"

using namespace sketch_solver;

namespace {

constexpr int conic_points = 6, conic_curves = 4, apex_point = 6;

// Public indices count from 1 and slots from 0: points 1 to 6 fill slots 0 to 5, curves 1 to 4
// fill slots 6 to 9. The list in conic_slots has to keep this order.
std::size_t slot_of_point(int index) { return static_cast<std::size_t>(index - 1); }
std::size_t slot_of_curve(int index) { return static_cast<std::size_t>(conic_points + index - 1); }

parent_slots conic_slots(QEBQZGeometry &conic) {
    constexpr auto point = parent_slots::point_slot, curve = parent_slots::curve_slot;
    return {
        conic, {point, point, point, point, point, point, curve, curve, curve, curve}, "QEBQZConicCurveBd"};
}

} // namespace

QEBQZConicCurveBd::QEBQZConicCurveBd(const QEBQZObjectH &work_set)
    : QEBQZProceduralCurveBd(work_set), _parents(conic_slots(*this)) {
    _CreateSupport<QEBQZConicCurve>(work_set);
}

QEBQZConicCurveBd::~QEBQZConicCurveBd() = default;

const QEBQZType &QEBQZConicCurveBd::Type() const { return QEBQZConicCurveBd_Type; }

// ==== Definition ====

HRESULT QEBQZConicCurveBd::Create(QEBPCurve *curve) { return _Adopt(curve); }

HRESULT QEBQZConicCurveBd::Create(const QEBQZCartesianPointH &start, const QEBQZCurveBdH &start_curve,
                                  const QEBQZCartesianPointH &end, const QEBQZCurveBdH &end_curve,
                                  const QEBQZCartesianPointH &third, const QEBQZCurveBdH &third_curve,
                                  const QEBQZCartesianPointH &fourth, const QEBQZCurveBdH &fourth_curve,
                                  const QEBQZCartesianPointH &fifth, const QEBQZCartesianPointH &apex,
                                  double shape) {
    if (!is_in_open_model(*this))
        return E_INVALIDARG;
    const QEBQZGeometryH self(this);
    const QEBQZGeometryH points[] = {start, end, third, fourth, fifth, apex};
    const QEBQZGeometryH curves[] = {start_curve, end_curve, third_curve, fourth_curve};
    {
        // A point that only changes its place must not be erased as left over in between.
        const kept_parents kept(points);
        for (int index = 1; index <= conic_points; ++index)
            SetPoint(index, points[index - 1]);
    }
    for (int index = 1; index <= conic_curves; ++index)
        SetCurve(index, curves[index - 1]);
    _shape = shape;
    // Points, curves and shape must be in place by now, as _Rebuild reads them all. The status is
    // kept across _Outdate so that the caller learns whether these parents define an arc.
    const HRESULT status = Compute();
    _Outdate();
    return status;
}

HRESULT QEBQZConicCurveBd::SetPoint(int index, const QEBQZCartesianPointH &point) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // An index outside 1 to 6 changes no parent; without the test, slot_of_point(0) would wrap to
    // a huge slot.
    if (index >= 1 && index <= conic_points)
        _parents.replace_point(slot_of_point(index), point);
    if (is_in_open_model(*this))
        _Outdate();
    return S_OK;
}

HRESULT QEBQZConicCurveBd::SetCurve(int index, const QEBQZCurveBdH &curve) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    if (index >= 1 && index <= conic_curves)
        _parents.replace(slot_of_curve(index), curve);
    if (is_in_open_model(*this))
        _Outdate();
    return S_OK;
}

HRESULT QEBQZConicCurveBd::SetParm(double shape) {
    _shape = shape;
    _Outdate();
    return S_OK;
}

HRESULT QEBQZConicCurveBd::GetPoint(int index, QEBQZCartesianPointH &point) const {
    point = index >= 1 && index <= conic_points ? _parents[slot_of_point(index)] : QEBQZGeometryH();
    return point.IsNull() ? E_FAIL : S_OK;
}

HRESULT QEBQZConicCurveBd::GetCurve(int index, QEBQZCurveBdH &curve) const {
    curve = index >= 1 && index <= conic_curves ? _parents[slot_of_curve(index)] : QEBQZGeometryH();
    return curve.IsNull() ? E_FAIL : S_OK;
}

int QEBQZConicCurveBd::GetNumberOfControlPoints() const {
    QEBListValQEBQZGeometryH points;
    // The count comes from GetParents, which lists points and no curves, so a curve that gives a
    // tangent is not a control point.
    GetParents(0, points);
    return points.Size();
}

void QEBQZConicCurveBd::GetControlPoint(int index, QEBQZCartesianPointH &point) const {
    GetPoint(index, point);
}

void QEBQZConicCurveBd::Remove(int) {}

void QEBQZConicCurveBd::Dump() {}

void QEBQZConicCurveBd::CheckQZData(const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                                    const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                                    const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                                    const QEBQZElementH &) {}

void QEBQZConicCurveBd::GetParents(int, QEBListValQEBQZGeometryH &parents) const {
    parents.RemoveAll();
    for (int index = 1; index <= conic_points; ++index)
        append_parent(parents, _parents[slot_of_point(index)], 0);
}

// Without any parent the engine no longer asks for the curve, so nothing else would tell that it is lost.
void QEBQZConicCurveBd::RemoveDependence(const QEBQZElementH &parent) {
    _parents.lose(parent);
    if (_parents.is_empty() && !_is_adopted)
        _is_solved = false;
}

void QEBQZConicCurveBd::Erase() {
    // Stays in scope until the base class has finished, so the parents are held while the curve is
    // erased.
    const kept_parents kept(_parents.all());
    QEBQZProceduralCurveBd::Erase();
}

// ==== Following the parents ====

HRESULT QEBQZConicCurveBd::Compute() { return Regenerate(nullptr, 1); }

HRESULT QEBQZConicCurveBd::Regenerate(dimension_system *engine, int) {
    // S_FALSE says that nothing was rebuilt, as an adopted curve without parents has just the
    // shape it took. With one parent set, it goes through _Rebuild too.
    return _is_adopted && _parents.is_empty() ? S_FALSE : _Regenerated(_Rebuild(engine), engine);
}

HRESULT QEBQZConicCurveBd::_Rebuild(dimension_system *engine) {
    if (_parents[slot_of_point(1)].IsNull() || _parents[slot_of_point(2)].IsNull())
        return E_FAIL;
    const QEBQZGeometryH apex = _parents[slot_of_point(apex_point)];
    std::vector<QEBQZMathPoint> points;
    std::vector<QEBQZMathVector> tangents;
    int tangent_index = 0;
    for (int index = 1; index < apex_point; ++index) {
        const QEBQZGeometryH point = _parents[slot_of_point(index)];
        if (point.IsNull())
            continue;
        points.push_back(moved_point(point, engine));
        // An apex already fixes the end tangents, so the curves are then ignored. Otherwise the
        // curves at points 1 and 2 are both used, but one at point 3 or 4 only while no tangent
        // has been found: with curves 1 and 3, the third is skipped.
        const bool wants_tangent = apex.IsNull() && index <= conic_curves && (index <= 2 || tangents.empty());
        const QEBQZGeometryH curve = wants_tangent ? _parents[slot_of_curve(index)] : QEBQZGeometryH();
        // The tangent is taken at the foot of the moved point on the moved curve. Without a foot
        // no tangent is added, and CreateConic judges the definition by what remains.
        if (const auto foot =
                curve.IsNull() ? std::nullopt : moved_curve(curve, engine).at_foot_of(points.back())) {
            tangents.push_back(from_host(foot->first));
            // Counts among the points present, not the places: with points 1, 2, 4 and 5 and a
            // curve at 4, that point is third in the list, so the index is 3.
            tangent_index = static_cast<int>(points.size());
        }
    }

    auto &support = static_cast<QEBQZConicCurve &>(*_support.Get());
    // A failure leaves before the limits are written, so they still belong to the old shape, which
    // the support keeps.
    if (FAILED(support.CreateConic(static_cast<int>(points.size()), points.data(),
                                   static_cast<int>(tangents.size()), tangents.data(), tangent_index,
                                   !apex.IsNull(), apex.IsNull() ? QEBQZMathO : moved_point(apex, engine),
                                   _shape, nullptr)))
        return E_FAIL;
    // With a negative orientation the parameter rises from point 2 to point 1, so the outputs are
    // swapped: extents 0 to 1 give a _start of 1 and an _end of 0, and _start still lies at point
    // 1.
    return support.GetOrientation() < 0 ? support.GetParamExtents(&_end, &_start)
                                        : support.GetParamExtents(&_start, &_end);
}

void QEBQZConicCurveBd::_UpdateDiagnostic(dimension_system *engine) { _UpdateProceduralDiagnostic(engine); }

int QEBQZConicCurveBd::IsSynchronized() const { return 0; }

// ==== Limits ====

HRESULT QEBQZConicCurveBd::GetParamExtents(double *low, double *high) const {
    return QEBQZProceduralCurveBd::GetParamExtents(low, high);
}

void QEBQZConicCurveBd::SetSense(int) {}

HRESULT QEBQZConicCurveBd::SetBegin(const QEBQZMathPoint &) { return E_FAIL; }

HRESULT QEBQZConicCurveBd::SetEnd(const QEBQZMathPoint &) { return E_FAIL; }
