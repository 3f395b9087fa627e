/*
 * Gives a chain of host curves limits of its own on a QEBQZCCV support. Creation turns a wire into
 * one form in sketch coordinates and hands it to that support, or to the regeneration pair when it
 * is only prepared. Queries then combine the support with `_start` and `_end`; on a periodic
 * support these are first unrolled into a rising range that may run past the seam. Result curves
 * and bodies are cut from the form over that same range, so `GetParamExtents` decides what the
 * host receives.
 */
#include "model/QEBQZCCVBd.h"

#include "curveops/QEBQZTopoServices.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"
#include "model/host_view.h"

using namespace sketch_solver;

namespace {

/// The part of a form over `range`, which on a closed one may lead across its seam.
QEBFrFNurbsMultiForm part_of_form(const QEBFrFNurbsMultiForm &form, QEBCrvLimits range, bool is_closed,
                                  double seam_gap) {
    // Parts are gathered in the order of travel: the piece before the seam, then the piece after
    // it. With extents 0 to 10 and a range of 8 to 13, the second piece is the split from 0 to 3.
    const auto [low, high] = form.GetMaxExtremities();
    const double sliver = QEBQZTolerance::GetResolution2();
    std::vector<QEBFrFNurbsMultiForm> parts;
    // A closed form whose range starts at the seam, within the sliver, skips this piece, since it
    // would have next to no length. An open form has just this piece.
    if (!is_closed || high - range.low > sliver)
        parts.emplace_back(form).ActiveSplit(range);
    // The excess over `high` is moved back by one turn, because the form itself ends at its
    // extents.
    if (is_closed && range.high - high > sliver)
        parts.emplace_back(form).ActiveSplit({low, range.high - (high - low)});
    // Joined with the closure tolerance as the gap, since the two ends at the seam may differ by
    // that much.
    return QEBFrFNurbsMultiForm::Concatenate(parts, seam_gap);
}

} // namespace

QEBQZCCVBd::QEBQZCCVBd(const QEBQZObjectH &work_set) : QEBQZCurveBd(work_set) {
    _CreateSupport<QEBQZCCV>(work_set);
}

QEBQZCCVBd::~QEBQZCCVBd() = default;

const QEBQZType &QEBQZCCVBd::Type() const { return QEBQZCCVBd_Type; }

// ==== Creation ====

std::unique_ptr<QEBFrFNurbsMultiForm> QEBQZCCVBd::_FormOf(QEBWire *wire, QEBSurface *surface,
                                                          int orientation) {
    constexpr int close_gaps = 3;
    QEBListPtrQEBGeometry edges, curves;
    QEBRawCollint edge_orientations, curve_orientations;
    QEBFrFNurbsMultiForm *form = nullptr;
    // `form` stays null unless the curves are found with exactly S_OK, and the callers judge
    // success by that pointer alone.
    if (QEBQZTopoServices::GetPCurves(wire, surface, edges, edge_orientations, curves, curve_orientations) ==
        S_OK)
        QEBQZTopoServices::CreateNurbsMultiForm(wire->GetFactory(), surface, orientation, close_gaps, edges,
                                                edge_orientations, curves, curve_orientations, &form);
    return std::unique_ptr<QEBFrFNurbsMultiForm>(form);
}

HRESULT QEBQZCCVBd::Create(QEBWire *wire, QEBSurface *surface, int orientation, int prepare,
                           const double *start, const double *end) {
    std::unique_ptr<QEBFrFNurbsMultiForm> form = _FormOf(wire, surface, orientation);
    if (!form)
        return E_INVALIDARG;
    const QEBPlane *plane = sketch_plane_of(*this);
    // The form comes in the coordinates of the surface while the support expects those of the
    // sketch, so it is projected before it is handed on.
    if (!plane || !in_host_context([&] {
            form->Transform(plane->GetMathPlane().ProjectionFrom(surface->GetMathPlane()));
        }))
        return E_FAIL;
    // The smart pointer keeps the form until the other `Create` has succeeded; only then does
    // ownership pass on. Releasing it earlier would leak the form on failure.
    const HRESULT status = Create(wire->GetFactory(), form.get(), prepare, start, end);
    if (SUCCEEDED(status))
        std::ignore = form.release();
    return status;
}

