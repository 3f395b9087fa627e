#pragma once

#include "host/plane_curves.h"
#include "host/status_codes.h"
#include "model/QEBQZMathVector.h"

// The shapes of splines and connecting curves. The arrays have one entry for each of `count` points. Where
// there is no such shape, a `QEBError` is raised.

namespace sketch_solver {

/// E_INVALIDARG for too few points; also, after a report, when a flag asks for an array that is null.
/// `curvature_flag` is the least flag that asks for a curvature.
HRESULT check_spline_arguments(int count, const QEBQZMathPoint *points, const int *flags, bool has_tangents,
                               int curvature_flag, bool has_curvatures, const char *class_name);

/// As `QEBQZSpline::CreateCubic`.
std::unique_ptr<QEBPSpline> cubic_spline(int count, const QEBQZMathPoint *points, const double *parameters,
                                         const QEBQZMathVector *tangents, const int *flags);

/// As `QEBQZSpline::CreateQuintic`.
std::unique_ptr<QEBPSpline> quintic_spline(int count, const QEBQZMathPoint *points, const double *parameters,
                                           const QEBQZMathVector *tangents, const double *curvatures,
                                           const int *flags, int closed);

/// As `QEBQZSpline2::CreateQuintic`.
std::unique_ptr<QEBPSpline> tensioned_spline(int count, const QEBQZMathPoint *points,
                                             const QEBQZMathVector *tangents, const double *tensions,
                                             const QEBQZMathVector *sides, const double *curvatures,
                                             const int *continuities, int closed);

} // namespace sketch_solver
