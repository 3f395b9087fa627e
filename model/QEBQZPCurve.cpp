#include "model/QEBQZPCurve.h"

#include "host/curve_measures.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "model/host_curves.h"

#include <algorithm>
#include <tuple>

namespace {

bool version_keeps_limits(int sketch_version) { return sketch_version >= 900 && sketch_version <= 999; }

void write(QEBMathVector2D value, double *output) {
    if (!output)
        return;
    output[0] = value.u;
    output[1] = value.v;
}

/// The arcs that lie within the limits of a curve.
struct arc_range {
    explicit arc_range(const QEBPCurve &curve)
        : first(curve.GetArcAfter(curve.GetLimits().low)),
          last(std::max(first, curve.GetArcBefore(curve.GetLimits().high))) {}

    unsigned long count() const { return static_cast<unsigned long>(last - first + 1); }

    int first;
    int last;
};

} // namespace

QEBQZPCurve::QEBQZPCurve(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

// Only an element of a model can have a host curve, and such a one is erased before it is deleted.
QEBQZPCurve::~QEBQZPCurve() = default;

const QEBQZType &QEBQZPCurve::Type() const { return QEBQZPCurve_Type; }

void QEBQZPCurve::_TakeHostCurve(QEBPCurve *curve) {
    if (_host_curve)
        _host_curve->GetFactory()->Remove(_host_curve);
    _host_curve = curve;
}

void QEBQZPCurve::Erase() {
    _TakeHostCurve(nullptr);
    QEBQZCurve::Erase();
}

HRESULT QEBQZPCurve::Create(QEBPCurve *curve) {
    const QEBQZModelH model = GetModel();
    if (!curve || !IsAlive() || model.IsNull())
        return E_FAIL;
    QEBPlane *plane = nullptr;
    QEBGeoFactory *factory = model->GetGeoFactory(plane);
    if (!factory || !plane)
        return E_FAIL;

    QEBPCurve *copy = nullptr;
    const bool copied = in_host_context([&] {
        copy = factory->CreateCopy(plane, *curve);
        if (!version_keeps_limits(model->GetSketchVersion()) || !curve->KeepsLimits())
            copy->SetLimits(copy->GetMaxLimits());
    });
    if (!copied) {
        factory->Remove(copy);
        return E_FAIL;
    }
    _TakeHostCurve(copy);
    return S_OK;
}

int QEBQZPCurve::GetGeomType() const { return ClassifyPCurve(_host_curve); }

void QEBQZPCurve::ApplyTransfo(QEBQZMathTransformation &transformation) {
    if (!_host_curve || !Autorization(PROTECTION_FIXED))
        return;
    double coefficients[6];
    transformation.GetCoef(coefficients);
    const auto [a11, a21, a12, a22, tx, ty] = coefficients;
    const QEBMathTransformation2D map{{a11, a21}, {a12, a22}, {tx, ty}};
    std::ignore = in_host_context([&] { _host_curve->Transform(map); });
    ModifyAfter();
}

int QEBQZPCurve::GetSizeOfData() const { return 0; }

void QEBQZPCurve::GetData(double *) const {}

void QEBQZPCurve::PutData(const double *) {}

HRESULT QEBQZPCurve::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    if (!_host_curve)
        return E_FAIL;
    return sketch_solver::make_result_geometry(
        plane, geometry, [&](QEBGeoFactory &factory) { return factory.CreateCopy(plane, *_host_curve); });
}

void QEBQZPCurve::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                      double *third) const {
    // There is no way to tell of a failure, and this runs inside the engine's callbacks: it gives the origin.
    QEBCrvEvaluation at;
    if (_host_curve)
        std::ignore = in_host_context([&] { at = _host_curve->Eval(param); });
    write(at.point, point);
    write(at.first, first);
    write(at.second, second);
    write(at.third, third);
}

double QEBQZPCurve::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    QEBPointCurveDistance nearest;
    const auto search = [&] { nearest = QEBNearestOnCurve(*_host_curve, {point.GetX(), point.GetY()}); };
    if (!_host_curve || !in_host_context(search))
        return QEBQZCurve::EvalDistance(point, param);
    param = nearest.parameter;
    return nearest.distance;
}

QEBQZMathBox QEBQZPCurve::GetBoundingBox_par(const double &from, const double &to) const {
    QEBSurLimits box;
    const QEBCrvLimits range = to < from ? QEBCrvLimits{to, from} : QEBCrvLimits{from, to};
    if (!_host_curve || !in_host_context([&] { box = QEBBoxOfCurve(*_host_curve, range); }))
        return {};
    return {box.low.u, box.high.u, box.low.v, box.high.v};
}

HRESULT QEBQZPCurve::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    const QEBCrvLimits limits = _host_curve ? _host_curve->GetLimits() : QEBCrvLimits();
    *low = limits.low;
    *high = limits.high;
    return _host_curve ? S_OK : E_FAIL;
}

HRESULT QEBQZPCurve::GetParamAtLength(double from, double length, double *param) const {
    return sketch_solver::host_param_at_length(_host_curve, from, length, param);
}

HRESULT QEBQZPCurve::GetLengthAtParam(double from, double to, double *length) const {
    return sketch_solver::host_length(_host_curve, from, to, length);
}

double QEBQZPCurve::GetPeriod() const {
    double low = 0.0;
    double high = 0.0;
    return FAILED(GetParamExtents(&low, &high)) ? 0.0 : high - low;
}

HRESULT QEBQZPCurve::GetNumberOfDiscontinuities(unsigned long *count) const {
    if (!count)
        return E_INVALIDARG;
    *count = 0;
    const auto count_joints = [&] { *count = arc_range(*_host_curve).count() - (IsPeriodic() ? 0 : 1); };
    return _host_curve && in_host_context(count_joints) ? S_OK : E_FAIL;
}

HRESULT QEBQZPCurve::GetDiscontinuityData(unsigned long index, int side, double *param, double *point,
                                          double *first, double *second) const {
    if (!_host_curve)
        return E_FAIL;
    if (index == 0)
        return E_INVALIDARG;

    const auto evaluate = [&] {
        // The joint lies between the arc of this number and the next; after the last arc comes the first.
        const arc_range arcs(*_host_curve);
        const unsigned long offset = side ? index : index - 1;
        const int arc = offset < arcs.count() ? arcs.first + static_cast<int>(offset) : arcs.first;
        const QEBCrvLimits limits = _host_curve->GetArcLimits(arc);
        const double joint = side ? limits.low : limits.high;

        // On that arc, since the parameter alone does not say which side of a corner is meant.
        const QEBCrvEvaluation at = _host_curve->EvalOnArc(arc, joint);
        write(at.point, point);
        write(at.first, first);
        write(at.second, second);
        if (param)
            *param = joint;
    };
    return in_host_context(evaluate) ? S_OK : E_FAIL;
}
