/*
 * Holds the placement shared by conics, a centre and a main direction, and reads, writes and
 * transforms it together with the lengths that a derived conic hands in. Changes to it end in
 * ModifyAfter. Arc lengths are measured on a host curve built for the call: a parameter is turned
 * into a point, the point into the host's parameter, and a resulting parameter goes back by way of
 * a point as well.
 */
#include "model/QEBQZConic.h"

#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

#include <algorithm>

using namespace sketch_solver;

namespace {

/// Answers `measure` of the whole conic as a host curve on the sketch plane, which lives only for that call.
template <class Measure>
HRESULT on_host_curve(const QEBQZConic &conic, Measure measure) {
    QEBPlane *plane = sketch_plane_of(conic);
    if (!plane)
        return E_FAIL;
    QEBGeometry *geometry = nullptr;
    if (const HRESULT status = conic.GetResultGeometry(plane, geometry); FAILED(status))
        return status;
    const QEBTemporary<QEBGeometry> temporary(geometry);
    // The cast gives null when the geometry is no QEBPCurve. Both callers hand it to
    // _ConvertParamToVRX first, which answers E_INVALIDARG for null, so the length functions are
    // not reached.
    return measure(dynamic_cast<const QEBPCurve *>(geometry));
}

} // namespace

QEBQZConic::QEBQZConic(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

QEBQZConic::~QEBQZConic() = default;

const QEBQZMathPoint &QEBQZConic::GetCenter() const { return _center; }

const QEBQZMathDirection &QEBQZConic::GetDirection() const { return _direction; }

void QEBQZConic::SetCenter(const QEBQZMathPoint &center) {
    _center = center;
    ModifyAfter();
}

void QEBQZConic::SetDirection(const QEBQZMathDirection &direction) {
    _direction = direction;
    ModifyAfter();
}

void QEBQZConic::_Transform(const QEBQZMathTransformation &transformation,
                            std::initializer_list<double *> lengths) {
    if (!Autorization(PROTECTION_FIXED))
        return;
    // A reflection has a negative ratio, but a length keeps its sign: with -2, a length of 3
    // becomes 6. Under a transformation that is no similitude the lengths stay and only the
    // placement changes.
    if (double ratio = 1; transformation.IsSimilitude(ratio))
        for (double *length : lengths)
            *length *= std::abs(ratio);
    transformation.ApplyTransfo(_center);
    transformation.ApplyTransfo(_direction);
    ModifyAfter();
}

int QEBQZConic::GetSizeOfData() const { return _PlacementSize; }

void QEBQZConic::GetData(double *data) const { _GetData(data, {}); }

void QEBQZConic::PutData(const double *data) { _PutData(data, {}); }

void QEBQZConic::_GetData(double *data, std::initializer_list<double> lengths) const {
    if (!data)
        return;
    _center.GetCoord(data);
    // Slots 0 and 1 hold the centre, slot 2 the angle in radians from QEBQZMathI, and the lengths
    // follow from slot 3.
    data[2] = QEBQZMathI.AngleTo(_direction);
    std::ranges::copy(lengths, data + _PlacementSize);
}

void QEBQZConic::_PutData(const double *data, std::initializer_list<double *> lengths) {
    if (!data)
        return;
    _center.SetCoord(data);
    _direction.SetCoord(std::cos(data[2]), std::sin(data[2]));
    const double *next = data + _PlacementSize;
    // Values are taken in the order of the pointers, which must match the order given to _GetData:
    // {1, 2, 0, 5} puts the centre at (1, 2), the direction at (1, 0) and 5 into the first length.
    for (double *length : lengths)
        *length = *next++;
    ModifyAfter();
}

HRESULT QEBQZConic::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const {
    double low = 0, high = 0;
    const HRESULT status = GetParamExtents(&low, &high);
    return FAILED(status) ? status : GetResultGeometry(plane, geometry, low, high);
}

HRESULT QEBQZConic::FindInitialization(const double *, double, const double *point, double &param) const {
    if (!point)
        return E_INVALIDARG;
    // EvalDistance fills the parameter as it measures, so the distance itself is dropped; the
    // range and the ratio play no part.
    EvalDistance(QEBQZMathPoint(point), param);
    return S_OK;
}

HRESULT QEBQZConic::GetParamAtLength(double from, double length, double *param) const {
    if (!param)
        return E_INVALIDARG;
    return on_host_curve(*this, [&](const QEBPCurve *host) {
        double host_from = 0, host_to = 0;
        HRESULT status = _ConvertParamToVRX(host, from, &host_from);
        if (SUCCEEDED(status))
            status = host_param_at_length(host, host_from, length, &host_to);
        return FAILED(status) ? status : _ConvertParamFromVRX(host, host_to, param);
    });
}

HRESULT QEBQZConic::GetLengthAtParam(double from, double to, double *length) const {
    if (!length)
        return E_INVALIDARG;
    *length = 0;
    return on_host_curve(*this, [&](const QEBPCurve *host) {
        double host_from = 0, host_to = 0;
        HRESULT status = _ConvertParamToVRX(host, from, &host_from);
        if (SUCCEEDED(status))
            status = _ConvertParamToVRX(host, to, &host_to);
        return FAILED(status) ? status : host_length(host, host_from, host_to, length);
    });
}

HRESULT QEBQZConic::_ConvertParamToVRX(const QEBPCurve *host, double param, double *host_param) const {
    if (!host || !host_param)
        return E_INVALIDARG;
    *host_param = 0;
    if (host->IsUnusable())
        return E_FAIL;
    // The parameters of the two curves need not agree, so the point is the link: the host's own
    // plane lifts it from the sketch into space, and the nearest place on the host gives the
    // parameter.
    const QEBMathPoint in_space = host->GetSurface()->GetMathPlane().EvalPoint(to_host(PointAt(param)));
    return MinDistancePointCurve(in_space, host, nullptr, host_param);
}

HRESULT QEBQZConic::_ConvertParamFromVRX(const QEBPCurve *host, double host_param, double *param) const {
    if (!host || !param)
        return E_INVALIDARG;
    *param = 0;
    QEBSurParam place;
    if (host->IsUnusable() || !in_host_context([&] { place = host->Eval(host_param).point; }))
        return E_FAIL;
    const double point[2] = {place.u, place.v};
    return GetParamAtPoint(1, point, nullptr, nullptr, param, nullptr);
}
