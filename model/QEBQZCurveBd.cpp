/*
 * Bounds a support curve by two parameters and passes most questions about shape on to that
 * support. The limits are kept as parameters, not points, so the ends are evaluated afresh
 * whenever they are asked for. A start above the end means that the curve runs against its
 * support; ModifyAfter derives this sense from the two limits, which is why the limit setters
 * finish with it. The constructor sets no support and most methods use it untested, so it must be
 * in place before they are called.
 */
#include "model/QEBQZCurveBd.h"

#include "host/curve_measures.h"
#include "model/QEBQZTolerance.h"
#include "model/curve_arithmetic.h"
#include "model/geometry_diagnostic.h"
#include "model/host_view.h"

using namespace sketch_solver;

QEBQZCurveBd::QEBQZCurveBd(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

QEBQZCurveBd::~QEBQZCurveBd() = default;

// ==== Limits ====

QEBQZMathPoint QEBQZCurveBd::GetBegin() const { return PointAt(_start); }

QEBQZMathPoint QEBQZCurveBd::GetEnd() const { return PointAt(_end); }

HRESULT QEBQZCurveBd::GetEndPoints(double begin[2], double end[2]) const {
    ParametricEvaluator(_start, begin, nullptr, nullptr, nullptr);
    ParametricEvaluator(_end, end, nullptr, nullptr, nullptr);
    return S_OK;
}

QEBQZMathDirection QEBQZCurveBd::EvalTangentBegin() const { return _TangentAt(_start); }

QEBQZMathDirection QEBQZCurveBd::EvalTangentEnd() const { return _TangentAt(_end); }

QEBQZMathDirection QEBQZCurveBd::_TangentAt(double param) const {
    double derivative[2];
    ParametricEvaluator(param, nullptr, derivative, nullptr, nullptr);
    const QEBQZMathDirection tangent(derivative);
    // The tangent points from start to end. With limits 5 and 2, a derivative along (1, 0) gives
    // the tangent (-1, 0).
    return _sense < 0 ? -tangent : tangent;
}

HRESULT QEBQZCurveBd::SetBegin(const QEBQZMathPoint &point) { return _ProjectLimit(_start, point); }

HRESULT QEBQZCurveBd::SetEnd(const QEBQZMathPoint &point) { return _ProjectLimit(_end, point); }

bool QEBQZCurveBd::_IsAt(double limit, const QEBQZMathPoint &point) const {
    return PointAt(limit).SquareDistanceTo(point) <= QEBQZTolerance::GetSolverResolution2();
}

HRESULT QEBQZCurveBd::_ProjectLimit(double &limit, const QEBQZMathPoint &point) {
    // A point that is already at the limit changes nothing: the parameter keeps its exact value
    // and ModifyAfter is not called.
    if (_IsAt(limit, point))
        return S_OK;
    // The search writes straight into the limit. It therefore moves to the nearest point of the
    // support even when the answer is S_FALSE because the point lies off the curve.
    const double distance = _support->EvalDistance(point, limit);
    ModifyAfter();
    return distance <= QEBQZTolerance::GetResolution() ? S_OK : S_FALSE;
}

HRESULT QEBQZCurveBd::_MoveLimit(double &limit, const QEBQZMathPoint &point) {
    if (_IsAt(limit, point))
        return S_OK;
    double coordinates[2];
    point.GetCoord(coordinates);
    double param = limit;
    const auto finds_point = [&](const double *initial) {
        double distance = 0;
        // Each attempt begins again from the old limit, so that a first search that failed leaves
        // nothing behind.
        param = limit;
        return _support->GetParamAtPoint(1, coordinates, initial, &distance, &param, nullptr) == S_OK &&
               distance <= QEBQZTolerance::GetResolution();
    };
    // The search from the old limit comes first, to stay on the same stretch where the curve
    // passes the point more than once. The search without a start is made only if that one misses.
    const bool is_on_curve = finds_point(&limit) || finds_point(nullptr);
    // After two misses this is what the second search left, and S_FALSE tells the caller that the
    // point is not on the curve.
    limit = param;
    ModifyAfter();
    return is_on_curve ? S_OK : S_FALSE;
}

HRESULT QEBQZCurveBd::_FollowSupport(ShapeKind kind, const std::function<HRESULT()> &reshape) {
    // Has to be read before `reshape` runs, as it is the only record of which limits lay at an end
    // of the support.
    const std::optional<QEBCrvLimits> before = extents_of(*_support.Get());
    const HRESULT status = reshape();
    const std::optional<QEBCrvLimits> after = extents_of(*_support.Get());
    // Without a new shape, or without extents to follow, both limits stay as they are.
    if (FAILED(status) || !after)
        return status;
    const auto follow = [&](double &limit, double QEBCrvLimits::*end) {
        // A limit at an end of the support stays attached to that end: when 0..10 becomes 0..12,
        // limits 3 and 10 become 3 and 12. If the old extents are unknown, both limits go to the
        // ends.
        if (!before || std::abs(limit - *before.*end) < QEBEpsg)
            limit = *after.*end;
        else if (kind == Final)
            limit = std::clamp(limit, after->low, after->high);
    };
    // On a curve that runs against its support, the start belongs to the high end and the end to
    // the low one.
    follow(_start, _sense > 0 ? &QEBCrvLimits::low : &QEBCrvLimits::high);
    follow(_end, _sense > 0 ? &QEBCrvLimits::high : &QEBCrvLimits::low);
    return status;
}

void QEBQZCurveBd::SuppressBegin() {
    // Preset to the present limits, so that a support that writes no extents leaves the start
    // where it is.
    double low = _start, high = _end;
    _support->GetParamExtents(&low, &high);
    SetStartParam(low);
}

void QEBQZCurveBd::SuppressEnd() {
    double low = _start, high = _end;
    _support->GetParamExtents(&low, &high);
    SetEndParam(high);
}

double QEBQZCurveBd::GetStartParam() const { return _start; }

double QEBQZCurveBd::GetEndParam() const { return _end; }

// The sense may change with it: with the end at 5, moving the start from 2 to 7 turns the curve
// round.
void QEBQZCurveBd::SetStartParam(const double &param) {
    _start = param;
    ModifyAfter();
}

void QEBQZCurveBd::SetEndParam(const double &param) {
    _end = param;
    ModifyAfter();
}

int QEBQZCurveBd::GetSense() const { return _sense; }

void QEBQZCurveBd::SetSense(int sense) {
    _sense = sense < 1 ? -1 : 1;
    ModifyAfter();
}

double QEBQZCurveBd::_DistanceToEnds(const QEBQZMathPoint &point, double begin_param, double end_param,
                                     double &param) const {
    const double to_begin = point.SquareDistanceTo(GetBegin());
    const double to_end = point.SquareDistanceTo(GetEnd());
    // The caller chooses which parameter stands for each end. When both are equally near, the
    // beginning wins.
    param = to_end < to_begin ? end_param : begin_param;
    return distance_from_square(std::min(to_begin, to_end));
}

// ==== As a curve ====

QEBQZCurveH QEBQZCurveBd::GetSupport() const { return _support; }

// Answers in rising order whatever the sense, so limits 5 and 2 give 2 and 5.
HRESULT QEBQZCurveBd::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    *low = _sense < 0 ? _end : _start;
    *high = _sense < 0 ? _start : _end;
    return S_OK;
}

