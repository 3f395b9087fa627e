/*
 * Builds and maintains a curve that runs at a set distance from a source curve. `Compute` and
 * `Regenerate` both end in `_Rebuild`, which makes the new form, gives it to the support, settles
 * the limits and then sends the notice. A circle with a known corner type gets its parallel
 * directly; other sources go through the host's offset operator, behind a cache of two results.
 * The setters store the new definition and call `_DefinitionChanged`, without rebuilding the shape
 * themselves.
 */
#include "model/QEBQZOffsetCurveBd.h"

#include "curveops/QEBQZTopoServices.h"
#include "host/curve_pieces.h"
#include "host/topology_operators.h"
#include "model/host_curves.h"
#include "model/host_view.h"
#include "model/moved_parents.h"
#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/element_queries.h"

using namespace sketch_solver;

namespace {

/// Appends numbers that only the same wire has: an arc is fixed by its ends and the derivatives there.
void append_shape(const QEBWire &wire, std::vector<double> &numbers) {
    numbers.push_back(wire.IsClosed());
    for (int index = 1; index <= wire.GetNumberOfEdges(); ++index) {
        const QEBEdge &edge = *wire.GetEdge(index);
        numbers.push_back(edge.GetOrientation());
        for (const arc_part &part : arcs_of(edge.GetRange())) {
            for (const double param : {part.limits.low, part.limits.high}) {
                // Each arc adds 18 numbers, nine for either limit: the parameter, then u and v of
                // the point and of three derivatives. The arc is named in the call because a
                // joint's parameter belongs to the arcs on both sides of it.
                const QEBCrvEvaluation at = part.curve->EvalOnArc(part.arc, param);
                numbers.insert(numbers.end(), {param, at.point.u, at.point.v, at.first.u, at.first.v,
                                               at.second.u, at.second.v, at.third.u, at.third.v});
            }
        }
    }
}

/// Null when it cannot be made.
std::unique_ptr<QEBFrFNurbsMultiForm> offset_of_circle(const moved_curve &source, double value,
                                                       double tolerance) {
    // Two opposite points give the centre and a radius vector. With (5, 2) at 0 and (1, 2) at pi,
    // the half sum is the centre (3, 2) and the half difference is (2, 0), a radius of 2.
    const QEBSurParam start = source.at(0).point, opposite = source.at(QEBPI).point;
    std::unique_ptr<QEBFrFNurbsMultiForm> form;
    // The outcome can be dropped: if the host raises an error, `form` is still null, and
    // `_Rebuild` turns that into E_FAIL.
    std::ignore = in_host_context([&] {
        form = std::make_unique<QEBFrFNurbsMultiForm>(
            parallel_of_circle((start + opposite) * 0.5, (start - opposite) * 0.5, value, tolerance));
    });
    return form;
}

} // namespace

QEBQZOffsetCurveBd::QEBQZOffsetCurveBd(const QEBQZObjectH &work_set)
    : QEBQZCCVBd(work_set), _source(*this, {parent_slots::curve_slot}, "QEBQZOffsetCurveBd") {}

QEBQZOffsetCurveBd::~QEBQZOffsetCurveBd() = default;

const QEBQZType &QEBQZOffsetCurveBd::Type() const { return QEBQZOffsetCurveBd_Type; }

// ==== Definition ====

HRESULT QEBQZOffsetCurveBd::Create(const QEBQZCurveBdH &source, double value, int corner_type) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // Both tests come before the value and the corner type are stored, so a refused source leaves
    // the old definition whole.
    if (!is_live(source) || FAILED(_source.replace(0, source)))
        return E_INVALIDARG;
    _value = value;
    _corner_type = corner_type;
    const HRESULT status = Compute();
    if (SUCCEEDED(status))
        _support->GetParamExtents(&_start, &_end);
    // Needed also after a failed `Compute`: the source, the value and the corner type have changed
    // by then, although the shape has not.
    ModifyAfter();
    return status;
}

HRESULT QEBQZOffsetCurveBd::SetCurve(const QEBQZCurveBdH &source) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // A source that is refused changes nothing, and the answer is S_OK all the same; `GetCurve`
    // tells which source is held.
    if (is_live(source) && SUCCEEDED(_source.replace(0, source)))
        _DefinitionChanged();
    return S_OK;
}

