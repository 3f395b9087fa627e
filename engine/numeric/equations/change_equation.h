#pragma once

#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

/// On the cluster's objective list: how much its members have changed since the drag began, in one number. Of
/// several solutions a person expects the one that makes it smallest.
class change_equation final : public equation {
public:
    /// `weight` is what it counts beside the other objectives.
    explicit change_equation(numeric_cluster &dragged, double weight = 1.0);

    equation_kind kind() const override { return equation_kind::change; }
    void add_residuals(dense_vector & /*residuals*/) override {}
    void add_derivatives(sparse_matrix &gradient, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double multiplier) override;
    double measure() override;

private:
    const double weight_;
};

/// The same number for a cluster that has been iterated.
double change_since_start(const numeric_cluster &cluster);

/// What a change of each unknown counts there.
dense_vector weights_of_change(const numeric_cluster &cluster);

} // namespace sketch_solver
