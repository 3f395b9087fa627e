/*
 * Measures how far a spline is from a prescribed derivative, direction, speed or curvature at one
 * parameter. Both the free check and the connection's methods go through miss_at, which evaluates
 * the curve and gives the miss of one row. The connection keeps two conditions: miss works on the
 * one being solved, while is_met tests the one that was asked for.
 */
#include "engine/graph/spline_part_d_node.h"

#include "engine/nodes/g_node/g_node.h"

#include <cmath>

namespace sketch_solver {
namespace {

dimension_type_code part_type_of(bs_interp_type condition) {
    switch (condition) {
    case GRX_BS_ITYPE_DERIV1:
        return GRX_SPLINE_DERIV1;
    case GRX_BS_ITYPE_DERIV2:
        return GRX_SPLINE_DERIV2;
    case GRX_BS_ITYPE_DERIV1_DIR:
        return GRX_SPLINE_DERIV1_DIR;
    case GRX_BS_ITYPE_DERIV1_LEN:
        return GRX_SPLINE_DERIV1_LEN;
    // Whatever is none of the four derivative conditions becomes a curvature, so a point condition
    // must not get here.
    default:
        return GRX_SPLINE_CURVATURE;
    }
}

condition_miss miss_at(const solve_geometry &spline, bs_interp_type condition, double parameter,
                       vector2 target, int row) {
    const curve_values at = spline.evaluate(parameter);
    return miss_of_condition(condition, target, {at.point, at.first, at.second}, row);
}

} // namespace

bool meets_condition(const solve_geometry &spline, bs_interp_type condition, double parameter,
                     vector2 target) {
    const double tolerance =
        condition == GRX_BS_ITYPE_DERIV1_DIR ? angular_resolution() : linear_resolution();
    // Every row must stay below the tolerance. The negated comparison makes a NaN miss count as
    // not met, which a plain >= would let through.
    for (int row = 0; row < interpolation_condition_rows(condition); ++row)
        if (!(std::abs(miss_at(spline, condition, parameter, target, row).value) < tolerance))
            return false;
    return true;
}

spline_part_d_node::spline_part_d_node(g_node &spline, const interpolation_condition &asked,
                                       bs_interp_type solved, node_list &owner)
    : d_node(spline, spline, &owner, part_type_of(solved)), condition(asked.type), parameter(asked.parameter),
      target(asked.target), solved_condition_(solved) {}

condition_miss spline_part_d_node::miss(int row) const {
    return miss_at(*first_end_node()->shape, solved_condition_, parameter, target, row);
}

fixedness spline_part_d_node::fixedness_class() const {
    // Any state other than free or frozen counts as fixed.
    const fix_state_code held = first_end_node()->effective_fix_state();
    return held == FIX_FREE ? FIXEDNESS_FREE : held == FIX_FROZEN ? FIXEDNESS_FROZEN : FIXEDNESS_FIXED;
}

bool spline_part_d_node::is_met() const {
    return meets_condition(*first_end_node()->shape, condition, parameter, target);
}

} // namespace sketch_solver
