#pragma once

// Moving the control points of a B-spline until it meets a list of conditions.

#include "engine/base/spline_codes.h"
#include "engine/curves/bspline_curve.h"

#include <array>

namespace sketch_solver {

struct interpolation_condition {
    bs_interp_type type = GRX_BS_ITYPE_COI;
    double parameter = 0.0;
    vector2 target{}; ///< a point, a derivative or a direction; a length or a curvature stands in x
    double weight = 1.0;
    bs_interp_status status = GRX_BS_ISTATUS_SOLVED;
};

/// What a fit may do with one control point.
struct control_point_role {
    bool is_fixed = false;
    /// The first control point that is the same point as this one; its own index if there is none before it.
    int identity = 0;
};

/// How many freedoms a condition of this type takes; 0 for a number that is no type.
constexpr int interpolation_condition_rows(int type) {
    if (type < GRX_BS_ITYPE_COI || type > GRX_BS_ITYPE_DERIV1_LEN)
        return 0;
    return type <= GRX_BS_ITYPE_DERIV2 ? 2 : 1;
}

/// One of the numbers that a condition makes zero, and how it changes with the curve's point and its first
/// two derivatives there.
struct condition_miss {
    double value = 0.0;
    std::array<vector2, 3> slopes{};
};

/// `at` holds that point and the derivatives, `row` counts from 0. A direction is missed by an angle; where
/// the curve has none, the answer is no number.
condition_miss miss_of_condition(bs_interp_type type, vector2 target, const std::array<vector2, 3> &at,
                                 int row);

/// Answers the freedoms that the conditions leave, and writes their statuses. While there are too few, those
/// of the lowest weight below 1 are removed; if that does not help, all are over-defined.
int interpolation_balance(std::span<const control_point_role> roles,
                          std::span<interpolation_condition> conditions);

/// Meets the conditions that are not removed with the least motion of the control points. A failure leaves
/// the curve as it was and marks every condition.
bs_status fit_spline(bspline_curve &curve, std::span<const control_point_role> roles,
                     std::span<interpolation_condition> conditions);

} // namespace sketch_solver
