/*
 * Turns a connection of two ends into rows of the system. What the rows compare is chosen once, in
 * the constructor; the residuals and both orders of derivatives switch on that choice and must
 * agree case by case. All distances share one formula: a signed centre distance and signed radii,
 * less the required distance, with `distance_signs` supplying the signs to values and derivatives
 * alike. The geometric terms come mostly from the kernels, which know nothing of connections.
 */
#include "engine/numeric/equations/general_equation.h"

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/derivative_transfer.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <limits>

namespace sketch_solver {

namespace {

using quantity = general_equation::quantity;

const solve_geometry &first_shape(const d_node &connection) { return *connection.first_end_node()->shape; }
const solve_geometry &second_shape(const d_node &connection) { return *connection.second_end_node()->shape; }

// The order of the tests matters: a coincidence of unlike kinds is not compared by components and
// gets a quantity only further down, if it measures a distance.
std::optional<quantity> quantity_between_points(const d_node &connection) {
    const solve_geometry &first = first_shape(connection);
    const solve_geometry &second = second_shape(connection);
    if (connection.type == GRX_CONCENTRIC || connection.type == GRX_DISPLACEMENT ||
        (connection.type == GRX_COINCIDENT && are_like_kinds(first.kind, second.kind)))
        return quantity::components;
    if (connection.type == GRX_EQUAL_RADIUS)
        return quantity::radii;
    if (connection.measure_type() != GRX_DISTANCE)
        return std::nullopt;
    // With the same position label at both ends, the distance of the centres is left out of the
    // residual and the radii must make up the required distance. That takes at least one circle.
    if (connection.is_shared_distance() && (is_circular_kind(first) || is_circular_kind(second)) &&
        connection.first_end_node()->same_position_label(*connection.second_end_node()))
        return quantity::concentric_rims;
    return quantity::point_to_point;
}

} // namespace

std::optional<quantity> general_equation::quantity_of(const d_node &dimension) {
    const geometry_type_code first = first_shape(dimension).folded_kind();
    const geometry_type_code second = second_shape(dimension).folded_kind();
    // The only connection of a linear pattern, other than its spokes, keeps it along its line.
    if (first == GRX_LINEAR_PATTERN || second == GRX_LINEAR_PATTERN)
        return first == GRX_ELLIPSE || second == GRX_ELLIPSE ? std::nullopt : std::optional(quantity::angle);
    // Kinds are compared after folding, so a circle passes here as a point;
    // `quantity_between_points` then looks at the unfolded shapes.
    const auto is_measurable = [](geometry_type_code kind) { return kind == GRX_POINT || kind == GRX_LINE; };
    if (!is_measurable(first) || !is_measurable(second))
        return std::nullopt;
    if (first == GRX_POINT && second == GRX_POINT)
        return quantity_between_points(dimension);
    if (dimension.measure_type() == GRX_DISTANCE)
        return first == second ? quantity::parallel_lines : quantity::point_to_line;
    if (dimension.measure_type() == GRX_ANGLE && first == second)
        return quantity::angle;
    return std::nullopt;
}

// On the objective list `quantity_of` is not consulted. On any other list its result is
// dereferenced unchecked, so the caller must have made sure that there is one.
general_equation::general_equation(int row, d_node &dimension, equation_list &list, int rows)
    : dimension_equation(row, dimension, list, rows),
      compared(&list == &cluster.objective ? quantity::drag_objective : *quantity_of(dimension)) {}

side_signs general_equation::distance_signs() const {
    const bool first_is_circle = is_circular_kind(first_shape(connection));
    const bool second_is_circle = is_circular_kind(second_shape(connection));
    // With a circle at one end only, the residual becomes its radius less the required distance,
    // whichever end it is. The residual subtracts the second radius, hence the -1: radius 7 at the
    // second end and distance 5 give 0 + 7 - 5 = 2.
    if (compared == quantity::concentric_rims && first_is_circle != second_is_circle)
        return {.first = first_is_circle ? 1 : 0, .second = second_is_circle ? -1 : 0};
    return rim_signs();
}

void general_equation::add_residuals(dense_vector &residuals) {
    for (int row = 0; row < row_count; ++row)
        residuals[first_row + row] = residual(row);
}

double general_equation::residual(int row) const {
    const solve_geometry &first = first_shape(connection);
    const solve_geometry &second = second_shape(connection);
    switch (compared) {
    case quantity::components:
        return component_difference(row);
    case quantity::radii:
        return component_difference(COMPONENT_RADIUS);
    // The factor scales the residual here and the derivatives in `differentiate` alike, so it
    // weighs the row without moving its root. Without a target value the row is NaN, not a number
    // that could pass for a result.
    case quantity::angle: {
        const std::optional<placement_target> target = connection.placement_value();
        return target ? angular_row_factor() * normalise_angle(line_angle(first, second) - target->value)
                      : std::numeric_limits<double>::quiet_NaN();
    }
    case quantity::drag_objective:
        return squared_point_distance::value(first, second);
    default:
        return distance_residual();
    }
}

double general_equation::component_difference(int component) const {
    const solve_geometry &first = first_shape(connection);
    const solve_geometry &second = second_shape(connection);
    if (component == COMPONENT_RADIUS)
        return first.circle_radius() - second.circle_radius();
    // Zero when the second position is the first plus the target vector: first (1, 2), target (3,
    // 0) and second (4, 2) give (1 - 4 + 3, 2 - 2 + 0).
    vector2 difference = first.position() - second.position();
    if (connection.type == GRX_DISPLACEMENT)
        difference += connection.target_vector(false);
    return component == COMPONENT_X ? difference.x : difference.y;
}

double general_equation::distance_residual() const {
    const solve_geometry &first = first_shape(connection);
    const solve_geometry &second = second_shape(connection);
    // The distance of two points has no sign, but that from a line changes sign from one side to
    // the other. The recorded sign makes it positive on the recorded side: -4 with sign -1 counts
    // as 4. Of two parallel lines, the second lends its position as the point. For
    // `concentric_rims` the value stays zero.
    double centres = 0.0;
    if (compared == quantity::point_to_point)
        centres = point_distance::value(first, second);
    else if (compared != quantity::concentric_rims)
        centres = recorded_sign(*connection.measuring_access()) *
                  (first.kind == GRX_LINE ? line_distance::value(first, second.position())
                                          : line_distance::value(second, first.position()));
    const side_signs signs = distance_signs();
    return signs.centres * centres + signs.first * radius_or_zero(first) -
           signs.second * radius_or_zero(second) - required_distance();
}

void general_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    for (int row = 0; row < row_count; ++row) {
        // The blocks are made anew for each row, so that no derivative of one row is carried into
        // the next.
        row_geometry first(cluster, *connection.first_end_node());
        row_geometry second(cluster, *connection.second_end_node());
        differentiate(row, first, second);
        add_record_row(jacobian, step_bounds, first_row + row, first);
        add_record_row(jacobian, step_bounds, first_row + row, second);
        add_shared_distance_column(cluster, connection, jacobian, first_row + row);
    }
}

