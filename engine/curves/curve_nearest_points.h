#pragma once

// Feet, tangent points and nearest points on an ellipse or any other curve, each the one that is reached from
// a start. A search that fails answers its start, or the end of the curve against which it ran, unless that
// curve runs on far beyond the drawing.

#include "engine/curves/foot_and_crossing_functors.h"
#include "engine/curves/param_result.h"
#include "engine/nodes/shapes/solve_ellipse.h"

namespace sketch_solver {

/// Where the normal of `curve` passes through `point`: from a `start` on the far side the farthest place, and
/// not the closest. An ellipse always has such a place.
param_result closest_point_on_curve(vector2 point, double start, const solve_geometry &curve);

/// Where the tangent of `curve` is parallel to the unit vector `direction`.
param_result curve_line_tangent_point(vector2 direction, double start, const solve_geometry &curve);

/// A common normal of two curves. Where it would lie beyond an end of one, the search fails with that end and
/// its foot on the other curve.
param_result curve_pair_nearest(const solve_geometry &first, const solve_geometry &second, double first_start,
                                double second_start, curve_relation relation = curve_relation::nearest);

/// Where the normal of `second` touches `first`.
param_result curve_pair_normal(const solve_geometry &first, const solve_geometry &second, double first_start,
                               double second_start);

/// Moves the handles, from where they are, to the ends of a common normal of `curve` and `other`, which is a
/// point, line, circle or curve. A circle is met on the side on which its handle lies.
param_result curve_nearest_points(const solve_geometry &curve, curve_handle &on_curve,
                                  const solve_geometry &other, curve_handle &on_other);

/// The same for tangencies. Drawn a little into the other curve, a corner is still what touches it.
param_result curve_touching_points(const solve_geometry &curve, curve_handle &on_curve,
                                   const solve_geometry &other, curve_handle &on_other);

/// The same for NORMAL dimensions: to where the normal of the one touches the other. A held handle stays.
param_result curve_nearest_points_alt(const solve_geometry &curve, curve_handle &on_curve,
                                      const solve_geometry &other, curve_handle &on_other);

/// A circle as a curve whose parameter is the polar angle.
inline solve_ellipse circle_as_ellipse(const solve_geometry &circle) {
    return {circle.circle_centre(), {1.0, 0.0}, circle.circle_radius(), circle.circle_radius()};
}

} // namespace sketch_solver
