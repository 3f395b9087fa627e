/*
 * Narrows the ellipse to a single radius by keeping `_major` and `_minor` equal, which is the
 * invariant behind the methods here. Whatever sets the radius writes both members, while readers
 * look at `_major` alone. Equal radii also make the parameter a plain angle from the direction, so
 * distances, lengths and boxes have closed formulas in place of general ones for an ellipse.
 */
#include "model/QEBQZCircle.h"

#include "model/QEBQZTolerance.h"
#include "model/analytic_intersections.h"
#include "model/curve_arithmetic.h"
#include "model/host_curves.h"

using namespace sketch_solver;

QEBQZCircle::QEBQZCircle(const QEBQZObjectH &work_set) : QEBQZEllipse(work_set) {}

QEBQZCircle::~QEBQZCircle() = default;

const QEBQZType &QEBQZCircle::Type() const { return QEBQZCircle_Type; }

// ==== Data ====

HRESULT QEBQZCircle::Create(const QEBQZMathPoint &center, double radius,
                            const QEBQZMathDirection &direction) {
    return QEBQZEllipse::Create(center, radius, radius, direction);
}

HRESULT QEBQZCircle::Create(const QEBQZMathPoint &first, const QEBQZMathPoint &second,
                            const QEBQZMathPoint &third) {
    const QEBQZMathVector chord1 = second - first, chord2 = third - second;
    // A chord without length has no bisector.
    if (chord1.Norm() <= QEBEpsilon || chord2.Norm() <= QEBEpsilon)
        return E_FAIL;
    // The centre is where the perpendicular bisectors of the two chords cross. For (0, 0), (2, 0)
    // and (2, 2) they pass through (1, 0) and (2, 1) and meet at (1, 1), which gives a radius of
    // √2.
    const QEBQZMathPoint middle = midpoint(first, second);
    const QEBQZMathDirection bisector = chord1.Normal();
    double along1 = 0, along2 = 0;
    // Points on one line have parallel bisectors and so no single crossing.
    if (ProjectPointOnLine(middle, bisector, midpoint(second, third), chord2.Normal(), along1, along2) != 1)
        return E_FAIL;

    const QEBQZMathPoint center = middle + along1 * bisector;
    const double radius = center.DistanceTo(first);
    // Points almost on a line can push the centre so far out that the radius overflows. No member
    // has been written up to here, so a failure leaves the circle as it was.
    if (!std::isfinite(radius))
        return E_FAIL;
    _major = _minor = radius;
    SetCenter(center);
    return S_OK;
}

double QEBQZCircle::GetRadius() const { return _major; }

HRESULT QEBQZCircle::SetRadius(double radius, int strict) {
    // Both radii go in together, so they cannot drift apart.
    return _SetRadii({&_major, &_minor}, radius, strict);
}

HRESULT QEBQZCircle::GetCircleData(double center[2], double *radius) const {
    if (!center || !radius)
        return E_INVALIDARG;
    _center.GetCoord(center);
    *radius = GetRadius();
    return S_OK;
}

HRESULT QEBQZCircle::SetCircleData(const double center[2], double radius) {
    if (!center)
        return E_INVALIDARG;
    _major = _minor = radius;
    SetCenter(QEBQZMathPoint(center));
    return S_OK;
}

HRESULT QEBQZCircle::GetExcentricity(double *excentricity) const {
    if (!excentricity)
        return E_INVALIDARG;
    *excentricity = 0;
    return S_OK;
}

int QEBQZCircle::GetSizeOfData() const { return _PlacementSize + 1; }

void QEBQZCircle::GetData(double *data) const { _GetData(data, {GetRadius()}); }

void QEBQZCircle::PutData(const double *data) {
    // The data carry one radius for two members. `_PutData` fills only `_major`, so `_minor` is
    // taken from the same slot beforehand and the two agree by the time it runs.
    if (data)
        _minor = data[_PlacementSize];
    _PutData(data, {&_major});
}

HRESULT QEBQZCircle::GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from,
                                       double to) const {
    double start = 0, end = 0;
    // Curve parameters count from the circle's direction, so they are converted to angles before
    // the host gets them.
    _ConvertParamToAngle(from, &start);
    _ConvertParamToAngle(to, &end);
    return make_result_geometry(plane, geometry, [&](QEBGeoFactory &factory) {
        return factory.CreatePCircle(plane, to_host(_center), GetRadius(), start, end);
    });
}

// ==== As a curve ====

double QEBQZCircle::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    const QEBQZMathVector ray = point - _center;
    const double reach = ray.Norm();
    // At the centre the ray has no usable direction, so the parameter is set to 0. The distance is
    // still right there, namely the radius.
    param = reach < QEBQZTolerance::GetSolverResolution2() ? 0 : _direction.AngleTo(ray);
    // Works from both sides: with radius 2, a point 5 from the centre is 3 away and a point 1 from
    // the centre is 1 away.
    return std::abs(GetRadius() - reach);
}

QEBQZMathBox QEBQZCircle::GetBoundingBox() const {
    const QEBQZMathVector half(GetRadius(), GetRadius());
    return {_center - half, _center + half};
}

HRESULT QEBQZCircle::GetParamAtLength(double from, double length, double *param) const {
    // An arc length divided by the radius is an angle. With radius 2, a walk of 4 from 6 reaches
    // 8, which comes back as about 1.72. `fmod` keeps the sign, so a walk of -4 from 1 gives -1.
    if (!param)
        return E_INVALIDARG;
    // Guards the division below.
    if (GetRadius() < QEBEpsilon)
        return E_FAIL;
    *param = std::fmod(from + length / GetRadius(), QEB2PI);
    return S_OK;
}

HRESULT QEBQZCircle::GetLengthAtParam(double from, double to, double *length) const {
    // The length is signed and not reduced to one turn: radius 2 from 1 to 4 gives 6, and from 4
    // to 1 gives -6.
    if (!length)
        return E_INVALIDARG;
    *length = GetRadius() * (to - from);
    return S_OK;
}

// Inherited behaviour under names of this class, which hosts link against.

HRESULT QEBQZCircle::GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                                       double **params, double **points) const {
    return QEBQZEllipse::GetDiscretisation(from, to, sag, count, params, points);
}

void QEBQZCircle::ModifyAfter() { QEBQZEllipse::ModifyAfter(); }
