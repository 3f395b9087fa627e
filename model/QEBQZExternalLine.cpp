/*
 * Presents a line of the host as a sketch line. Create takes hold of the host object and copies
 * its origin and direction into the QEBQZLine base. Queries go to the host first and fall back on
 * that copy, so the object still answers when the host does not. GetExternalParam and
 * GetInternalParam bridge the two parameters wherever the base does the computing but the caller
 * expects the host's parameter.
 */
#include "model/QEBQZExternalLine.h"

#include "model/external_parameters.h"

using namespace sketch_solver;

QEBQZExternalLine::QEBQZExternalLine(const QEBQZObjectH &work_set) : QEBQZLine(work_set) {}

QEBQZExternalLine::~QEBQZExternalLine() = default;

const QEBQZType &QEBQZExternalLine::Type() const { return QEBQZExternalLine_Type; }

HRESULT QEBQZExternalLine::Create(IPQLine2D *line) {
    // Replaces the former host object even if the new one is null or this object is not alive;
    // GetLineData then fails, and that status is what Create returns.
    _host.hold(line && IsAlive() ? line->QueryInterface<IPQCurve2D>() : nullptr);
    double origin[2] = {}, direction[2] = {};
    const HRESULT status = GetLineData(origin, direction);
    // The old origin and direction are kept on failure. The notice is still needed, because the
    // queries no longer reach the former host object.
    if (FAILED(status))
        ModifyAfter();
    else
        SetLineData(origin, direction);
    // Success is always S_OK, even if the host answered with another success code.
    return FAILED(status) ? status : S_OK;
}

// Reads the host's present data and not the copy in the base, so the two can differ once the host
// has changed its line.
HRESULT QEBQZExternalLine::GetLineData(double origin[2], double direction[2]) const {
    return _host.ask_as<IPQLine2D>(E_FAIL, &IPQLine2D::GetLineData, origin, direction);
}

void QEBQZExternalLine::Erase() {
    // Lets go of the host before the base erases itself.
    _host.hold(nullptr);
    QEBQZLine::Erase();
}

// Converts in place, so the caller's array is both input and output. Without a usable host it
// stays unchanged, which fits the evaluator: it then takes its parameter as that of the plain
// line.
void QEBQZExternalLine::GetExternalParam(unsigned long count, double *params) const {
    if (_host.is_usable())
        to_host_parameters<QEBQZLine>(*this, count, params);
}

// The reverse of GetExternalParam, with the same rule for an unusable host. GetDiscretisation uses
// it to bring the caller's range into the parameter of the plain line.
void QEBQZExternalLine::GetInternalParam(unsigned long count, double *params) const {
    if (_host.is_usable())
        to_own_parameters<QEBQZLine>(*this, count, params);
}

void QEBQZExternalLine::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                            double *third) const {
    // The fallback writes the outputs only when the host has not evaluated the point, so one call
    // is answered by one source.
    if (!_host.evaluate(param, point, first, second, third))
        QEBQZLine::ParametricEvaluator(param, point, first, second, third);
}

double QEBQZExternalLine::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    // The distance comes from the copied line, not from the host. The base returns the foot in its
    // own parameter, so the conversion has to follow before param goes back to the caller.
    const double distance = QEBQZLine::EvalDistance(point, param);
    GetExternalParam(1, &param);
    return distance;
}

QEBQZMathBox QEBQZExternalLine::GetBoundingBox_par(const double &from, const double &to) const {
    // An answer from the host ignores from and to and may be larger than the part asked for; only
    // the plain line limits its box to that range.
    const std::optional<QEBQZMathBox> box = _host.box();
    return box ? *box : QEBQZLine::GetBoundingBox_par(from, to);
}

HRESULT QEBQZExternalLine::GetDiscretisation(const double &from, const double &to, const double &sag,
                                             int *count, double **params, double **points) const {
    // A copy is converted because the original range in the host's parameter is needed as well in
    // the call below. Unlike on a circle, the parameter of a line does not repeat, so the
    // converted limits need no correction by whole turns.
    double own[2] = {from, to};
    GetInternalParam(2, own);
    return discretise_external<QEBQZLine>(*this, own, {from, to}, sag, count, params, points);
}

