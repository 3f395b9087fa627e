#pragma once

#include "engine/base/vector2.h"
#include "engine/numeric/equations/dimension_equation.h"

namespace sketch_solver {

/// A distance or contact between a curve and its offset, or two offsets of one curve: the difference of their
/// offset distances, with the sign that was drawn.
class same_geometry_equation final : public dimension_equation {
public:
    same_geometry_equation(int row, d_node &dimension, equation_list &list)
        : dimension_equation(row, dimension, list, 1) {}

    equation_kind kind() const override { return equation_kind::same_geometry; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    /// The row is linear.
    void add_second_derivatives(sparse_matrix &, dense_vector &, int, double) override {}
};

/// The distance of two points that lie on one line, measured along that line. Unlike a length it keeps
/// the points in their order, and stays regular where they meet.
class point_distance_equation final : public dimension_equation {
public:
    /// `drawn_order` is 1 if the first point was drawn ahead of the second along the line, else -1.
    point_distance_equation(int row, d_node &distance, g_node &common_line, double drawn_order,
                            equation_list &list)
        : dimension_equation(row, distance, list, 1), line(common_line), order(drawn_order) {}

    equation_kind kind() const override { return equation_kind::point_distance; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) override;
    void mark_over_defined() override;

private:
    /// The line's direction, turned to point from the second point to the first as they were drawn.
    vector2 measuring_direction() const;
    vector2 separation() const;

    g_node &line;
    /// Not the side of the connection, which a computed distance takes from what it measures.
    const double order;
};

} // namespace sketch_solver
