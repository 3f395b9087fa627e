/*
 * Fills the single row of two kinds of signed distance. The residual is a measured distance,
 * turned by a recorded or drawn sign, minus the required one, so ends that change sides give a
 * large residual instead of a second solution. The derivative methods collect what each geometry
 * contributes in a row_geometry and pass it on to the Jacobian row first_row. Residual and
 * derivatives read the same sign or direction, so a change to one has to be carried into the
 * other.
 */
#include "engine/numeric/equations/signed_distance_equations.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/equations/derivative_transfer.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/placement/geometry/kind_freedoms.h"

namespace sketch_solver {

void same_geometry_equation::add_residuals(dense_vector &residuals) {
    // The gap runs from the first end to the second. With offset distances 2 and 5, sign 1 and a
    // required 3 the residual is 3 - 3 = 0; with sign -1 it is -3 - 3 = -6.
    const double gap = connection.second_end_node()->shape->offset_distance() -
                       connection.first_end_node()->shape->offset_distance();
    residuals[first_row] = recorded_sign(*connection.access) * gap - required_distance();
}

void same_geometry_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    const auto add_end = [&](const g_node &end, double derivative) {
        // An end that is no offset adds no entry, so between a curve and its offset only one end
        // does.
        if (!end.is_offset())
            return;
        row_geometry offset(cluster, end);
        // The offset distance is the component after those of the underlying geometry: if that has
        // three freedoms, they are 0 to 2 and the distance is 3.
        offset.derivative[kind_freedoms(end.shape->underlying_geometry())] = derivative;
        add_record_row(jacobian, step_bounds, first_row, offset);
    };
    const double sign = recorded_sign(*connection.access);
    add_end(*connection.first_end_node(), -sign);
    add_end(*connection.second_end_node(), sign);
    add_shared_distance_column(cluster, connection, jacobian, first_row);
}

vector2 point_distance_equation::measuring_direction() const { return order * line.shape->line_direction(); }

vector2 point_distance_equation::separation() const {
    return connection.first_end_node()->shape->position() - connection.second_end_node()->shape->position();
}

void point_distance_equation::add_residuals(dense_vector &residuals) {
    // With the points at 7 and 3 along the line and order 1 this measures 4. If they change places
    // it measures -4, which against a required 4 leaves -8.
    residuals[first_row] = dot(separation(), measuring_direction()) - required_distance();
}

void point_distance_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    row_geometry first(cluster, *connection.first_end_node());
    row_geometry second(cluster, *connection.second_end_node());
    row_geometry carrier(cluster, line);
    const vector2 along = measuring_direction();
    first.add_position_derivative(along);
    second.add_position_derivative(-along);
    // Turning the line moves the measuring direction to its left, and the part of the separation
    // on that side is this cross product: 0.5 for direction (1, 0) and separation (4, 0.5). The
    // line's offset gets no entry, since a parallel shift leaves the direction as it is.
    carrier.derivative[COMPONENT_LINE_ANGLE] = cross(along, separation());
    for (const row_geometry *geometry : {&first, &second, &carrier})
        add_record_row(jacobian, step_bounds, first_row, *geometry);
    add_shared_distance_column(cluster, connection, jacobian, first_row);
}

void point_distance_equation::add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds,
                                                     int /*row*/, double weight) {
    curvature_sum sum{hessian, step_bounds, weight};
    row_geometry first(cluster, *connection.first_end_node());
    row_geometry second(cluster, *connection.second_end_node());
    const row_geometry carrier(cluster, line);
    const vector2 along = measuring_direction();
    const vector2 right_normal = along.perpendicular();
    // The derivative by a point is the measuring direction itself, which changes by minus its
    // right normal as the line turns; the second point enters with the opposite sign.
    sum.add_angle_and_position(carrier, first, -right_normal);
    sum.add_angle_and_position(carrier, second, right_normal);
    // Turned twice, the direction becomes its own negative.
    sum.add_angle(carrier, -dot(separation(), along));
    // The first derivatives are filled in for add_arc, which works from them. The line needs no
    // arc term, as its only entry is that of its angle.
    first.add_position_derivative(along);
    second.add_position_derivative(-along);
    sum.add_arc(first);
    sum.add_arc(second);
}

// The row stands on the two points lying on the line, so those coincidences share its fate.
void point_distance_equation::mark_over_defined() {
    connection.set_state(OVER_DEF);
    mark_links_over_defined(*connection.first_end_node(), GRX_COINCIDENT, line);
    mark_links_over_defined(*connection.second_end_node(), GRX_COINCIDENT, line);
}

} // namespace sketch_solver
