#pragma once

// Between sketch coordinates and the host's geometry. No error of the host leaves these functions.

#include "host/errors.h"
#include "host/nurbs_forms.h"
#include "host/status_codes.h"

#include <algorithm>

class QEBQZElement;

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

/// From a point of the form's plane to the nearest place of the form.
HRESULT MinDistancePointNurbs(QEBSurParam point, const QEBMathNurbsMultiForm *form, double *distance,
                              double *param);

/// `curve` may be null.
host_curve_kind ClassifyPCurve(const QEBPCurve *curve);

namespace sketch_solver {

/// Runs `body`; E_FAIL when an error of the host ended it.
template <class Body>
HRESULT host_status(Body &&body) {
    return in_host_context(std::forward<Body>(body)) ? S_OK : E_FAIL;
}

inline bool is_usable(const QEBGeometry *object) { return object && !object->IsUnusable(); }

/// Writes `value` to an output that the caller may have left out.
inline void write_optional(double *output, QEBMathVector2D value) {
    if (!output)
        return;
    output[0] = value.u;
    output[1] = value.v;
}

inline void write_optional(const QEBCrvEvaluation &at, double *point, double *first, double *second,
                           double *third) {
    write_optional(point, at.point);
    write_optional(first, at.first);
    write_optional(second, at.second);
    write_optional(third, at.third);
}

/// The host's plane of the sketch that `element` belongs to; null without an open model.
QEBPlane *sketch_plane_of(const QEBQZElement &element);

/// 0 without a model that is alive.
int sketch_version_of(const QEBQZElement &element);

/// The factory in which result geometry on `plane` is made; null when the plane is null or unusable.
QEBGeoFactory *result_factory(const QEBPlane *plane);

/// Stores in `geometry` what `create(factory)` makes in the factory of `plane`. E_FAIL, and `geometry` as it
/// was, without such a factory or when the host refuses.
template <class Create>
HRESULT make_result_geometry(QEBPlane *plane, QEBGeometry *&geometry, Create &&create) {
    QEBGeoFactory *factory = result_factory(plane);
    return factory && in_host_context([&] { geometry = create(*factory); }) ? S_OK : E_FAIL;
}

/// A new wire body over `curves`, each within its limits. They were made for this alone, and are removed.
HRESULT wire_of_temporaries(QEBPlane &plane, const QEBListPtrQEBGeometry &curves, int closed, QEBBody *&body,
                            int freeze);

/// The arcs that lie within the limits of a curve.
struct arcs_within_limits {
    explicit arcs_within_limits(const QEBPCurve &curve)
        : first(curve.GetArcAfter(curve.GetLimits().low)),
          last(std::max(first, curve.GetArcBefore(curve.GetLimits().high))) {}

    unsigned long count() const { return static_cast<unsigned long>(last - first + 1); }

    int first;
    int last;
};

/// `QEBQZCurve::GetDiscontinuityData` for the joints of a host curve. E_FAIL without one.
HRESULT host_joint(const QEBPCurve *curve, unsigned long index, int side, double *param, double *point,
                   double *first, double *second);

// Signed arc length in the parameter of the host curve. E_INVALIDARG without an output, E_FAIL without a
// curve or when the host refuses.

HRESULT host_length(const QEBPCurve *curve, double from, double to, double *length);
HRESULT host_param_at_length(const QEBPCurve *curve, double from, double length, double *param);

} // namespace sketch_solver