HRESULT QEBQZOffsetCurveBd::SetValue(double value) {
    if (is_in_open_model(*this)) {
        _value = value;
        _DefinitionChanged();
    }
    return S_OK;
}

HRESULT QEBQZOffsetCurveBd::SetCornerType(int corner_type) {
    if (is_in_open_model(*this)) {
        _corner_type = corner_type;
        _DefinitionChanged();
    }
    return S_OK;
}

double QEBQZOffsetCurveBd::GetValue() const { return _value; }

HRESULT QEBQZOffsetCurveBd::GetCurve(QEBQZCurveBdH &source) const {
    source = _source[0];
    return S_OK;
}

void QEBQZOffsetCurveBd::RemoveDependence(const QEBQZElementH &parent) {
    _source.lose(parent);
    // Without a source there is nothing to follow. The support is not touched here, so the last
    // shape remains.
    if (_source.is_empty())
        _is_solved = false;
}

void QEBQZOffsetCurveBd::GetParents(int deep, QEBListValQEBQZGeometryH &parents) const {
    parents.RemoveAll();
    append_parent(parents, _source[0], deep);
}

void QEBQZOffsetCurveBd::Erase() {
    const kept_parents kept(_source.all());
    QEBQZCCVBd::Erase();
}

// ==== Following the source ====

int QEBQZOffsetCurveBd::IsProcedural() const { return 1; }

int QEBQZOffsetCurveBd::IsSolved() const { return _is_solved; }

HRESULT QEBQZOffsetCurveBd::Compute() { return _Rebuild(nullptr); }

HRESULT QEBQZOffsetCurveBd::Regenerate(dimension_system *engine, int) {
    // Cleared before the engine is looked at, so that a call without one also leaves the offset
    // unsolved.
    _is_solved = false;
    return engine ? _Rebuild(engine) : E_FAIL;
}

HRESULT QEBQZOffsetCurveBd::_Rebuild(dimension_system *engine) {
    // Every early return below leaves the offset unsolved with its last shape. The flag is set
    // again once a new form exists, ahead of the notice, so that whoever hears the notice reads
    // the new state.
    _is_solved = false;
    QEBPlane *plane = is_in_open_model(*this) ? sketch_plane_of(*this) : nullptr;
    if (!plane || _source.is_empty())
        return E_FAIL;
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // Under an engine the shape is a trial, without one it is final. The kind goes into the cache
    // key as well, so a draft made during a solve is never handed out as the final shape.
    const ShapeKind kind = engine ? Trial : Final;
    const moved_curve source(_source[0], engine);
    // The host refuses an unknown type of corner, also for a curve that has none.
    const bool is_circle =
        source.is_circle() && (_corner_type == CORNER_TANGENT || _corner_type == CORNER_SHARP);
    std::unique_ptr<QEBFrFNurbsMultiForm> form;
    // Nothing of ours may be left in the factory when notices go out: the host may close the model.
    if (is_circle)
        form = offset_of_circle(source, _value, plane->GetFactory()->GetResolution());
    else if (const QEBTemporary<QEBBody> body = source.body_on(*plane))
        form = _OffsetOf(*plane, *body, kind);
    // By now `body` has gone out of scope with its branch, and the form belongs to this function
    // alone.
    if (!form)
        return E_FAIL;

    _is_solved = true;
    _is_circle = is_circle;
    // The form is released only inside the callback. If that is not run, the unique pointer still
    // frees it.
    _FollowSupport(kind, [&] { return _Composite().Create(plane->GetFactory(), form.release()); });
    // Before `ModifyAfter`, so that listeners find limits that fit the new support.
    _SettleLimits();
    ModifyAfter();
    return S_OK;
}

