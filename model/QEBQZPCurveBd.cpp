/*
 * Handles a bounded piece of a host curve. The support holds the shape, while this class holds the
 * two limits, `_start` and `_end`, and applies them when result geometry is made.
 * `_TakeWholeCurve` fills both from one curve, and evaluation is passed on to the support after
 * the parameter has been brought into its range.
 */
#include "model/QEBQZPCurveBd.h"

#include "model/QEBQZPCurve.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

// The range is empty until a curve is taken or limits are put.
QEBQZPCurveBd::QEBQZPCurveBd(const QEBQZObjectH &work_set) : QEBQZCurveBd(work_set) { _end = _start; }

QEBQZPCurveBd::~QEBQZPCurveBd() = default;

HRESULT QEBQZPCurveBd::_TakeWholeCurve(QEBPCurve &curve) {
    // The limits come from the caller's curve, because the support may widen its own copy. A curve
    // limited to 2 to 5 out of 0 to 10 can give a support of 0 to 10, while this piece runs from 2
    // to 5.
    const QEBCrvLimits limits = curve.GetLimits();
    // On failure the old limits stay, and no notice is sent.
    if (const HRESULT status = QEBQZPCurveH(_support)->Create(&curve); FAILED(status))
        return status;
    _start = limits.low;
    _end = limits.high;
    ModifyAfter();
    return S_OK;
}

int QEBQZPCurveBd::GetSizeOfData() const { return _LimitsSize; }

void QEBQZPCurveBd::GetData(double *data) const {
    if (data)
        _GetLimits(data);
}

void QEBQZPCurveBd::PutData(const double *data) {
    if (!data)
        return;
    _PutLimits(data);
    Compute();
    ModifyAfter();
}

HRESULT QEBQZPCurveBd::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    QEBCrvLimits limits;
    if (const HRESULT status = GetParamExtents(&limits.low, &limits.high); FAILED(status))
        return status;
    QEBGeometry *whole = nullptr;
    if (const HRESULT status = _support->GetResultGeometry(plane, whole); FAILED(status))
        return status;

    auto *curve = dynamic_cast<QEBPCurve *>(whole);
    // The geometry already lies in the plane's factory, so when it cannot be limited it has to be
    // removed again. `geometry` is written only on success.
    if (!curve || !in_host_context([&] { curve->SetLimits(limits); })) {
        plane->GetFactory()->Remove(whole);
        return E_FAIL;
    }
    geometry = curve;
    return S_OK;
}

void QEBQZPCurveBd::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                        double *third) const {
    double low = 0, high = 0;
    const bool is_beyond = SUCCEEDED(_support->GetParamExtents(&low, &high)) && (param < low || param > high);
    // On a closed support a parameter beyond the extents is wrapped: over 10 to 20, 23 lies 13
    // past the low end, which wraps to 3 and gives 13. On an open support it goes through
    // unchanged.
    const double within = is_beyond && low < high && _support->IsClosed()
                              ? low + sketch_solver::within_period(param - low, high - low)
                              : param;
    _support->ParametricEvaluator(within, point, first, second, third);
}

// Being closed is not enough: a curve without a positive period has no width to wrap by.
int QEBQZPCurveBd::IsPeriodic() const { return IsClosed() && GetPeriod() > 0.0; }

HRESULT QEBQZPCurveBd::SetBegin(const QEBQZMathPoint &point) { return _MoveLimit(_start, point); }

HRESULT QEBQZPCurveBd::SetEnd(const QEBQZMathPoint &point) { return _MoveLimit(_end, point); }
