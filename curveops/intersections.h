#pragma once

#include "host/status_codes.h"
#include "model/QEBQZHandles.h"
#include "model/QEBQZMathVector.h"

// Where two curves meet. Both functions answer S_OK when they do and S_FALSE when they do not; E_INVALIDARG
// for anything but two live curves with different supports, and E_FAIL for a curve that has no shape.

/// The kinds of the listed points.
enum intersection_kind : int { STRETCH_START = -1, CROSSING = 0, STRETCH_END = 1 };

/// The parameters of the point nearest to `picked` where the two supports meet.
SKETCH_SOLVER_EXPORT HRESULT EvalIntersection(const QEBQZCurveH &first, const QEBQZCurveH &second,
                                              const QEBQZMathPoint &picked, double &param1, double &param2);

/// Replaces the lists by every point where the curves cross or touch, and by the two ends of every stretch
/// that they share, which rises on the first. With `bounded` only what lies within the limits of both, else
/// on the whole supports.
///
/// Curves meet where they come within `tolerance`, by default the resolution of `QEBQZTolerance`; what lies
/// that little beyond a limit is listed at the limit. An arc of a circle also reaches `angular_tolerance`
/// further.
SKETCH_SOLVER_EXPORT HRESULT EvalIntersection(const QEBQZCurveH &first, const QEBQZCurveH &second,
                                              QEBRawColldouble &params1, QEBRawColldouble &params2,
                                              QEBRawCollint &kinds, int bounded,
                                              const double *tolerance = nullptr,
                                              const double *angular_tolerance = nullptr);
