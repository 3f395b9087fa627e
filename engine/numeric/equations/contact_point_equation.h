#pragma once

#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

struct row_geometry;

class d_node;

/// A point that lies on two geometries which are tangent to each other.
struct contact_triangle {
    g_node *point;
    g_node *first;
    g_node *second;
    d_node *on_first; ///< the COINCIDENT of the point and `first`
    d_node *on_second;
    d_node *tangency;
};

/// The two coincidences of a contact point have the same gradient at the solution, which makes the system
/// singular just there. An equation of this class takes the place of the first.
class contact_equation : public equation {
public:
    ptr_stack<g_node> measured_geometries() const override;
    void mark_over_defined() override;
    bool counts_in_mode(trial_pass pass) const override { return pass != trial_pass::tangencies; }
    bool is_redundancy_candidate() const override { return true; }

protected:
    contact_equation(int row, const contact_triangle &contact, equation_list &list, int rows);

    contact_triangle triangle;
};

/// The point at which a circle touches a line or another circle. Its row asks for a common normal there.
class contact_point_equation final : public contact_equation {
public:
    /// The three geometries need records, and one of the two that touch must be a circle.
    contact_point_equation(int row, const contact_triangle &contact, equation_list &list);

    equation_kind kind() const override { return equation_kind::contact_point; }
    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;

private:
    void differentiate(row_geometry &point, row_geometry &centre, row_geometry &other) const;

    const g_node &circle;
    const g_node &touched; ///< a line or the other circle
};

} // namespace sketch_solver
