#pragma once

// Whether geometries already stand in a relation. All tests read the shapes through their current
// transforms and change nothing. A difference equal to the tolerance fails.

#include "engine/base/resolution_context.h"
#include "engine/base/vector2.h"

#include <optional>

namespace sketch_solver {

class solve_geometry;

// Reflections

vector2 mirror_point_in_line(vector2 point, const solve_geometry &axis);
vector2 mirror_in_line(vector2 direction, const solve_geometry &axis);

// Directions and incidence

/// Parallel in either sense.
bool are_parallel(const solve_geometry &first, const solve_geometry &second,
                  double angular_tolerance = angular_resolution());
bool are_perpendicular(const solve_geometry &first, const solve_geometry &second,
                       double angular_tolerance = angular_resolution());
bool point_on_line(const solve_geometry &line, vector2 point);

/// Where the axes of two directed geometries cross; nothing when they are parallel.
std::optional<vector2> line_intersection(const solve_geometry &first, const solve_geometry &second);

// Position and size

bool same_position(const solve_geometry &first, const solve_geometry &second,
                   double tolerance = linear_resolution());

/// Equal radii of two circles or two ellipses; false for every other kind.
bool same_size(const solve_geometry &first, const solve_geometry &second,
               double tolerance = linear_resolution());
bool same_major_radius(const solve_geometry &first, const solve_geometry &second,
                       double tolerance = linear_resolution());
bool same_minor_radius(const solve_geometry &first, const solve_geometry &second,
                       double tolerance = linear_resolution());

/// The same set of points. The sense counts for parametric curves and splines only.
bool are_identical(const solve_geometry &first, const solve_geometry &second,
                   double linear_tolerance = linear_resolution(),
                   double angular_tolerance = angular_resolution());
/// The same before anything has moved.
bool are_drawn_identical(const solve_geometry &first, const solve_geometry &second);

/// Like geometries that are identical, or a point that lies on the other geometry.
bool are_incident(const solve_geometry &first, const solve_geometry &second,
                  double linear_tolerance = linear_resolution(),
                  double angular_tolerance = angular_resolution());

/// The two `closest_points` coincide.
bool geometries_meet(const solve_geometry &first, const solve_geometry &second,
                     double tolerance = linear_resolution());

/// `second` adds nothing to `first` in fixing a rigid frame: same position, or same direction for lines.
bool same_frame_feature(const solve_geometry &first, const solve_geometry &second);

// Symmetry about a line

/// The angular half of a symmetry: mirrored directions, or positions joined at right angles to the axis.
bool directions_symmetric(const solve_geometry &first, const solve_geometry &second,
                          const solve_geometry &axis, double tolerance = angular_resolution());

/// The linear half of a symmetry: the two lie equally far from the axis, on opposite sides.
bool positions_symmetric(const solve_geometry &first, const solve_geometry &second,
                         const solve_geometry &axis, double tolerance = linear_resolution());

/// Mirror images of each other, sizes included.
bool are_symmetric(const solve_geometry &first, const solve_geometry &second, const solve_geometry &axis,
                   double linear_tolerance = linear_resolution(),
                   double angular_tolerance = angular_resolution());

// Equal distances

/// The position of `middle` is equally far from two points or from two lines.
bool equidistant_from(const solve_geometry &first, const solve_geometry &second, const solve_geometry &middle,
                      double tolerance = linear_resolution());

/// The gap within the first pair equals that within the second. Two lines of a pair must be parallel.
bool equal_pair_distances(const solve_geometry &first_from, const solve_geometry &first_to,
                          const solve_geometry &second_from, const solve_geometry &second_to,
                          double linear_tolerance = linear_resolution(),
                          double angular_tolerance = angular_resolution());

// Patterns. A multiplier of zero never matches.

/// `second` lies on the path along which the pattern carries `first`.
bool pattern_image_matches(const solve_geometry &first, const solve_geometry &second,
                           const solve_geometry &pattern, int multiplier,
                           double linear_tolerance = linear_resolution(),
                           double angular_tolerance = angular_resolution());

/// `second` lies `multiplier` steps from `first`.
bool pattern_step_matches(const solve_geometry &first, const solve_geometry &second,
                          const solve_geometry &pattern, int multiplier,
                          double linear_tolerance = linear_resolution());

/// The steps take one free-form curve onto the other, as far as samples show.
bool curves_are_instances(const solve_geometry &first, const solve_geometry &second,
                          const solve_geometry &pattern, int multiplier,
                          double linear_tolerance = linear_resolution());

/// On the path, at the step, and of equal size.
bool pattern_instance_matches(const solve_geometry &first, const solve_geometry &second,
                              const solve_geometry &pattern, int multiplier,
                              double linear_tolerance = linear_resolution(),
                              double angular_tolerance = angular_resolution());

} // namespace sketch_solver
