#include "engine/base/current.h"
#include "engine/base/resolution_context.h"
#include "engine/curves/curve_handle.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/cluster_builder.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/change_equation.h"
#include "engine/numeric/iteration/chord_hold.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/drag_driver.h"
#include "engine/numeric/iteration/free_motion.h"
#include "engine/numeric/iteration/newton_driver.h"
#include "engine/numeric/iteration/solution_search.h"
#include "engine/numeric/iteration/start_values.h"
#include "engine/numeric/variables/drag_holds.h"
#include "engine/numeric/variables/term_equations.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

struct stage_outcome {
    iteration_result result = iteration_result::failed;
    /// Freedoms of a lone curve were held that a second stage may let go.
    bool held_lone_curve = false;
};

/// Takes the members from a solution to the one that changes the least of what was there when the drag began.
void return_towards_start(cluster_stepper &stepper) {
    numeric_cluster &cluster = stepper.cluster;
    if (cluster.rows >= cluster.unknowns)
        return;
    start_values solution;
    solution.save(cluster);
    auto *change = new change_equation(cluster);
    const bool is_found = has_converged(drag_driver(stepper).run());
    change->remove();
    if (!is_found) {
        solution.restore(cluster);
        stepper.begin_iteration();
    }
}

/// Pulls the members towards their targets, and of the places that are equally near takes the one that
/// changes the least since the drag began.
iteration_result pull_gently(cluster_stepper &stepper) {
    constexpr double slight_weight = 1e-3;
    constexpr double most_growth = 100.0;
    constexpr int few_steps = 60;
    numeric_cluster &cluster = stepper.cluster;
    start_values start;
    start.save(cluster);
    const auto go_back = [&] {
        start.restore(cluster);
        stepper.begin_iteration();
    };
    const auto cost = [&] {
        double sum = slight_weight * change_since_start(cluster);
        for (equation *pull : cluster.objective.members<equation>())
            sum += pull->measure();
        return sum;
    };
    auto *change = new change_equation(cluster, slight_weight);
    const iteration_result compromise = drag_driver(stepper).run();
    change->remove();
    if (!has_converged(compromise)) {
        go_back();
        return drag_driver(stepper).run();
    }

    // The slight weight has left the members a little short of the nearest place. But where that is far to
    // find, or only a figure that collapses gets there, they are near enough.
    start.save(cluster);
    const double most_cost = most_growth * cost() + linear_resolution() * linear_resolution();
    const iteration_result result = drag_driver(stepper).run(few_steps);
    if (has_converged(result) && cost() <= most_cost)
        return result;
    go_back();
    return compromise;
}

iteration_result drive(cluster_stepper &stepper, newton_options options) {
    if (!stepper.cluster.drag)
        return search_solution(stepper, options);
    return stepper.cluster.changes_least ? pull_gently(stepper) : drag_driver(stepper).run();
}

iteration_result run_driver(numeric_cluster &cluster, newton_options options,
                            const iteration_options &wanted) {
    cluster_stepper stepper(cluster);
    chord_hold chords(cluster);
    iteration_result result = drive(stepper, options);
    if (!has_converged(result) && chords.start_without())
        result = drive(stepper, options);
    if (has_converged(result) && wanted.use == solution_use::is_step_of_drag)
        cluster.changes_least ? return_towards_start(stepper) : go_back_along_freedoms(stepper);
    chords.let_go();
    if (has_converged(result) && wanted.use == solution_use::notes_freedoms)
        note_freedoms(stepper);
    if (has_converged(result) && wanted.use == solution_use::shows_freedoms)
        move_along_freedoms(stepper, wanted.reach);
    if (has_converged(result)) {
        measure_bounded_variables(cluster);
        stepper.commit(result == iteration_result::converged ? accuracy::rounding : accuracy::resolution);
    } else {
        stepper.abandon();
    }
    return result;
}

