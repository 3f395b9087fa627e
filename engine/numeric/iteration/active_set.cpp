/*
 * Rebuilds the rows behind the regular ones whenever the state of the inequalities is examined.
 * Equations move between cluster.equations and cluster.inactive as their bounds are violated or
 * satisfied, and row numbers are handed out anew in the order of the inequalities. The prepass
 * first iterates on a part of the equations with the same update between its steps, then sets up
 * the full system and updates once more. Since the numbering changes, residuals belong to the rows
 * of the update before them.
 */
#include "engine/numeric/iteration/active_set.h"

#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/inequality_entry.h"

namespace sketch_solver {
namespace {

constexpr int prepass_iterations = 20;
constexpr int prepass_halvings = 10;

} // namespace

active_set::active_set(cluster_stepper &cluster_steps) : stepper(cluster_steps), cluster(stepper.cluster) {}

// This also holds while a satisfied inequality's equation keeps its rows because it is not yet
// fulfilled.
bool active_set::any_active() const { return cluster.rows != cluster.regular_rows; }

void active_set::append_rows(equation &bounded) {
    cluster.append_rows(bounded);
    bounded.append_to(cluster.equations);
}

void active_set::activate(inequality_entry &entry, equation *bounded) {
    if (bounded)
        append_rows(*bounded);
    // The row of the inequality comes after those of its equation: with six regular rows and a
    // bounded equation of one row, they are rows 6 and 7.
    entry.activate(cluster.rows++);
}

/// Answers whether the bounded equation has left the system.
bool active_set::deactivate(inequality_entry &entry, equation *bounded, bool initial) {
    entry.deactivate();
    // An equation that already waits among the inactive ones has nothing to leave.
    if (!bounded || bounded->owner() != &cluster.equations)
        return false;
    // The residuals are looked up under the row numbers of the previous round, so this test must
    // come before append_rows. With `initial` there are no residuals to go by, and the equation
    // leaves untested.
    if (!initial && bounded->has_rows() &&
        !bounded->is_satisfied(stepper.residuals, stepper.linear_tolerance, stepper.angular_tolerance)) {
        append_rows(*bounded);
        return false;
    }
    bounded->first_row = ROWS_NONE;
    bounded->move_to_list(&cluster.inactive);
    return true;
}

active_set_change active_set::update_active_set(bool initial) {
    bool changed = false;
    bool oscillating = false;
    // Rows behind the regular ones are given up here and numbered afresh below, even if nothing
    // changes.
    cluster.rows = cluster.regular_rows;
    for (inequality_entry *entry : cluster.inequalities.members<inequality_entry>()) {
        equation *bounded = entry->bounded_equation();
        // While its equation is out of the system the variable does not follow the geometry, so it
        // is measured before the bound is tested.
        if (bounded && bounded->owner() == &cluster.inactive)
            entry->measure_variable();

        const bool violated = entry->is_violated();
        changed |= entry->note_state(violated);
        oscillating |= entry->is_oscillating();
        if (violated) {
            // This has to be asked before activate hands out the rows.
            changed |= bounded && !bounded->has_rows();
            activate(*entry, bounded);
        } else {
            // The compound assignment does not short-circuit, so deactivate runs even when a
            // change has already been noted.
            changed |= deactivate(*entry, bounded, initial);
        }
    }
    // Surplus rows take precedence over oscillation. The rows stay numbered as they are, and the
    // caller has to deal with the system.
    if (cluster.rows > cluster.unknowns)
        return active_set_change::too_many_rows;
    if (oscillating)
        return active_set_change::oscillating;
    return changed ? active_set_change::changed : active_set_change::none;
}

bool active_set::activate_oscillating(bool allow_partial) {
    for (inequality_entry *entry : cluster.inequalities.members<inequality_entry>()) {
        if (entry->is_active() || !entry->is_oscillating())
            continue;
        equation *bounded = entry->bounded_equation();
        // An equation still in the system got its rows in the last update; passing null keeps it
        // from being given a second set.
        const bool rejoins = bounded && bounded->owner() == &cluster.inactive;
        if (rejoins)
            entry->measure_variable();
        activate(*entry, rejoins ? bounded : nullptr);
    }
    if (rank_deficient(allow_partial))
        return true;
    // The inequalities are forced only after the rank has proved sufficient; on the early return
    // they are left unforced.
    for (inequality_entry *entry : cluster.inequalities.members<inequality_entry>())
        entry->forced |= entry->is_oscillating();
    return false;
}

bool active_set::rank_deficient(bool allow_partial) {
    if (cluster.rows == 0)
        return false;
    // Independent rows have a rank equal to their number; seven rows of rank 6 contain one that
    // depends on the others.
    const bool deficient = stepper.rank_test(&cluster.row_flags).rank != cluster.rows;
    if (deficient && allow_partial)
        cluster.mark_partial(true);
    return deficient;
}

prepass_result active_set::prepass() {
    // For the first stage only equations that take part get rows. The others stay in the list
    // without any.
    cluster.rows = 0;
    for (equation *member : cluster.equations.members<equation>()) {
        member->first_row = ROWS_NONE;
        if (member->role_in_prepass() == prepass_role::takes_part)
            cluster.append_rows(*member);
    }
    cluster.regular_rows = cluster.rows;

    std::optional<prepass_result> result;
    if (update_active_set(false) != active_set_change::too_many_rows) {
        stepper.begin_iteration();
        for (int iteration = 0; iteration < prepass_iterations && !result; ++iteration)
            result = prepass_step();
    }

    // The equations that waited join now; those of bounded values are brought back by their inequalities.
    cluster.rows = 0;
    for (equation *member : cluster.equations.members<equation>()) {
        if (member->role_in_prepass() == prepass_role::set_aside) {
            member->first_row = ROWS_NONE;
            member->move_to_list(&cluster.inactive);
        } else {
            cluster.append_rows(*member);
        }
    }
    cluster.regular_rows = cluster.rows;
    if (update_active_set(true) == active_set_change::too_many_rows)
        iterate_without_bounds();
    // Without rows beyond the regular ones the outcome of the iteration does not matter. Undecided
    // stands for a pass that used up its iterations or had too many rows to begin.
    return any_active() ? result.value_or(prepass_result::undecided) : prepass_result::no_bound_active;
}

/// Where the equations leave no choice, the bounds can only hold or fail at their solution.
void active_set::iterate_without_bounds() {
    // The bounds are all taken out first and, unlike in prepass_step, not looked at again until
    // the iteration has ended.
    cluster.rows = cluster.regular_rows;
    for (inequality_entry *entry : cluster.inequalities.members<inequality_entry>())
        deactivate(*entry, entry->bounded_equation(), true);
    stepper.begin_iteration();
    const auto backtrack = [this](double merit) { return stepper.backtrack(merit, prepass_halvings); };
    for (int iteration = 0; iteration < prepass_iterations && !stepper.converged(accuracy::rounding);
         ++iteration) {
        stepper.linearise();
        if (!stepper.find_newton_step() || stepper.take_step({}, backtrack) == step_outcome::refused)
            break;
    }
    update_active_set(true);
}

/// Answers a result when the pass is over.
std::optional<prepass_result> active_set::prepass_step() {
    switch (update_active_set(false)) {
    case active_set_change::none:
        break;
    case active_set_change::changed:
        if (!any_active())
            return prepass_result::no_bound_active;
        // The value is not used; the call brings the residuals up to date with the changed rows
        // before they are linearised.
        stepper.merit();
        break;
    case active_set_change::too_many_rows:
    case active_set_change::oscillating:
        return prepass_result::failed;
    }

    stepper.linearise();
    const auto backtrack = [this](double merit) { return stepper.backtrack(merit, prepass_halvings); };
    if (!stepper.find_newton_step() || stepper.take_step({}, backtrack) == step_outcome::refused)
        return prepass_result::failed;
    return std::nullopt;
}

} // namespace sketch_solver
