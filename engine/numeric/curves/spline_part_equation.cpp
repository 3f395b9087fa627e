#include "engine/numeric/curves/spline_part_equation.h"

#include "engine/graph/spline_part_d_node.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/equations/general_kernels.h"

namespace sketch_solver {

spline_part_equation::spline_part_equation(int row, d_node &part, equation_list &list)
    : with_row_requests(row, part, list, part.freedoms_taken) {}

/// By what a miss is multiplied to be a length.
double spline_part_equation::row_scale() const {
    return connection.type == GRX_SPLINE_DERIV1_DIR  ? angular_row_factor()
           : connection.type == GRX_SPLINE_CURVATURE ? 0.01 * cluster.scale * cluster.scale
                                                     : 1.0;
}

void spline_part_equation::write_row(int row, const row_request &request) const {
    const auto &part = static_cast<const spline_part_d_node &>(connection);
    const g_node &spline = *part.first_end_node();
    condition_miss miss = part.miss(row);
    for (vector2 &slope : miss.slopes)
        slope = row_scale() * slope;
    if (request.order == 1 && follows_control_points(spline)) {
        add_control_point_slopes(request, spline, part.parameter, miss.slopes);
        return;
    }

    // When the spline turns as a whole, its derivatives turn. An angle changes evenly with that, a length and
    // a curvature not at all. When it grows, they grow.
    const curve_values at = spline.shape->evaluate(part.parameter);
    const double rate = cross(at.first, miss.slopes[1]) + cross(at.second, miss.slopes[2]);
    const double growth_rate = dot(at.first, miss.slopes[1]) + dot(at.second, miss.slopes[2]);
    const double shortening = row_count == 2 ? -0.5 * growth_rate : 0.0;
    differentiate_row(request, {row_end{&spline}}, [&](const auto &moved) {
        const auto turn = moved.turn();
        return row_scale() * miss.value + rate * turn + shortening * (turn * turn) +
               growth_rate * moved.growth();
    });
}

bool spline_part_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                        double angular_tolerance) const {
    return rows_within(residuals,
                       connection.type == GRX_SPLINE_DERIV1_DIR ? angular_tolerance : linear_tolerance);
}

} // namespace sketch_solver
