/*
 * Puts two limits on a polyline support and hands the data and result calls on to it.
 * SetPolylineData has to fill the support first, because the default limits are read from the new
 * vertices.
 */
#include "model/QEBQZPolylineBd.h"

QEBQZPolylineBd::QEBQZPolylineBd(const QEBQZObjectH &work_set) : QEBQZCurveBd(work_set) {
    // The new support has no vertices, so the range starts out empty.
    _end = _start;
    // _Polyline casts to this type without a check.
    _CreateSupport<QEBQZPolyline>(work_set);
}

QEBQZPolylineBd::~QEBQZPolylineBd() = default;

const QEBQZType &QEBQZPolylineBd::Type() const { return QEBQZPolylineBd_Type; }

HRESULT QEBQZPolylineBd::SetPolylineData(unsigned long count, const double *vertices, unsigned char closed,
                                         const double *start, const double *end) {
    // A refused call returns before the limits are touched.
    if (const HRESULT status = _Polyline().SetPolylineData(count, vertices, closed); FAILED(status))
        return status;
    // Four open vertices with a null start and an end of 2.5 give 0 to 2.5. The same vertices
    // closed give 0 to 4, whatever limits are passed.
    _support->GetParamExtents(&_start, &_end);
    if (start && !closed)
        _start = *start;
    if (end && !closed)
        _end = *end;
    // This curve's notice comes after the limits, so they already fit the new vertices.
    ModifyAfter();
    return S_OK;
}

HRESULT QEBQZPolylineBd::GetPolylineInfo(unsigned long *count, unsigned char *closed) const {
    return _Polyline().GetPolylineInfo(count, closed);
}

HRESULT QEBQZPolylineBd::GetPolylineData(unsigned long count, double *vertices) const {
    return _Polyline().GetPolylineData(count, vertices);
}

HRESULT QEBQZPolylineBd::GetResultGeometry(QEBPlane *, QEBGeometry *&) const { return E_NOTIMPL; }

HRESULT QEBQZPolylineBd::GetResultGeometry(QEBPlane *plane, QEBListPtrQEBGeometry &lines,
                                           QEBRawCollint &orientations) const {
    return _Polyline().GetResultGeometry(plane, lines, orientations);
}

HRESULT QEBQZPolylineBd::GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const {
    return _support->GetResultBody(plane, body, freeze);
}
