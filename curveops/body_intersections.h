#pragma once

#include "curveops/curve_windows.h"

// Intersections of any curves, by the operator with which the host intersects its bodies. It is given views
// of the curves in their own parameters, so that no point has to be projected back. Empty when the host
// fails.

namespace sketch_solver {

/// In the order of the first curve.
std::optional<std::vector<intersection>> EvalIntersectionBodies(const curve_window &first,
                                                                const curve_window &second, double tolerance);
/// The second is a curve of the host, within its limits.
std::optional<std::vector<intersection>> EvalIntersectionBodies(const curve_window &first,
                                                                const QEBPCurve &second, double tolerance);

} // namespace sketch_solver
