#pragma once

#include "engine/curves/bspline_fit.h"
#include "engine/graph/d_node.h"

namespace sketch_solver {

constexpr bool is_spline_part(dimension_type_code type) {
    return type >= GRX_SPLINE_DERIV1 && type <= GRX_SPLINE_CURVATURE;
}

/// A length and a curvature stay as they are when the spline turns.
constexpr bool is_directed_spline_part(dimension_type_code type) {
    return type >= GRX_SPLINE_DERIV1 && type <= GRX_SPLINE_DERIV1_DIR;
}

/// Whether `spline` does at `parameter` what a condition asks for.
bool meets_condition(const solve_geometry &spline, bs_interp_type condition, double parameter,
                     vector2 target);

/// Prescribes a derivative, the direction, the speed or the curvature of a spline at one parameter.
///
/// Both ends are on the spline, since the condition ties it to no place.
class spline_part_d_node final : public d_node {
public:
    /// `asked` is no point. `solved` is the condition whose rows are to meet it, and is the same unless the
    /// drawing meets the rest for good.
    spline_part_d_node(g_node &spline, const interpolation_condition &asked, bs_interp_type solved,
                       node_list &owner);

    const bs_interp_type condition;
    const double parameter;
    vector2 target;

    condition_miss miss(int row) const;
    bool is_met() const;

    /// A set that holds the spline can still turn or grow to meet it.
    fixedness fixedness_class() const override;
    /// There are no sides to record.
    void place() override {}

private:
    const bs_interp_type solved_condition_;
};

} // namespace sketch_solver
