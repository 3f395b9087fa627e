/*
 * Expresses one aspect of a symmetry, position or direction, as a single row. The constructor
 * chooses from the aspect and the kind of the first end what the row measures, and residual,
 * differentiate and add_second_derivatives each switch on that choice, so the three have to agree
 * case by case. The offsets of lines are compared at the foot of the axis, which moves with the
 * axis and so brings chain rule terms into its derivatives. The base class handles what does not
 * depend on the measurement: which spokes the row is registered for, tolerances, over-definition
 * and the part taken in trials.
 */
#include "engine/numeric/equations/symmetry_spoke_equation.h"

#include "engine/base/angles.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/derivative_transfer.h"
#include "engine/numeric/equations/dimension_equation.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/numeric/linear/dense_matrix.h"

#include <cmath>

namespace sketch_solver {

namespace {

/// The point of the axis that is nearest to the axis' reference point. Mirrored lines are compared there,
/// in the middle of the cluster, where the row depends least on their angles.
struct axis_foot {
    // The angle of the axis is taken as a turn about its reference point, so the height stays
    // constant under it and only the normal turns. For an axis along (1, 0) with height 2 over the
    // reference point (0, 0) the normal is (0, -1), the foot (0, 2) and its derivative by the
    // angle (-2, 0).
    explicit axis_foot(const geometry_vars &axis) {
        const vector2 along = axis.geometry->line_direction();
        const vector2 normal = along.perpendicular();
        const double height = line_distance::value(*axis.geometry, axis.reference_point);
        point = axis.reference_point - height * normal;
        by_offset = -normal;
        by_angle = -height * along;
        // The normal changes by the direction of the axis as the angle grows, and the direction by
        // minus the normal; both second derivatives follow from that. The foot is linear in the
        // offset, so there is none by the offset twice.
        by_offset_and_angle = -along;
        by_angle_twice = height * normal;
    }

