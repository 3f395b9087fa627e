/*
 * Compares two ends component by component: position, rotation, or major or minor radius. Each row
 * is mapped to one component, and that choice decides the difference that is written, how far the
 * row is trusted and the tolerance it must meet.
 */
#include "engine/numeric/curves/curve_relation_equation.h"

#include "engine/base/angles.h"
#include "engine/graph/d_node.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/placement/geometry/dimension_measures.h"

#include <cmath>
#include <limits>

namespace sketch_solver {

bool curve_relation_equation::serves(const d_node &dimension) {
    const g_node &first = *dimension.first_end_node();
    const g_node &second = *dimension.second_end_node();
    if (!first.is_ellipse_like() && !second.is_ellipse_like())
        return false;
    switch (dimension.type) {
    case GRX_CONCENTRIC:
    case GRX_DISPLACEMENT:
        return first.has_position_kind() && second.has_position_kind();
    case GRX_EQUAL_MAJOR_RADIUS:
    case GRX_EQUAL_MINOR_RADIUS:
        return true;
    // Both ends must be of one kind, and offset kinds are refused.
    case GRX_COINCIDENT:
        return first.same_kind(second) && !is_offset_kind(first.kind());
    default:
        return dimension.measure_type() == GRX_ANGLE;
    }
}

curve_relation_equation::curve_relation_equation(int row, d_node &dimension, equation_list &list, int rows)
    : with_row_requests(row, dimension, list, rows) {}

int curve_relation_equation::component_of(int row) const {
    if (connection.type == GRX_EQUAL_MAJOR_RADIUS)
        return COMPONENT_MAJOR_RADIUS;
    if (connection.type == GRX_EQUAL_MINOR_RADIUS)
        return COMPONENT_MINOR_RADIUS;
    // For the remaining connections the row number itself serves as the component, so the
    // component values must keep the order of the rows.
    return connection.measure_type() == GRX_ANGLE ? COMPONENT_ROTATION : row;
}

double curve_relation_equation::angle_miss() const {
    const solve_geometry &first = *connection.first_end_node()->shape;
    const double angle = direction_angle(first, *connection.second_end_node()->shape);
    // An ellipse that is turned by half a turn is the same ellipse.
    if (connection.type == GRX_COINCIDENT)
        return std::remainder(angle, first.kind == GRX_ELLIPSE ? half_turn : full_turn);
    // Without a target value the miss is NaN, so it can't pass for an exact zero.
    const std::optional<placement_target> target = connection.placement_value();
    return target ? normalise_angle(angle - target->value) : std::numeric_limits<double>::quiet_NaN();
}

void curve_relation_equation::write_row(int row, const row_request &request) const {
    const int component = component_of(row);
    const vector2 displacement = connection.target_vector(false);
    const auto difference = [&](const auto &first, const auto &second) {
        switch (component) {
        case COMPONENT_X:
            // Zero when the second position is the first plus the displacement: 1 - 4 + 3 = 0 for
            // x values of 1 and 4 and a displacement of 3.
            return first.position().x - second.position().x + displacement.x;
        case COMPONENT_Y:
            return first.position().y - second.position().y + displacement.y;
        case COMPONENT_ROTATION:
            // `angle_miss` is a plain number, so the dependence on the unknowns comes from the two
            // turns. The angle runs from the first end to the second, hence the plus sign for the
            // second.
            return angular_row_factor() * (angle_miss() + second.turn() - first.turn());
        case COMPONENT_MAJOR_RADIUS:
            return first.major_radius() - second.major_radius();
        default:
            return first.minor_radius() - second.minor_radius();
        }
    };
    // The turns enter the rotation row only as a plain difference, which lets it be trusted over a
    // full turn; the other rows hold for small turns.
    differentiate_row(request, {row_end{connection.first_end_node()}, row_end{connection.second_end_node()}},
                      difference,
                      component == COMPONENT_ROTATION ? row_trust::full_turn : row_trust::small_turns);
}

bool curve_relation_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                           double angular_tolerance) const {
    // One connection can have rows for lengths and for an angle, so the tolerance is chosen row by
    // row.
    return each_row_within(residuals, [&](int row) {
        return component_of(row) == COMPONENT_ROTATION ? angular_tolerance : linear_tolerance;
    });
}

} // namespace sketch_solver
