/*
 * Counts the references to host objects and supplies the default answers of a host curve. An
 * object starts with its maker's reference; a `QEBBaseUnknown_var` adds one when it takes the
 * object and gives it back when it dies, and the last release deletes the object. The curve
 * queries answer E_NOTIMPL and leave their output arguments untouched, so a caller must look at
 * the result before reading them.
 */
#include "host/sketch_interfaces.h"

#include "host/errors.h"

QEBBaseUnknown::~QEBBaseUnknown() = default;

// The object must come from `new`, and whoever gives up a reference must not touch it afterwards.
void QEBBaseUnknown::Release() {
    if (--_references == 0)
        delete this;
}

// Does not take over the caller's reference: a new object handed in counts two, and its maker
// still has to release one.
QEBBaseUnknown_var::QEBBaseUnknown_var(QEBBaseUnknown *object) : _object(object) {
    if (_object)
        _object->AddRef();
}

QEBBaseUnknown_var::~QEBBaseUnknown_var() {
    if (_object)
        _object->Release();
}

QEBBaseUnknown *QEBBaseUnknown_var::operator->() const {
    if (!_object)
        ThrowErrorNullVar();
    return _object;
}

void QEBBaseUnknown_var::ThrowErrorNullVar() const { throw QEBError("no object is held"); }

QEBISpecObject::~QEBISpecObject() = default;

QEBIGeometryOwner::~QEBIGeometryOwner() = default;

HRESULT IPQCurve2D::GetParamExtents(double *, double *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetRangeBox(double *, double *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetParamAtPoint(unsigned long, const double *, const double *, double *, double *,
                                    unsigned long *) const {
    return E_NOTIMPL;
}
HRESULT IPQCurve2D::GetPointAtParam(unsigned long, const double *, double *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetTangent(unsigned long, const double *, double *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetCurvature(unsigned long, const double *, double *, double *) const {
    return E_NOTIMPL;
}
HRESULT IPQCurve2D::GetDerivatives(unsigned long, const double *, double *, double *, double *) const {
    return E_NOTIMPL;
}
HRESULT IPQCurve2D::GetParamAtLength(double, double, double *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetLengthAtParam(double, double, double *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetContinuity(unsigned long *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetParamAnomaly(double *, unsigned char *) const { return E_NOTIMPL; }
HRESULT IPQCurve2D::GetGeometryForm(unsigned long *) const { return E_NOTIMPL; }

IPQCircle2D::~IPQCircle2D() = default;

IPQLine2D::~IPQLine2D() = default;
