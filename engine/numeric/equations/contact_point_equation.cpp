/*
 * Turns the contact of a circle with a line or a second circle into one scaled row that vanishes
 * when both have the same normal at the point. The constructor sorts the touching pair into
 * `circle` and `touched`, and residual, gradient and curvature then branch on whether `touched` is
 * a line: a direction cosine for a line, the sine between two radii for a circle. Both derivative
 * methods first let `differentiate` fill fresh row geometries from the cluster. The base class
 * keeps the triangle, registers the equation for a coincidence and spreads the over-defined mark.
 */
#include "engine/numeric/equations/contact_point_equation.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/derivative_transfer.h"
#include "engine/numeric/equations/dimension_equation.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/numeric/equations/unit_direction_derivatives.h"
#include "engine/numeric/linear/dense_matrix.h"

namespace sketch_solver {

namespace {

bool is_line(const g_node &geometry) { return geometry.shape->kind == GRX_LINE; }

/// The sine of the angle between the radii that lead from two centres to one point.
class radii_sine {
public:
    // Takes the positions as they are now, so each evaluation builds a new object.
    radii_sine(const g_node &point, const g_node &first_circle, const g_node &second_circle)
        : first_radius(point.shape->position(), first_circle.shape->position()),
          second_radius(point.shape->position(), second_circle.shape->position()) {}

    // Zero whether the circles touch from outside or inside: with the point at (0, 0), centres (3,
    // 0) and (-2, 0) give opposite radii, (3, 0) and (5, 0) equal ones, and both cross products
    // are 0. Centres (3, 0) and (0, 2) give 1.
    double value() const { return cross(first_radius.value(), second_radius.value()); }

    void add_derivatives(row_geometry &point, row_geometry &first, row_geometry &second,
                         double factor) const {
        const vector2 by_first = factor * gradient(first_radius, second_radius.value());
        // The minus comes from swapping the factors of the cross product, as `gradient` puts the
        // turning radius first.
        const vector2 by_second = -factor * gradient(second_radius, first_radius.value());
        // The point moves both radii, each centre only its own and the opposite way. The three
        // gradients add up to zero, since shifting the whole figure leaves the angle as it was.
        point.add_position_derivative(by_first + by_second);
        first.add_position_derivative(-by_first);
        second.add_position_derivative(-by_second);
    }

    void add_second_derivatives(curvature_sum &sum, const row_geometry &point, const row_geometry &first,
                                const row_geometry &second, double factor) const {
        // First the bending of each radius alone, with the other held still.
        sum.add_difference_block(point, first, position_block([&](std::size_t i, std::size_t j) {
                                     return factor * cross(first_radius.second_derivative(i, j),
                                                           second_radius.value());
                                 }));
        sum.add_difference_block(point, second, position_block([&](std::size_t i, std::size_t j) {
                                     return factor * cross(first_radius.value(),
                                                           second_radius.second_derivative(i, j));
                                 }));
        // Both radii turning: each by the point or, with the opposite sign, by its centre.
        const auto both_turning = [&](double sign) {
            // Index `i` belongs to the first radius and `j` to the second, so the geometry that
            // turns the first radius must come first in the calls below; swapping them would
            // transpose the block.
            return position_block([&](std::size_t i, std::size_t j) {
                return sign * factor * cross(first_radius.derivative(i), second_radius.derivative(j));
            });
        };
        sum.add_record_block(point, point, both_turning(1.0));
        sum.add_record_block(point, second, both_turning(-1.0));
        sum.add_record_block(first, point, both_turning(-1.0));
        sum.add_record_block(first, second, both_turning(1.0));
    }

private:
    static vector2 gradient(const unit_direction &turning, vector2 standing) {
        return {cross(turning.derivative(COMPONENT_X), standing),
                cross(turning.derivative(COMPONENT_Y), standing)};
    }

