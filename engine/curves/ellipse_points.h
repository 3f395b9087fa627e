#pragma once

// Places on one ellipse that can be found without a start, as its angles. An offset of an ellipse has the
// same normals and tangent directions at the same angles, so all but `ellipse_line_crossings` take one too.

#include "engine/base/small_array.h"
#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

using ellipse_angles = small_array<double, 4>;

/// The nearest foot of `point`, in [0, 2 pi). Of two equally near ones the one on the positive side of the
/// axis; for the centre, the one further right or, failing that, further up.
double ellipse_foot_start(vector2 point, const solve_geometry &ellipse);
/// The same for the offset of an ellipse, on which another foot may be nearer where it has crossed an axis.
double offset_ellipse_foot_angle(vector2 point, const solve_geometry &offset);
vector2 ellipse_foot_point(vector2 point, const solve_geometry &ellipse);
double ellipse_distance(vector2 point, const solve_geometry &ellipse);

/// The feet of all normals through `point`: two, or four when it lies inside the evolute. The nearest comes
/// first, in [0, 2 pi), and the others rise from there within one turn.
ellipse_angles ellipse_normal_angles(vector2 point, const solve_geometry &ellipse);

/// Of the two places whose tangent is parallel to `direction`, the one within a quarter turn of `reference`.
double ellipse_tangent_angle_near(vector2 direction, double reference, const solve_geometry &ellipse);
/// Of those two places, the one nearer to the line.
double ellipse_line_tangent_angle(const solve_geometry &ellipse, vector2 line_point, vector2 direction);

/// Where the line meets the ellipse: nowhere or twice, for a tangent at one place. `direction` is a unit
/// vector.
ellipse_angles ellipse_line_crossings(const solve_geometry &ellipse, vector2 line_point, vector2 direction);

} // namespace sketch_solver
