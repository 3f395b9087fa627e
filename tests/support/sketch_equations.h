#pragma once

// The test application's variables, equations and inequalities.

#include "tests/support/sketch_objects.h"

#include <functional>
#include <limits>

namespace sketch_solver::test {

struct sketch_variable : sketch_object {
    /// Null for a free variable.
    dimension *tied = nullptr;
    /// Where a free variable starts: the last value that it was handed.
    double value = 0.0;
    vdist_sign start_sign = GRX_VDIST_POSITIVE;

    v_node *handle = nullptr;
    g_status_code told_status = G_UNKNOWN;
};

/// A number times one or more variables.
struct summand {
    double factor;
    std::vector<sketch_variable *> variables;
};

/// `constant` + terms = 0, or as an inequality bounds on the variable of its one term. A term of which a
/// variable has been erased counts as 0.
struct sketch_equation : sketch_object {
    double constant = 0.0;
    std::vector<summand> terms;

    bool is_inequality = false;
    double minimum = -std::numeric_limits<double>::infinity();
    double maximum = std::numeric_limits<double>::infinity();

    bool gives_derivatives = true;
    /// If set, a further term that makes the equation non-linear; none for an error.
    std::function<std::optional<double>()> extra_term;

    e_node *handle = nullptr;
    d_status_code told_status = D_UNKNOWN;

    equation_type type() const;
    /// On the values that the engine has now; NaN for an error. Of an inequality, how far it is exceeded.
    double residual(const dimension_system &engine) const;
    double derivative(const dimension_system &engine, const sketch_variable &by) const;
};

d_node *add_equal_parameter(dimension &described, dimension_system &engine);
/// How far apart the two places are at which the other geometries have their feet on the curve, or touch it.
double equal_parameter_miss(const dimension &equality);

} // namespace sketch_solver::test
