#pragma once

#include "engine/numeric/equations/equation.h"

#include <array>

namespace sketch_solver {

/// The extra row of a cluster whose size nothing fixes: it holds the sum of two position unknowns where
/// it is, so that the cluster cannot shrink to a point.
class gauge_equation final : public equation {
public:
    gauge_equation(int row, equation_list &list, std::array<int, 2> held_columns)
        : equation(row, list, 1), columns(held_columns) {}

    equation_kind kind() const override { return equation_kind::gauge; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    bool counts_in_mode(trial_pass pass) const override { return pass != trial_pass::alignments; }
    bool is_redundancy_candidate() const override { return true; }

private:
    std::array<int, 2> columns;
};

} // namespace sketch_solver
