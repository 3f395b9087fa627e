#include "engine/base/abort_check.h"
#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/analysis/over_definition.h"
#include "engine/numeric/analysis/redundancy_analysis.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/cluster_builder.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/cluster/rigid_motion_slack.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/free_motion.h"
#include "engine/numeric/iteration/solution_search.h"
#include "engine/numeric/iteration/start_values.h"
#include "engine/numeric/variables/drag_holds.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace sketch_solver {
namespace {

/// A dependent curve goes where it is derived to: it can neither be held nor be given a direction.
bool has_unsolvable_dependence(const numeric_cluster &cluster) {
    const g_node *checked = nullptr;
    for (const constraint_record &record : cluster.constraints) {
        const g_node *curve = dependence_first_node(*record.connection);
        if (!curve || curve == std::exchange(checked, curve))
            continue;
        if (curve->is_plainly_fixed_or_frozen() || curve->containing_set())
            return true;
        for (const link_end *end : curve->links.enabled())
            if (end->connection()->is_angular_d_node())
                return true;
    }
    return false;
}

/// Geometry that is held at its target could not stop at a bound. The drag pulls it instead.
bool is_dragged_against_bounds(const numeric_cluster &cluster) {
    const auto is_pull = [](const constraint_record &record) {
        return record.connection->is_d_node() && record.connection->as_d_node()->always_satisfied();
    };
    const auto is_dragged = [](const member_record &record) {
        return record.node->record_code() != DRAG_RECORD_NONE;
    };
    return cluster.is_bounded() && std::ranges::none_of(cluster.constraints, is_pull) &&
           std::ranges::any_of(cluster.referred, is_dragged);
}

/// Whether the cluster is nothing for the numeric solver, whatever its equations would say.
bool reject(const numeric_cluster &cluster) {
    const auto is_unresolvable = [](const member_record &record) {
        const set_node *set = as_set(record.node);
        return record.node->status == NOT_RESOLVABLE ||
               (!record.node->is_offset() && has_held_offset(*record.node)) ||
               (set && !set->can_join_cluster());
    };
    const auto is_contradictory = [](const constraint_record &record) {
        return record.connection->is_d_node() && record.connection->state == NOT_RESOLVABLE;
    };
    return cluster.members.empty() || is_dragged_against_bounds(cluster) ||
           std::ranges::any_of(cluster.members, is_unresolvable) || has_unsolvable_dependence(cluster) ||
           std::ranges::any_of(cluster.constraints, is_contradictory);
}

bool only_angular(const numeric_cluster &cluster) {
    return std::ranges::all_of(cluster.constraints, [](const constraint_record &record) {
        const d_node *dimension = record.connection->as_d_node();
        return dimension && (dimension->is_angular_type() || dimension->is_identity_link());
    });
}

/// Whether the directions at the first computed constraint are tied in a ring.
bool computed_cycle(const numeric_cluster &cluster) {
    const auto computed = std::ranges::find_if(cluster.constraints, [](const constraint_record &record) {
        return record.connection->computes_value();
    });
    if (computed == cluster.constraints.end())
        return false;

    visited_set<g_node> entered;
    ptr_stack<link_end> arrivals;
    arrivals.push(computed->connection->first_end);
    while (const link_end *arrival = arrivals.pop()) {
        if (!entered.insert(arrival->owner_node()))
            return true;
        for (const link_end *end : arrival->owner_node()->links.enabled())
            if (end != arrival && end->dimension()->has_aspect(ASPECT_DIRECTION))
                arrivals.push(end->partner_end());
    }
    return false;
}

/// A shared value that comes from outside the cluster is measured only when the plan is carried out. Until
/// then it is taken from where it may come from: with no value, the analysis would pull the ends of its
/// distances together, and with their own it would find what holds them there implied.
void guess_outside_values(const numeric_cluster &cluster) {
    visited_set<g_node> guessed;
    for (const constraint_record &record : cluster.constraints)
        if (const d_node *dimension = record.connection->as_d_node();
            dimension && dimension->is_shared_distance())
            if (value_node *shared = dimension->value_node();
                !cluster.has_member(shared) && guessed.insert(shared)) {
                const d_node *giver = shared->outside_connection(cluster);
                const bool is_known = !giver || status_is_resolved(shared->status);
                shared->value =
                    (is_known ? shared->measure_value() : giver->measure(false)).value_or(shared->value);
            }
}

/// Judges the equations of a cluster by their number and their rank.
class system_analysis {
public:
    system_analysis(numeric_cluster &built_cluster, analysis_options wanted)
        : cluster(built_cluster), stepper(cluster), options(wanted) {}

