#pragma once

// What `measure` needs to know where one of the figures is an ellipse or a curve.

#include "tests/support/sketch_objects.h"

namespace sketch_solver::test {

/// The lengths of the normals from a point to a curve. A corner is the foot of a whole wedge of points.
std::vector<double> normals_to_curve(vector2 point, const figure &curve);

/// The lengths of the common normals of two curves.
std::vector<double> common_normals(const figure &first, const figure &second);

/// How far along the unit vector `along` the figure lies where it turns back. Not for a line.
std::vector<double> extremes_along(const figure &f, vector2 along);

/// For each place at which the normal of one figure touches the other, how far apart the two are there: zero
/// where they cross at a right angle.
std::vector<double> gaps_at_right_angles(const figure &first, const figure &second);

/// How far two free-form curves are from being the same, in either sense.
double curve_difference(const figure &first, const figure &second);

} // namespace sketch_solver::test
