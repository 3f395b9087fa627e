#pragma once

#include "curveops/curve_windows.h"

namespace sketch_solver {

struct intersection_options {
    /// Otherwise the windows are those of the supports, and lines meet however far out.
    bool is_bounded = false;
    double tolerance = QEBQZTolerance::GetResolution();
    double angular_tolerance = QEBQZTolerance::GetAngle(0);
};

/// Whether two handles may be intersected at all.
bool are_two_curves(const QEBQZCurveH &first, const QEBQZCurveH &second);

/// Lines and circles in closed form, all else through the host. Empty when that fails.
std::optional<std::vector<intersection>>
all_intersections(const curve_window &first, const curve_window &second, const intersection_options &options);

} // namespace sketch_solver
