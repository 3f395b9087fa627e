#pragma once

#include "engine/numeric/equations/dimension_equation.h"

namespace sketch_solver {

class hub_node;

/// All three spokes of a MIDPOINT, in the name of the first. Its one row is the distance of the middle from
/// the bisector of the two ends, which are both points or both lines.
class midpoint_spoke_equation final : public dimension_equation {
public:
    midpoint_spoke_equation(int row, hub_node &midpoint, equation_list &list);

    equation_kind kind() const override { return equation_kind::midpoint_spoke; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) override;
    void mark_over_defined() override;

private:
    /// Calls `action` with the bisector of the two ends, whose type depends on their kind.
    template <class Action>
    void with_bisector(Action action) const;

    hub_node &hub;
};

} // namespace sketch_solver