    analysis_result run(bool ratio_wanted) {
        const analysis_result judged = judge(ratio_wanted);
        if (!is_in_drag(cluster) || judged == analysis_result::partial)
            return judged;
        if (judged == analysis_result::refused) {
            if (cluster.pass == cluster_pass::thorough)
                for (const g_node *shifted : redundancy_analysis(stepper).held_in_vain())
                    shifted->drag->role = DRAG_TIE_IN_VAIN;
            return judged;
        }
        return cluster.redundant_freedoms() > 0 && redundancy_analysis(stepper).implies_drag_hold()
                   ? analysis_result::refused
                   : judged;
    }

    double ratio = 0.0;
    int implied_freedoms = 0;

private:
    analysis_result judge(bool ratio_wanted) {
        if (cluster.unknowns == 0)
            return analysis_result::refused;
        if (cluster.rows == 0)
            return only_angular(cluster) ? analysis_result::refused : analysis_result::accepted;
        if (is_refused_by_counting())
            return analysis_result::refused;

        // An earlier analysis may have left its last trial in the shared values.
        cluster.begin_stage_members();
        if (options.accepts >= leniency::dependent_relations)
            return all_hold_together() ? analysis_result::accepted : analysis_result::refused;
        // A drawing is full of special positions; the rank that matters is the one next to them.
        start_values drawn;
        drawn.save(cluster);
        stepper.perturb(1.0);
        if (options.accepts == leniency::repetition)
            return redundancy_analysis(stepper).drops_repetition() ? analysis_result::accepted
                                                                   : analysis_result::refused;
        if (!ratio_wanted && redundancy_analysis(stepper).finds_nothing_redundant())
            return floats_without_slack() ? analysis_result::refused : analysis_result::accepted;
        const bool eliminates_first =
            !ratio_wanted && (!can_afford_singular_values(stepper.jacobian) || is_dragged_despite_surplus());
        if (eliminates_first) {
            if (const auto verdict = redundancy_analysis(stepper).classify_by_elimination(drawn))
                return result_of(*verdict);
            // A drag has to begin at once, and may still let go of something.
            if (is_dragged_despite_surplus())
                return analysis_result::refused;
        }
        // Surplus rows are dependent without a test.
        const rank_result found = cluster.rows > cluster.unknowns
                                      ? rank_result()
                                      : stepper.rank_test(nullptr, {.loose = cluster.near_circular_ellipse});
        if (found.rank + found.extra != cluster.rows) {
            // What passes in a large cluster must pass in a small one.
            if (!ratio_wanted && !eliminates_first &&
                redundancy_analysis(stepper).is_sound_without_implied_constraints(drawn))
                return analysis_result::accepted;
            return result_of(redundancy_analysis(stepper).classify_redundancy());
        }
        if (floats_without_slack())
            return analysis_result::refused;
        ratio = found.ratio;
        return analysis_result::accepted;
    }

    bool all_hold_together() {
        if (!has_converged(solve_dependent_rows(stepper)))
            return false;
        if (options.accepts == leniency::dependent_relations &&
            !redundancy_analysis(stepper).has_independent_values())
            return false;
        cluster.has_dependent_rows = true;
        // A drag keeps the count of freedoms of the evaluation before it.
        if (!is_in_drag(cluster))
            implied_freedoms = count_implied_freedoms();
        return true;
    }

    /// At a mere double root, all rows take the freedoms that were counted for them. Of surplus rows none
    /// can.
    int count_implied_freedoms() {
        const int surplus_rows = std::max(cluster.rows - cluster.unknowns, 0);
        const int dependent_rows = cluster.rows - stepper.rank_test().rank;
        return move_along_freedoms(stepper) ? dependent_rows : surplus_rows;
    }

    bool floats_without_slack() const {
        return cluster.fixed_code_count == 0 && cluster.has_real_geometry &&
               !equations_name_geometry(cluster) && slack_test(cluster);
    }

    /// A drag asks for a diagnosis only after it has let go, and implied constraints must not be why it does.
    bool is_dragged_despite_surplus() const {
        return cluster.pass == cluster_pass::thorough && cluster.rows > cluster.unknowns &&
               is_in_drag(cluster);
    }