    vector2 point;
    // How the point moves with the axis.
    vector2 by_offset;
    vector2 by_angle;
    vector2 by_offset_and_angle;
    vector2 by_angle_twice;
};

/// For `factor` times the distance of the axis' foot from a line.
void add_foot_derivatives(geometry_vars &line, geometry_vars &axis, double factor) {
    const axis_foot foot(axis);
    // The distance from a line changes with the point by the line's normal. The line's own entries
    // are taken with the foot held still, those of the axis by the chain rule through the foot.
    const vector2 gradient = factor * line.geometry->line_direction().perpendicular();
    line_distance::add_derivatives(line, foot.point, factor);
    // These add up rather than assign, because the same axis is passed once for each of the two
    // mirrored lines.
    axis.derivative[COMPONENT_LINE_OFFSET] += dot(gradient, foot.by_offset);
    axis.derivative[COMPONENT_LINE_ANGLE] += dot(gradient, foot.by_angle);
}

void add_foot_second_derivatives(curvature_sum &sum, const row_geometry &line, const row_geometry &axis,
                                 double factor) {
    const axis_foot foot(axis);
    // This is what the gradient changes by as the line turns. An offset of the line leaves the
    // gradient alone, so only the row of the line's angle is filled in the mixed block.
    const vector2 along = factor * line.geometry->line_direction();
    const vector2 gradient = along.perpendicular();
    line_distance::add_second_derivatives(sum, line, foot.point, factor);

    derivative_block line_and_axis{};
    line_and_axis[COMPONENT_LINE_ANGLE][COMPONENT_LINE_OFFSET] = dot(along, foot.by_offset);
    line_and_axis[COMPONENT_LINE_ANGLE][COMPONENT_LINE_ANGLE] = dot(along, foot.by_angle);
    sum.add_record_block(line, axis, line_and_axis);

    // The distance is linear in the foot, so the axis' own curvature comes only from the curved
    // path of the foot. The mixed term is entered on both sides of the diagonal.
    derivative_block axis_alone{};
    axis_alone[COMPONENT_LINE_OFFSET][COMPONENT_LINE_ANGLE] = dot(gradient, foot.by_offset_and_angle);
    axis_alone[COMPONENT_LINE_ANGLE][COMPONENT_LINE_OFFSET] = dot(gradient, foot.by_offset_and_angle);
    axis_alone[COMPONENT_LINE_ANGLE][COMPONENT_LINE_ANGLE] = dot(gradient, foot.by_angle_twice);
    sum.add_record_block(axis, axis_alone);
}

} // namespace

// The number of rows is read from the first spoke, whose freedoms_taken must therefore be set
// beforehand. The equation is registered for each of the spokes.
hub_equation::hub_equation(int row, hub_node &symmetry, equation_list &list)
    : equation(row, list, symmetry.spokes[0]->freedoms_taken), hub(symmetry) {
    for (d_node *spoke : hub.spokes)
        register_for(*spoke);
}

hub_equation::hub_equation(int row, hub_node &symmetry, d_node &namesake, equation_list &list)
    : equation(row, list, 1), hub(symmetry) {
    register_for(namesake);
}

double hub_equation::sense() const { return recorded_sign(*hub.owner_d_node()->access); }

// Only the first end is examined, so both ends have to be of the same sort. Two points with
// HUB_DIRECTIONS get joining_direction, two lines with it get line_angles.
symmetry_spoke_equation::symmetry_spoke_equation(int row, hub_node &symmetry, hub_code related,
                                                 equation_list &list)
    : hub_equation(row, symmetry, namesake_of(symmetry, related), list), aspect(related),
      measured(symmetry.end_1_geometry()->is_line()
                   ? (related == HUB_DIRECTIONS ? symmetry_row::line_angles : symmetry_row::line_offsets)
                   : (related == HUB_DIRECTIONS ? symmetry_row::joining_direction
                                                : symmetry_row::midpoint_offset)) {}

bool symmetry_spoke_equation::symmetry_row_is_angular(int) const { return aspect == HUB_DIRECTIONS; }

void symmetry_spoke_equation::add_residuals(dense_vector &residuals) { residuals[first_row] = residual(); }

bool symmetry_spoke_equation::can_drop() const { return hub.third_geometry()->application_geometry(); }

double symmetry_spoke_equation::residual() const {
    const solve_geometry &first = *hub.end_1_geometry()->shape;
    const solve_geometry &second = *hub.end_2_geometry()->shape;
    const solve_geometry &axis = *hub.third_geometry()->shape;
    switch (measured) {
    case symmetry_row::midpoint_offset:
        // The distances are signed, so they cancel when the middle lies on the axis: 3 and -3 give
        // 0, while 3 and -2.5 give 0.5.
        return line_distance::value(axis, first.position()) + line_distance::value(axis, second.position());
    case symmetry_row::joining_direction:
        return angular_row_factor() * direction_cosine::value(first, second, axis);
    case symmetry_row::line_angles: {
        // Mirrored lines have opposite angles, such as 0.3 and -0.3. If the second runs against
        // the mirrored direction, its angle is half a turn minus 0.3 and the sum is half a turn,
        // which is taken off. Normalising removes full turns, which would otherwise look like a
        // large error.
        const double angles = line_angle(axis, first) + line_angle(axis, second);
        return angular_row_factor() * normalise_angle(sense() < 0.0 ? angles - half_turn : angles);
    }
    case symmetry_row::line_offsets:
        break;
    }
    const vector2 foot = axis_foot(*numeric_cluster::vars_of(hub.third_geometry())).point;
    // Mirroring swaps the sides of a directed line, so the foot is at 2 from one line and -2 from
    // its image. With a sense of -1 the second line is reversed, both distances are 2, and the
    // sign turns the sum into a difference.
    return line_distance::value(first, foot) + sense() * line_distance::value(second, foot);
}

void symmetry_spoke_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    row_geometry first(cluster, *hub.end_1_geometry());
    row_geometry second(cluster, *hub.end_2_geometry());
    row_geometry axis(cluster, *hub.third_geometry());
    differentiate(first, second, axis);
    for (const row_geometry *geometry : {&first, &second, &axis})
        add_record_row(jacobian, step_bounds, first_row, *geometry);
}