double QEBQZCurveBd::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    QEBPointCurveDistance nearest;
    // Searches between the limits of this curve, unlike the limit setters, which ask the support
    // and may land outside them. Without extents, `nearest` keeps its initial values.
    if (const std::optional<QEBCrvLimits> extents = extents_of(*this))
        std::ignore = in_host_context(
            [&] { nearest = QEBNearestOnCurve(host_view(*this, *extents).range(), to_host(point)); });
    param = nearest.parameter;
    return distance_from_square(nearest.distance * nearest.distance);
}

HRESULT QEBQZCurveBd::GetTangent(unsigned long count, const double *params, double *tangents) const {
    // Invalid arguments also come out as E_FAIL here, and the signs are then not touched.
    if (QEBQZCurve::GetTangent(count, params, tangents) != S_OK)
        return E_FAIL;
    for (unsigned long i = 0; i < 2 * count; ++i)
        tangents[i] *= _sense;
    return S_OK;
}

HRESULT QEBQZCurveBd::GetParamAnomaly(double anomaly[2], unsigned char *flag) const {
    const HRESULT status = _support->GetParamAnomaly(anomaly, flag);
    // Compares the parameters and not the points, so limits one period apart do not count as
    // coinciding.
    if (SUCCEEDED(status) && flag)
        *flag = std::abs(_end - _start) < _GetTolAngle();
    return status;
}