std::unique_ptr<QEBFrFNurbsMultiForm> QEBQZOffsetCurveBd::_OffsetOf(QEBPlane &plane, QEBBody &source,
                                                                    ShapeKind kind) {
    // The key must hold everything the offset depends on; a new input to `CreateOffsetSupport` has
    // to be added here, or stale shapes come back. The numbers are compared exactly, so the
    // smallest change of the source is a miss.
    std::vector<double> basis{double(kind), _value, double(_corner_type),
                              plane.GetFactory()->GetResolution()};
    append_shape(dynamic_cast<const QEBWire &>(*source.GetDomain(1)), basis);
    // An unused entry has an empty key. It cannot match, because a real key has at least these
    // four numbers and the closed flag.
    auto known = std::ranges::find(_known_offsets, basis, &KnownOffset::basis);
    if (known == _known_offsets.end()) {
        std::unique_ptr<QEBFrFNurbsMultiForm> form = CreateOffsetSupport(plane, source, kind);
        // Returns before an entry is overwritten: a failure is not remembered, and both known
        // offsets survive it.
        if (!form)
            return nullptr;
        *--known = {std::move(basis), std::move(form)};
    }
    // Moves the entry just used to the front, which leaves the older one last, where a miss
    // overwrites it. From [A, B], a miss for C gives [A, C] and then [C, A]; a hit on B gives [B,
    // A].
    std::rotate(_known_offsets.begin(), known, known + 1);
    // The caller gives its form away to the support, so it gets a copy and the cache keeps its
    // own.
    return std::make_unique<QEBFrFNurbsMultiForm>(*_known_offsets.front().form);
}

std::unique_ptr<QEBFrFNurbsMultiForm>
QEBQZOffsetCurveBd::CreateOffsetSupport(QEBPlane &plane, QEBBody &source, ShapeKind kind) const {
    QEBSoftwareConfiguration configuration;
    QEBTopData data(&configuration);
    // A solve tries hundreds of shapes, of which only the last has to be judged.
    data.SetDraft(kind == Trial);
    // Both start as null because the status of `Offset` is not looked at: an `offset` that is
    // still null is the sign of failure.
    QEBBody *skin = nullptr, *offset = nullptr;
    if (SUCCEEDED(QEBQZTopoServices::CreateSkin(plane.GetFactory(), &data, &plane, &skin)))
        QEBQZTopoServices::Offset(plane.GetFactory(), &data, &source, skin, _corner_type, _value, &offset);
    // Both bodies are put under guard before the first return, so no path leaves them in the
    // factory. The array is destroyed in reverse, the offset before the skin.
    const QEBTemporary<QEBBody> temporaries[] = {QEBTemporary<QEBBody>(skin), QEBTemporary<QEBBody>(offset)};
    // An offset that falls apart into several pieces is refused, since the support is made from a
    // single wire.
    if (!offset || offset->GetNumberOfDomains() != 1)
        return nullptr;
    return _FormOf(dynamic_cast<QEBWire *>(offset->GetDomain(1)), &plane, 1);
}

void QEBQZOffsetCurveBd::_UpdateDiagnostic(dimension_system *engine) { _UpdateProceduralDiagnostic(engine); }

// ==== Limits ====

void QEBQZOffsetCurveBd::PutData(const double *data) {
    if (!data)
        return;
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    // These limits may not last: when `Compute` succeeds, it settles them, and without a
    // relimiting constraint they give way to the whole support.
    _PutLimits(data);
    Compute();
}

void QEBQZOffsetCurveBd::_SettleLimits() {
    const std::optional<QEBCrvLimits> whole = extents_of(*_support.Get());
    if (!whole)
        return;
    // One constraint, at either end, is enough to keep both limits. With none, the curve spans the
    // support in its own sense: over 0 to 10 with a negative `_sense`, it starts at 10 and ends at
    // 0 unless it is periodic. With one, limits are only clamped: an end of 9 on a support cut to
    // 0 to 8 becomes 8. On a periodic curve they then stay as they are.
    if (QEBQZConstraintIterator::Find(this, QEB2DCstType::RelimitBegin).IsNull() &&
        QEBQZConstraintIterator::Find(this, QEB2DCstType::RelimitEnd).IsNull()) {
        _start = _sense > 0 || IsPeriodic() ? whole->low : whole->high;
        _end = _sense > 0 || IsPeriodic() ? whole->high : whole->low;
    } else if (!IsPeriodic()) {
        _start = std::clamp(_start, whole->low, whole->high);
        _end = std::clamp(_end, whole->low, whole->high);
    }
}

HRESULT QEBQZOffsetCurveBd::GetParamExtents(double *low, double *high) const {
    if (!low || !high || _support.Erased())
        return E_INVALIDARG;
    if (!_Composite().GetNurbsMultiForm())
        return E_FAIL;
    // The offset does not hear when a limit loses its point, so it looks whenever it is asked.
    const_cast<QEBQZOffsetCurveBd *>(this)->_SettleLimits();
    return QEBQZCCVBd::GetParamExtents(low, high);
}
