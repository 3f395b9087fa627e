#pragma once

#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

struct row_geometry;

class hub_node;

/// All three spokes of a symmetry: what becomes of them, whatever the rows measure.
class symmetry_equation : public equation {
public:
    equation_kind kind() const override { return equation_kind::symmetry_spoke; }
    ptr_stack<g_node> measured_geometries() const override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;
    void mark_over_defined() override;
    bool counts_in_mode(trial_pass pass) const override;
    bool is_redundancy_candidate() const override { return true; }

protected:
    symmetry_equation(int row, hub_node &symmetry, equation_list &list);

    virtual bool symmetry_row_is_angular(int row) const = 0;
    /// 1 if mirroring takes the direction of the first end into that of the second, -1 if against it.
    double sense() const;

    hub_node &hub;
};

/// A symmetry between two points, circles or lines. It has one row for the directions and one for the
/// positions, as far as the hub still holds them. Of circles it relates only the centres.
class symmetry_spoke_equation final : public symmetry_equation {
public:
    symmetry_spoke_equation(int row, hub_node &symmetry, equation_list &list)
        : symmetry_equation(row, symmetry, list) {}

    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) override;

private:
    enum class symmetry_row {
        midpoint_offset,   ///< the middle of two points lies on the axis
        joining_direction, ///< the line through them is perpendicular to it
        line_angles,       ///< two lines make opposite angles with the axis
        line_offsets,      ///< a point of the axis is equally far from both
    };

    symmetry_row symmetry_row_case(int row) const;
    void differentiate(int row, row_geometry &first, row_geometry &second, row_geometry &axis) const;
    bool symmetry_row_is_angular(int row) const override;
    double residual(int row) const;
};

} // namespace sketch_solver