// Fills in the first derivatives for the Jacobian and for the arc terms of the second derivatives.
// The geometries have to come in freshly made, as some entries are added to what is there.
void symmetry_spoke_equation::differentiate(row_geometry &first, row_geometry &second,
                                            row_geometry &axis) const {
    switch (measured) {
    case symmetry_row::midpoint_offset:
        line_distance::add_derivatives(axis, first, 1.0);
        line_distance::add_derivatives(axis, second, 1.0);
        break;
    case symmetry_row::joining_direction:
        direction_cosine::add_derivatives(first, second, axis, angular_row_factor());
        break;
    case symmetry_row::line_angles:
        first.set_linear_angle_derivative(angular_row_factor());
        second.set_linear_angle_derivative(angular_row_factor());
        // Both angles are measured from the axis, so turning it by 0.1 lowers their sum by 0.2.
        // The half turn of an opposed sense is constant and does not appear.
        axis.set_linear_angle_derivative(-2.0 * angular_row_factor());
        break;
    case symmetry_row::line_offsets:
        add_foot_derivatives(first, axis, 1.0);
        add_foot_derivatives(second, axis, sense());
        break;
    }
}

void symmetry_spoke_equation::add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds,
                                                     int /*row*/, double weight) {
    curvature_sum sum{hessian, step_bounds, weight};
    row_geometry first(cluster, *hub.end_1_geometry());
    row_geometry second(cluster, *hub.end_2_geometry());
    row_geometry axis(cluster, *hub.third_geometry());
    switch (measured) {
    case symmetry_row::midpoint_offset:
        line_distance::add_second_derivatives(sum, axis, first, 1.0);
        line_distance::add_second_derivatives(sum, axis, second, 1.0);
        break;
    case symmetry_row::joining_direction:
        direction_cosine::add_second_derivatives(sum, first, second, axis, angular_row_factor());
        break;
    // The sum of angles is linear and has no curvature of its own.
    case symmetry_row::line_angles:
        break;
    case symmetry_row::line_offsets:
        add_foot_second_derivatives(sum, first, axis, 1.0);
        add_foot_second_derivatives(sum, second, axis, sense());
        break;
    }
    // This has to come before add_arc, which needs the first derivatives of each geometry.
    differentiate(first, second, axis);
    for (const row_geometry *geometry : {&first, &second, &axis})
        sum.add_arc(*geometry);
}

bool hub_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                double angular_tolerance) const {
    const g_node &first = *hub.end_1_geometry(), &second = *hub.end_2_geometry();
    // Between points or circles the direction is that of the line joining them, so its tolerance
    // is worked out from both shapes; lines use the angular tolerance as it is.
    const double direction_tolerance =
        first.is_point() || first.is_circle_kind()
            ? direction_row_tolerance(*first.shape, *second.shape, angular_tolerance)
            : angular_tolerance;
    return each_row_within(residuals, [&](int row) {
        return symmetry_row_is_angular(row) ? direction_tolerance : linear_tolerance;
    });
}

// The axis is left out: only the two mirrored ends count as measured.
ptr_stack<g_node> hub_equation::measured_geometries() const {
    ptr_stack<g_node> ends;
    ends.push(hub.end_1_geometry());
    ends.push(hub.end_2_geometry());
    return ends;
}

void hub_equation::mark_over_defined() {
    // Each spoke is marked, also when the row was registered in the name of a single one.
    for (d_node *spoke : hub.spokes)
        mark_connection_over_defined(*spoke);
}

// The first spoke answers for the whole symmetry, even for a row in the name of another.
bool hub_equation::counts_in_mode(trial_pass pass) const { return !joins_trial_in(*hub.spokes[0], pass); }

} // namespace sketch_solver
