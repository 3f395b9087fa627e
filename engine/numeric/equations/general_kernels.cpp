/*
 * Supplies the geometric measures that equations are built from: distances between points,
 * distances from a line, and the cosine between a join and a line, each with matching first and
 * second derivatives. The value functions work on shapes alone, while the derivative functions add
 * to the blocks or the curvature sum they are given, scaled by the caller's factor where they take
 * one. An equation can therefore combine several terms in one row, but must pass the same factor
 * to both orders.
 */
#include "engine/numeric/equations/general_kernels.h"

#include "engine/base/angles.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/resolution_context.h"
#include "engine/nodes/shapes/solve_geometry.h"
#include "engine/numeric/equations/derivative_transfer.h"
#include "engine/numeric/equations/unit_direction_derivatives.h"
#include "engine/placement/geometry/closest_points.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace sketch_solver {

namespace {

vector2 difference_of(const geometry_vars &first, const geometry_vars &second) {
    return first.geometry->position() - second.geometry->position();
}

} // namespace

double point_distance::value(const solve_geometry &first, const solve_geometry &second) {
    return (first.position() - second.position()).length();
}

void point_distance::add_derivatives(geometry_vars &first, geometry_vars &second, double factor) {
    const vector2 difference = difference_of(first, second);
    // The gradient is the unit vector of the join, which has no direction when the points meet;
    // both blocks then stay as they are. For (3, 4) and (0, 0) with factor 1 the entries are (0.6,
    // 0.8) and (-0.6, -0.8).
    const double length = difference.length();
    if (length <= epsilon)
        return;
    first.add_position_derivative(difference * (factor / length));
    second.add_position_derivative(difference * (-factor / length));
}

void point_distance::add_second_derivatives(curvature_sum &sum, const row_geometry &first,
                                            const row_geometry &second, double factor) {
    // The curvature grows without bound as the points meet, and would drown that of all other rows.
    const vector2 difference = difference_of(first, second);
    if (difference.length() < linear_resolution())
        return;
    // The gradient of a distance is the unit vector of the join, so the derivatives of that vector
    // are the second derivatives of the distance.
    const unit_direction gradient(difference, {});
    sum.add_difference_block(first, second, position_block([&](std::size_t i, std::size_t j) {
                                 return factor * dot(gradient.derivative(i), coordinate_axes[j]);
                             }));
}

double squared_point_distance::value(const solve_geometry &first, const solve_geometry &second) {
    return (first.position() - second.position()).length_squared();
}

void squared_point_distance::add_derivatives(geometry_vars &first, geometry_vars &second) {
    // Nothing is divided by the length, so points that meet need no special case: the gradient
    // just becomes zero.
    const vector2 gradient = 2.0 * difference_of(first, second);
    first.add_position_derivative(gradient);
    second.add_position_derivative(-gradient);
}

void squared_point_distance::add_second_derivatives(curvature_sum &sum, const row_geometry &first,
                                                    const row_geometry &second) {
    sum.add_difference_block(first, second,
                             position_block([](std::size_t i, std::size_t j) { return i == j ? 2.0 : 0.0; }));
}

double line_distance::value(const solve_geometry &line, vector2 point) {
    return offset_from_line(point, line);
}

double line_distance::angle_derivative(const geometry_vars &line, vector2 point) {
    // The derivative is the lever arm along the line: with reference point (0, 0), direction (1,
    // 0) and point (3, -2) it is 3.
    return dot(point - line.reference_point, line.geometry->line_direction());
}

void line_distance::add_derivatives(geometry_vars &line, vector2 point, double factor) {
    line.derivative[COMPONENT_LINE_OFFSET] += factor;
    line.derivative[COMPONENT_LINE_ANGLE] += factor * angle_derivative(line, point);
}

void line_distance::add_derivatives(geometry_vars &line, geometry_vars &point, double factor) {
    // The line's part is the same as for a fixed point; only the point's own derivative is added
    // to it.
    add_derivatives(line, point.geometry->position(), factor);
    point.add_position_derivative(factor * line.geometry->line_direction().perpendicular());
}

