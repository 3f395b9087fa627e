#pragma once

#include "curveops/curve_windows.h"

namespace sketch_solver {

struct line_crossing {
    double param;
    /// How far from the line's origin, along its direction.
    double way;
    QEBQZMathPoint point;
};

/// All points where a curve meets the line through `origin`, the nearest to that first; of a stretch that
/// they share, the two ends. Empty when the host fails.
std::optional<std::vector<line_crossing>>
line_crossings(const curve_window &window, const QEBQZMathPoint &origin, const QEBQZMathDirection &direction);

} // namespace sketch_solver
