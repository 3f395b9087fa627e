/*
 * Gives an arc the placement of the conic that supports it and keeps the arc's own limits. Centre,
 * direction and eccentricity go through the support, while _start and _end are stored here and
 * have to be adapted when the support is created or reflected.
 */
#include "model/QEBQZConicBd.h"

#include "model/QEBQZMathTransformation.h"

QEBQZConicBd::QEBQZConicBd(const QEBQZObjectH &work_set) : QEBQZCurveBd(work_set) {}

QEBQZConicBd::~QEBQZConicBd() = default;

const QEBQZMathPoint &QEBQZConicBd::GetCenter() const { return _Conic().GetCenter(); }

const QEBQZMathDirection &QEBQZConicBd::GetDirection() const { return _Conic().GetDirection(); }

void QEBQZConicBd::SetCenter(const QEBQZMathPoint &center) {
    _Conic().SetCenter(center);
    ModifyAfter();
}

void QEBQZConicBd::SetDirection(const QEBQZMathDirection &direction) {
    _Conic().SetDirection(direction);
    ModifyAfter();
}

HRESULT QEBQZConicBd::GetExcentricity(double *excentricity) const {
    return _Conic().GetExcentricity(excentricity);
}

HRESULT QEBQZConicBd::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    double low = 0, high = 0;
    const HRESULT status = GetParamExtents(&low, &high);
    return FAILED(status) ? status : _Conic().GetResultGeometry(plane, geometry, low, high);
}

void QEBQZConicBd::_TransformLimits(const QEBQZMathTransformation &transformation) {
    // Only a reflection, seen as a negative ratio, reverses the parameter; a plain turn or scaling
    // leaves the limits alone.
    if (double ratio = 1; transformation.IsSimilitude(ratio) && ratio < 0)
        _ReflectLimits();
}

void QEBQZConicBd::_ReflectLimits() {
    _start = -_start;
    _end = -_end;
}

HRESULT QEBQZConicBd::_SupportCreated(HRESULT status, const double *start, const double *end) {
    if (FAILED(status))
        return status;
    // The extents come first so that a limit not given still has a value: with extents 0 to 6 and
    // only an end of 2 given, the arc runs from 0 to 2.
    _support->GetParamExtents(&_start, &_end);
    if (start)
        _start = *start;
    if (end)
        _end = *end;
    return _Notified(status);
}

HRESULT QEBQZConicBd::_Notified(HRESULT status) {
    ModifyAfter();
    return status;
}

// Inherited behaviour under names of this class, which hosts link against.

void QEBQZConicBd::ApplyTransfo(QEBQZMathTransformation &transformation) {
    QEBQZCurveBd::ApplyTransfo(transformation);
}
