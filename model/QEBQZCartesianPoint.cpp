/*
 * Holds one sketch position with its freedom bits, and turns it into a point or a vertex of the
 * host. Coordinates set through the setters or as raw data pass through `PutPoint`, which stores
 * them and then calls `ModifyAfter`. A transformation changes the position in place, but only
 * after asking whether the point may move.
 */
#include "model/QEBQZCartesianPoint.h"

#include "curveops/QEBQZTopoServices.h"
#include "model/QEBQZMathTransformation.h"
#include "model/curve_arithmetic.h"
#include "model/geometry_diagnostic.h"
#include "model/host_curves.h"

using namespace sketch_solver;

QEBQZCartesianPoint::QEBQZCartesianPoint(const QEBQZObjectH &work_set) : QEBQZGeometry(work_set) {}

QEBQZCartesianPoint::~QEBQZCartesianPoint() = default;

const QEBQZType &QEBQZCartesianPoint::Type() const { return QEBQZCartesianPoint_Type; }

const QEBQZMathPoint &QEBQZCartesianPoint::GetPoint() const { return _point; }

HRESULT QEBQZCartesianPoint::GetPointData(double coordinates[2]) const {
    if (!coordinates)
        return E_INVALIDARG;
    _point.GetCoord(coordinates);
    return S_OK;
}

void QEBQZCartesianPoint::PutPoint(const QEBQZMathPoint &point) {
    _point = point;
    ModifyAfter();
}

HRESULT QEBQZCartesianPoint::SetPointData(const double coordinates[2]) {
    if (!coordinates)
        return E_INVALIDARG;
    // Going through `PutPoint` keeps the notification in one place.
    PutPoint(QEBQZMathPoint(coordinates));
    return S_OK;
}

void QEBQZCartesianPoint::ApplyTransfo(QEBQZMathTransformation &transformation) {
    // A refusal is silent: the caller gets no status, and `ModifyAfter` is not run because nothing
    // moved.
    if (!Autorization(PROTECTION_FIXED))
        return;
    transformation.ApplyTransfo(_point);
    ModifyAfter();
}

// Must agree with the two coordinates that `GetPointData` writes and `SetPointData` reads.
int QEBQZCartesianPoint::GetSizeOfData() const { return 2; }

// A null `data` is turned away by `GetPointData`, whose status is dropped here.
void QEBQZCartesianPoint::GetData(double *data) const { GetPointData(data); }

// A null `data` leaves the point as it was, and without a notification.
void QEBQZCartesianPoint::PutData(const double *data) { SetPointData(data); }

HRESULT QEBQZCartesianPoint::GetUnderDefinedStatus(unsigned long *status) const {
    return answer_freedoms(GetDiagnostic(), _freedoms, status);
}

HRESULT QEBQZCartesianPoint::SetUnderDefinedStatus(unsigned long status) {
    // For a fixed point the bits are not stored, yet the answer is still S_OK, so success does not
    // prove that `_freedoms` changed.
    if (Autorization(PROTECTION_FIXED))
        _freedoms = status;
    return S_OK;
}

HRESULT QEBQZCartesianPoint::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) {
        return factory.CreatePointOnSurface(plane, to_host(_point));
    });
}

HRESULT QEBQZCartesianPoint::GetResultBody(QEBPlane *plane, QEBBody *&body, int) const {
    // Cleared first, so that a caller sees null after an early return.
    body = nullptr;
    // Checked here as well because the plane is dereferenced below for its factory.
    if (!is_usable(plane))
        return E_INVALIDARG;
    QEBGeometry *geometry = nullptr;
    if (FAILED(GetResultGeometry(plane, geometry)))
        return E_FAIL;
    // The vertex is built in the return expression, while this holder is still alive. The cast
    // gives null if the geometry is not a QEBPoint.
    const QEBTemporary<QEBGeometry> point(geometry);
    return QEBQZTopoServices::CreateVertex(plane->GetFactory(), nullptr, dynamic_cast<QEBPoint *>(geometry),
                                           &body);
}

void QEBQZCartesianPoint::RemoveNode(sketch_solver::dimension_system *engine) { _RemoveNode(engine); }

void *QEBQZCartesianPoint::UpdateNode(sketch_solver::dimension_system *engine) { return _UpdateNode(engine); }

void QEBQZCartesianPoint::UpdateDiagnostic(sketch_solver::dimension_system *engine) {
    _UpdateDiagnostic(engine);
}
