/*
 * Declares the equation that ties one radius to its dimension, with a residual in units of length
 * and a constant derivative by that radius.
 */
#pragma once

#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

class r_node;

/// The row of a radius dimension: the present radius minus the required one.
class radius_equation final : public equation {
public:
    radius_equation(int row, r_node &radius, equation_list &list);

    equation_kind kind() const override { return equation_kind::radius; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;
    void mark_over_defined() override;
    void drop(bool redundant) override;
    prepass_role role_in_prepass() const override;

private:
    // Held by reference, so the dimension must outlive the equation, which also changes its state.
    r_node &connection;
};

} // namespace sketch_solver