/// Builds one set of equations, solves it and takes it down again.
stage_outcome run_stage(numeric_cluster &cluster, bool hold_lone_curve, const iteration_options &wanted) {
    stage_outcome outcome;
    cluster_builder builder(cluster);
    if (builder.build_stage_equations(hold_lone_curve)) {
        outcome.held_lone_curve = builder.held_lone_curve();
        outcome.result = run_driver(
            cluster, {.allow_partial = wanted.allow_partial, .last_stage = !outcome.held_lone_curve}, wanted);
    }
    cluster.clear_equations();
    cluster.release_records();
    return outcome;
}

/// Puts the constraints that were dropped as redundant back in force while it lives.
class all_constraints_in_force {
public:
    explicit all_constraints_in_force(numeric_cluster &cluster) {
        for (constraint_record &record : cluster.constraints)
            if (record.state == constraint_state::redundant) {
                record.state = constraint_state::in_force;
                dropped_.push_back(&record);
            }
    }
    all_constraints_in_force(const all_constraints_in_force &) = delete;
    all_constraints_in_force &operator=(const all_constraints_in_force &) = delete;
    ~all_constraints_in_force() {
        for (constraint_record *record : dropped_)
            record->state = constraint_state::redundant;
    }

private:
    std::vector<constraint_record *> dropped_;
};

/// Goes on from where the members are, with equations that may depend on each other at the solution.
iteration_result solve_dependent_equations(numeric_cluster &cluster, bool shows_freedoms, double reach) {
    iteration_result result = iteration_result::failed;
    cluster_builder builder(cluster);
    if (builder.build_stage_equations(false)) {
        cluster_stepper stepper(cluster);
        result = solve_dependent_rows(stepper);
        if (has_converged(result) && shows_freedoms)
            move_along_freedoms(stepper, reach);
        if (has_converged(result))
            stepper.commit(result == iteration_result::converged ? accuracy::rounding : accuracy::resolution);
        else
            stepper.abandon();
    }
    cluster.clear_equations();
    cluster.release_records();
    return result;
}

/// The attempts of one iteration of a cluster. Each takes up where the last has left off, or starts again.
class iteration_attempts {
public:
    iteration_attempts(numeric_cluster &iterated, iteration_options options)
        : cluster_(iterated), options_(options), is_lone_curve_(is_lone_curve(iterated)),
          is_bounded_(iterated.is_bounded()), holds_(iterated) {
        const auto dropped =
            std::ranges::count(iterated.constraints, constraint_state::redundant, &constraint_record::state);
        if (options.restore || iterated.drag || is_bounded_ || is_lone_curve_ || dropped > 0)
            start_.save(iterated);
    }

    iteration_result run() {
        outcome_ = run_once(is_lone_curve_);
        if (outcome_.held_lone_curve && !cluster_.drag && !is_solved())
            start_again(false);
        if (cluster_.drag || is_bounded_)
            stop_at_bounds();
        if (!cluster_.drag && is_bounded_ && !is_solved())
            let_bounds_come_and_go();
        if (!cluster_.drag && !holds_.empty() && !is_solved()) {
            cluster_.gives_way_to_bounds = true;
            start_again(false);
            stop_at_bounds();
        }
        if (is_solved())
            cluster_.drag ? pull_against_all_constraints() : restore_dropped_constraints();
        cluster_.held_bounds.clear();
        cluster_.gives_way_to_bounds = false;
        if (options_.restore && !is_solved())
            start_.restore(cluster_);
        return outcome_.result;
    }

private:
    bool is_solved() const { return has_converged(outcome_.result); }

    /// A curve on its own first tries to get by without turning or changing its size.
    stage_outcome run_once(bool hold_lone_curve) {
        // A drag goes on from its last place, and every call of it counts as a move.
        cluster_.moved = cluster_.drag;
        follow_neighbours();
        return run_stage(cluster_, hold_lone_curve, options_);
    }

    void follow_neighbours() {
        if (options_.pre_move && !cluster_.drag)
            follow_referred_geometry(cluster_);
    }

    void start_again(bool hold_lone_curve) {
        start_.restore(cluster_);
        outcome_ = run_once(hold_lone_curve);
    }

    /// A dragged place, direction or radius cannot stay at its target at a bound.
    bool lets_holds_go() const { return cluster_.drag || cluster_.gives_way_to_bounds; }

