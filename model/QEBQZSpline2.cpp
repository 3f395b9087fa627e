/*
 * Shapes a spline from points whose tangents come either as vectors with flags or as directions
 * with separate tensions; each creator checks its arguments before _TakeShape gets the callable
 * that builds the curve.
 */
#include "model/QEBQZSpline2.h"

#include "model/interpolating_splines.h"

using namespace sketch_solver;

QEBQZSpline2::QEBQZSpline2(const QEBQZObjectH &work_set) : QEBQZPCurve(work_set) {}

QEBQZSpline2::~QEBQZSpline2() = default;

const QEBQZType &QEBQZSpline2::Type() const { return QEBQZSpline2_Type; }

HRESULT QEBQZSpline2::CreateCubic(int count, const QEBQZMathPoint *points, const double *parameters,
                                  const QEBQZMathVector *tangents, const int *flags) {
    if (count < 2 || !points)
        return E_INVALIDARG;
    return _TakeShape([&] { return cubic_spline(count, points, parameters, tangents, flags); });
}

HRESULT QEBQZSpline2::CreateOldQuintic(int count, const QEBQZMathPoint *points, const double *parameters,
                                       const QEBQZMathVector *tangents, const double *curvatures,
                                       const int *flags, int closed) {
    const HRESULT status = check_spline_arguments(count, points, flags, tangents, TANGENT_DIRECTION_CURVATURE,
                                                  curvatures, "QEBQZSpline2");
    return FAILED(status) ? status : _TakeShape([&] {
        return quintic_spline(count, points, parameters, tangents, curvatures, flags, closed);
    });
}

HRESULT QEBQZSpline2::CreateQuintic(int count, const QEBQZMathPoint *points, const QEBQZMathVector *tangents,
                                    const double *tensions, const QEBQZMathVector *sides,
                                    const double *curvatures, const int *continuities, int closed) {
    // Tangents and tensions are needed together, as are sides and curvatures, so each pair goes
    // into the check as one truth value, false when either array is missing. MEET_CURVATURE, 2, is
    // the one continuity that imposes a curvature. A failure of the check becomes E_FAIL whatever
    // its status, while CreateOldQuintic returns that status as it is.
    if (FAILED(check_spline_arguments(count, points, continuities, tangents && tensions, MEET_CURVATURE,
                                      sides && curvatures, "QEBQZSpline2")))
        return E_FAIL;
    return _TakeShape([&] {
        return tensioned_spline(count, points, tangents, tensions, sides, curvatures, continuities, closed);
    });
}
