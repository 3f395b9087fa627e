#include "engine/evaluation/node_graph.h"

#include "engine/base/abort_check.h"
#include "engine/base/cyclic_counter.h"
#include "engine/base/evaluation_switches.h"
#include "engine/evaluation/status_snapshot.h"
#include "engine/evaluation/trial_dimensions.h"
#include "engine/graph/d_node.h"
#include "engine/graph/searching_functors.h"
#include "engine/graph/spreading_functors.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/geometry/dimension_kinds.h"
#include "engine/placement/geometry/geometry_moves.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <span>

namespace sketch_solver {
namespace {

/// What has no serial number comes first, in the order of the memory.
std::vector<node *> sorted_by_age(const std::vector<node *> &nodes) {
    // With the keys side by side a comparison need not fetch the nodes.
    std::vector<std::pair<int, node *>> keyed;
    keyed.reserve(nodes.size());
    for (node *member : nodes)
        keyed.emplace_back(member->sort_key(), member);
    std::ranges::sort(keyed);

    std::vector<node *> sorted;
    sorted.reserve(nodes.size() + 1);
    for (const auto &[key, member] : keyed)
        sorted.push_back(member);
    return sorted;
}

/// Two geometries that are nudged alike keep their distance and look tied to each other. So the step is taken
/// from the serial number, which differs across all partitions, and a stride of the golden ratio keeps
/// neighbours apart. It goes by the square, or else an axis numbered halfway between two lines would turn by
/// their mean and still mirror them.
cyclic_counter nudge_step_for(const node &nudged, int round = 0) {
    constexpr int modulus = 100003;
    constexpr std::int64_t stride = 61805;
    const std::int64_t key = (nudged.sort_key() + round) % modulus;
    cyclic_counter counter(modulus);
    const int start = static_cast<int>(key * key % modulus * stride % modulus) + 1;
    // The first round misses what can only move across its nudges, so the others go that way.
    counter.set_start(round > 0 ? modulus + start : start);
    counter.restart();
    return counter;
}

/// Of a member that its cluster solves in part, say in its radius alone, displaces the rest.
void nudge_what_others_solve(const member_record &member, double reach) {
    std::array<double, max_components> increments{};
    const vector2 step =
        nudge_transform(nudge_step_for(*member.node).ratio(), reach, false).motion.translation;
    for (int component = 0; component < member.roles.count; ++component)
        if (member.fixed[component] == component_fix::inactive)
            increments[component] = component % 2 == 0 ? step.x : step.y;
    vector2 pivot = member.vars.reference_point;
    if (std::ranges::any_of(increments, [](double increment) { return increment != 0.0; }))
        shift_freedom(*member.node->shape, pivot, member.vars.angular_scale,
                      std::span(increments).first(member.roles.count));
}

/// What has no plan is not solved, and so can only be moved network by network, and only where nothing holds
/// it.
void nudge_free_groups(const node_list &unresolved, double reach) {
    if (unresolved.empty())
        return;
    held_count_functor held;
    for (g_node *geometry : unresolved.members<g_node>())
        if (!geometry->is_auxiliary_node() && geometry->is_held())
            geometry->visit(held);

    const visit_mark moved;
    transform motion;
    status_transform_functor mover(moved, &motion);
    for (g_node *geometry : unresolved.members<g_node>()) {
        if (geometry->is_auxiliary_node() || held.has_entered(*geometry) || mover.has_entered(*geometry))
            continue;
        motion = nudge_transform(nudge_step_for(*geometry).ratio(), reach).motion;
        geometry->visit(mover);
    }
    mover.clear_marks();
}

} // namespace

bool node_graph::solve_first_stage(evaluation_mode mode) {
    prepare_lists(mode, STAGE_FIRST);
    apply_moves();
    if (is_dragging())
        perturb_drag_targets();
    perturb_start();
    if (!run_node_step(PASS_TRIAL))
        return false;
    is_trial_complete_ = all_done_;
    check_results(STAGE_FIRST);
    return true;
}

/// `stage` tells whether a first stage has run, whose result is to be kept for comparison.
bool node_graph::solve_last_stage(evaluation_mode mode, solve_stage stage) {
    prepare_lists(mode, stage);
    apply_moves();
    if (!run_node_step(PASS_FINAL) || (stage == STAGE_SECOND && !reconcile_stages()))
        return false;
    check_results(STAGE_SECOND);
    // Not before all is solved: what is placed from a marked geometry fails with it.
    for (const g_node *geometry : in_focus<g_node>(resolved_list))
        if (const solved_group_node *group = as_solved_group(*geometry); group && group->repetition)
            group->repetition->mark_repetition();
    return true;
}

/// From a rough drawing the two stages may have ended in different solutions, which would pass for a freedom.
bool node_graph::reconcile_stages() {
    if (!all_done_)
        return true;
    const std::vector<const solved_group_node *> disagreeing =
        clusters_where(&solved_group_node::stages_disagree);
    if (!disagreeing.empty() && !repeat_stages(disagreeing, 1.0))
        return false;
    // At a double root a nudged start may lead to no solution, also in a cluster that was not in doubt before
    // the trial was repeated. And where a freedom ends, what moves along it may go too far for others to
    // follow, which would then seem free themselves: a slider pushes a pin beyond the rim that it runs on.
    // The second time nothing goes far.
    constexpr double slight_reach = 0.1;
    return is_trial_complete_ || !all_done_ ||
           repeat_stages(clusters_where(&solved_group_node::lacks_trial_solution), slight_reach);
}

std::vector<const solved_group_node *> node_graph::clusters_where(cluster_test is_in_doubt) const {
    std::vector<const solved_group_node *> found;
    for (const g_node *geometry : in_focus<g_node>(resolved_list))
        if (const solved_group_node *group = as_solved_group(*geometry); group && (group->*is_in_doubt)())
            found.push_back(group);
    return found;
}

/// Repeats the first stage from the solution of the last. That one follows once more and moves nothing, so
/// that statuses and shared values are its own again.
bool node_graph::repeat_stages(std::span<const solved_group_node *const> in_doubt, double reach) {
    // Where two solutions lie close together, a nudge may be enough to reach the other one again.
    std::vector<const member_record *> isolated;
    for (const solved_group_node *group : in_doubt)
        std::ranges::copy(group->isolated_members(), std::back_inserter(isolated));

    const auto restart_from_solution = [this] {
        sweep_geometry([](g_node &geometry) {
            geometry.set_transform_for_mode(geometry.shape->transform_at(RESULT_MOTION));
            geometry.set_mode_word(LEVEL_EXACT);
            geometry.clear_busy();
        });
        reopen_plan();
    };
    {
        const bool from_start = counts_from_start(current_evaluation_mode());
        const evaluation_mode_scope first_stage(from_start ? MODE_TRIAL_FROM_START : MODE_TRIAL);
        restart_from_solution();
        perturb_start(isolated, reach);
        if (!run_node_step(PASS_TRIAL, false))
            return false;
        is_trial_complete_ = all_done_;
    }
    restart_from_solution();
    return run_node_step(PASS_FINAL, false);
}

/// Readies the plan for a stage, from the transforms that the last one has left.
void node_graph::prepare_lists(evaluation_mode mode, solve_stage stage) {
    set_evaluation_mode(mode);
    note_planned();
    restart_geometry(stage);
    sync_control_points();
    for_each_dimension([stage](d_node &dimension) { dimension.release_after_solve(stage); });
    reopen_plan();
}

/// Takes back what the last stage has said of nodes and connections, and what it did to their links.
void node_graph::reopen_plan() {
    sweep_planned([](g_node &geometry) {
        set_solve_state(geometry, RESOLVED);
        geometry.set_status(RESOLVED);
    });
    for (const node_list *list : connection_lists())
        for (connector *connection : in_focus<connector>(*list))
            connection->clear_failure();
    // Groups and sets hand their status on to their members.
    for (g_node *geometry : in_focus<g_node>(unresolved_list))
        geometry->set_status(geometry->status);
    disable_links();
}

void node_graph::note_planned() {
    if (!planned_.empty())
        return;
    planned_.reserve(static_cast<std::size_t>(resolved_list.count()) + 1);
    for (node *geometry : resolved_list.members())
        planned_.push_back(geometry);
    planned_by_age_ = sorted_by_age(planned_);
    planned_.push_back(nullptr);
    planned_by_age_.push_back(nullptr);
    for (const node_list *list : {&application_d_list, &internal_d_list})
        for (d_node *dimension : list->members<d_node>())
            if (!is_spoke(dimension->type) && dimension->access->help_kind() > 0)
                helped_dimensions_.push_back(dimension);
}

void node_graph::forget_planned() {
    planned_.clear();
    planned_by_age_.clear();
    helped_dimensions_.clear();
}

void node_graph::restart_geometry(solve_stage stage) {
    const evaluation_mode mode = current_evaluation_mode();
    const bool repeats_from_first_start =
        state_ != STATE_NOT_EVALUATED && (mode == MODE_RESULT_FROM_START || mode == MODE_TRIAL_FROM_START) &&
        (kind_ == KIND_EVALUATE || kind_ == KIND_FULL_RE_EVALUATE || kind_ == KIND_FULL_DRAG);
    if (repeats_from_first_start) {
        sweep_geometry([stage](g_node &geometry) { geometry.reset_for_evaluation(stage); });
        return;
    }
    sweep_geometry([stage](g_node &geometry) {
        geometry.reset_saved_transforms_and_level(stage);
        geometry.clear_busy();
    });
    if (is_dragging())
        for_each_geometry([](g_node &geometry) { geometry.reset_report_state(); });
}

/// Groups open their inner connections when they are finished; while nodes are solved these must be closed.
void node_graph::disable_links() {
    for_each_planned([](g_node &geometry) { geometry.disable_links(); });
}

void node_graph::enable_links() {
    for_each_planned([](g_node &geometry) { geometry.enable_links(); });
}

void node_graph::perturb_start(std::span<const member_record *const> isolated, double reach) {
    if (kind_ == KIND_AUTODIMENSION && trial_round_ != far_trial_round)
        reach *= dimension_trial_reach;
    visited_set<g_node> left_alone;
    for (const member_record *member : isolated) {
        left_alone.insert(member->node);
        nudge_what_others_solve(*member, reach);
    }
    for (g_node *geometry : planned_by_age()) {
        if (left_alone.contains(geometry))
            continue;
        cyclic_counter step = nudge_step_for(*geometry, trial_round_);
        geometry->nudge(step, reach);
    }
    for (d_node *dimension : helped_dimensions_)
        if (dimension->state == RESOLVED)
            dimension->access->shift_help(nudge_step_for(*dimension).ratio(), reach * nudge_length());
    nudge_free_groups(unresolved_list, reach);
}

void node_graph::perturb_solve() {
    if (state_ != STATE_EVALUATED || !lacks_first_stage_ || drags_several_as_one())
        return;
    const status_snapshot statuses(*this);
    // Starting from the present place leaves the ways back, which an undo needs, as they are.
    const evaluation_mode_scope present_place(MODE_TRIAL);
    lacks_first_stage_ = !solve_first_stage(MODE_TRIAL);
    for_each_geometry([](g_node &geometry) {
        const solve_geometry &shape = *geometry.shape;
        geometry.set_transform_for_mode(shape.transform_at(TRIAL_MOTION) * shape.transform_at(RESULT_MOTION));
    });
    // The application has derived its curves from the trial, and is to have them as they are drawn.
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    const scoped_value handed_over(current_mode_record().saved_mode, MODE_DRAWN);
    regenerate_dependent_curves();
}

bool node_graph::run_node_step(solving_pass pass, bool may_follow) {
    all_done_ = true;
    for (g_node *geometry : in_focus<g_node>(resolved_list)) {
        if (pass == PASS_CHANGED_ONLY && !geometry->is_scale_dependent()) {
            geometry->discard_solution();
            geometry->mark_under_defined();
        } else if (check_abort()) {
            break;
        } else if (!node_step(*geometry, pass, may_follow)) {
            all_done_ = false;
        }
    }
    return !check_abort();
}

bool node_graph::node_step(g_node &geometry, solving_pass pass, bool may_follow) {
    // What is dragged keeps the motion that it was given; all else takes over that of its neighbours first.
    const bool mode_follows = may_follow && !(geometry.state_flags & G_IN_LOOSE_RING) &&
                              solve_mode_ != GRX_MINIMUM_MOVE_SOLVE &&
                              (solve_mode_ != GRX_WEIGHTED_STANDARD_SOLVE || switches.weighted_record);
    const bool placed =
        geometry.finish_solution({.report = pass != PASS_TRIAL,
                                  .follow = mode_follows && geometry.record_code() == DRAG_RECORD_NONE,
                                  .refresh = pass == PASS_SCAN});
    if (geometry.status != UNRESOLVED && writes_trial(current_evaluation_mode()))
        geometry.state_flags |= G_DIAGNOSE;
    if (!placed && pass != PASS_TRIAL && !check_abort())
        geometry.spread_failure();
    return placed;
}

/// Ends a pass in which the nodes that a change moves have marked themselves. Where it did not get through,
/// every node has to be solved.
void node_graph::conclude_scan() {
    // A control point changes its curve also where no row of their cluster measures it.
    for (const g_node *curve : dependent_curves())
        if (std::ranges::any_of(defining_nodes_of(*curve), &g_node::is_scale_dependent))
            set_step_again();
    const bool is_certain = all_done_ && step_state_ != STEP_AGAIN;
    if (!is_certain)
        set_changed_flags(true);
    step_state_ = all_done_ || step_state_ == STEP_AGAIN ? STEP_DONE : STEP_INCOMPLETE;
}

bool node_graph::step_changed_nodes() {
    if (!run_node_step(PASS_CHANGED_ONLY))
        return false;
    // Now that the sketch solves again, a scan can succeed too.
    if (all_done_ && step_state_ == STEP_INCOMPLETE)
        step_state_ = STEP_NONE;
    return true;
}

void node_graph::set_changed_flags(bool changed) {
    for_each_node(resolved_list, [changed](g_node &geometry) {
        if (changed)
            geometry.state_flags |= G_SCALE_DEPENDENT;
        else
            geometry.state_flags &= ~unsigned{G_SCALE_DEPENDENT};
    });
}

} // namespace sketch_solver
