#pragma once

#include "engine/base/ptr_stack.h"
#include "engine/graph/node.h"
#include "engine/numeric/linear/dense_matrix.h"

#include <cmath>

namespace sketch_solver {

class connector;
class equation_list;
class g_node;
class numeric_cluster;
class saved_values;
class sparse_matrix;
struct curve_parameter;

enum class equation_kind {
    general = 1,
    radius = 2,
    term = 3,
    inequality = 5,
    symmetry_spoke = 6,
    pattern_spoke = 7,
    contact_point = 8,
    point_distance = 9,
    same_geometry = 17,
    curve_distance = 10,
    curve_contact_point = 11,
    curve_pair_contact_point = 12,
    curve_tangency = 13,
    gauge = 15,
    parameter_link = 16,
    midpoint_spoke = 19,
    change = 20,
    chord = 21,
};

/// What `equation::first_row` holds while the equation has no rows.
enum row_state : int {
    ROWS_NONE = -1,      ///< inactive, or not part of the present pass
    ROWS_DROPPED = -2,   ///< set aside as redundant
    ROWS_HELD_BACK = -3, ///< set aside for one trial solve
};

/// The order in which the redundancy analysis admits equations to its trial solves.
enum class trial_pass {
    alignments = 0,
    perpendicular_or_several_freedoms = 1,
    plain_dimensions = 2,
    tangencies = 3,
    shared_values = 4,
};

/// What becomes of an equation in the preliminary pass that precedes a solve with active inequalities.
enum class prepass_role {
    takes_part = 0,
    joins_later = 1,
    set_aside = 2,
};

/// One constraint of a numeric cluster, as a block of consecutive rows of its residual vector and its
/// Jacobian. Residuals are lengths: angles are multiplied by the angular factor. An equation keeps
/// nothing between calls; it reads the geometry as it stands and touches only its own unknowns.
///
/// The list on which an equation stands owns it. Constructors link the equation at the front of the
/// list and enter it in the record of its constraint.
class equation : public node {
public:
    virtual equation_kind kind() const = 0;

    bool has_rows() const { return first_row >= 0; }

    // Numbering

    /// Takes columns from `column` on for unknowns of the equation's own and answers how many.
    virtual int assign_columns(int /*column*/) { return 0; }
    /// Finds the equations whose unknowns this one uses; false fails the assembly.
    virtual bool link_partners() { return true; }
    /// The unknown that the equation keeps for its foot on `curve`; null when it has none.
    virtual curve_parameter *find_parameter(const g_node & /*curve*/) { return nullptr; }
    /// The geometries that the rows read, as far as one of them can be a curve.
    virtual ptr_stack<g_node> measured_geometries() const { return {}; }
    /// Whether the first derivatives count in how a spline that the rows measure follows its control points.
    virtual bool knows_control_points() const { return false; }
    /// The freedoms of its constraint that others take already, and for which it has no rows.
    virtual int implied_freedoms() const { return 0; }

    // Rows

    /// Writes the residuals of all rows.
    virtual void add_residuals(dense_vector &residuals) = 0;
    /// Adds the first derivatives of all rows, and lowers the step bounds of the columns they depend on.
    virtual void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) = 0;
    /// Adds `weight` times the second derivatives of one row, counted from 0 within the equation, to a
    /// symmetric matrix whose leading rows and columns are the unknowns. The curvature of all rows can
    /// thus be summed up in one matrix.
    virtual void add_second_derivatives(sparse_matrix & /*hessian*/, dense_vector & /*step_bounds*/,
                                        int /*row*/, double /*weight*/) {}
    /// The value that a drag makes small, for an equation on the objective list.
    virtual double measure() { return 1.0; }
    virtual bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                              double angular_tolerance) const;

    // Iteration: for equations that have unknowns of their own, the parameters of points on curves

    /// What `step_limit` answers when the whole step may be taken.
    static constexpr double no_step_limit = 2.0;

    /// Names every variable that the operations below change, so that a step can be taken back.
    virtual void save_unknowns(saved_values &) {}
    virtual void start() {}
    virtual void refresh() {}
    /// Whether the residuals have changed since the last call for another reason than a step.
    virtual bool take_changed() { return false; }
    /// Moves parameters onto nearby corners; true if one moved.
    virtual bool snap_parameters() { return false; }
    /// The fraction of the step that may be taken.
    virtual double step_limit(const dense_vector & /*step*/) { return no_step_limit; }
    virtual void apply_step(const dense_vector & /*step*/) {}
    /// Brings parameters back into their ranges; true if one moved.
    virtual bool wrap_parameters(const dense_vector & /*step*/, bool /*step_taken*/) { return false; }
    /// May change its own entries of the offsets by which the unknowns are about to be perturbed.
    virtual void perturb(dense_vector & /*offsets*/) {}
    /// Frees parameters that were held, as a last resort of a singular system; true if there were any.
    virtual bool release_held() { return false; }
    virtual bool accepts_solution() const { return true; }

    // Outcome

    /// Publishes the values that a successful solve has found.
    virtual void commit() {}
    /// Ends a solve that has failed.
    virtual void finish() {}
    /// Gives the constraint and its geometries the status OVER_DEF.
    virtual void mark_over_defined() {}

    // Redundancy analysis

    /// True as long as the equation waits: it joins the trial solves in the first pass that answers false.
    virtual bool counts_in_mode(trial_pass) const { return true; }
    /// Whether the constraint has no value of its own, so that others may imply it.
    virtual bool is_redundancy_candidate() const { return false; }
    virtual bool can_drop() const { return false; }
    /// With `redundant` the constraint's record says so and `first_row` becomes ROWS_DROPPED; without,
    /// the constraint is in force again and `first_row` becomes ROWS_NONE.
    virtual void drop(bool /*redundant*/) {}
    virtual prepass_role role_in_prepass() const { return prepass_role::takes_part; }

    numeric_cluster &cluster;
    /// The first row in the residual vector and the Jacobian, or a `row_state`.
    int first_row;
    int row_count;
    /// The redundancy analysis has given the equation its rows back and will not offer it again.
    bool kept = false;

protected:
    equation(int row, equation_list &list, int rows);

    /// Whether no residual is larger than what `tolerance_of` answers for its row of the equation, or NaN.
    template <class ToleranceOf>
    bool each_row_within(const dense_vector &residuals, ToleranceOf tolerance_of) const {
        for (int row = 0; row < row_count; ++row)
            if (!(std::abs(residuals[first_row + row]) <= tolerance_of(row)))
                return false;
        return true;
    }
    bool rows_within(const dense_vector &residuals, double tolerance) const {
        return each_row_within(residuals, [tolerance](int) { return tolerance; });
    }

    /// Enters this equation in the record of a constraint, if the cluster holds that.
    void register_for(connector &constraint);
    /// The body of `drop` for an equation that stands for `constraint`.
    void drop_constraint(connector &constraint, bool redundant);
};

/// One of the lists on which a cluster keeps its equations. It owns them.
class equation_list : public node_list {
public:
    explicit equation_list(numeric_cluster &owning_cluster) : cluster(owning_cluster) {}
    ~equation_list() { remove_all(); }

    numeric_cluster &cluster;
};

} // namespace sketch_solver
