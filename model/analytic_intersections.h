#pragma once

#include "host/export.h"
#include "host/status_codes.h"
#include "model/QEBQZHandles.h"
#include "model/QEBQZMathVector.h"

// Intersections in closed form. They answer S_OK when the curves meet, S_FALSE when they do not, and
// E_INVALIDARG for a null handle or array. Parameter arrays have room for two values; those of a circle come
// back in [0, 2 pi). A null `tolerance` stands for the resolution of `QEBQZTolerance`.

/// Counts of points that mean "the two are the same curve".
enum coincident_count : int { SAME_LINE = 2, SAME_CIRCLE = 3 };

/// Meets the lines origin + param * direction; answers 1, 0 for distinct parallels, or SAME_LINE.
/// Parallel lines get the parameters of their points nearest to the origin of the sketch.
SKETCH_SOLVER_EXPORT int ProjectPointOnLine(const QEBQZMathPoint &origin1,
                                            const QEBQZMathDirection &direction1,
                                            const QEBQZMathPoint &origin2,
                                            const QEBQZMathDirection &direction2, double &param1,
                                            double &param2);

/// `count` receives what `ProjectPointOnLine` answers.
SKETCH_SOLVER_EXPORT HRESULT IntersectionLineLine(const QEBQZLineH &first, const QEBQZLineH &second,
                                                  int &count, double &param1, double &param2);

/// A line within the tolerance of touching the circle meets it once. An external circle answers in the
/// parameter of its host, and only within the extents that this gives it.
SKETCH_SOLVER_EXPORT HRESULT IntersectionCirLine(const QEBQZCircleH &circle, const QEBQZLineH &line,
                                                 int &count, double *circle_params, double *line_params,
                                                 const double *tolerance);

/// Circles within the tolerance of touching meet once, on the line of their centres. SAME_CIRCLE comes
/// without parameters.
SKETCH_SOLVER_EXPORT HRESULT IntersectionCirCir(const QEBQZCircleH &first, const QEBQZCircleH &second,
                                                int &count, double *params1, double *params2,
                                                const double *tolerance);

/// A hyperbola against the line through two points, or against a line.
SKETCH_SOLVER_EXPORT HRESULT IntersectionHyperbolaLine(const QEBQZHyperbolaH &hyperbola, const double *point1,
                                                       const double *point2, int &count, double *params);
SKETCH_SOLVER_EXPORT HRESULT IntersectionHyperbolaLine(const QEBQZHyperbolaH &hyperbola,
                                                       const QEBQZLineH &line, int &count,
                                                       double *hyperbola_params, double *line_params);

/// A point inside the corner where two curves share an end: halfway between the points that lie an eighth of
/// the way into each curve, or `length` (optional) into it when that is less. E_FAIL without a common end.
SKETCH_SOLVER_EXPORT HRESULT EvalCommonPoint(const QEBQZCurveBdH &first, const QEBQZCurveBdH &second,
                                             double *point, const double *length);