HRESULT QEBQZCCVBd::Create(QEBGeoFactory *factory, QEBFrFNurbsMultiForm *form, int prepare,
                           const double *start, const double *end) {
    // The present support and limits are not touched directly here: the pair receives the recipe
    // for a support together with the limits.
    if (prepare)
        return _pair.Prepare<QEBQZCCV>([&](QEBQZCCV &support) { return support.Create(factory, form); },
                                       start, end);
    if (const HRESULT status = _Composite().Create(factory, form); FAILED(status))
        return status;
    // The limits can be read only now, since the extents come from the form just taken over. The
    // curve starts out as the whole chain, and dependents are told after both limits are set.
    _support->GetParamExtents(&_start, &_end);
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZCCVBd::Regenerate(dimension_system *, int mode) { return _pair.Switch(mode); }

void QEBQZCCVBd::Erase() {
    _pair.Switch(DROP_SPARE);
    QEBQZCurveBd::Erase();
}

// On a periodic support the step of QEBQZCurveBd is passed over, so whatever is added there does
// not reach closed chains. Their limits may stand in any order and are sorted out in
// `GetParamExtents`.
void QEBQZCCVBd::ModifyAfter() {
    if (IsPeriodic())
        QEBQZCurve::ModifyAfter();
    else
        QEBQZCurveBd::ModifyAfter();
}

// ==== Data and results ====

int QEBQZCCVBd::GetSizeOfData() const { return _LimitsSize; }

void QEBQZCCVBd::GetData(double *data) const { QEBQZCurveBd::GetData(data); }

void QEBQZCCVBd::PutData(const double *data) { QEBQZCurveBd::PutData(data); }

HRESULT QEBQZCCVBd::GetResultGeometry(QEBPlane *, QEBGeometry *&) const { return E_NOTIMPL; }

HRESULT QEBQZCCVBd::GetResultGeometry(QEBPlane *plane, QEBListPtrQEBGeometry &curves,
                                      QEBRawCollint &orientations) const {
    if (!is_usable(plane))
        return E_INVALIDARG;
    const QEBFrFNurbsMultiForm *form = _Composite().GetNurbsMultiForm();
    const std::optional<QEBCrvLimits> range = extents_of(*this);
    std::optional<QEBFrFNurbsMultiForm> part;
    // The tests run from left to right, so the form and the range exist before they are
    // dereferenced. `IsPeriodic` speaks of the support and permits crossing the seam, whereas
    // `IsClosed` speaks of the limited curve.
    if (!form || !range || !in_host_context([&] {
            part = part_of_form(*form, *range, IsPeriodic(), _Composite().GetClosureTolerance());
        }))
        return E_FAIL;
    return QEBQZTopoServices::CreatePCurves(sketch_version_of(*this), *part, plane->GetFactory(), plane,
                                            curves, orientations);
}

HRESULT QEBQZCCVBd::GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const {
    body = nullptr;
    QEBListPtrQEBGeometry curves;
    QEBRawCollint orientations;
    const HRESULT status = GetResultGeometry(plane, curves, orientations);
    // The wire is closed according to the limited curve: an arc of a closed support gives an open
    // wire unless its ends meet.
    return FAILED(status) ? status : wire_of_temporaries(*plane, curves, IsClosed(), body, freeze);
}

// ==== As a curve ====

double QEBQZCCVBd::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    return _support->EvalDistance(point, param);
}

HRESULT QEBQZCCVBd::GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                                    double *distances, double *params, unsigned long *flags) const {
    return _support->GetParamAtPoint(count, points, initial, distances, params, flags);
}

HRESULT QEBQZCCVBd::GetParamExtents(double *low, double *high) const {
    // Null pointers go to the base as well, so the code below can write through both.
    if (!low || !high || !IsPeriodic())
        return QEBQZCurveBd::GetParamExtents(low, high);
    // The start is measured forward from the first extent and the end backward from the last. An
    // end on the seam thus stays at `last` instead of falling to `first`.
    const auto [first, last] = _Composite().GetNurbsMultiForm()->GetMaxExtremities();
    *low = first + within_period(_start - first, last - first);
    *high = last - within_period(last - _end, last - first);
    // With extents 0 to 10, a start of 8 and an end of 3 give 8 to 13. Equal limits, such as 4 and
    // 4, give the full turn 4 to 14 rather than an empty range.
    if (*high <= *low + QEBQZTolerance::GetResolution2())
        *high += last - first;
    return S_OK;
}

int QEBQZCCVBd::IsClosed() const {
    const std::optional<QEBCrvLimits> range = extents_of(*this);
    // Closure is judged by the points at the limits, not by the parameters, so an open support
    // whose ends touch counts as closed too. Without a range the answer is 0.
    return range && PointAt(range->low).DistanceTo(PointAt(range->high)) < _Composite().GetClosureTolerance();
}

HRESULT QEBQZCCVBd::SetBegin(const QEBQZMathPoint &point) { return _MoveLimit(_start, point); }

HRESULT QEBQZCCVBd::SetEnd(const QEBQZMathPoint &point) { return _MoveLimit(_end, point); }
