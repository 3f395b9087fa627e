#pragma once

#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/linear_solvers.h"
#include "engine/numeric/linear/rank_analysis.h"

#include <vector>

namespace sketch_solver {

class numeric_cluster;

/// How nearly the equations must hold.
enum class accuracy {
    rounding,  ///< as far as the arithmetic allows at the cluster's distance from the origin
    resolution ///< within the resolutions of the instance
};

/// The moves of which every iteration on a cluster is made, and their work storage, which is reused from step
/// to step. Needs the cluster's equations built; follows changes of their rows.
///
/// All unknowns and all residuals are lengths.
class cluster_stepper {
public:
    explicit cluster_stepper(numeric_cluster &solved_cluster);

    // Looking at the present geometry

    /// Computes `residuals` and answers the sum of their squares.
    double merit();
    /// Computes `jacobian` and `step_bounds`.
    void fill_jacobian();
    /// Fills the Jacobian and finds its rank.
    rank_result rank_test(std::vector<bool> *row_flags = nullptr, rank_options options = {});
    /// Fills the Jacobian and answers whether its rows are independent beyond doubt. Far cheaper than the
    /// rank.
    bool has_independent_rows();
    /// Judges the residuals of the last `merit`.
    bool converged(accuracy wanted) const;

    // Finding a step, from the last residuals and Jacobian

    /// The shortest step that satisfies the linearised equations; false when they are singular.
    bool find_newton_step();
    /// The step for a singular system; false when the equations do not depend on the unknowns at all.
    bool find_least_squares_step();
    /// The step that makes |residuals after it|^2 + |damping * step|^2 smallest.
    bool find_damped_step(double damping);
    /// Whether the Jacobian is the mirror image of an earlier one, in that a singular place lies between
    /// them.
    bool is_mirrored_from(const sparse_matrix &earlier);
    /// Shortens the step to the step bounds and answers the fraction that is left.
    double bound_step();
    /// Shortens the step so that no radius collapses; false when nothing is left of it.
    bool step_check();

    // Moving the members

    void apply_step() { move_by(step); }
    void undo_step();
    /// Applies the step, or the longest of its halves, quarters... that does not raise the merit above
    /// `previous`, and updates that. After a failure the last try stands.
    bool backtrack(double &previous, int tries);
    /// Ends a step, taken or refused: radii that have reached their lower bound are held from now on. True
    /// when the residuals must be computed again.
    bool after_step(bool step_taken);
    /// Displaces all unknowns irregularly by up to `factor` times half a percent of the cluster's size, to
    /// leave special positions. The same in every run.
    void perturb(double factor);
    /// Publishes the values that the equations have found, and notes how good the members' places are.
    void commit(accuracy reached);
    /// Drops the moves of a solve that has failed.
    void abandon();

    // One call on every equation; those that answer tell whether any did something

    void start_equations();
    void refresh_equations();
    bool any_changed();
    bool snap_all();
    bool try_fallbacks();
    bool wrap_parameters(bool step_taken);

    numeric_cluster &cluster;
    sparse_matrix &jacobian;
    dense_vector residuals;
    dense_vector step;
    dense_vector step_bounds;
    /// What `accuracy::rounding` means for this cluster.
    double linear_tolerance;
    double angular_tolerance;

private:
    void move_by(const dense_vector &increments);

    linear_solver &solver;
};

} // namespace sketch_solver
