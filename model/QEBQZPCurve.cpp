/*
 * Gives a host curve on the sketch plane the interface of a sketch curve. `Create` passes a maker
 * to `_TakeShape`, which copies the result into the model's factory and stores it through
 * `_TakeHostCurve`, the only place where `_host_curve` is assigned. The queries first look whether
 * there is a host curve, and a failure in the host ends in a status or a default value.
 */
#include "model/QEBQZPCurve.h"

#include "host/curve_measures.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

#include <algorithm>
#include <tuple>

using namespace sketch_solver;

namespace {

// Both bounds are included: 900 and 999 keep limits, 899 and 1000 do not.
bool version_keeps_limits(int sketch_version) { return sketch_version >= 900 && sketch_version <= 999; }

} // namespace

QEBQZPCurve::QEBQZPCurve(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

// Only an element of a model can have a host curve, and such a one is erased before it is deleted.
QEBQZPCurve::~QEBQZPCurve() = default;

const QEBQZType &QEBQZPCurve::Type() const { return QEBQZPCurve_Type; }

void QEBQZPCurve::_TakeHostCurve(QEBPCurve *curve) {
    // The old curve is removed at once, so pointers from `GetHostCurve` end here. `curve` must not
    // be the one already held, which would be removed and then stored. Null just frees the old
    // one.
    if (_host_curve)
        _host_curve->GetFactory()->Remove(_host_curve);
    _host_curve = curve;
}

HRESULT QEBQZPCurve::_TakeShape(const std::function<std::unique_ptr<QEBPCurve>()> &make) {
    QEBPlane *plane = IsAlive() ? sketch_plane_of(*this) : nullptr;
    // The copy is an argument, so it is complete before `_TakeHostCurve` runs; if making or
    // copying raises an error, the old shape has not been touched. `make` must not answer null, as
    // its result is dereferenced unchecked.
    return plane ? host_status([&] { _TakeHostCurve(plane->GetFactory()->CreateCopy(plane, *make())); })
                 : E_FAIL;
}

void QEBQZPCurve::Erase() {
    _TakeHostCurve(nullptr);
    // A bounded curve that outlives it has lost its shape.
    MarkForRebuild();
    QEBQZCurve::Erase();
}

HRESULT QEBQZPCurve::Create(QEBPCurve *curve) {
    return _TakeShape([&] {
        // Works on a clone, so that widening the limits below leaves the caller's curve alone. A
        // null `curve` gives a null clone, which the next line turns into a host error, and so
        // `curve` can be used after it.
        std::unique_ptr<QEBPCurve> copy = curve ? curve->Clone() : nullptr;
        host_require(copy != nullptr, "the curve cannot be copied");
        // Limits stay only if the sketch version and the curve both keep them; otherwise the clone
        // is opened to its widest range.
        if (!version_keeps_limits(GetModel()->GetSketchVersion()) || !curve->KeepsLimits())
            copy->SetLimits(copy->GetMaxLimits());
        return copy;
    });
}

int QEBQZPCurve::GetGeomType() const { return ClassifyPCurve(_host_curve); }

void QEBQZPCurve::ApplyTransfo(QEBQZMathTransformation &transformation) {
    if (!_host_curve || !Autorization(PROTECTION_FIXED))
        return;
    std::ignore = in_host_context([&] { _host_curve->Transform(to_host(transformation)); });
    ModifyAfter();
}

int QEBQZPCurve::GetSizeOfData() const { return 0; }

void QEBQZPCurve::GetData(double *) const {}

void QEBQZPCurve::PutData(const double *) {}

HRESULT QEBQZPCurve::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    if (!_host_curve)
        return E_FAIL;
    return make_result_geometry(
        plane, geometry, [&](QEBGeoFactory &factory) { return factory.CreateCopy(plane, *_host_curve); });
}

void QEBQZPCurve::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                      double *third) const {
    // There is no way to tell of a failure, and this runs inside the engine's callbacks: it gives the origin.
    QEBCrvEvaluation at;
    if (_host_curve)
        std::ignore = in_host_context([&] { at = _host_curve->Eval(param); });
    write_optional(at, point, first, second, third);
}

double QEBQZPCurve::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    QEBPointCurveDistance nearest;
    // Dereferences the host curve, but runs only after the null test below. Without a curve, or
    // when the search fails, the base class measures instead.
    const auto search = [&] { nearest = QEBNearestOnCurve(*_host_curve, {point.GetX(), point.GetY()}); };
    if (!_host_curve || !in_host_context(search))
        return QEBQZCurve::EvalDistance(point, param);
    param = nearest.parameter;
    return nearest.distance;
}

QEBQZMathBox QEBQZPCurve::GetBoundingBox_par(const double &from, const double &to) const {
    QEBSurLimits box;
    // The bounds may come in either order: from 5 to 2 is taken as the range 2 to 5.
    const QEBCrvLimits range = to < from ? QEBCrvLimits{to, from} : QEBCrvLimits{from, to};
    if (!_host_curve || !in_host_context([&] { box = QEBBoxOfCurve(*_host_curve, range); }))
        return {};
    // The order is both u bounds, then both v bounds, not corner by corner.
    return {box.low.u, box.high.u, box.low.v, box.high.v};
}

HRESULT QEBQZPCurve::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    // Without a host curve the outputs still get the default limits, together with E_FAIL.
    const QEBCrvLimits limits = _host_curve ? _host_curve->GetLimits() : QEBCrvLimits();
    *low = limits.low;
    *high = limits.high;
    return _host_curve ? S_OK : E_FAIL;
}

HRESULT QEBQZPCurve::GetParamAtLength(double from, double length, double *param) const {
    return host_param_at_length(_host_curve, from, length, param);
}

HRESULT QEBQZPCurve::GetLengthAtParam(double from, double to, double *length) const {
    return host_length(_host_curve, from, to, length);
}

double QEBQZPCurve::GetPeriod() const {
    double low = 0.0;
    double high = 0.0;
    // Extents of 2 to 5 give 3. The answer is 0 when there is no host curve, so callers can test
    // for a positive period.
    return FAILED(GetParamExtents(&low, &high)) ? 0.0 : high - low;
}

HRESULT QEBQZPCurve::GetNumberOfDiscontinuities(unsigned long *count) const {
    if (!count)
        return E_INVALIDARG;
    *count = 0;
    // Three arcs in a row have two joints between them; on a periodic curve the seam is a third.
    // The count was set to 0 beforehand, which is what stays if there is no curve.
    const auto count_joints = [&] {
        *count = arcs_within_limits(*_host_curve).count() - (IsPeriodic() ? 0 : 1);
    };
    return _host_curve && in_host_context(count_joints) ? S_OK : E_FAIL;
}

HRESULT QEBQZPCurve::GetDiscontinuityData(unsigned long index, int side, double *param, double *point,
                                          double *first, double *second) const {
    return host_joint(_host_curve, index, side, param, point, first, second);
}