    bool is_refused_by_counting() const {
        // Whether dependent rows hold together is found by solving them, however many there are.
        if (options.accepts >= leniency::dependent_relations)
            return has_computed_cycle();
        const bool has_surplus_rows = cluster.rows > cluster.unknowns;
        if (has_surplus_rows && !options.allow_partial && !options.tries_surplus &&
            options.accepts != leniency::repetition && !is_dragged_despite_surplus())
            return true;
        if (options.analyse_overdefined)
            return false;
        if (!cluster.requires_numeric() &&
            ((has_surplus_rows && !is_dragged_despite_surplus()) || floats_without_slack()))
            return true;
        return has_computed_cycle();
    }

    bool has_computed_cycle() const { return cluster.pass == cluster_pass::quick && computed_cycle(cluster); }

    analysis_result result_of(redundancy_verdict verdict) {
        switch (verdict) {
        case redundancy_verdict::conflicting:
            return options.allow_partial && options.analyse_overdefined && keep_partial()
                       ? analysis_result::partial
                       : analysis_result::refused;
        case redundancy_verdict::consistent:
            ratio = stepper.rank_test().ratio;
            return analysis_result::accepted;
        case redundancy_verdict::consistent_without_ratio:
            return analysis_result::accepted;
        case redundancy_verdict::refused:
            break;
        }
        return analysis_result::refused;
    }

    /// Finds the rows that are to blame, and answers whether any of the cluster is not.
    bool keep_partial() {
        std::vector<bool> &row_flags = cluster.row_flags;
        stepper.rank_test(&row_flags);
        const auto independent = std::count(row_flags.begin(), row_flags.begin() + cluster.rows, true);
        if (independent == 0 || independent == cluster.rows)
            return false;

        // A row's share in a dependency can vanish by chance at one place, but hardly at two.
        std::vector<bool> nearby_flags;
        stepper.perturb(0.1);
        stepper.rank_test(&nearby_flags);

        // The statuses serve as scratch marks here. The flags remain, for the group node to mark from.
        cluster.set_status(NOT_CHANGED);
        mark_dependent_rows(cluster, row_flags);
        mark_dependent_rows(cluster, nearby_flags);
        spread_over_defined(cluster);
        flag_rows_of_over_defined_constraints();
        const bool has_sound_part = is_anything_unchanged();
        cluster.set_status(UNRESOLVED);
        return has_sound_part;
    }

    void flag_rows_of_over_defined_constraints() {
        for (const constraint_record &record : cluster.constraints) {
            const equation *rows =
                (record.alias != 0 ? cluster.constraints[record.alias - 1] : record).equation;
            if (record.connection->state == OVER_DEF && rows && rows->has_rows() && rows->row_count > 0)
                cluster.row_flags[rows->first_row] = false;
        }
    }

    bool is_anything_unchanged() const {
        return std::ranges::any_of(
                   cluster.members,
                   [](const member_record &record) { return record.node->status == NOT_CHANGED; }) ||
               std::ranges::any_of(cluster.constraints, [](const constraint_record &record) {
                   return record.connection->state == NOT_CHANGED;
               });
    }

    numeric_cluster &cluster;
    cluster_stepper stepper;
    const analysis_options options;
};

} // namespace

bool numeric_cluster::blames_values() {
    if (row_flags.empty())
        return false;
    bool any = false;
    for_each_equation([&](const equation &member) {
        if (!member.has_rows() || member.is_redundancy_candidate())
            return;
        const auto first = row_flags.begin() + member.first_row;
        any |= std::count(first, first + member.row_count, false) > 0;
    });
    return any;
}

analysis_result numeric_cluster::solve(double *ratio, analysis_options options) {
    gather();
    filter_members();
    if (reject(*this) || check_abort())
        return analysis_result::refused;
    analysing = true;
    detect_drag();
    set_scale();
    order_members();

    analysis_result result = analysis_result::refused;
    if ((options.analyse_unsolved || requires_numeric()) &&
        cluster_builder(*this).build_equations(options.analyse_overdefined)) {
        guess_outside_values(*this);
        system_analysis analysis(*this, options);
        result = analysis.run(ratio != nullptr);
        if (ratio && result == analysis_result::accepted)
            *ratio = analysis.ratio;
        implied_freedoms = analysis.implied_freedoms;
    }

    // The equations stay: a partial cluster marks its constraints through them at every evaluation.
    for (const member_record &record : members)
        record.node->reset_current_transform(false);
    regenerate_curves();
    for_each_equation([this](const equation &member) { implied_freedoms += member.implied_freedoms(); });
    release_records();
    trim_storage();
    return result;
}

} // namespace sketch_solver
