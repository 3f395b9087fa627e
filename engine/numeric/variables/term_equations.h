#pragma once

// The rows of the application's equations and inequalities.

#include "engine/numeric/iteration/inequality_entry.h"

namespace sketch_solver {

class e_node;
class inequality_node;
class v_node;

/// The row of a linear or non-linear equation: its residual, as a length if it is an angle.
class term_equation final : public equation {
public:
    term_equation(int row, e_node &stated, equation_list &list);

    equation_kind kind() const override { return equation_kind::term; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;
    void mark_over_defined() override;
    bool counts_in_mode(trial_pass pass) const override;
    bool is_redundancy_candidate() const override { return can_drop(); }
    bool can_drop() const override;
    void drop(bool redundant) override;
    prepass_role role_in_prepass() const override;

private:
    double row_factor() const;
    void add_geometry_derivatives(const g_node &geometry, sparse_matrix &jacobian);
    void add_help_derivatives(const g_node &curve, sparse_matrix &jacobian, dense_vector &step_bounds);

    e_node &connection;
};

/// An inequality, whose row holds its variable at a bound. It must have a variable.
class inequality_term_equation final : public inequality_entry {
public:
    inequality_term_equation(inequality_node &stated, equation_list &list);

    equation_kind kind() const override { return equation_kind::inequality; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    bool is_satisfied(const dense_vector &, double, double) const override { return !exceeds_bound(); }
    void mark_over_defined() override;

    bool exceeds_bound() const override;
    equation *bounded_equation() const override;
    void measure_variable() override;

private:
    inequality_node &connection;
    v_node &variable;
};

/// The row that keeps a variable at one of its bounds while a cluster is pulled.
class held_bound_equation final : public equation {
public:
    held_bound_equation(int row, const v_node &bounded, double bound, equation_list &list)
        : equation(row, list, 1), variable(bounded), held_at(bound) {}

    equation_kind kind() const override { return equation_kind::inequality; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;

private:
    const v_node &variable;
    const double held_at;
};

/// Enters the bound that is exceeded most, of those not held yet, in `held_bounds`, and answers its
/// inequality; null when there is none. With it go others between different geometry, since a large cluster
/// cannot be solved once for each; but a drag holds one after the other, and one that gives way has room for
/// no second.
const connector *hold_exceeded_bounds(numeric_cluster &cluster);

/// Enters a bound that the values stand at; false when there is none.
bool hold_reached_bound(numeric_cluster &cluster);

/// The connection only gives a bounded variable its value, and needs a row only while a bound is reached.
bool only_serves_a_bound(const connector &connection);
/// The cluster holds the variable of such a connection at a bound.
bool serves_held_bound(const numeric_cluster &cluster, const connector &connection);
/// Gives the bounded variables whose connections are set aside the values that these have on the solution.
void measure_bounded_variables(const numeric_cluster &cluster);

/// Adds the derivative of a dimension's row by the variable that holds its value, if that is an unknown.
/// `row_factor` is what the row has been multiplied by.
void add_value_variable_column(numeric_cluster &cluster, const connector &dimension, sparse_matrix &jacobian,
                               int row, double row_factor = 1.0);

} // namespace sketch_solver
