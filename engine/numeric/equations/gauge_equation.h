#pragma once

#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

/// An unknown, and how fast it changes when the figure is scaled.
struct unknown_rate {
    int column = 0;
    double rate = 0.0;
};

/// Two unknowns that scaling changes. They count with the signs of their rates, so it changes their sum too.
struct gauge {
    unknown_rate first;
    unknown_rate second;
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
