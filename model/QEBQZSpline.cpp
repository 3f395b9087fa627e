/*
 * Fits a cubic or quintic curve through a list of points: both creators check their arguments
 * first and then pass _TakeShape a callable that builds the curve.
 */
#include "model/QEBQZSpline.h"

#include "model/interpolating_splines.h"

using namespace sketch_solver;

QEBQZSpline::QEBQZSpline(const QEBQZObjectH &work_set) : QEBQZPCurve(work_set) {}

QEBQZSpline::~QEBQZSpline() = default;

const QEBQZType &QEBQZSpline::Type() const { return QEBQZSpline_Type; }

HRESULT QEBQZSpline::CreateCubic(int count, const QEBQZMathPoint *points, const double *parameters,
                                 const QEBQZMathVector *tangents, const int *flags) {
    // Parameters, tangents and flags go on unchecked, null included.
    if (count < 2 || !points)
        return E_INVALIDARG;
    return _TakeShape([&] { return cubic_spline(count, points, parameters, tangents, flags); });
}

HRESULT QEBQZSpline::CreateQuintic(int count, const QEBQZMathPoint *points, const double *parameters,
                                   const QEBQZMathVector *tangents, const double *curvatures,
                                   const int *flags, int closed) {
    // TANGENT_DIRECTION_CURVATURE, 3, is the lowest flag that imposes a curvature, so it
    // accompanies the array of curvatures into the check.
    const HRESULT status = check_spline_arguments(count, points, flags, tangents, TANGENT_DIRECTION_CURVATURE,
                                                  curvatures, "QEBQZSpline");
    return FAILED(status) ? status : _TakeShape([&] {
        return quintic_spline(count, points, parameters, tangents, curvatures, flags, closed);
    });
}
