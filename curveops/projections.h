#pragma once

#include "host/status_codes.h"
#include "model/QEBQZHandles.h"
#include "model/QEBQZMathVector.h"

// From a point to the support of a curve; a point that lies on it is its own projection. Outputs given as
// pointers may be null, but not all of them. S_FALSE when there is no projection; E_INVALIDARG for anything
// but a live curve and a finite point; E_FAIL for a curve that has no shape.

/// The nearest point.
SKETCH_SOLVER_EXPORT HRESULT EvalProjection(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                                            double *param, double projected[2]);

/// The nearest point on the line along `direction`, ahead or behind; `way` is how far ahead it lies.
SKETCH_SOLVER_EXPORT HRESULT EvalProjection(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                                            const QEBQZMathDirection &direction, double *param, double *way,
                                            double projected[2]);
/// The same, but E_FAIL for a curve that is null or erased.
SKETCH_SOLVER_EXPORT HRESULT EvalProjection2(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                                             const QEBQZMathDirection &direction, double *param, double *way,
                                             double projected[2]);

/// The nearest point ahead.
SKETCH_SOLVER_EXPORT HRESULT EvalOrientedProjection(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                                                    const QEBQZMathDirection &direction, double &param);
/// The same, but E_FAIL for a curve that is null or erased, and for one that is met only behind; `param` is
/// then that of the nearest point there.
SKETCH_SOLVER_EXPORT HRESULT EvalOrientedProjection2(const QEBQZCurveH &curve, const QEBQZMathPoint &point,
                                                     const QEBQZMathDirection &direction, double &param);
