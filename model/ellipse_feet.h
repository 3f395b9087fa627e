#pragma once

#include "model/QEBQZMathVector.h"

#include <optional>

class QEBQZEllipse;

namespace sketch_solver {

/// The parameters, in [0, 2 pi), at which the distance from a point to an ellipse has its local minima.
struct ellipse_feet {
    double nearest;
    /// A point well inside has a second one, across the longer axis.
    std::optional<double> across;
};

/// Of two feet that are equally near, `nearest` is the one on the positive side of the shorter axis.
ellipse_feet feet_on_ellipse(const QEBQZEllipse &ellipse, const QEBQZMathPoint &point);
/// As if the ellipse had these radii.
ellipse_feet feet_on_ellipse(const QEBQZEllipse &ellipse, double major, double minor,
                             const QEBQZMathPoint &point);

} // namespace sketch_solver
