#pragma once

// Between sketch coordinates and the host's geometry. No error of the host leaves these functions.

#include "host/errors.h"
#include "host/plane_curves.h"
#include "host/status_codes.h"

enum host_curve_kind : int {
    HOST_CURVE_OTHER = 24,
    HOST_CURVE_SPLINE = 31,
    HOST_CURVE_NURBS = 33,
    HOST_CURVE_EQUATION = 34,
};

void PlanePoint(const double uv[2], const QEBMathPlane &plane, QEBMathPoint &point);
void ProjectOnPlane(const QEBMathPlane &plane, const QEBMathPoint &point, double uv[2]);
/// With a plane through the origin, this also brings a vector of space into sketch coordinates.
void ProjectArrayOnPlane(const QEBMathPlane &plane, const double xyz[3], double uv[2]);

/// From a point of space to the nearest place within the limits of `curve`, which must be in a factory.
/// Either output may be null.
HRESULT MinDistancePointCurve(const QEBMathPoint &point, const QEBPCurve *curve, double *distance,
                              double *param);

/// `curve` may be null.
host_curve_kind ClassifyPCurve(const QEBPCurve *curve);

namespace sketch_solver {

/// The factory in which result geometry on `plane` is made; null when the plane is null or unusable.
QEBGeoFactory *result_factory(const QEBPlane *plane);

/// Stores in `geometry` what `create(factory)` makes in the factory of `plane`. E_FAIL, and `geometry` as it
/// was, without such a factory or when the host refuses.
template <class Create>
HRESULT make_result_geometry(QEBPlane *plane, QEBGeometry *&geometry, Create &&create) {
    QEBGeoFactory *factory = result_factory(plane);
    return factory && in_host_context([&] { geometry = create(*factory); }) ? S_OK : E_FAIL;
}

// Signed arc length in the parameter of the host curve. E_INVALIDARG without an output, E_FAIL without a
// curve or when the host refuses.

HRESULT host_length(const QEBPCurve *curve, double from, double to, double *length);
HRESULT host_param_at_length(const QEBPCurve *curve, double from, double length, double *param);

} // namespace sketch_solver
