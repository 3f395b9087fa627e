#pragma once

#include "engine/base/spline_codes.h"

namespace sketch_solver {

class g_node;

/// A B-spline as the application describes it, changes it and reads it back. Only the fields that `data_mask`
/// names are looked at. The arrays are the application's, and the engine keeps none of them.
///
/// A spline is given by control points, by interpolation conditions to which the engine fits control points,
/// or by both. Of a periodic spline, the last `degree` control points repeat the first.
struct spline_data {
    int data_mask = 0;  ///< `bs_data_mask` bits: what is given, or asked for
    int error_mask = 0; ///< written by the engine: the fields that are missing or wrong

    int rigidity = GRX_BS_RIGIDITY_FLEXIBLE;      ///< a `bs_rigidity`
    int periodicity = GRX_BS_PERIODICITY_NON_PER; ///< a `bs_periodicity`
    int rationality = GRX_BS_RATIONALITY_NON_RAT; ///< a `bs_rationality`
    int degree = 0;
    double *knot_vector = nullptr; ///< `degree + cp_n + 1` of them

    int cp_n = 0;                  ///< the number of control points, and of entries in the next four arrays
    g_node **cp_g_nodes = nullptr; ///< points; in a new spline, null leaves a control point to the engine
    double *cp_vectors = nullptr;  ///< x and y of each
    double *cp_weights = nullptr;
    int *cp_freedoms = nullptr; ///< `bs_cp_freedom`s: whether a fit may move them

    int interp_n = 0;                  ///< the number of conditions, and of entries in the arrays below
    g_node **interp_g_nodes = nullptr; ///< the points of the conditions of type GRX_BS_ITYPE_G_COI
    double *interp_vectors = nullptr;  ///< x and y of each; a length or a curvature stands in x
    /// Not falling. A periodic spline has one more, at which its period ends.
    double *interp_parameters = nullptr;
    int *interp_types = nullptr;      ///< `bs_interp_type`s
    double *interp_weights = nullptr; ///< a fit may leave out a condition whose weight is below 1
    int *interp_durations = nullptr;  ///< `bs_interp_duration`s

    // Only for enquiries
    int *interp_statuses = nullptr;   ///< `bs_interp_status`es, from the last fit
    int interp_con_bal = 0;           ///< the freedoms that a fit has left
    int *interp_d_statuses = nullptr; ///< `d_status_code`s, from the last evaluation
};

/// Whether all of `bits` are set in `mask`.
constexpr bool mask_has(int bits, int mask) { return (mask & bits) == bits; }

} // namespace sketch_solver
