#pragma once

#include "engine/base/resolution_context.h"
#include "engine/base/vector2.h"

#include <array>

namespace sketch_solver {

class curve_handle;
class solve_geometry;

/// The points that two geometries share: none, one where they touch within the tolerance, or two.
struct crossing_points {
    std::array<vector2, 2> points;
    int count = 0;

    /// The one on the side of `reference`; the first on a tie. There must be one.
    vector2 nearest(vector2 reference) const;
};

/// Of two points, the first lies further along the line.
crossing_points circle_line_intersections(const solve_geometry &circle, const solve_geometry &line,
                                          double tolerance = linear_resolution());

/// Of two points, the first lies to the right of the way from the second centre to the first. Concentric
/// circles have none.
crossing_points circle_circle_intersections(const solve_geometry &first, const solve_geometry &second,
                                            double tolerance = linear_resolution());

/// Puts into both result handles the crossing on the side of the start handle of the (first) circle; with
/// an ellipse or a curve, the one that is reached from the start handles. False,
/// with the handles untouched, when there is none; also for two lines, which `line_intersection` serves.
bool geometry_intersections(const solve_geometry &first, const curve_handle &first_start,
                            const solve_geometry &second, const curve_handle &second_start,
                            curve_handle &on_first, curve_handle &on_second);

} // namespace sketch_solver
