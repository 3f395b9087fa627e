/*
 * Supplies what the row templates need around a formula: the geometry record with its parameter
 * column and step bounds, and the share of a spline's control points. A row at one parameter is
 * spread over the points that reach there, each adding its own derivatives to the same row.
 */
#include "engine/numeric/curves/differentiated_row.h"

#include "engine/base/angles.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_matrix.h"

namespace sketch_solver {

void row_request::set_residual(double residual) const {
    if (order == 0)
        values[row] = residual;
}

// Adds, so several terms may share a column. `matrix` may be null for order 0 and is not touched
// then.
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
    // Widens the bound to a whole turn, in whichever component holds the angle of this kind.
    if (trust == row_trust::full_turn)
        geometry.step_bound[end.node->is_kind(GRX_LINE, GRX_LINEAR_PATTERN) ? COMPONENT_LINE_ANGLE
                                                                            : COMPONENT_ROTATION] =
            geometry.angular_scale * full_turn;
    return geometry;
}

static const spline_g_node *spline_below(const g_node &curve) {
    g_node &base = *const_cast<g_node &>(curve).offset_base();
    return base.as_spline();
}

bool follows_control_points(const g_node &curve) {
    const spline_g_node *spline = curve.is_ellipse_like() ? spline_below(curve) : nullptr;
    return spline && spline->follows_control_points();
}

void add_control_point_slopes(const row_request &request, const g_node &curve, double t,
                              std::span<const vector2> slopes) {
    // Needs follows_control_points(curve) to hold, as the pointer is null without a spline below.
    // Two slopes ask for shares up to the first derivative, three up to the second.
    const spline_g_node &spline = *spline_below(curve);
    const basis_values shares = spline.spline_shape().shares_at(t, static_cast<int>(slopes.size()) - 1);
    for (int i = 0; i < shares.count; ++i) {
        const g_node &point = *spline.control_point_nodes()[shares.first + i];
        // A control point without a record has no unknowns to receive a slope.
        if (!point.cluster_record)
            continue;
        row_geometry geometry(request.cluster, point);
        geometry.add_position_derivative(shares.slope_by(i, slopes));
        add_record_row(*request.matrix, request.values, request.row, geometry);
    }
}

} // namespace sketch_solver
