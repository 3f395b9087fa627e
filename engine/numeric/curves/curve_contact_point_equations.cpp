/*
 * Ties the point where an ellipse or curve touches another geometry to the feet of that tangency.
 * The constructor arranges the triangle so that its first geometry is ellipse-like, and the row
 * code relies on this. link_partners then has to find the feet before write_row can measure the
 * point against them, and commit hands their parameters back to the coincidences.
 * check_contact_triangle stands apart: it compares only the drawing and the helps, and needs no
 * equation.
 */
#include "engine/numeric/curves/curve_contact_point_equations.h"

#include "engine/graph/d_node.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/placement/sides/dimension_end_parameters.h"

namespace sketch_solver {
namespace {

/// Where the help of `connection`, or else the drawing, has it meet `curve`.
vector2 contact_foot_point(const g_node &curve, const d_node &connection, const g_node &other) {
    const solve_geometry &shape = *curve.shape;
    // Where no parameter is found, NaN goes in. If the place comes out as NaN too, both
    // comparisons in check_contact_triangle are false, so the triangle is refused.
    return shape.evaluate(curve_end_parameter(shape, connection.access.get(), *other.shape).value_or(NAN))
        .point;
}

} // namespace

bool check_contact_triangle(const numeric_cluster &cluster, const contact_triangle &triangle) {
    // In a cluster of scale 100 the two feet must be less than 5 apart. A cosine of 0.9 allows
    // about 26 degrees between the two directions seen from the centre of a circle.
    constexpr double share_of_scale = 0.05;
    constexpr double least_cosine = 0.9;
    const auto is_near_on = [&](const g_node &curve, const d_node &coincidence, const g_node &other) {
        // A line meets an ellipse that it touches nowhere else.
        if (!curve.is_ellipse_like() || (curve.kind() == GRX_ELLIPSE && other.is_line()))
            return true;
        const vector2 contact = contact_foot_point(curve, *triangle.tangency, other);
        // Both places compared are feet on the curve, so how far the point itself is drawn off the
        // curve does not count directly.
        if (!other.is_circle_kind())
            return (contact - contact_foot_point(curve, coincidence, *triangle.point)).length() <
                   share_of_scale * cluster.scale;
        // Against a circle only directions from its centre are compared, so neither a wrong radius
        // nor a point drawn off the rim spoils the test.
        const vector2 centre = other.shape->position();
        return dot(unit_vector(triangle.point->shape->position() - centre), unit_vector(contact - centre)) >=
               least_cosine;
    };
    // Each geometry is tested with the other as its partner, and both must pass. One that is not
    // ellipse-like passes by itself.
    return is_near_on(*triangle.first, *triangle.on_first, *triangle.second) &&
           is_near_on(*triangle.second, *triangle.on_second, *triangle.first);
}

curve_contact_point_equation::curve_contact_point_equation(int row, const contact_triangle &contact,
                                                           equation_list &list, int rows)
    : with_row_requests(row, contact, list, rows) {
    // With two rows the equation stands for both coincidences. Registering comes before the swap
    // below, while on_second is still the one that the caller passed.
    if (rows == 2)
        register_for(*triangle.on_second);
    // The contact and its tangent are read from the first geometry, so that one must be
    // ellipse-like. The coincidences swap along with the geometries, or commit would move the help
    // of the wrong one.
    if (!triangle.first->is_ellipse_like()) {
        std::swap(triangle.first, triangle.second);
        std::swap(triangle.on_first, triangle.on_second);
    }
}

bool curve_contact_point_equation::link_partners() {
    const constraint_record *record = triangle.tangency->cluster_record();
    const std::array touching{triangle.first, triangle.second};
    for (const int side : {0, 1}) {
        const g_node &curve = *touching[side];
        if (!curve.is_ellipse_like())
            continue;
        // The foot stays owned by the tangency's equation and only its address is kept, so the
        // rows see each new value that the equation gives it.
        if (record && record->equation) {
            feet[side] = record->equation->find_parameter(curve);
        } else {
            // Without an equation for the tangency the foot is worked out once, from the help or
            // the drawing, and kept here. The pointer set below leads into this object, which
            // therefore must stay where it is.
            curve_parameter &foot = fixed_feet[side].emplace(curve);
            foot.value = dimension_end_parameter(*curve.shape, triangle.tangency->access.get(),
                                                 *touching[1 - side]->shape)
                             .value;
            feet[side] = &foot;
        }
        // Fails only if the tangency has an equation that knows no parameter on this curve.
        if (!feet[side])
            return false;
    }
    return true;
}

void curve_contact_point_equation::write_row(int row, const row_request &request) const {
    const auto miss = [&](const auto &point, const auto &curve, const auto &other) {
        const auto contact = curve.place();
        // Two rows put the point midway between the feet, one row for each coordinate. With feet
        // at (4, 0) and (4.2, 0) and the point at (4.1, 0.3), row 0 gives 0 and row 1 gives 0.3.
        if (row_count == 2) {
            const auto offset = point.position() - 0.5 * (contact.point + other.place().point);
            return row == 0 ? offset.x : offset.y;
        }
        // One row fixes the point only along the contact; across it, the remaining coincidence has
        // to hold it. With the foot at (2, 0), a unit tangent (1, 0) and the point at (2.5, 0.1),
        // the row gives 0.5.
        if (other.is_line() || other.is_curve())
            return dot(point.position() - contact.point,
                       other.is_line() ? other.direction() : contact.tangent);
        // On a circle the radius to the point must be square to the tangent at the foot. The
        // product of the two directions is no length, hence the factor.
        return angular_row_factor() *
               dot((point.position() - other.position()).unit(epsilon), contact.tangent);
    };
    differentiate_row(
        request,
        {row_end{triangle.point}, row_end{triangle.first, feet[0]}, row_end{triangle.second, feet[1]}}, miss);
}

bool curve_contact_point_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                                double angular_tolerance) const {
    // Matches write_row: the row against a circle compares directions, while the others measure
    // lengths.
    return rows_within(residuals, triangle.second->is_circle_kind() ? angular_tolerance : linear_tolerance);
}

void curve_contact_point_equation::commit() {
    // The constructor swapped these together with the geometries, so each coincidence still
    // belongs to the foot of the same index.
    const std::array coincidences{triangle.on_first, triangle.on_second};
    for (const int side : {0, 1})
        if (feet[side])
            coincidences[side]->access->move_help_parameter(feet[side]->geometry(), feet[side]->value);
}

} // namespace sketch_solver
