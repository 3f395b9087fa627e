/*
 * Puts limits on a parabola support that it creates itself: reads go straight to the support, and
 * the status of each change is passed through the base's _SupportCreated or _Notified.
 */
#include "model/QEBQZParabolaBd.h"

QEBQZParabolaBd::QEBQZParabolaBd(const QEBQZObjectH &work_set) : QEBQZConicBd(work_set) {
    // _Parabola casts the support to this type without a check, so the support must be a
    // QEBQZParabola.
    _CreateSupport<QEBQZParabola>(work_set);
}

QEBQZParabolaBd::~QEBQZParabolaBd() = default;

const QEBQZType &QEBQZParabolaBd::Type() const { return QEBQZParabolaBd_Type; }

HRESULT QEBQZParabolaBd::Create(const QEBQZMathPoint &center, double focal,
                                const QEBQZMathDirection &direction) {
    return _SupportCreated(_Parabola().Create(center, focal, direction));
}

HRESULT QEBQZParabolaBd::Create(const QEBQZMathPoint &center, double focal, double start, double end,
                                const QEBQZMathDirection &direction) {
    // The support is changed first, while the argument is evaluated. The limits then go by
    // address; the overload above passes none.
    return _SupportCreated(_Parabola().Create(center, focal, direction), &start, &end);
}

double QEBQZParabolaBd::GetFocal() const { return _Parabola().GetFocal(); }

// The support refuses a focal parameter that is not positive, and that status is what _Notified
// receives.
HRESULT QEBQZParabolaBd::SetFocal(double focal) { return _Notified(_Parabola().SetFocal(focal)); }

HRESULT QEBQZParabolaBd::GetParabolaData(double center[2], double direction[2], double *focal) const {
    return _Parabola().GetParabolaData(center, direction, focal);
}

HRESULT QEBQZParabolaBd::SetParabolaData(const double center[2], const double direction[2], double focal) {
    return _Notified(_Parabola().SetParabolaData(center, direction, focal));
}
