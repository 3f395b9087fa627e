/*
 * Wraps a host curve of which the sketch keeps no geometry. Create stores the reference in _host,
 * and the queries pass through it, with their status returned as it comes. Since there is no copy
 * to fall back on, a missing host means a failure status, an empty default or no output at all.
 * Period and periodicity are both derived from the host's GetParamAnomaly.
 */
#include "model/QEBQZExternalCurve.h"

#include "host/math_values.h"

using namespace sketch_solver;

QEBQZExternalCurve::QEBQZExternalCurve(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

QEBQZExternalCurve::~QEBQZExternalCurve() = default;

const QEBQZType &QEBQZExternalCurve::Type() const { return QEBQZExternalCurve_Type; }

HRESULT QEBQZExternalCurve::Create(IPQCurve2D *curve) {
    // An erased curve refuses a new host, so that it does not pick up a reference again after
    // Erase has let go of it.
    if (!IsAlive())
        return E_FAIL;
    // Setting the curve that is already held does nothing and sends no notice. Null is accepted
    // like another curve and detaches the present one.
    if (!_host.holds(curve)) {
        _host.hold(curve);
        ModifyAfter();
    }
    return S_OK;
}

void QEBQZExternalCurve::Erase() {
    // The reference is given up before the base erases itself, so the host object is not kept by a
    // dead curve.
    _host.hold(nullptr);
    QEBQZCurve::Erase();
}

// The geometry belongs to the host, so a transformation of the sketch leaves it where it is.
void QEBQZExternalCurve::ApplyTransfo(QEBQZMathTransformation &) {}

// With a size of 0 there is nothing to save or restore, which is why GetData and PutData are empty
// and may not touch the buffer.
int QEBQZExternalCurve::GetSizeOfData() const { return 0; }

void QEBQZExternalCurve::GetData(double *) const {}

void QEBQZExternalCurve::PutData(const double *) {}

void QEBQZExternalCurve::ParametricEvaluator(const double &param, double *point, double *first,
                                             double *second, double *third) const {
    // Whether the host delivered is not reported here, so a caller that needs to know must
    // initialise its outputs beforehand.
    _host.evaluate(param, point, first, second, third);
}

QEBQZMathBox QEBQZExternalCurve::GetBoundingBox_par(const double &, const double &) const {
    // Without a box from the host the answer is a default-constructed one.
    return _host.box().value_or(QEBQZMathBox());
}

// Compares the size of the period, so a negative one counts as periodic too, while the 0 that
// stands for a failed query does not.
int QEBQZExternalCurve::IsPeriodic() const { return std::abs(GetPeriod()) > QEBEpsilon; }

double QEBQZExternalCurve::GetPeriod() const {
    double anomaly[2] = {};
    unsigned char flag = 0;
    // The first value of the anomaly is taken as the period. It starts at 0, so a host that
    // succeeds without writing it also yields 0.
    return FAILED(GetParamAnomaly(anomaly, &flag)) ? 0 : anomaly[0];
}

HRESULT QEBQZExternalCurve::GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                                            double *distances, double *params, unsigned long *flags) const {
    // The search in the base needs points of the curve, and without a usable host the evaluator
    // writes none, so the query stops here. With a usable host that merely has no answer, the
    // search can run on the host's evaluator.
    if (!_host.is_usable())
        return E_NOTIMPL;
    return or_else(
        _host.ask(&IPQCurve2D::GetParamAtPoint, count, points, initial, distances, params, flags),
        [&] { return QEBQZCurve::GetParamAtPoint(count, points, initial, distances, params, flags); });
}

HRESULT QEBQZExternalCurve::GetParamExtents(double *low, double *high) const {
    return _host.ask(&IPQCurve2D::GetParamExtents, low, high);
}

HRESULT QEBQZExternalCurve::GetRangeBox(double low[2], double high[2]) const {
    return _host.ask(&IPQCurve2D::GetRangeBox, low, high);
}

HRESULT QEBQZExternalCurve::GetPointAtParam(unsigned long count, const double *params, double *points) const {
    return _host.ask(&IPQCurve2D::GetPointAtParam, count, params, points);
}

HRESULT QEBQZExternalCurve::GetTangent(unsigned long count, const double *params, double *tangents) const {
    return _host.ask(&IPQCurve2D::GetTangent, count, params, tangents);
}

HRESULT QEBQZExternalCurve::GetCurvature(unsigned long count, const double *params, double *normals,
                                         double *curvatures) const {
    return _host.ask(&IPQCurve2D::GetCurvature, count, params, normals, curvatures);
}

HRESULT QEBQZExternalCurve::GetDerivatives(unsigned long count, const double *params, double *first,
                                           double *second, double *third) const {
    return _host.ask(&IPQCurve2D::GetDerivatives, count, params, first, second, third);
}

HRESULT QEBQZExternalCurve::GetParamAtLength(double from, double length, double *param) const {
    return _host.ask(&IPQCurve2D::GetParamAtLength, from, length, param);
}

HRESULT QEBQZExternalCurve::GetLengthAtParam(double from, double to, double *length) const {
    return _host.ask(&IPQCurve2D::GetLengthAtParam, from, to, length);
}

HRESULT QEBQZExternalCurve::GetContinuity(unsigned long *continuity) const {
    return _host.ask(&IPQCurve2D::GetContinuity, continuity);
}

HRESULT QEBQZExternalCurve::GetParamAnomaly(double anomaly[2], unsigned char *flag) const {
    return _host.ask(&IPQCurve2D::GetParamAnomaly, anomaly, flag);
}

HRESULT QEBQZExternalCurve::GetGeometryForm(unsigned long *form) const {
    return _host.ask(&IPQCurve2D::GetGeometryForm, form);
}
