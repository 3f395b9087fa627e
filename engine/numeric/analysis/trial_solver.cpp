/*
 * Solves trial systems by damped Newton steps to find out whether equations can hold together, and
 * sets aside those that depend on others when a system turns out singular. A solve iterates until
 * the rows converge, then checks the constraints set aside; one that fails gets its rows back and
 * the iteration starts again. The row numbers in the cluster carry the state between these steps,
 * and a search for a dependent equation reads the stepper's last Jacobian, which must therefore
 * match the current numbering.
 */
#include "engine/numeric/analysis/trial_solver.h"

#include "engine/base/abort_check.h"
#include "engine/graph/d_node.h"
#include "engine/numeric/iteration/cluster_stepper.h"

#include <algorithm>

namespace sketch_solver {
namespace {

constexpr int most_iterations = 40;
constexpr int most_halvings = 20;
constexpr double sufficient_decrease = 0.99;
/// A step that its bounds cut down to less than this comes from a nearly singular place.
constexpr double least_useful_fraction = 1e-4;

/// A radius that were held would be missing from the rank.
constexpr step_options unbounded_step{.bounded = false, .holds_radii = false};

constexpr trial_pass trial_passes[] = {trial_pass::alignments, trial_pass::perpendicular_or_several_freedoms,
                                       trial_pass::plain_dimensions, trial_pass::tangencies,
                                       trial_pass::shared_values};

} // namespace

// Flags beyond `rows` are ignored. With four rows, true-false-true-false are twins; a third false
// flag means a wider dependency, and the answer is no.
bool are_twins(const std::vector<bool> &row_flags, int rows) {
    return std::count(row_flags.begin(), row_flags.begin() + rows, false) == 2;
}

trial_solver::trial_solver(cluster_stepper &cluster_steps)
    : stepper(cluster_steps), cluster(stepper.cluster) {}

// Takes whole steps without checking that they pay, so it is meant for a place that has already
// converged to the resolutions. A failure leaves the members where the last step put them.
bool trial_solver::polish() {
    constexpr int most_steps = 2;
    for (int steps = 0; steps < most_steps && !stepper.converged(accuracy::rounding); ++steps) {
        stepper.linearise();
        if (!stepper.find_newton_step() || stepper.take_whole_step(unbounded_step) != step_outcome::taken)
            return false;
    }
    return stepper.converged(accuracy::rounding);
}

bool trial_solver::solve(trial_mode mode) {
    cluster.begin_stage_members();
    escaped = false;
    bool holds = true;
    if (mode != trial_mode::pass_by_pass) {
        holds = solve_and_check(mode);
    } else {
        for (const trial_pass pass : trial_passes) {
            // Only waiting equations join. Those that an earlier pass dropped have another code in
            // `first_row` and stay out.
            const auto joins = [&](const equation &member) {
                return member.first_row == ROWS_NONE && !member.counts_in_mode(pass);
            };
            // A pass that brings no equation needs no solve. After a failed pass the later ones
            // give out no rows at all.
            holds = holds && (!give_rows(cluster, joins) || solve_and_check(mode));
        }
    }
    stepper.try_fallbacks();
    return holds;
}

/// Solves until all that has been set aside holds too. What does not was not dependent after all: it gets its
/// rows back for good, so this ends.
bool trial_solver::solve_and_check(trial_mode mode) {
    while (!check_abort() && iterate(mode)) {
        const constraint_record *violated = missed_set_aside();
        if (!violated)
            return true;
        if (violated->state == constraint_state::redundant)
            return false;
        cluster.append_rows(*violated->equation);
        // `last_droppable` passes over kept equations, so each round uses up one candidate. The
        // mark outlasts this solve.
        violated->equation->kept = true;
        stepper.perturb(1.0);
    }
    return false;
}

const constraint_record *trial_solver::missed_set_aside() const {
    const auto found = std::ranges::find_if(cluster.constraints, [](const constraint_record &record) {
        // Equations that merely wait count as in force, so just the dropped and held back ones are
        // checked here.
        return record.equation && !is_in_force(*record.equation) && record.connection->is_d_node() &&
               !record.connection->check_satisfied(CHECK_IN_CLUSTER);
    });
    return found != cluster.constraints.end() ? &*found : nullptr;
}

bool trial_solver::iterate(trial_mode mode) {
    stepper.begin_iteration();
    for (int iteration = 0; iteration < most_iterations && !check_abort(); ++iteration) {
        if (stepper.converged(accuracy::resolution))
            return true;
        if (!take_step()) {
            // Setting an equation aside uses up an iteration too. The members are moved
            // afterwards, so that the smaller system does not start from the place where the
            // larger one got stuck.
            if (!set_dependent_row_aside(mode))
                break;
            stepper.perturb(1.0);
            stepper.merit();
        }
    }
    stepper.merit();
    return stepper.converged(accuracy::resolution);
}

/// False when the iteration is stuck.
bool trial_solver::take_step() {
    stepper.linearise();
    // A contact that is held at the end of its curve leaves the other rows dependent.
    if (!stepper.find_newton_step() && !(stepper.try_fallbacks() && stepper.find_least_squares_step()))
        return false;
    // Happens once in a trial solve, over all its passes; the next step that is cut down this far
    // is tried as it is. The move counts as progress, so no equation is set aside for it.
    if (stepper.bound_step() < least_useful_fraction && !escaped) {
        escaped = true;
        stepper.perturb(1.0);
        stepper.merit();
        return true;
    }
    const auto halve_until_it_pays = [this](double merit) {
        // From a merit of 100 a step must reach 99 or less. The twentieth and last attempt tries
        // the step halved 19 times; if that fails too, the step has been undone and the iteration
        // is stuck.
        for (int attempt = 0; attempt < most_halvings; ++attempt) {
            stepper.apply_step();
            if (stepper.merit() <= sufficient_decrease * merit)
                return true;
            stepper.undo_step();
            stepper.step.scale(0.5);
        }
        return false;
    };
    return stepper.take_step(unbounded_step, halve_until_it_pays) == step_outcome::taken;
}

bool trial_solver::set_dependent_row_aside(trial_mode mode) {
    equation *owner = mode == trial_mode::plain ? nullptr : find_dependent_equation(true).member;
    if (!owner)
        return false;
    owner->first_row = mode == trial_mode::pass_by_pass ? ROWS_DROPPED : ROWS_HELD_BACK;
    // Closes the gap in the numbering. The equation keeps its code, since renumbering resets only
    // equations that have rows.
    renumber_rows(cluster, &equation::has_rows);
    return true;
}

dependent_equation trial_solver::find_dependent_equation(bool widen) const {
    std::vector<bool> flags;
    const rank_result found = find_rank(stepper.jacobian, &flags, {.widen = widen});
    // Ten rows of rank 8 with one extra are deficient by 2, but with `widen` by only 1.
    const int deficiency = cluster.rows - found.rank - (widen ? found.extra : 0);

    if (deficiency <= 0 || are_twins(flags, cluster.rows))
        return {};

    equation *last = last_droppable(flags, deficiency);
    return {last, last ? deficiency : 0};
}

equation *trial_solver::last_droppable(const std::vector<bool> &flags, int deficiency) const {
    // Single rows go first, as they take the least away. Failing these, an equation must have
    // exactly as many rows as are missing, all of them dependent: at a deficiency of 3, one with
    // two rows is never chosen.
    for (const int row_count : {1, deficiency}) {
        equation *last = nullptr;
        cluster.for_each_equation([&](equation &member) {
            if (!member.has_rows() || member.row_count != row_count || member.kept || !member.can_drop())
                return;
            const auto first = flags.begin() + member.first_row;
            if (std::count(first, first + row_count, true) == 0 &&
                (!last || member.first_row > last->first_row))
                last = &member;
        });
        if (last)
            return last;
    }
    return nullptr;
}

} // namespace sketch_solver