void QEBQZCurveBd::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                       double *third) const {
    // Derivatives follow the parameter of the support, whatever the sense; the tangent methods
    // apply the sense themselves.
    _support->ParametricEvaluator(param, point, first, second, third);
}

QEBQZMathBox QEBQZCurveBd::GetBoundingBox_par(const double &from, const double &to) const {
    return _support->GetBoundingBox_par(from, to);
}

HRESULT QEBQZCurveBd::GetParamAtLength(double from, double length, double *param) const {
    return _support->GetParamAtLength(from, length, param);
}

HRESULT QEBQZCurveBd::GetLengthAtParam(double from, double to, double *length) const {
    return _support->GetLengthAtParam(from, to, length);
}

int QEBQZCurveBd::IsPeriodic() const { return _support->IsPeriodic(); }

double QEBQZCurveBd::GetPeriod() const { return _support->GetPeriod(); }

HRESULT QEBQZCurveBd::GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                                        double **params, double **points) const {
    // The range is not cut to the limits of this curve; a caller who wants just the bounded part
    // passes its extents.
    return _support->GetDiscretisation(from, to, sag, count, params, points);
}

HRESULT QEBQZCurveBd::GetNumberOfDiscontinuities(unsigned long *count) const {
    return _support->GetNumberOfDiscontinuities(count);
}

HRESULT QEBQZCurveBd::GetDiscontinuityData(unsigned long index, int side, double *param, double *point,
                                           double *first, double *second) const {
    return _support->GetDiscontinuityData(index, side, param, point, first, second);
}

// ==== As a geometry ====

void QEBQZCurveBd::ApplyTransfo(QEBQZMathTransformation &transformation) {
    // Tested before anything moves, so that a fixed curve refuses as a whole and its limits keep
    // matching its support.
    if (!Autorization(PROTECTION_FIXED))
        return;
    _support->ApplyTransfo(transformation);
    // Comes after the support has moved, because the limits are parameters on it.
    _TransformLimits(transformation);
    ModifyAfter();
}

int QEBQZCurveBd::GetSizeOfData() const { return _support->GetSizeOfData() + _LimitsSize; }

void QEBQZCurveBd::GetData(double *data) const {
    if (!data)
        return;
    _support->GetData(data);
    // The limits follow directly after the support's own numbers, and PutData reads them back from
    // the same place.
    _GetLimits(data + _support->GetSizeOfData());
}

void QEBQZCurveBd::PutData(const double *data) {
    if (!data)
        return;
    // The support is restored first, so that it already has its new shape when _PutLimits calls
    // ModifyAfter.
    _support->PutData(data);
    _PutLimits(data + _support->GetSizeOfData());
}

void QEBQZCurveBd::_GetLimits(double *data) const {
    // The order start, end, sense is shared with _PutLimits; both have to change together.
    data[0] = _start;
    data[1] = _end;
    data[2] = _sense;
}

void QEBQZCurveBd::_PutLimits(const double *data) {
    _start = data[0];
    _end = data[1];
    _sense = data[2] < 0 ? -1 : 1;
    ModifyAfter();
}

HRESULT QEBQZCurveBd::GetUnderDefinedStatus(unsigned long *status) const {
    return answer_freedoms(GetDiagnostic(), _freedoms, status);
}

HRESULT QEBQZCurveBd::SetUnderDefinedStatus(unsigned long status) {
    // A fixed curve keeps its old freedoms, and the caller still gets S_OK.
    if (Autorization(PROTECTION_FIXED))
        _freedoms = status;
    return S_OK;
}

void QEBQZCurveBd::RemoveNode(sketch_solver::dimension_system *engine) { _RemoveNode(engine); }

void *QEBQZCurveBd::UpdateNode(sketch_solver::dimension_system *engine) { return _UpdateNode(engine); }

void QEBQZCurveBd::UpdateDiagnostic(sketch_solver::dimension_system *engine) { _UpdateDiagnostic(engine); }

// The handle stays: an erased curve still answers whoever holds it.
void QEBQZCurveBd::Erase() {
    // The support is released from protection and erased before the curve itself; a curve that
    // never got a support skips this.
    if (!_support.IsNull()) {
        _support->SetProtection(0);
        _support.Erase();
    }
    QEBQZCurve::Erase();
}

void QEBQZCurveBd::ModifyAfter() {
    // Equal limits count as running with the support. Set before the inherited call, so that
    // whatever this leads to sees the new sense.
    _sense = _start <= _end ? 1 : -1;
    QEBQZCurve::ModifyAfter();
}