    unit_direction first_radius;
    unit_direction second_radius;
};

} // namespace

contact_equation::contact_equation(int row, const contact_triangle &contact, equation_list &list, int rows)
    : equation(row, list, rows), triangle(contact) {
    // The first coincidence may have no record in this cluster; the equation then stands for the
    // second.
    register_for(triangle.on_first->cluster_record() ? *triangle.on_first : *triangle.on_second);
}

ptr_stack<g_node> contact_equation::measured_geometries() const {
    ptr_stack<g_node> touching;
    touching.push(triangle.first);
    touching.push(triangle.second);
    return touching;
}

// With two circles, `first` becomes `circle` and `second` becomes `touched`. The derivative code
// relies on this order, because `centre` and `other` are built from the same two.
contact_point_equation::contact_point_equation(int row, const contact_triangle &contact, equation_list &list)
    : contact_equation(row, contact, list, 1),
      circle(is_line(*contact.first) ? *contact.second : *contact.first),
      touched(is_line(*contact.first) ? *contact.first : *contact.second) {}

void contact_point_equation::add_residuals(dense_vector &residuals) {
    const g_node &point = *triangle.point;
    // For a line the value is zero when the radius to the point is perpendicular to it. Sine and
    // cosine are both free of length, so one angular factor scales either; the derivatives must
    // carry the same factor.
    residuals[first_row] =
        angular_row_factor() * (is_line(touched)
                                    ? direction_cosine::value(*point.shape, *circle.shape, *touched.shape)
                                    : radii_sine(point, circle, touched).value());
}

void contact_point_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    row_geometry point(cluster, *triangle.point);
    row_geometry centre(cluster, circle);
    row_geometry other(cluster, touched);
    differentiate(point, centre, other);
    for (const row_geometry *geometry : {&point, &centre, &other})
        add_record_row(jacobian, step_bounds, first_row, *geometry);
}

void contact_point_equation::differentiate(row_geometry &point, row_geometry &centre,
                                           row_geometry &other) const {
    if (is_line(touched))
        direction_cosine::add_derivatives(point, centre, other, angular_row_factor());
    else
        radii_sine(*triangle.point, circle, touched)
            .add_derivatives(point, centre, other, angular_row_factor());
}

void contact_point_equation::add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds,
                                                    int /*row*/, double weight) {
    curvature_sum sum{hessian, step_bounds, weight};
    row_geometry point(cluster, *triangle.point);
    row_geometry centre(cluster, circle);
    row_geometry other(cluster, touched);
    // The first derivatives have to be in the geometries before `add_arc` receives them.
    differentiate(point, centre, other);
    for (const row_geometry *geometry : {&point, &centre, &other})
        sum.add_arc(*geometry);
    if (is_line(touched))
        direction_cosine::add_second_derivatives(sum, point, centre, other, angular_row_factor());
    else
        radii_sine(*triangle.point, circle, touched)
            .add_second_derivatives(sum, point, centre, other, angular_row_factor());
}

bool contact_point_equation::is_satisfied(const dense_vector &residuals, double /*linear_tolerance*/,
                                          double angular_tolerance) const {
    const solve_geometry &point = *triangle.point->shape;
    double tolerance = direction_row_tolerance(*circle.shape, point, angular_tolerance);
    // A second circle brings a second radius, so the tolerance found for the first is passed on
    // through the same function.
    if (!is_line(touched))
        tolerance = direction_row_tolerance(*touched.shape, point, tolerance);
    return rows_within(residuals, tolerance);
}

// The row combines three connections, so a conflict in it concerns both coincidences and the
// tangency. A coincidence that is no constraint of this cluster is passed over, while the tangency
// is marked in either case.
void contact_equation::mark_over_defined() {
    for (d_node *coincidence : {triangle.on_first, triangle.on_second})
        if (cluster.has_constraint(coincidence))
            mark_connection_over_defined(*coincidence);
    mark_connection_over_defined(*triangle.tangency);
    mark_links_over_defined(*triangle.point, GRX_COINCIDENT, *triangle.second);
    mark_links_over_defined(*triangle.first, GRX_TANGENT, *triangle.second);
}

} // namespace sketch_solver
