#include "engine/numeric/curves/differentiated_row.h"

#include "engine/base/angles.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_matrix.h"

namespace sketch_solver {

void row_request::set_residual(double residual) const {
    if (order == 0)
        values[row] = residual;
}

void row_request::add_slope(int column, double slope) const {
    if (order == 1)
        (*matrix)(row, column) += slope;
}

row_geometry geometry_of_row(numeric_cluster &cluster, const row_end &end, row_trust trust) {
    row_geometry geometry(cluster, *end.node);
    if (end.parameter && end.parameter->is_free()) {
        geometry.parameter_column = end.parameter->column;
        geometry.step_bound[COMPONENT_PARAMETER] = end.parameter->step_bound();
    }
    if (trust == row_trust::full_turn)
        geometry.step_bound[end.node->is_kind(GRX_LINE, GRX_LINEAR_PATTERN) ? COMPONENT_LINE_ANGLE
                                                                            : COMPONENT_ROTATION] =
            geometry.angular_scale * full_turn;
    return geometry;
}

} // namespace sketch_solver
