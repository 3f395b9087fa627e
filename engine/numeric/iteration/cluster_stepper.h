#pragma once

#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/linear_solvers.h"
#include "engine/numeric/linear/rank_analysis.h"

#include <limits>
#include <vector>

namespace sketch_solver {

class numeric_cluster;
enum class component_fix;
struct member_record;
class transform;

/// How nearly the equations must hold.
enum class accuracy {
    rounding,  ///< as far as the arithmetic allows at the cluster's distance from the origin
    resolution ///< within the resolutions of the instance
};

struct step_options {
    /// The step is first shortened to where the derivatives can be trusted.
    bool bounded = true;
    /// A radius that has shrunk to its lower bound is no unknown from then on.
    bool holds_radii = true;
};

enum class step_outcome {
    taken,
    blocked, ///< a radius or a parameter at its bound left nothing of the step; nothing has moved
    refused  ///< by the caller's own test
};

/// The moves of which every iteration on a cluster is made, and their work storage, which is reused from step
/// to step. Needs the cluster's equations built; follows changes of their rows.
///
/// All unknowns and all residuals are lengths. Every iteration is `begin_iteration`, and then for each step
/// `linearise`, one of the `find_` operations and `take_step`. Only these three call the hooks of the
/// equations.
class cluster_stepper {
public:
    explicit cluster_stepper(numeric_cluster &solved_cluster);

    // The course of an iteration

    /// Lets the equations prepare, and computes the merit.
    void begin_iteration();
    /// Fills the Jacobian for the next step. The residuals must be up to date, and are so afterwards.
    void linearise();
    /// Shortens the step that was found as far as it must be, and has `move(merit)` take it, or as much of it
    /// as pays. `merit` is the one to beat, and infinite when the equations have changed under the step.
    /// `move` answers whether it has accepted a place, and then has computed the merit there.
    template <class Move>
    step_outcome take_step(step_options options, Move move) {
        if (options.bounded)
            bound_step();
        if (!step_check()) {
            after_step(false, options);
            return step_outcome::blocked;
        }
        if (!move(any_changed() ? std::numeric_limits<double>::infinity() : last_merit))
            return step_outcome::refused;
        after_step(true, options);
        return step_outcome::taken;
    }
    /// The same without a test.
    step_outcome take_whole_step(step_options options);

    // Looking at the present geometry

    /// Computes `residuals` and answers the sum of their squares, which also becomes `last_merit`.
    double merit();
    /// Computes `jacobian`, as the rank is judged by it, and `step_bounds`.
    void fill_jacobian();
    /// Fills the Jacobian and finds its rank.
    rank_result rank_test(std::vector<bool> *row_flags = nullptr, rank_options options = {});
    /// Fills the Jacobian and answers whether its rows are independent beyond doubt. Far cheaper than the
    /// rank.
    bool has_independent_rows();
    /// Fills the Jacobian and answers whether the last step has stayed on the branch of the solutions on
    /// which it was `earlier`.
    bool is_on_branch_of(const sparse_matrix &earlier);
    double weight_of(int column) const { return weights.length() > 0 ? weights[column] : 1.0; }
    /// Judges the residuals of the last `merit`.
    bool converged(accuracy wanted) const;

    // Finding a step, from the last residuals and Jacobian

    /// The shortest step that satisfies the linearised equations; false when they are singular.
    bool find_newton_step();
    /// The step for a singular system; false when the equations do not depend on the unknowns at all.
    bool find_least_squares_step();
    /// A step along all freedoms that the linearised equations leave, of up to a slight length. Where the
    /// equations depend on each other they may seem to leave more than there are. Another `choice`, from 0
    /// on, mixes them otherwise.
    bool find_free_step(bool has_independent_rows, int choice = 0);
    /// What a free step may have in unknowns that are not free.
    double rounding_of_free_step() const { return 1e-6 * slight_length(); }
    /// The step nearest to `way` that satisfies the linearised equations. False when these are singular,
    /// although they were said to be independent.
    bool find_step_along(const dense_vector &way, bool has_independent_rows);
    /// The way that takes each member, without turning it, back to its place and size at the start of the
    /// drag and then along with `motion`.
    dense_vector way_to_start(const transform &motion) const;
    /// How far the step moves the member, in its own unknowns.
    double longest_part_of_step(const member_record &record) const;
    /// Whether the step takes the members, on the whole, back to where they are drawn.
    bool leads_towards_drawing() const;
    /// The step that makes |residuals after it|^2 + |damping * step|^2 smallest.
    bool find_damped_step(double damping);
    /// The step that carries all members along as one body, without turning it, and leaves the least of the
    /// residuals.
    bool find_translation_step();
    /// Shortens the step to the step bounds and answers the fraction that is left.
    double bound_step();

    // Moving the members

    void apply_step() { move_by(step); }
    void undo_step();
    /// Applies the step, or the longest of its halves, quarters... that does not raise the merit above
    /// `previous`. After a failure the last try stands.
    bool backtrack(double previous, int tries);
    /// Displaces all unknowns irregularly by up to `factor` times half a percent of the cluster's size, to
    /// leave special positions. The same in every run.
    void perturb(double factor);
    /// The same, but mostly back to where the last solves have brought the members from. What these have made
    /// flat then opens on its old side.
    void step_aside(double factor);
    /// A hundredth of the cluster's size, or less where that would turn the small figures of a long row
    /// inside out.
    double slight_length() const;
    /// Publishes the values that the equations have found, and notes how good the members' places are. The
    /// last step and residuals are lost.
    void commit(accuracy reached);
    /// Drops the moves of a solve that has failed.
    void abandon();
    /// Frees the parameters that are held at the ends of their ranges; true if there were any.
    bool try_fallbacks();
    /// Linearises, and then holds the radii, but for those of which an equation speaks that nothing else can
    /// satisfy, as when one is given. False if there are none.
    bool hold_loose_radii();
    /// Frees the radii that are held for this reason; true if there were any.
    bool release_radii(component_fix reason);

    numeric_cluster &cluster;
    sparse_matrix &jacobian;
    dense_vector residuals;
    dense_vector step;
    dense_vector step_bounds;
    /// What each unknown counts where several steps would do; empty when all count alike.
    const dense_vector weights;
    double last_merit = 0.0;
    /// What `accuracy::rounding` means for this cluster.
    double linear_tolerance;
    double angular_tolerance;

private:
    /// Whether the solution, which is good to the resolution only, satisfies the equations as far as the
    /// arithmetic allows. Then only what can move next to it is inexact, and the step tells how.
    bool finds_double_root();
    /// The step that moves each member by `way_of(shape)` without turning it.
    template <class Way>
    dense_vector step_along(Way way_of) const;
    /// The way on which earlier solves have brought the members here.
    dense_vector last_way() const;
    /// Shortens the step so that no radius collapses and no parameter leaves its range; false when nothing is
    /// left of it.
    bool step_check();
    void after_step(bool step_taken, step_options options);
    void fill_step_jacobian();
    dense_vector irregular_offsets() const;
    void move_by(const dense_vector &increments);
    void refresh_equations();
    bool any_changed();

    linear_solver &solver;
};

} // namespace sketch_solver