void general_equation::differentiate(int row, row_geometry &first, row_geometry &second) const {
    switch (compared) {
    case quantity::components:
    case quantity::radii: {
        const auto component = static_cast<std::size_t>(compared == quantity::radii ? COMPONENT_RADIUS : row);
        first.derivative[component] = 1.0;
        second.derivative[component] = -1.0;
        break;
    }
    case quantity::angle:
        // `line_angle` runs from the first line to the second, so turning the first one forward
        // makes it smaller.
        first.set_linear_angle_derivative(-angular_row_factor());
        second.set_linear_angle_derivative(angular_row_factor());
        break;
    case quantity::drag_objective:
        squared_point_distance::add_derivatives(first, second);
        break;
    default:
        differentiate_distance(first, second);
    }
}

void general_equation::differentiate_distance(row_geometry &first, row_geometry &second) const {
    // For `concentric_rims` none of the branches below applies, and the two ends contribute by
    // their radii alone.
    const side_signs signs = distance_signs();
    first.derivative[COMPONENT_RADIUS] = signs.first;
    second.derivative[COMPONENT_RADIUS] = -signs.second;

    const double side = signs.centres * recorded_sign(*connection.measuring_access());
    if (compared == quantity::point_to_point) {
        point_distance::add_derivatives(first, second, signs.centres);
    } else if (compared == quantity::point_to_line) {
        const bool line_is_first = first.geometry_kind() == GRX_LINE;
        line_distance::add_derivatives(line_is_first ? first : second, line_is_first ? second : first, side);
    } else if (compared == quantity::parallel_lines) {
        const vector2 direction = first.geometry->line_direction();
        const double along = dot(direction, second.geometry->line_direction());
        first.derivative[COMPONENT_LINE_OFFSET] = side;
        // `along` is the cosine between the lines, near 1 or -1 when they run the same or opposite
        // ways. With a `side` of 1 and an `along` of 0.98, the second offset gets -1 here but
        // -0.98 when stepping, and here the angles get no entry.
        if (!cluster.stepping) {
            // The lines are taken as parallel even where the analysis has turned them a little: only then do
            // the distances among three of them show as dependent.
            second.derivative[COMPONENT_LINE_OFFSET] = along < 0.0 ? side : -side;
        } else {
            // The measured point belongs to the second line, so a shift or turn of that line
            // changes the distance by moving the point. These terms hold for slanted lines too.
            const vector2 place = second.geometry->position();
            first.derivative[COMPONENT_LINE_ANGLE] = side * line_distance::angle_derivative(first, place);
            second.derivative[COMPONENT_LINE_OFFSET] = -side * along;
            second.derivative[COMPONENT_LINE_ANGLE] = -side * dot(place - second.reference_point, direction);
        }
    }
}

