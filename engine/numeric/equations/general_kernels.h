#pragma once

// The measures from which the rows of the equations are put together, each with its exact first and second
// derivatives. `add_derivatives` adds `factor` times the gradient to the geometries of the row,
// `add_second_derivatives` adds `factor` times the curvature to the sum.

#include "engine/base/vector2.h"

namespace sketch_solver {

class solve_geometry;
struct curvature_sum;
struct geometry_vars;
struct row_geometry;

/// The distance between two points or centres. Where they coincide it has no derivatives.
namespace point_distance {
double value(const solve_geometry &first, const solve_geometry &second);
void add_derivatives(geometry_vars &first, geometry_vars &second, double factor);
void add_second_derivatives(curvature_sum &sum, const row_geometry &first, const row_geometry &second,
                            double factor);
} // namespace point_distance

/// Its square, which is smooth everywhere.
namespace squared_point_distance {
double value(const solve_geometry &first, const solve_geometry &second);
void add_derivatives(geometry_vars &first, geometry_vars &second);
void add_second_derivatives(curvature_sum &sum, const row_geometry &first, const row_geometry &second);
} // namespace squared_point_distance

/// The `offset_from_line` of a point or centre.
namespace line_distance {
double value(const solve_geometry &line, vector2 point);
/// For a point that is no geometry of the row.
void add_derivatives(geometry_vars &line, vector2 point, double factor);
void add_derivatives(geometry_vars &line, geometry_vars &point, double factor);
void add_second_derivatives(curvature_sum &sum, const row_geometry &line, vector2 point, double factor);
void add_second_derivatives(curvature_sum &sum, const row_geometry &line, const row_geometry &point,
                            double factor);
/// The derivative by the line's angle alone.
double angle_derivative(const geometry_vars &line, vector2 point);
} // namespace line_distance

/// The component, along a line, of the unit vector from one point or centre to another: the cosine of the
/// angle between the two. See `unit_direction` for points that coincide.
namespace direction_cosine {
double value(const solve_geometry &to, const solve_geometry &from, const solve_geometry &line);
void add_derivatives(geometry_vars &to, geometry_vars &from, geometry_vars &line, double factor);
void add_second_derivatives(curvature_sum &sum, const row_geometry &to, const row_geometry &from,
                            const row_geometry &line, double factor);
} // namespace direction_cosine

/// The counter-clockwise angle from the direction of one line to that of another, in [-pi, pi]. It is
/// linear in the lines' angles.
double line_angle(const solve_geometry &from, const solve_geometry &to);

/// What an angle is multiplied by to stand in a row, so that all residuals are lengths.
double angular_row_factor();

/// The tolerance of a row that compares the direction from one position to another. Where the two are close
/// together and far from the origin, it is known no better than their coordinates are rounded.
double direction_row_tolerance(const solve_geometry &from, const solve_geometry &to,
                               double angular_tolerance);

} // namespace sketch_solver
