/*
 * Declares the equation for the rows of one spline part; the base supplies the row request
 * machinery, and this class the writing of a row and the test of the result.
 */
#pragma once

#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/dimension_equation.h"

namespace sketch_solver {

/// The rows of a `spline_part_d_node`.
class spline_part_equation final : public with_row_requests<dimension_equation> {
public:
    spline_part_equation(int row, d_node &part, equation_list &list);

    equation_kind kind() const override { return equation_kind::general; }
    bool knows_control_points() const override { return true; }
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;

private:
    double row_scale() const;
    // Private here, so outside code reaches it through the base.
    void write_row(int row, const row_request &request) const override;
};

} // namespace sketch_solver
