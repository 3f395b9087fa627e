/*
 * Holds a copy of a host curve between limits. Create either takes the curve over at once or
 * leaves it as a spare in _pair, which Regenerate later switches according to its mode.
 */
#include "model/QEBQZDatumCurveBd.h"

#include "host/plane_curves.h"

QEBQZDatumCurveBd::QEBQZDatumCurveBd(const QEBQZObjectH &work_set) : QEBQZPCurveBd(work_set) {
    _CreateSupport<QEBQZPCurve>(work_set);
}

QEBQZDatumCurveBd::~QEBQZDatumCurveBd() = default;

const QEBQZType &QEBQZDatumCurveBd::Type() const { return QEBQZDatumCurveBd_Type; }

HRESULT QEBQZDatumCurveBd::Create(QEBPCurve *curve, int prepare, const double *start, const double *end) {
    if (!curve)
        return E_INVALIDARG;
    if (prepare)
        return _pair.Prepare<QEBQZPCurve>([&](QEBQZPCurve &support) { return support.Create(curve); }, start,
                                          end);
    return _TakeWholeCurve(*curve);
}

int QEBQZDatumCurveBd::GetGeomType() const { return _PCurve().GetGeomType(); }

HRESULT QEBQZDatumCurveBd::Compute() { return S_FALSE; }

HRESULT QEBQZDatumCurveBd::Regenerate(sketch_solver::dimension_system *, int mode) {
    return _pair.Switch(mode);
}

void QEBQZDatumCurveBd::Erase() {
    // The base class does not know _pair, so the spare is dropped here before the curve itself is
    // erased.
    _pair.Switch(DROP_SPARE);
    QEBQZPCurveBd::Erase();
}
