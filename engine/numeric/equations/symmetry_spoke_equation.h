#pragma once

#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

struct row_geometry;

class hub_node;

/// All three spokes of a symmetry or of a pattern relation: what becomes of them, whatever the rows measure.
class hub_equation : public equation {
public:
    equation_kind kind() const override { return equation_kind::symmetry_spoke; }
    ptr_stack<g_node> measured_geometries() const override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;
    void mark_over_defined() override;
    bool counts_in_mode(trial_pass pass) const override;
    bool is_redundancy_candidate() const override { return true; }

protected:
    hub_equation(int row, hub_node &symmetry, equation_list &list);
    /// With a single row, in the name of one spoke.
    hub_equation(int row, hub_node &symmetry, d_node &namesake, equation_list &list);

    virtual bool symmetry_row_is_angular(int row) const = 0;
    /// 1 if mirroring takes the direction of the first end into that of the second, -1 if against it.
    double sense() const;

    hub_node &hub;
};

/// What a symmetry between two points, circles or lines says of their positions or of their directions. Of
/// circles it relates only the centres.
class symmetry_spoke_equation final : public hub_equation {
public:
    /// The hub must still hold the aspect.
    symmetry_spoke_equation(int row, hub_node &symmetry, hub_code aspect, equation_list &list);

    /// The spoke in whose name the aspect is dropped.
    static d_node &namesake_of(const hub_node &symmetry, hub_code aspect) {
        return *symmetry.spokes[aspect == HUB_POSITIONS ? 0 : 1];
    }

    void add_residuals(dense_vector &residuals) override;
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override;
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) override;
    /// The rules restate symmetries, so a stated one may be implied by what was derived from it. Only the
    /// bisector that was made for a MIDPOINT hangs on nothing else.
    bool can_drop() const override;
    void drop(bool redundant) override { drop_constraint(namesake_of(hub, aspect), redundant); }

private:
    enum class symmetry_row {
        midpoint_offset,   ///< the middle of two points lies on the axis
        joining_direction, ///< the line through them is perpendicular to it
        line_angles,       ///< two lines make opposite angles with the axis
        line_offsets,      ///< a point of the axis is equally far from both
    };

    void differentiate(row_geometry &first, row_geometry &second, row_geometry &axis) const;
    bool symmetry_row_is_angular(int row) const override;
    double residual() const;

    const hub_code aspect;
    const symmetry_row measured;
};

} // namespace sketch_solver
