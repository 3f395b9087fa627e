/*
 * Compares the derivatives that a `cluster_stepper` works out with central differences of its
 * residuals. The constructor saves the geometry and linearises once, so both checks refer to the
 * state at construction. Every difference goes through `residuals_after`, which applies a trial
 * step, evaluates the rows and puts the saved geometry back, so no probe builds on the one before.
 */
#pragma once

#include "engine/base/current.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/equation.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/start_values.h"
#include "engine/numeric/linear/sparse_matrix.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <utility>

namespace sketch_solver {

/// Compares the derivatives of a cluster's rows, where its geometry now stands, with differences.
class exact_rows {
public:
    /// `resting` are the columns of feet in corners. These take no steps, and their own rows only keep the
    /// system regular.
    explicit exact_rows(cluster_stepper &cluster_steps, std::set<int> resting = {})
        : stepper(cluster_steps), cluster(stepper.cluster), skipped(std::move(resting)) {
        start.save(cluster);
        stepper.linearise();
    }

    void expect_first_derivatives() {
        // In proportion to the cluster's scale, so that the relative change is the same for small
        // and large sketches.
        const double h = 1e-5 * cluster.scale;
        for_each_column([&](int column) {
            const dense_vector ahead = residuals_after(column, h), behind = residuals_after(column, -h);
            for (int row = 0; row < cluster.rows; ++row)
                EXPECT_NEAR(std::as_const(stepper.jacobian)(row, column),
                            (ahead[row] - behind[row]) / (2.0 * h), 1e-5)
                    << "row " << row << ", unknown " << column;
        });
    }

    void expect_second_derivatives(equation &owner) {
        // Larger than for first derivatives, since rounding errors are divided by the square of
        // the step here.
        const double h = 3e-5 * cluster.scale;
        // Holds while the second derivatives and their differences are taken, and ends with this
        // scope.
        const scoped_value for_a_step(cluster.stepping, true);
        for (int row = 0; row < owner.row_count; ++row) {
            sparse_matrix hessian(cluster.unknowns, cluster.unknowns);
            owner.add_second_derivatives(hessian, stepper.step_bounds, row, 1.0);
            hessian.merge_repeated();
            const auto moved = [&](int i, double along_i, int j, double along_j) {
                return residuals_after(i, along_i, j, along_j)[owner.first_row + row];
            };
            for_each_column([&](int i) {
                for_each_column([&](int j) {
                    // Also right for `i == j`, where the two shifts add up: the terms become f(2h)
                    // - 2 f(0) + f(-2h) over 4h², which is 2 for f = x².
                    const double mixed =
                        (moved(i, h, j, h) - moved(i, h, j, -h) - moved(i, -h, j, h) + moved(i, -h, j, -h)) /
                        (4.0 * h * h);
                    // The third derivative of a curve is itself a difference.
                    EXPECT_NEAR(std::as_const(hessian)(i, j), mixed, 1e-5 + 2e-3 * std::abs(mixed))
                        << "row " << row << ", unknowns " << i << " and " << j;
                });
            });
        }
    }

private:
    template <class Action>
    void for_each_column(Action action) const {
        for (int column = 0; column < cluster.unknowns; ++column)
            if (!skipped.contains(column))
                action(column);
    }

    dense_vector residuals_after(int i, double along_i, int j = 0, double along_j = 0.0) {
        stepper.step.zero();
        // Added rather than assigned, so that equal columns get both shifts; the default second
        // shift of zero changes nothing.
        stepper.step[i] += along_i;
        stepper.step[j] += along_j;
        stepper.apply_step();
        stepper.merit();
        start.restore(cluster);
        return stepper.residuals;
    }

    // Declared before `cluster`, whose initialiser reads it: members are initialised in the order
    // of their declaration.
    cluster_stepper &stepper;
    numeric_cluster &cluster;
    const std::set<int> skipped;
    start_values start;
};

} // namespace sketch_solver
