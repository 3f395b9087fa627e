/*
 * Presents a circle of the host as a sketch circle. Create takes hold of the host object and
 * copies its centre and radius into the QEBQZCircle base; later queries go to the host first and
 * fall back on that copy. Callers work in the host's parameter, whereas the base works in its own
 * angle, so results computed by the base for distance and discretisation have to be converted
 * between the two.
 */
#include "model/QEBQZExternalCircle.h"

#include "model/curve_arithmetic.h"
#include "model/external_parameters.h"

using namespace sketch_solver;

QEBQZExternalCircle::QEBQZExternalCircle(const QEBQZObjectH &work_set) : QEBQZCircle(work_set) {}

QEBQZExternalCircle::~QEBQZExternalCircle() = default;

const QEBQZType &QEBQZExternalCircle::Type() const { return QEBQZExternalCircle_Type; }

HRESULT QEBQZExternalCircle::Create(IPQCircle2D *circle) {
    // The former host object is let go even when the new one is null or this object is no longer
    // alive. GetCircleData then finds nothing usable and Create answers with its failure.
    _host.hold(circle && IsAlive() ? circle->QueryInterface<IPQCurve2D>() : nullptr);
    double center[2] = {}, radius = 0;
    const HRESULT status = GetCircleData(center, &radius);
    // On failure there is nothing to copy, so the old centre and radius stay and only the notice
    // is sent, because the host behind the queries has changed.
    if (FAILED(status))
        ModifyAfter();
    else
        SetCircleData(center, radius);
    // Another success code from the host, such as S_FALSE, is flattened to S_OK.
    return FAILED(status) ? status : S_OK;
}

// Asks the held object through its circle interface, so the answer is the host's present data,
// which may differ from the copy made by Create.
HRESULT QEBQZExternalCircle::GetCircleData(double center[2], double *radius) const {
    return _host.ask_as<IPQCircle2D>(E_FAIL, &IPQCircle2D::GetCircleData, center, radius);
}

// Lets go of the host before the base erases itself.
void QEBQZExternalCircle::Erase() {
    _host.hold(nullptr);
    QEBQZCircle::Erase();
}

// Without a usable host the values are left untouched: the evaluator then falls back on the plain
// circle, so its own angle is the parameter in use.
void QEBQZExternalCircle::GetExternalParam(unsigned long count, double *params) const {
    if (_host.is_usable())
        to_host_parameters<QEBQZCircle>(*this, count, params);
}

void QEBQZExternalCircle::GetInternalParam(unsigned long count, double *params) const {
    if (_host.is_usable())
        to_own_parameters<QEBQZCircle>(*this, count, params);
}

void QEBQZExternalCircle::ParametricEvaluator(const double &param, double *point, double *first,
                                              double *second, double *third) const {
    // The host reads param as its own parameter; the plain circle is evaluated only if the host
    // did not deliver.
    if (!_host.evaluate(param, point, first, second, third))
        QEBQZCircle::ParametricEvaluator(param, point, first, second, third);
}

double QEBQZExternalCircle::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    // The base measures on the copied circle and returns its own angle, which must be converted
    // before the caller can pass it to the other queries.
    const double distance = QEBQZCircle::EvalDistance(point, param);
    GetExternalParam(1, &param);
    return distance;
}

QEBQZMathBox QEBQZExternalCircle::GetBoundingBox_par(const double &from, const double &to) const {
    // The host's box covers its whole curve, so from and to count only in the fallback.
    const std::optional<QEBQZMathBox> box = _host.box();
    return box ? *box : QEBQZCircle::GetBoundingBox_par(from, to);
}

HRESULT QEBQZExternalCircle::GetDiscretisation(const double &from, const double &to, const double &sag,
                                               int *count, double **params, double **points) const {
    double own[2] = {from, to};
    GetInternalParam(2, own);
    // The angles are known up to whole turns; they must run the way of the host's parameter.
    if (_host.is_usable() && std::abs(to - from) > QEBEpsg) {
        // Host parameters 0 to 1 at own angles 5 and 1 differ by -4, which within one turn is a
        // sweep of about 2.28, so the end moves to about 7.28. Running from 1 to 0 instead starts
        // at angle 1 and ends at about -1.28, the same arc backwards.
        const double sense = to < from ? -1 : 1, sweep = within_turn(sense * (own[1] - own[0]));
        // Different host parameters at the same angle mean a full turn, not an empty arc. A range
        // that is empty in the host's parameter does not get here and stays empty.
        own[1] = own[0] + sense * (sweep < QEBEpsg ? QEB2PI : sweep);
    }
    // Both ranges are handed over: the angles for the plain circle and the matching range in the
    // host's parameter.
    return discretise_external<QEBQZCircle>(*this, own, {from, to}, sag, count, params, points);
}

