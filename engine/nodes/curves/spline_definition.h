#pragma once

#include "engine/base/spline_data.h"
#include "engine/nodes/curves/spline_conditions.h"

namespace sketch_solver {

/// All that the application has said of a spline, and the curve as the application knows it. A plain value:
/// a record is applied to a copy, so that one which is refused half way changes nothing.
struct spline_definition {
    int mask = 0; ///< the fields of all records so far, which tell how the spline is defined
    bs_rigidity rigidity = GRX_BS_RIGIDITY_FLEXIBLE;
    bool periodic = false;
    bspline_curve curve;
    /// One entry for each control point: the application's point that it is, or null.
    std::vector<g_node *> control_nodes;
    std::vector<bs_cp_freedom> freedoms;
    spline_conditions conditions;

    /// Takes the fields of a record that has passed its check, and reads where the points are now. Answers
    /// the bits of the first fields that are wrong, after which the definition is of no use, or 0.
    int apply_record(const spline_data &record);
    /// Moves the control points until the conditions hold. A failure leaves them where they are.
    bs_status fit();
    /// The freedoms that a fit would have left now.
    int fit_balance() const;

    /// Whether a fit has to leave it alone.
    bool control_point_fixed(int index) const;
    /// For each control point the first one that is the same point: by its node, by the period, or by having
    /// been given at the same place.
    std::vector<int> control_point_classes() const;
    /// The application's points among the control points and in the conditions; some maybe more than once.
    std::vector<g_node *> defining_points() const;

private:
    int take_basis(const spline_data &record);
    int take_weights(const spline_data &record);
    int take_freedoms(const spline_data &record);
    int take_control_points(const spline_data &record);
    std::vector<control_point_role> control_point_roles() const;
};

} // namespace sketch_solver
