/*
 * Presents a hyperbola arc by forwarding to the QEBQZHyperbola that supports it. Reads go straight
 * through, while results of creation pass through _SupportCreated and those of later changes
 * through _Notified. The shape lives in the support alone, so there is no second copy of the radii
 * to keep in step.
 */
#include "model/QEBQZHyperbolaBd.h"

QEBQZHyperbolaBd::QEBQZHyperbolaBd(const QEBQZObjectH &work_set) : QEBQZConicBd(work_set) {
    // The support must exist from the start and be of this type, because _Hyperbola dereferences
    // and casts it without a check.
    _CreateSupport<QEBQZHyperbola>(work_set);
}

QEBQZHyperbolaBd::~QEBQZHyperbolaBd() = default;

const QEBQZType &QEBQZHyperbolaBd::Type() const { return QEBQZHyperbolaBd_Type; }

HRESULT QEBQZHyperbolaBd::Create(const QEBQZMathPoint &center, double radius, double imaginary_radius,
                                 const QEBQZMathDirection &direction) {
    return _SupportCreated(_Hyperbola().Create(center, radius, imaginary_radius, direction));
}

HRESULT QEBQZHyperbolaBd::Create(const QEBQZMathPoint &center, double radius, double imaginary_radius,
                                 double start, double end, const QEBQZMathDirection &direction) {
    // The limits travel as optional pointers, and the overload without limits leaves them out.
    // They point to this call's own parameters, so they are valid just until it returns.
    return _SupportCreated(_Hyperbola().Create(center, radius, imaginary_radius, direction), &start, &end);
}

double QEBQZHyperbolaBd::GetRadius() const { return _Hyperbola().GetRadius(); }

double QEBQZHyperbolaBd::GetImagRadius() const { return _Hyperbola().GetImagRadius(); }

// The argument is evaluated first, so the support already has its new radius, or has refused it,
// when _Notified runs.
HRESULT QEBQZHyperbolaBd::SetRadius(double radius) { return _Notified(_Hyperbola().SetRadius(radius)); }

HRESULT QEBQZHyperbolaBd::SetImagRadius(double imaginary_radius) {
    return _Notified(_Hyperbola().SetImagRadius(imaginary_radius));
}

HRESULT QEBQZHyperbolaBd::GetHyperbolaData(double center[2], double direction[2], double *radius,
                                           double *imaginary_radius) const {
    return _Hyperbola().GetHyperbolaData(center, direction, radius, imaginary_radius);
}

HRESULT QEBQZHyperbolaBd::SetHyperbolaData(const double center[2], const double direction[2], double radius,
                                           double imaginary_radius) {
    return _Notified(_Hyperbola().SetHyperbolaData(center, direction, radius, imaginary_radius));
}