void line_distance::add_second_derivatives(curvature_sum &sum, const row_geometry &line, vector2 point,
                                           double factor) {
    // Only the angle has curvature of its own, since the derivative by the offset is constant.
    sum.add_angle(line, -factor * cross(point - line.reference_point, line.geometry->line_direction()));
}

void line_distance::add_second_derivatives(curvature_sum &sum, const row_geometry &line,
                                           const row_geometry &point, double factor) {
    add_second_derivatives(sum, line, point.geometry->position(), factor);
    // The derivative by the angle grows with the point's movement along the line, which makes the
    // line's direction the mixed term.
    sum.add_angle_and_position(line, point, factor * line.geometry->line_direction());
}

double direction_cosine::value(const solve_geometry &to, const solve_geometry &from,
                               const solve_geometry &line) {
    return dot(unit_direction(to.position(), from.position()).value(), line.line_direction());
}

void direction_cosine::add_derivatives(geometry_vars &to, geometry_vars &from, geometry_vars &line,
                                       double factor) {
    const unit_direction join(to.geometry->position(), from.geometry->position());
    const vector2 along = factor * line.geometry->line_direction();
    // The cosine depends on the two points only through their difference, so one gradient serves
    // for both, with opposite signs.
    const vector2 gradient{dot(join.derivative(COMPONENT_X), along),
                           dot(join.derivative(COMPONENT_Y), along)};
    to.add_position_derivative(gradient);
    from.add_position_derivative(-gradient);
    line.derivative[COMPONENT_LINE_ANGLE] += cross(along, join.value());
}

void direction_cosine::add_second_derivatives(curvature_sum &sum, const row_geometry &to,
                                              const row_geometry &from, const row_geometry &line,
                                              double factor) {
    const unit_direction join(to.geometry->position(), from.geometry->position());
    const vector2 along = factor * line.geometry->line_direction();
    sum.add_difference_block(to, from, position_block([&](std::size_t i, std::size_t j) {
                                 return dot(join.second_derivative(i, j), along);
                             }));
    // These are the derivatives, by the position of `to`, of the angle term in `add_derivatives`;
    // for `from` they change sign.
    const vector2 mixed{cross(along, join.derivative(COMPONENT_X)),
                        cross(along, join.derivative(COMPONENT_Y))};
    sum.add_angle_and_position(line, to, mixed);
    sum.add_angle_and_position(line, from, -mixed);
    // The second derivative of a cosine by its angle is its negative: a cosine of 0.5 with factor
    // 1 adds -0.5.
    sum.add_angle(line, -dot(join.value(), along));
}

double line_angle(const solve_geometry &from, const solve_geometry &to) {
    // The sign tells the sense of the turn: from (1, 0) to (0, 1) the cross product is 1 and the
    // dot product 0, a quarter turn forward.
    const vector2 start = from.direction();
    const vector2 end = to.direction();
    return angle_pm_pi(cross(start, end), dot(start, end));
}

// Read from the current mode at each call, so a row's residual and derivatives match only if both
// are computed under the same mode.
double angular_row_factor() { return current_mode_record().angular_row_factor; }

double direction_row_tolerance(const solve_geometry &from, const solve_geometry &to,
                               double angular_tolerance) {
    constexpr double rounding = 8.0 * std::numeric_limits<double>::epsilon();
    const vector2 start = from.position(), end = to.position();
    // Rounding in the coordinates turns a short join more than a long one. With a largest
    // coordinate of 1e6 and a length of 1, the rounding term is about 1.8e-9 times the row factor,
    // and the tolerance is not allowed to fall below it. The resolution bounds the length from
    // below, so that points that meet do not bring in a division by zero.
    const double largest = std::max({std::abs(start.x), std::abs(start.y), std::abs(end.x), std::abs(end.y)});
    const double length = std::max((end - start).length(), linear_resolution());
    return std::max(angular_tolerance, angular_row_factor() * rounding * largest / length);
}

} // namespace sketch_solver
