#pragma once

#include "engine/numeric/equations/dimension_equation.h"

#include <optional>

namespace sketch_solver {

struct curvature_sum;
struct row_geometry;

/// The equation of a connection between two points, lines or circles for which no special class applies.
/// On the cluster's objective list it measures the squared distance of the ends instead.
class general_equation final : public dimension_equation {
public:
    /// What the rows compare.
    enum class quantity {
        components,     ///< row i: component i of the two ends (x, y, radius)
        radii,          ///< the difference of the radii
        angle,          ///< between two lines
        parallel_lines, ///< the distance of two lines that something else keeps parallel
        point_to_line,  ///< points stand for circles too; `rim_signs` bring the radii in
        point_to_point,
        concentric_rims, ///< a distance that is made of radii alone
        drag_objective,
    };

    /// What the connection's rows would compare; none if the class has no measure for it.
    static std::optional<quantity> quantity_of(const d_node &dimension);

    /// The connection must have a quantity.
    general_equation(int row, d_node &dimension, equation_list &list, int rows);

    equation_kind kind() const override { return equation_kind::general; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) override;
    double measure() override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;

private:
    side_signs distance_signs() const;
    double residual(int row) const;
    double component_difference(int component) const;
    double distance_residual() const;
    void differentiate(int row, row_geometry &first, row_geometry &second) const;
    void differentiate_distance(row_geometry &first, row_geometry &second) const;
    void add_slant_curvature(curvature_sum &sum, const row_geometry &first, const row_geometry &second) const;

    const quantity compared;
};

} // namespace sketch_solver
