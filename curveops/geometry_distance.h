#pragma once

#include "host/export.h"
#include "host/status_codes.h"
#include "model/QEBQZHandles.h"

/// Measures the distance between two points or curves the way a distance constraint between them holds it.
///
/// Bounded curves are measured on their supports, so the two measured points may lie beyond the limits, and
/// lines that are not parallel are at distance 0. `param1` and `param2` receive the parameters of those
/// points (0 for a point).
///
/// With a `direction` (x, y) the distance is taken along it, between the extreme points of the curves. Two
/// lines ignore it; a line against anything else has no extreme point: E_INVALIDARG.
///
/// `help1` and `help2`, each optional, name the parameter near which the measure is wanted; they may point
/// to `param1` and `param2`. E_INVALIDARG for anything but a live point or curve, E_FAIL for a curve that has
/// no shape.
///
/// Against a bounded polyline or composite curve help does not count without a direction, and between one and
/// a line neither counts.
SKETCH_SOLVER_EXPORT HRESULT EvalDistance(const QEBQZGeometryH &first, const QEBQZGeometryH &second,
                                          const double *direction, const double *help1, const double *help2,
                                          double &distance, double &param1, double &param2);
