#pragma once

#include "engine/graph/d_node.h"

namespace sketch_solver {

constexpr bool is_spline_part(dimension_type_code type) {
    return type >= GRX_SPLINE_DERIV1 && type <= GRX_SPLINE_CURVATURE;
}

/// Prescribes a derivative, the direction, the speed or the curvature of a spline, its first end, at one
/// parameter.
///
/// The second end is a fixed line of the engine's own, which is never measured. It stands for the axes in
/// which the condition is given, and so tells every walk that the spline is not free to turn.
class spline_part_d_node final : public d_node {
public:
    spline_part_d_node(g_node &spline, g_node &datum, dimension_type_code part_type, double at,
                       node_list &owner)
        : d_node(spline, datum, &owner, part_type), parameter(at) {}

    const double parameter;
    /// A speed or a curvature stands in x. A direction may have any length but zero.
    vector2 target;

    /// The curve less the target; in x for the types with one row, of which a direction answers an angle.
    vector2 miss() const;
    bool is_met() const;

    /// There are no sides to record.
    void place() override {}
};

} // namespace sketch_solver
