#include "engine/numeric/curves/spline_part_equation.h"

#include "engine/graph/spline_part_d_node.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/equations/general_kernels.h"

namespace sketch_solver {

spline_part_equation::spline_part_equation(int row, d_node &part, equation_list &list)
    : with_row_requests(row, part, list, part.freedoms_taken) {}

void spline_part_equation::write_row(int row, const row_request &request) const {
    const auto &part = static_cast<const spline_part_d_node &>(connection);
    const vector2 miss = part.miss();
    const vector2 derivative = miss + part.target;
    differentiate_row(request, {row_end{part.first_end_node()}}, [&](const auto &spline) {
        const auto turn = spline.turn();
        switch (part.type) {
        case GRX_SPLINE_DERIV1_DIR:
            return angular_row_factor() * (miss.x + turn);
        case GRX_SPLINE_DERIV1_LEN:
            return decltype(turn)(miss.x);
        case GRX_SPLINE_CURVATURE:
            return decltype(turn)(0.01 * cluster.scale * cluster.scale * miss.x);
        default:
            const auto shortening = 0.5 * (turn * turn);
            return row == 0 ? miss.x - derivative.y * turn - derivative.x * shortening
                            : miss.y + derivative.x * turn - derivative.y * shortening;
        }
    });
}

bool spline_part_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                        double angular_tolerance) const {
    return rows_within(residuals,
                       connection.type == GRX_SPLINE_DERIV1_DIR ? angular_tolerance : linear_tolerance);
}

} // namespace sketch_solver
