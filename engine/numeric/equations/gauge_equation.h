#pragma once

#include "engine/numeric/equations/equation.h"

#include <array>

namespace sketch_solver {

/// A weighted sum of two position unknowns.
struct gauge {
    std::array<int, 2> columns;
    std::array<double, 2> weights;
};

/// The extra row of a cluster whose size nothing fixes: it holds the gauge where it is, so that the cluster
/// cannot shrink to a point.
class gauge_equation final : public equation {
public:
    gauge_equation(int row, equation_list &list, const gauge &held_sum)
        : equation(row, list, 1), held(held_sum) {}

    equation_kind kind() const override { return equation_kind::gauge; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    bool counts_in_mode(trial_pass pass) const override { return pass != trial_pass::alignments; }
    bool is_redundancy_candidate() const override { return true; }

private:
    gauge held;
};

} // namespace sketch_solver
