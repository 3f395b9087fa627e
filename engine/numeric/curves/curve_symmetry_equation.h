#pragma once

#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/symmetry_spoke_equation.h"

namespace sketch_solver {

/// A symmetry between two ellipses or curves: two rows for their centres or starts, and one for their
/// directions, as far as the hub still holds them. The radii of ellipses have connections of their own.
class curve_symmetry_equation final : public with_row_requests<hub_equation> {
public:
    curve_symmetry_equation(int row, hub_node &symmetry, equation_list &list)
        : with_row_requests(row, symmetry, list) {}

private:
    enum curve_row : int { midpoint_offset, joining_direction, curve_angles };

    void write_row(int row, const row_request &request) const override;
    bool symmetry_row_is_angular(int row) const override { return case_of(row) != midpoint_offset; }
    curve_row case_of(int row) const;
    double angle_miss() const;
};

} // namespace sketch_solver
