#pragma once

#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

/// On the cluster's objective list: how much its members have changed since the drag began, in one number. Of
/// several solutions a person expects the one that makes it smallest.
class change_equation final : public equation {
public:
    explicit change_equation(numeric_cluster &dragged);

    equation_kind kind() const override { return equation_kind::change; }
    void add_residuals(dense_vector & /*residuals*/) override {}
    void add_derivatives(sparse_matrix &gradient, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) override;
    double measure() override;
};

/// The same number for a cluster that has been iterated.
double change_since_start(const numeric_cluster &cluster);

/// What a change of each unknown counts there.
dense_vector weights_of_change(const numeric_cluster &cluster);

} // namespace sketch_solver