void general_equation::add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                              double weight) {
    curvature_sum sum{hessian, step_bounds, weight};
    row_geometry first(cluster, *connection.first_end_node());
    row_geometry second(cluster, *connection.second_end_node());
    // The blocks go to `add_arc` with their first derivatives filled in, so this has to come
    // before it.
    differentiate(row, first, second);
    sum.add_arc(first);
    sum.add_arc(second);
    // All other quantities are linear in the components.
    if (compared == quantity::drag_objective) {
        squared_point_distance::add_second_derivatives(sum, first, second);
    } else if (compared == quantity::point_to_point) {
        point_distance::add_second_derivatives(sum, first, second, distance_signs().centres);
    } else if (compared == quantity::point_to_line) {
        const bool line_is_first = first.geometry_kind() == GRX_LINE;
        const double side = distance_signs().centres * recorded_sign(*connection.measuring_access());
        line_distance::add_second_derivatives(sum, line_is_first ? first : second,
                                              line_is_first ? second : first, side);
    } else if (compared == quantity::parallel_lines) {
        add_slant_curvature(sum, first, second);
    }
}

/// The distance from the first line is that of a point which the second line carries along.
void general_equation::add_slant_curvature(curvature_sum &sum, const row_geometry &first,
                                           const row_geometry &second) const {
    const double side = distance_signs().centres * recorded_sign(*connection.measuring_access());
    // Scaling the direction by `side` puts the sign into `sine` and `arm`, so the blocks below
    // must not apply it again; the kernel takes it as a factor.
    const vector2 direction = side * first.geometry->line_direction();
    const vector2 place = second.geometry->position();
    const double sine = cross(second.geometry->line_direction(), direction);
    const double arm = cross(place - second.reference_point, direction);

    // This part holds the point still; the two blocks after it add what comes of the second line
    // moving it.
    line_distance::add_second_derivatives(sum, first, place, side);
    derivative_block mixed{};
    // The first index belongs to the first line, the second index to the second line. The entries
    // tell how the first line's angle derivative changes as the second line shifts and turns. For
    // parallel lines `sine` is zero and the shift drops out.
    mixed[COMPONENT_LINE_ANGLE][COMPONENT_LINE_OFFSET] = sine;
    mixed[COMPONENT_LINE_ANGLE][COMPONENT_LINE_ANGLE] = arm;
    sum.add_record_block(first, second, mixed);
    derivative_block own{};
    // Turning the second line works against turning the first, hence the reversed signs: an `arm`
    // of -3 stands as -3 in the mixed block and as 3 here. Both halves are set because the block
    // of a line with itself is symmetric.
    own[COMPONENT_LINE_OFFSET][COMPONENT_LINE_ANGLE] = own[COMPONENT_LINE_ANGLE][COMPONENT_LINE_OFFSET] =
        -sine;
    own[COMPONENT_LINE_ANGLE][COMPONENT_LINE_ANGLE] = -arm;
    sum.add_record_block(second, own);
}

double general_equation::measure() {
    return squared_point_distance::value(first_shape(connection), second_shape(connection));
}

bool general_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                    double angular_tolerance) const {
    // The residual of an angle already carries `angular_row_factor`, so the tolerance is compared
    // with the scaled angle. Radii count as lengths.
    if (compared == quantity::angle)
        return rows_within(residuals, angular_tolerance);
    return rows_within(residuals, linear_tolerance);
}

} // namespace sketch_solver
