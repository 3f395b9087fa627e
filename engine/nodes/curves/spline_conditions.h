#pragma once

#include "engine/base/status_codes.h"
#include "engine/curves/bspline_fit.h"

#include <vector>

namespace sketch_solver {

class d_node;
class g_node;
struct spline_data;

/// An interpolation condition, as the fit knows it and as an evaluation carries it.
struct spline_condition : interpolation_condition {
    g_node *node = nullptr; ///< the point, for the type GRX_BS_ITYPE_G_COI only
    bs_interp_duration duration = GRX_BS_IDURATION_ALWAYS;

    /// The connection that holds it in the present plan; null when there is none.
    d_node *part = nullptr;
    // "Saved" is the result before the last, "reported" the one that the application knows.
    d_status_code d_status = D_UNKNOWN;
    d_status_code saved_d_status = D_UNKNOWN;
    d_status_code reported_d_status = D_UNKNOWN;

    bool is_point_condition() const { return type == GRX_BS_ITYPE_COI || type == GRX_BS_ITYPE_G_COI; }
    /// Asks for a second derivative of zero.
    bool is_flat() const;
    /// Asks for no second derivative or no curvature, and no motion or scaling gives the curve one.
    bool outlasts_scaling() const;
    /// Whether such a condition can ask for `vector`.
    bool admits(vector2 vector) const;
    /// Where the application has the point of the condition; without one, its target.
    vector2 vector_of() const;
};

/// The interpolation conditions of a spline, in the order of their parameters.
struct spline_conditions : std::vector<spline_condition> {
    /// Of a periodic spline: where the period ends.
    double closing_parameter = 0.0;

    /// Takes what `record` says of the conditions. Answers the bits of the first fields that are wrong, after
    /// which the conditions are of no use, or 0. `has_types`: an earlier record has given the types.
    int import(const spline_data &record, bool periodic, bool has_types);

    /// One parameter for each control point that the conditions take to meet.
    std::vector<double> knot_sites() const;
    /// The basis on which they can be met; not a valid one when they are too few for the degree.
    bspline_basis knots_from_parameters(int degree, bool periodic) const;
    /// Control points for `basis` on the polygon through the point conditions, as the start of a fit.
    std::vector<vector2> initial_control_points(const bspline_basis &basis, bool periodic) const;
};

/// The point behind a handle of the instance at work; null for any other handle.
g_node *point_of_handle(g_node *handle);

} // namespace sketch_solver
