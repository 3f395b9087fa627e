/*
 * Holds a radius of a geometry to its dimension with a single row. The dimension supplies the
 * residual itself, while the derivatives come from two sides: the radius component of the geometry
 * and the column of the required value. Verdicts on the row, such as over-defined, go back to the
 * same dimension.
 */
#include "engine/numeric/equations/radius_equation.h"

#include "engine/graph/link_end.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/equations/derivative_transfer.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/variables/term_equations.h"

#include <cmath>

namespace sketch_solver {

namespace {

// The two radii of an ellipse are told apart by the dimension's type alone; every other type means
// the plain radius.
geometry_component component_of(dimension_type_code type) {
    switch (type) {
    case GRX_MAJOR_RADIUS:
        return COMPONENT_MAJOR_RADIUS;
    case GRX_MINOR_RADIUS:
        return COMPONENT_MINOR_RADIUS;
    default:
        return COMPONENT_RADIUS;
    }
}

} // namespace

radius_equation::radius_equation(int row, r_node &radius, equation_list &list)
    : equation(row, list, 1), connection(radius) {
    register_for(connection);
}

void radius_equation::add_residuals(dense_vector &residuals) { residuals[first_row] = connection.residual(); }

void radius_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    row_geometry dimensioned(cluster, *connection.first_end->owner_node());
    // The residual grows one for one with this radius, whatever its size.
    dimensioned.derivative[component_of(connection.type)] = 1.0;
    add_record_row(jacobian, step_bounds, first_row, dimensioned);
    add_value_variable_column(cluster, connection, jacobian, first_row);
}

bool radius_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                   double /*angular_tolerance*/) const {
    // The residual is a length, so the angular tolerance plays no part. A residual equal to the
    // tolerance does not pass.
    return std::abs(residuals[first_row]) < linear_tolerance;
}

prepass_role radius_equation::role_in_prepass() const {
    return only_serves_a_bound(connection) ? prepass_role::set_aside : prepass_role::joins_later;
}

void radius_equation::mark_over_defined() { connection.set_state(OVER_DEF); }

void radius_equation::drop(bool redundant) { drop_constraint(connection, redundant); }

} // namespace sketch_solver