// ==== Left to the host ====

HRESULT QEBQZExternalCircle::GetParamExtents(double *low, double *high) const {
    // The pattern of the queries below: the host is asked first, and the fallback names
    // QEBQZCircle explicitly, since an unqualified call would come back to this override.
    return or_else(_host.ask(&IPQCurve2D::GetParamExtents, low, high),
                   [&] { return QEBQZCircle::GetParamExtents(low, high); });
}

// Not const, so this is a separate function from the const GetRangeBox that QEBQZExternalCurve
// overrides.
HRESULT QEBQZExternalCircle::GetRangeBox(double low[2], double high[2]) {
    return or_else(_host.ask(&IPQCurve2D::GetRangeBox, low, high),
                   [&] { return QEBQZCircle::GetRangeBox(low, high); });
}

HRESULT QEBQZExternalCircle::GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                                             double *distances, double *params, unsigned long *flags) const {
    return or_else(
        _host.ask(&IPQCurve2D::GetParamAtPoint, count, points, initial, distances, params, flags),
        [&] { return own_feet<QEBQZCircle>(*this, count, points, initial, distances, params, flags); });
}

HRESULT QEBQZExternalCircle::GetPointAtParam(unsigned long count, const double *params,
                                             double *points) const {
    return or_else(_host.ask(&IPQCurve2D::GetPointAtParam, count, params, points),
                   [&] { return QEBQZCircle::GetPointAtParam(count, params, points); });
}

HRESULT QEBQZExternalCircle::GetTangent(unsigned long count, const double *params, double *tangents) const {
    return or_else(_host.ask(&IPQCurve2D::GetTangent, count, params, tangents),
                   [&] { return QEBQZCircle::GetTangent(count, params, tangents); });
}

HRESULT QEBQZExternalCircle::GetCurvature(unsigned long count, const double *params, double *normals,
                                          double *curvatures) const {
    return or_else(_host.ask(&IPQCurve2D::GetCurvature, count, params, normals, curvatures),
                   [&] { return QEBQZCircle::GetCurvature(count, params, normals, curvatures); });
}

HRESULT QEBQZExternalCircle::GetDerivatives(unsigned long count, const double *params, double *first,
                                            double *second, double *third) const {
    return or_else(_host.ask(&IPQCurve2D::GetDerivatives, count, params, first, second, third),
                   [&] { return QEBQZCircle::GetDerivatives(count, params, first, second, third); });
}

HRESULT QEBQZExternalCircle::GetParamAtLength(double from, double length, double *param) const {
    return or_else(_host.ask(&IPQCurve2D::GetParamAtLength, from, length, param),
                   [&] { return QEBQZCircle::GetParamAtLength(from, length, param); });
}

HRESULT QEBQZExternalCircle::GetLengthAtParam(double from, double to, double *length) const {
    return or_else(_host.ask(&IPQCurve2D::GetLengthAtParam, from, to, length),
                   [&] { return QEBQZCircle::GetLengthAtParam(from, to, length); });
}

HRESULT QEBQZExternalCircle::GetContinuity(unsigned long *continuity) const {
    return or_else(_host.ask(&IPQCurve2D::GetContinuity, continuity),
                   [&] { return QEBQZCircle::GetContinuity(continuity); });
}

HRESULT QEBQZExternalCircle::GetParamAnomaly(double anomaly[2], unsigned char *flag) const {
    return or_else(_host.ask(&IPQCurve2D::GetParamAnomaly, anomaly, flag),
                   [&] { return QEBQZCircle::GetParamAnomaly(anomaly, flag); });
}

HRESULT QEBQZExternalCircle::GetGeometryForm(unsigned long *form) const {
    return or_else(_host.ask(&IPQCurve2D::GetGeometryForm, form),
                   [&] { return QEBQZCircle::GetGeometryForm(form); });
}
