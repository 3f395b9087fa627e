#pragma once

#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/dimension_equation.h"

namespace sketch_solver {

/// A connection that relates an ellipse or a curve as a whole: its centre, its direction or its radii.
class curve_relation_equation final : public with_row_requests<dimension_equation> {
public:
    static bool serves(const d_node &dimension);

    /// Takes the first `rows` of the connection's rows.
    curve_relation_equation(int row, d_node &dimension, equation_list &list, int rows);

    equation_kind kind() const override { return equation_kind::general; }
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;

private:
    void write_row(int row, const row_request &request) const override;
    /// The component in which a row compares the ends.
    int component_of(int row) const;
    double angle_miss() const;
};

} // namespace sketch_solver
