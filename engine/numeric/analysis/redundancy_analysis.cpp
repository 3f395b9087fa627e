#include "engine/numeric/analysis/redundancy_analysis.h"

#include "engine/base/abort_check.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/cluster/rigid_motion_slack.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/start_values.h"
#include "engine/numeric/variables/drag_holds.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>
#include <utility>
#include <vector>

namespace sketch_solver {
namespace {

/// Each implied constraint costs a trial solve of the whole cluster. Beyond this product of dependent rows
/// and unknowns they are not tried, and count as a surplus.
constexpr double most_trial_work = 2e5;

/// Far beyond the resolutions, yet small beside the single parts of a large cluster.
constexpr double slight_perturbation = 0.1;

/// A constraint that is only proposed must not be accepted for being implied.
bool is_autoconstraining(const numeric_cluster &cluster) {
    const graph_contents *graph = cluster.origin->top_owner();
    return graph && graph->kind() == KIND_AUTOCONSTRAIN;
}

std::vector<equation *> dropped_equations(numeric_cluster &cluster) {
    std::vector<equation *> dropped;
    cluster.for_each_equation([&dropped](equation &member) {
        if (is_dropped(member))
            dropped.push_back(&member);
    });
    return dropped;
}

} // namespace

redundancy_analysis::redundancy_analysis(cluster_stepper &cluster_steps)
    : stepper(cluster_steps), cluster(stepper.cluster), trials(stepper) {}

// Some dependencies show only where the logical constraints hold, and hold well enough for rounding errors to
// be all that is left of a dependent row.
bool redundancy_analysis::finds_nothing_redundant() {
    if (!stepper.has_independent_rows())
        return false;
    bool has_logic = false;
    cluster.for_each_equation([&](const equation &member) { has_logic |= member.is_redundancy_candidate(); });
    if (!has_logic)
        return true;

    start_values start;
    start.save(cluster);
    const bool logic_holds = solve_logical_constraints() && trials.polish();
    renumber_rows(cluster, any_equation);
    if (logic_holds && stepper.has_independent_rows())
        return true;
    start.restore(cluster);
    return false;
}

redundancy_verdict redundancy_analysis::classify_redundancy() {
    // When the logical constraints are independent where they hold, the rank of all rows there decides.
    const bool logic_holds = solve_logical_constraints();
    if (logic_holds) {
        const rank_result logic = stepper.rank_test();
        if (logic.extra == 0 && logic.rank == cluster.rows)
            return all_rows_independent() || independent_at_another_place() ? redundancy_verdict::consistent
                                                                            : redundancy_verdict::conflicting;
    }

    renumber_rows(cluster, any_equation);
    if (is_autoconstraining(cluster))
        return redundancy_verdict::conflicting;
    if (cluster.pass == cluster_pass::thorough) {
        const double dependent_rows = cluster.rows - stepper.rank_test().rank;
        return dependent_rows * cluster.unknowns <= most_trial_work ? classify_thoroughly()
                                                                    : redundancy_verdict::conflicting;
    }
    return logic_holds && stepper.rank_test().rank == cluster.rows
               ? redundancy_verdict::consistent_without_ratio
               : redundancy_verdict::conflicting;
}

// Elimination sees a dependency only where the logical constraints hold to the rounding level.
std::optional<redundancy_verdict> redundancy_analysis::classify_by_elimination(const start_values &drawn) {
    const auto judge_dimensions = [this] {
        renumber_rows(cluster, is_in_force);
        return cluster.rows <= cluster.unknowns && stepper.rank_test().rank == cluster.rows
                   ? redundancy_verdict::consistent
                   : redundancy_verdict::conflicting;
    };
    start_values perturbed;
    perturbed.save(cluster);
    const bool may_drop = cluster.pass == cluster_pass::thorough && !is_autoconstraining(cluster);
    // Small parts may have been shaken to other sides, on which the constraints do not imply each other.
    const bool is_independent =
        solve_logical_constraints() && trials.polish() && stepper.has_independent_rows();
    if (is_independent) {
        if (judge_dimensions() == redundancy_verdict::consistent)
            return redundancy_verdict::consistent;
        renumber_rows(cluster, &equation::is_redundancy_candidate);
    }

    // Most drawings hold their logical constraints already, which saves the dearest part.
    drawn.restore(cluster);
    if (may_drop && drop_all_implied_constraints())
        return judge_dimensions();
    restore_dropped();
    perturbed.restore(cluster);
    renumber_rows(cluster, any_equation);
    return may_drop && !is_independent ? std::nullopt : std::optional(redundancy_verdict::conflicting);
}

bool redundancy_analysis::is_sound_without_implied_constraints(const start_values &drawn) {
    if (cluster.pass != cluster_pass::thorough)
        return false;
    start_values perturbed;
    perturbed.save(cluster);
    if (classify_by_elimination(drawn) == redundancy_verdict::consistent)
        return true;
    restore_dropped();
    perturbed.restore(cluster);
    renumber_rows(cluster, any_equation);
    return false;
}

bool redundancy_analysis::implies_drag_hold() {
    const std::vector<equation *> dropped = dropped_equations(cluster);
    renumber_rows(cluster, any_equation);
    std::vector<bool> is_hold(cluster.rows);
    for (const constraint_record &record : cluster.constraints)
        if (record.equation && record.equation->has_rows() && is_moving_drag_hold(*record.connection))
            std::fill_n(is_hold.begin() + record.equation->first_row, record.equation->row_count, true);
    stepper.fill_jacobian();
    const std::vector<bool> surplus = find_surplus_rows(stepper.jacobian, is_hold);

    for (equation *member : dropped)
        member->first_row = ROWS_DROPPED;
    renumber_rows(cluster, is_in_force);
    return std::ranges::any_of(std::views::iota(0, static_cast<int>(surplus.size())),
                               [&](int row) { return is_hold[row] && surplus[row]; });
}

std::vector<g_node *> redundancy_analysis::held_in_vain() {
    std::vector<std::pair<equation *, g_node *>> kept;
    std::unordered_set<const equation *> holds;
    for (const constraint_record &record : cluster.constraints) {
        const d_node *dimension = record.connection->as_d_node();
        if (g_node *geometry = kept_from_turning(*record.connection); geometry && record.equation)
            kept.push_back({record.equation, geometry});
        if (is_drag_hold(*record.connection) || (dimension && dimension->always_satisfied()))
            holds.insert(record.equation);
    }
    if (kept.empty())
        return {};

    // A direction may follow from distances, but only where these hold.
    restore_dropped();
    renumber_rows(cluster, [&holds](const equation &member) { return !holds.contains(&member); });
    if (!settle_dependent_rows(stepper))
        return {};
    std::vector<bool> can_go(cluster.rows);
    for (const auto &[hold, geometry] : kept)
        cluster.append_rows(*hold);
    can_go.resize(cluster.rows, true);
    stepper.fill_jacobian();
    const std::vector<bool> surplus = find_surplus_rows(stepper.jacobian, can_go);
    std::vector<g_node *> found;
    for (const auto &[hold, geometry] : kept)
        if (surplus[hold->first_row])
            found.push_back(geometry);
    return found;
}

/// What `drop_implied_constraints` does, with one proof for all: a large drawing that has one implied
/// constraint may have hundreds. The logical constraints must be those that have rows. Answers whether they
/// are independent now.
bool redundancy_analysis::drop_all_implied_constraints() {
    if (!settle_dependent_rows(stepper))
        return false;
    std::vector<bool> flags;
    stepper.rank_test(&flags);
    return !are_twins(flags, cluster.rows) && drop_surplus_rows(false);
}

bool redundancy_analysis::drops_repetition() {
    if (!settle_dependent_rows(stepper))
        return false;
    stepper.fill_jacobian();
    return drop_surplus_rows(true);
}

/// Each value then adds to what the logical constraints say.
bool redundancy_analysis::has_independent_values() {
    const int all_rows = cluster.rows, rank = stepper.rank_test().rank;
    renumber_rows(cluster, &equation::is_redundancy_candidate);
    const int relations = cluster.rows, rank_of_relations = stepper.rank_test().rank;
    renumber_rows(cluster, any_equation);
    return rank - rank_of_relations == all_rows - relations;
}

/// Drops rows until those of the last Jacobian no longer depend on each other, and proves that what has gone
/// follows from the rest.
bool redundancy_analysis::drop_surplus_rows(bool with_values) {
    std::vector<bool> can_go(cluster.rows);
    const auto can_be_dropped = [with_values](const equation &member) {
        return member.has_rows() && member.row_count == 1 &&
               (member.can_drop() || (with_values && !member.is_redundancy_candidate()));
    };
    cluster.for_each_equation([&](const equation &member) {
        if (can_be_dropped(member))
            can_go[member.first_row] = true;
    });
    const std::vector<bool> surplus = find_surplus_rows(stepper.jacobian, can_go);
    // Bisectors that were made for MIDPOINTs hang on their symmetries, so one of these goes only where
    // nothing else can: others then tell where its bisector lies.
    cluster.for_each_equation([&](equation &member) {
        if (member.has_rows() && surplus[member.first_row] &&
            (can_be_dropped(member) || member.kind() == equation_kind::symmetry_spoke))
            member.drop(true);
    });
    renumber_rows(cluster, &equation::has_rows);
    stepper.perturb(slight_perturbation);
    return trials.solve(trial_mode::plain) && trials.polish() && !trials.missed_set_aside() &&
           stepper.has_independent_rows();
}

void redundancy_analysis::restore_dropped() {
    for (equation *member : dropped_equations(cluster)) {
        member->drop(false);
        cluster.append_rows(*member);
    }
}

bool redundancy_analysis::solve_logical_constraints() {
    renumber_rows(cluster, &equation::is_redundancy_candidate);
    return trials.solve(trial_mode::plain);
}

bool redundancy_analysis::all_rows_independent() {
    renumber_rows(cluster, any_equation);
    if (cluster.rows > cluster.unknowns)
        return false;
    const rank_result all = stepper.rank_test();
    return all.rank + all.extra == cluster.rows || (all.rank == cluster.rows && !over_determined());
}

/// The perturbation may have hit a singular place by chance. A true surplus shows everywhere.
bool redundancy_analysis::independent_at_another_place() {
    if (over_determined())
        return false;
    stepper.perturb(-0.5);
    const bool logic_holds = solve_logical_constraints();
    return all_rows_independent() && logic_holds;
}

redundancy_verdict redundancy_analysis::classify_thoroughly() {
    renumber_rows(cluster, [](const equation &) { return false; });
    if (!trials.solve(trial_mode::pass_by_pass)) {
        renumber_rows(cluster, any_equation);
        return over_determined() ? redundancy_verdict::conflicting : redundancy_verdict::refused;
    }

    // All logical constraints hold now, so their dependencies show in the rank.
    cluster.for_each_equation([](equation &member) { member.kept = false; });
    give_rows(cluster, is_dropped);
    const bool dropped = drop_implied_constraints();

    // The dimensions join: each must add to the rank.
    const int logic_deficiency = cluster.rows - stepper.rank_test().rank;
    renumber_rows(cluster, is_in_force);
    const int deficiency = cluster.rows - stepper.rank_test().rank;
    if (dropped)
        return deficiency == 0 ? redundancy_verdict::consistent : redundancy_verdict::conflicting;
    if (over_determined())
        return redundancy_verdict::conflicting;
    return deficiency == logic_deficiency || independent_where_all_hold()
               ? redundancy_verdict::consistent_without_ratio
               : redundancy_verdict::refused;
}

/// The logical constraints may hold on several branches, of which only the dimensions choose one.
bool redundancy_analysis::independent_where_all_hold() {
    stepper.perturb(1.0);
    return settle_dependent_rows(stepper) && stepper.has_independent_rows();
}

/// Takes one dependent constraint after the other out of force, and proves each time that the rest implies
/// it: it must hold again when the rest has been solved from another start. Answers whether any has gone for
/// good.
bool redundancy_analysis::drop_implied_constraints() {
    bool dropped = false;
    while (!check_abort()) {
        stepper.fill_jacobian();
        const dependent_equation found = trials.find_dependent_equation(false);
        if (!found.member)
            return dropped;
        found.member->drop(true);
        renumber_rows(cluster, &equation::has_rows);

        stepper.perturb(1.0);
        dropped = trials.solve(trial_mode::after_drop);
        give_rows(cluster, is_held_back);
        if (!dropped)
            restore_dropped();
        if (!dropped || found.deficiency == 1)
            return dropped;
    }
    return false;
}

bool redundancy_analysis::over_determined() const {
    const bool floats = cluster.fixed_code_count == cluster.fixed_radius_count;
    return cluster.rows > cluster.unknowns || (floats && slack_test(cluster));
}

} // namespace sketch_solver
