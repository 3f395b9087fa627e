/*
 * Writes the rows that make two ellipses or curves mirror images about an axis: opposite distances
 * from it, a joining line square to it, and directions that mirror each other.
 */
#include "engine/numeric/curves/curve_symmetry_equation.h"

#include "engine/base/angles.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/placement/geometry/dimension_measures.h"

namespace sketch_solver {

curve_symmetry_equation::curve_row curve_symmetry_equation::case_of(int row) const {
    // The cast relies on the order of `curve_row`. Where the hub relates no positions, the row
    // left is the one for directions, whatever its number.
    return hub.relates_positions() ? static_cast<curve_row>(row) : curve_angles;
}

double curve_symmetry_equation::angle_miss() const {
    const solve_geometry &axis = *hub.third_geometry()->shape;
    // Mirrored directions have opposite angles to the axis, such as 0.3 and -0.3, which add up to
    // zero. With a negative sense they must add up to half a turn, as 0.3 and 2.84 do.
    const double angles = direction_angle(axis, *hub.end_1_geometry()->shape) +
                          direction_angle(axis, *hub.end_2_geometry()->shape);
    return normalise_angle(sense() < 0.0 ? angles - half_turn : angles);
}

void curve_symmetry_equation::write_row(int row, const row_request &request) const {
    const curve_row measured = case_of(row);
    const auto miss = [&](const auto &first, const auto &second, const auto &axis) {
        if (measured == midpoint_offset)
            return axis.distance_of(first.position()) + axis.distance_of(second.position());
        if (measured == joining_direction)
            return angular_row_factor() *
                   dot((first.position() - second.position()).unit(linear_resolution()), axis.direction());
        // Both angles are measured from the axis, so a turn of the axis counts twice and with a
        // minus sign.
        return angular_row_factor() * (angle_miss() + first.turn() + second.turn() - 2.0 * axis.turn());
    };
    differentiate_row(
        request,
        {row_end{hub.end_1_geometry()}, row_end{hub.end_2_geometry()}, row_end{hub.third_geometry()}}, miss,
        measured == curve_angles ? row_trust::full_turn : row_trust::small_turns);
}

} // namespace sketch_solver