// ==== Left to the host ====

HRESULT QEBQZExternalLine::GetParamExtents(double *low, double *high) const {
    // The host is asked first here and in the queries that follow. The fallback must name
    // QEBQZLine: an unqualified call would be dispatched to this override again.
    return or_else(_host.ask(&IPQCurve2D::GetParamExtents, low, high),
                   [&] { return QEBQZLine::GetParamExtents(low, high); });
}

// Lacking const, this does not override the const query of the base class, so the host's box is
// reached only through this class or one derived from it.
HRESULT QEBQZExternalLine::GetRangeBox(double low[2], double high[2]) {
    return or_else(_host.ask(&IPQCurve2D::GetRangeBox, low, high),
                   [&] { return QEBQZLine::GetRangeBox(low, high); });
}

HRESULT QEBQZExternalLine::GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                                           double *distances, double *params, unsigned long *flags) const {
    return or_else(
        _host.ask(&IPQCurve2D::GetParamAtPoint, count, points, initial, distances, params, flags),
        [&] { return own_feet<QEBQZLine>(*this, count, points, initial, distances, params, flags); });
}

HRESULT QEBQZExternalLine::GetPointAtParam(unsigned long count, const double *params, double *points) const {
    return or_else(_host.ask(&IPQCurve2D::GetPointAtParam, count, params, points),
                   [&] { return QEBQZLine::GetPointAtParam(count, params, points); });
}

HRESULT QEBQZExternalLine::GetTangent(unsigned long count, const double *params, double *tangents) const {
    return or_else(_host.ask(&IPQCurve2D::GetTangent, count, params, tangents),
                   [&] { return QEBQZLine::GetTangent(count, params, tangents); });
}

HRESULT QEBQZExternalLine::GetCurvature(unsigned long count, const double *params, double *normals,
                                        double *curvatures) const {
    return or_else(_host.ask(&IPQCurve2D::GetCurvature, count, params, normals, curvatures),
                   [&] { return QEBQZLine::GetCurvature(count, params, normals, curvatures); });
}

HRESULT QEBQZExternalLine::GetDerivatives(unsigned long count, const double *params, double *first,
                                          double *second, double *third) const {
    return or_else(_host.ask(&IPQCurve2D::GetDerivatives, count, params, first, second, third),
                   [&] { return QEBQZLine::GetDerivatives(count, params, first, second, third); });
}

HRESULT QEBQZExternalLine::GetParamAtLength(double from, double length, double *param) const {
    // Both from and the resulting param are in the host's parameter when the host answers.
    return or_else(_host.ask(&IPQCurve2D::GetParamAtLength, from, length, param),
                   [&] { return QEBQZLine::GetParamAtLength(from, length, param); });
}

HRESULT QEBQZExternalLine::GetLengthAtParam(double from, double to, double *length) const {
    return or_else(_host.ask(&IPQCurve2D::GetLengthAtParam, from, to, length),
                   [&] { return QEBQZLine::GetLengthAtParam(from, to, length); });
}

HRESULT QEBQZExternalLine::GetContinuity(unsigned long *continuity) const {
    return or_else(_host.ask(&IPQCurve2D::GetContinuity, continuity),
                   [&] { return QEBQZLine::GetContinuity(continuity); });
}

HRESULT QEBQZExternalLine::GetParamAnomaly(double anomaly[2], unsigned char *flag) const {
    // The same host query from which QEBQZExternalCurve takes its period; here the plain line
    // answers if the host does not.
    return or_else(_host.ask(&IPQCurve2D::GetParamAnomaly, anomaly, flag),
                   [&] { return QEBQZLine::GetParamAnomaly(anomaly, flag); });
}

HRESULT QEBQZExternalLine::GetGeometryForm(unsigned long *form) const {
    return or_else(_host.ask(&IPQCurve2D::GetGeometryForm, form),
                   [&] { return QEBQZLine::GetGeometryForm(form); });
}