    void start_again_at_bounds() {
        if (lets_holds_go())
            holds_.let_go();
        start_again(is_lone_curve_);
    }

    /// Every call starts without bounds: one that holds by itself has no say in the solution, and one is left
    /// as soon as the pull leads away from it.
    void stop_at_bounds() {
        // All may have to be held. But of two that exclude each other one leads to the other for ever.
        for (int left = cluster_.bound_count(); is_solved(); --left) {
            const connector *exceeded = hold_exceeded_bounds(cluster_);
            if (!exceeded)
                return;
            if (left == 0) {
                outcome_.result = iteration_result::failed;
                break;
            }
            start_again_at_bounds();
            // Of two that an equation relates, only the one that is reached first can be held.
            if (!is_solved() && cluster_.held_bounds.size() > 1) {
                cluster_.held_bounds = {{exceeded, cluster_.held_bounds.at(exceeded)}};
                start_again_at_bounds();
            }
        }
        if (!lets_holds_go())
            return;
        // Far beyond a bound there may be no solution at all to tell it by.
        cluster_.held_bounds.clear();
        start_.restore(cluster_);
        if (hold_reached_bound(cluster_))
            start_again_at_bounds();
    }

    /// There may be no solution within the bounds. Where each step decides anew which of them count, the last
    /// tells what contradicts what.
    void let_bounds_come_and_go() {
        cluster_.held_bounds.clear();
        const scoped_value come_and_go(cluster_.bounds_come_and_go, true);
        start_again(false);
    }

    /// What the others imply at one solution need not hold at each that they have. And the equation of a
    /// contact point takes for granted what may have been dropped because of that point. Then all have to be
    /// solved together as they are stated, although they depend on each other.
    void restore_dropped_constraints() {
        const bool misses_dropped = misses_constraint(constraint_state::redundant);
        if (!misses_dropped &&
            !(cluster_.has_contact_equations && misses_constraint(constraint_state::in_force)))
            return;
        const all_constraints_in_force scope(cluster_);
        const scoped_value as_stated(cluster_.takes_contacts_as_stated, true);
        // The drawing is nearer to where they all hold than another solution of the rest is.
        solve_all_together(misses_dropped);
    }

    /// What was implied where the drag began, as the width of a rectangle by its equal sides, need not be so
    /// where the pull leads.
    void pull_against_all_constraints() {
        if (!misses_constraint(constraint_state::redundant))
            return;
        const all_constraints_in_force scope(cluster_);
        start_again(is_lone_curve_);
    }

    void solve_all_together(bool from_start) {
        start_values found;
        found.save(cluster_);
        if (from_start) {
            start_.restore(cluster_);
            follow_neighbours();
        }
        // A trial that starts again has to go along the freedoms again, and finds those that all leave.
        const bool shows_freedoms = from_start && options_.use == solution_use::shows_freedoms;
        const iteration_result result = solve_dependent_equations(cluster_, shows_freedoms, options_.reach);
        if (has_converged(result) && !misses_constraint(constraint_state::in_force))
            outcome_.result = result;
        else
            found.restore(cluster_);
    }

    bool misses_constraint(constraint_state state) const {
        return std::ranges::any_of(cluster_.constraints, [state](const constraint_record &record) {
            return record.state == state && record.connection->is_d_node() &&
                   !record.connection->check_satisfied(CHECK_IN_CLUSTER);
        });
    }

    numeric_cluster &cluster_;
    const iteration_options options_;
    const bool is_lone_curve_;
    const bool is_bounded_;
    drag_holds holds_;
    start_values start_;
    stage_outcome outcome_;
};

} // namespace

iteration_result numeric_cluster::iterate(iteration_options options) {
    use_angular_factor();
    detect_drag();
    analysing = false;
    has_contact_equations = false;

    const iteration_result result = iteration_attempts(*this, options).run();
    if (has_converged(result))
        for (const member_record &record : members)
            if (set_node *set = as_set(record.node))
                set->settle_on_fixed_member();
    for (g_node *curve : dependent_curves)
        reload_curve_help(*curve->source_node(), this);
    trim_storage();
    return result;
}

} // namespace sketch_solver
