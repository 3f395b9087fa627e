#include "engine/evaluation/node_graph.h"

#include "engine/base/abort_check.h"
#include "engine/evaluation/drag_targets.h"
#include "engine/evaluation/level_cycle.h"
#include "engine/evaluation/motion_history.h"
#include "engine/nodes/drag/drag_ties.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/placement/geometry/geometry_moves.h"

#include <algorithm>
#include <ranges>

namespace sketch_solver {
namespace {

/// After two steps that have left a node alone, all copies of its status and of its motion agree, so that an
/// undo finds it as if it had taken part in the later ones.
constexpr int steps_before_narrowing = 2;

bool has_followed(const listed_geometry &entry, drag_request request) {
    return !is_unsolved(entry) && (request != GRX_DRAG_SPECIFIC || has_reached_target(entry));
}

/// The older entries name no drag types: a circle that is given a radius takes it.
std::vector<listed_geometry> with_implied_types(listed_geometries listed) {
    std::vector<listed_geometry> typed(listed.begin(), listed.end());
    for (listed_geometry &entry : typed) {
        if (entry.geometry->is_circle_kind() && entry.value > linear_resolution()) {
            entry.type = entry.asked ? GRX_DT_GENERAL_AND_RADIUS : GRX_DT_RADIUS;
        } else {
            entry.type = GRX_DT_OLD_GENERAL;
            entry.value.reset();
        }
    }
    return typed;
}

} // namespace

// The entries

drag_outcome node_graph::dynamic_evaluate(listed_geometries listed, drag_request request, solve_mode mode) {
    return dynamic_evaluate_core(listed, {.request = request, .mode = mode, .full_preparation = true});
}

drag_outcome node_graph::transform_and_evaluate(listed_geometries listed, drag_request request,
                                                solve_mode mode) {
    return dynamic_evaluate_core(with_implied_types(listed), {.request = request, .mode = mode});
}

drag_outcome node_graph::transform_and_evaluate_mode(listed_geometries listed, const double *matrix,
                                                     drag_request request, solve_mode mode) {
    std::vector<listed_geometry> moved(listed.begin(), listed.end());
    // A drag that only changes a radius has none.
    if (matrix)
        for (listed_geometry &entry : moved)
            entry.asked = transform::from_matrix(matrix);
    return dynamic_evaluate_core(with_implied_types(moved),
                                 {.request = request, .mode = mode, .one_matrix = true});
}

drag_outcome node_graph::dynamic_evaluate_core(listed_geometries listed, const drag_settings &settings) {
    // A target out of range is passed over: the drag goes on from where it is with the next call.
    if (check_abort() || !std::ranges::all_of(listed, &listed_geometry::is_usable) || refuse_unusable_input())
        return {};

    const bool continues = continues_drag(listed, settings);
    const report_basis basis = continues ? resume_drag() : REPORT_AGAINST_OLDER;
    const drag_ending ending = drag_as_far_as_it_turns(listed, settings, continues, basis);
    if (ending == drag_ending::aborted) {
        abandon_evaluation();
        return {};
    }
    const bool followed =
        ending != drag_ending::impossible && std::ranges::all_of(listed, [&](const listed_geometry &entry) {
            return has_followed(entry, settings.request);
        });
    const verdict result = apply_results(basis);
    const bool is_quiet = continues && all_done_ && result == VERDICT_SOLVED;
    quiet_drag_steps_ = is_quiet ? std::min(quiet_drag_steps_ + 1, steps_before_narrowing) : 0;
    lacks_first_stage_ = true;
    if (continues)
        flag_parameters_changed();
    return {continues, followed && result != VERDICT_TAKEN_BACK ? GRX_DRAG_SUCCEEDED : GRX_DRAG_FAILED};
}

drag_ending node_graph::make_drag_step(listed_geometries listed, bool continues, report_basis basis) {
    drag_attempts_.clear();
    if (!continues)
        keeps_drag_plan_ = false;
    const auto solve = [&](bool is_planned) {
        drag_attempts_.push_back(is_planned ? solve_drag(listed)
                                            : drag_attempt{drag_plan_, drag_ending::aborted});
    };
    solve(continues || plan_drag(listed, first_drag_plan(listed)));
    while (const std::optional<drag_plan> next = next_drag_plan(listed))
        solve(change_plan(listed, basis, *next));
    // A step that cannot be made moves nothing, not even what is held and was moved by the drag itself.
    const drag_ending ending = drag_attempts_.back().ending;
    if (ending == drag_ending::impossible)
        take_step_back();
    return ending;
}

void node_graph::narrow_to_drag(listed_geometries listed, const drag_settings &settings) {
    // Without the cache the application may redraw any geometry between two steps.
    is_narrowed_ = current_options().cache_frustum && drag_focus_ &&
                   quiet_drag_steps_ == steps_before_narrowing && step_state_ == STEP_DONE &&
                   chirality_requests.empty() && continues_drag(listed, settings);
}

// The plan

bool node_graph::continues_drag(listed_geometries listed, const drag_settings &settings) const {
    // Matrices that count from the beginning of the drag make no sense once that has been undone.
    const bool was_undone = settings.full_preparation && state_ == STATE_RE_EVALUATED;
    return is_dragging() && has_solution() && !was_undone && drag_cache_.same_arguments(listed, settings);
}

/// Brings the statuses that the application knows into the copy that the answer names.
node_graph::report_basis node_graph::resume_drag() {
    const bool was_undone_to_initial = state_ == STATE_RE_EVALUATED;
    if (was_undone_to_initial)
        swap_statuses(REPORT_AGAINST_OLDER);
    if ((was_undone_to_initial ? saved_state_ : state_) == STATE_UNDONE)
        swap_statuses(REPORT_AGAINST_SAVED);
    else
        save_statuses();
    state_ = STATE_EVALUATED;
    follow_shared_sides();
    return was_undone_to_initial ? REPORT_AGAINST_OLDER : REPORT_AGAINST_SAVED;
}

bool node_graph::plan_drag(listed_geometries listed, drag_plan plan, const motion_history *past) {
    const drag_settings &settings = drag_cache_.settings();
    const bool holds_place_only =
        plan == drag_plan::held_as_one_system && listed.front().geometry->drag_tie() == DRAG_TIE_IN_VAIN;

    // A drag edits nothing, so the balance holds. Counting it later would cost the drag its plan.
    balance_partition();
    const bool was_counted = balance_computed_;
    reset_state();
    balance_computed_ = was_counted;

    solve_mode_ = settings.mode;
    drag_plan_ = plan;
    kind_ = settings.full_preparation ? KIND_FULL_DRAG : KIND_DRAG;
    set_evaluation_mode(past ? MODE_RESULT_FROM_START : MODE_RESULT);

    prepare_fresh(past);
    for (const listed_geometry &entry : listed)
        entry.geometry->set_drag_code(entry.type);
    if (holds_place_only)
        listed.front().geometry->drag->role = DRAG_TIE_IN_VAIN;
    if ((plan != drag_plan::carried && !distribute(listed)) || check_abort()) {
        for (const listed_geometry &entry : listed)
            entry.geometry->end_drag();
        return false;
    }
    for (const listed_geometry &entry : listed) {
        take_back_motion(*entry.geometry);
        entry.geometry->seat_drag_handles();
    }
    reset_transforms();
    return true;
}

/// During a step. The new plan is made where the drag began, from where its matrices count and to where an
/// undo leads: so the sides are those of the drawing, and nothing depends on the way that the drag has gone.
bool node_graph::change_plan(listed_geometries listed, report_basis basis, drag_plan plan) {
    const bool from_start = drag_cache_.settings().full_preparation;
    swap_statuses(basis);
    const motion_history history(*this);
    state_ = STATE_EVALUATED; // so that the plan is dropped, although it may never have been finished
    if (!plan_drag(listed, plan, from_start ? &history : nullptr))
        return false;
    if (basis == REPORT_AGAINST_SAVED)
        history.restore_initial_statuses();
    if (from_start)
        history.restore_motions();
    show_motions_in_plan();
    return true;
}

/// Expects a new plan, and the motions since it was made.
void node_graph::show_motions_in_plan() {
    for_each_geometry([](g_node &geometry) {
        // The plan's own geometry may show that of the application.
        if (const solve_geometry &shown = geometry.shape->source_geometry(); &shown != geometry.shape.get())
            geometry.set_transform_for_mode(shown.selected_transform());
        if (geometry.drag && geometry.drag->origin_point)
            geometry.drag->origin_point->set_transform_for_mode(geometry.shape->selected_transform());
        // Its set around a rigid spline is new with the plan, and belongs where that is.
        if (set_node *set = as_set(geometry.owning_set()); set && set->is_temporary() && geometry.is_spline())
            set->place_with_anchors(geometry.shape->selected_transform());
        // Every further step starts from there too, and not from where the last has ended.
        geometry.set_shape_flag(true);
    });
    for_each_dimension([](d_node &dimension) { dimension.access->set_help_mode(true); });
}

void node_graph::nudge_listed(listed_geometries listed) {
    for_each_nudge(listed, move_as_one(listed), [](const listed_geometry &entry, const drag_target &target) {
        if (entry.geometry->rigid_body()->curve_has_dependence())
            return;
        if (moves_by_transform(entry.type))
            entry.geometry->rigid_body()->transform_by_current(target.motion);
        else if (target.radius)
            entry.geometry->set_dragged_radius(entry.type, *target.radius);
    });
}

void node_graph::distribute_drag(listed_geometries listed) {
    if (listed.empty())
        return;
    // All give way once together, and their weights decide among them. Only what is then still in the way is
    // loosened further.
    if (solve_mode_ == GRX_WEIGHTED_STANDARD_SOLVE) {
        for (const listed_geometry &entry : std::views::reverse(listed))
            entry.geometry->relax_drag(&entry == &listed.front(), unknown_list);
        if (!partition_levels(plan_effort::thorough))
            return;
    }
    // Each time costs a look at all that is left.
    while (listed.size() > most_held_geometries) {
        const std::size_t kept = listed.size() / 2;
        if (!loosen(listed.subspan(kept), plan_effort::quick))
            return;
        listed = listed.first(kept);
    }
    for (; listed.size() > 1; listed = listed.first(listed.size() - 1))
        if (!loosen(listed.last(1), plan_effort::thorough))
            return;
    // Only when the first geometry has given way as far as it can is a failure final, and worth an analysis.
    if (loosen(listed, plan_effort::thorough, true))
        partition_levels(plan_effort::analysing);
}

/// Lets all of them give way step by step, as far as they are in the way. False after an abort.
bool node_graph::loosen(listed_geometries listed, plan_effort effort, bool is_first) {
    std::vector<g_node *> in_the_way;
    for (const listed_geometry &entry : std::views::reverse(listed))
        in_the_way.push_back(entry.geometry);
    while (!in_the_way.empty()) {
        bool has_loosened = false;
        std::erase_if(in_the_way, [&](g_node *geometry) {
            const drag_relaxation answer = geometry->relax_drag(is_first, unknown_list);
            has_loosened |= answer != DRAG_NOTHING_TO_RELAX;
            return answer != DRAG_RELAXED;
        });
        if (has_loosened && !partition_levels(effort))
            return false;
    }
    return true;
}

// The steps

drag_attempt node_graph::solve_drag(listed_geometries listed) {
    const drag_attempt aborted{drag_plan_, drag_ending::aborted};
    const drag_settings &settings = drag_cache_.settings();
    if (!apply_chirality_requests())
        return aborted;
    if (drag_plan_ == drag_plan::carried)
        return {drag_plan_, carry(listed) ? drag_ending::reached : drag_ending::impossible};
    // To find what the steps can change pays only where there are several.
    const bool scans = !settings.is_single_step && (step_state_ == STEP_NONE || step_state_ == STEP_OUTDATED);
    if (scans && !scan_drag(listed))
        return aborted;
    if (settings.is_single_step)
        set_changed_flags(true);

    reset_for_drag(listed, settings.full_preparation ? MODE_RESULT_FROM_START : MODE_RESULT,
                   scans ? STAGE_SECOND : STAGE_FIRST);
    for (const listed_geometry &entry : std::views::reverse(listed))
        if (entry.geometry->status == RESOLVED || entry.geometry->is_held())
            apply_target(entry, {entry.motion(), entry.value});
    disable_links();
    if (!step_changed_nodes())
        return aborted;
    if (!all_done_ || std::ranges::any_of(listed, is_unsolved))
        widen();
    check_results(STAGE_FIRST);
    return judge_drag_step(listed);
}

/// All keeps the status that it had before the drag. Answers whether all holds that held.
bool node_graph::carry(listed_geometries listed) {
    if (!move_as_one(listed) || !std::ranges::all_of(listed, keeps_size))
        return false;
    prepare_lists(drag_cache_.settings().full_preparation ? MODE_RESULT_FROM_START : MODE_RESULT,
                  STAGE_FIRST);
    std::vector<listed_move> moves;
    for (const listed_geometry &entry : with_curves_between(listed))
        moves.push_back({entry.geometry, entry.motion()});
    const scoped_value<std::span<const listed_move>> running(moves_, moves);
    apply_moves();

    for_each_geometry([](g_node &geometry) {
        geometry.status = geometry.reported_status;
        geometry.underdefined_word = geometry.reported_underdefined_word;
    });
    bool holds = true;
    for_each_application_connection([&holds](connector &connection) {
        connection.set_state(connection.older_state);
        holds = holds && (connection.d_status() != D_SOLVED || connection.check_satisfied());
    });
    all_done_ = true;
    return holds;
}

void node_graph::take_step_back() {
    widen();
    all_done_ = false;
    for_each_geometry([](g_node &geometry) { geometry.reset_current_transform(true); });
    for_each_dimension([](d_node &dimension) { dimension.access->settle_help(true); });
    // Where nothing has moved, all holds that held before.
    reopen_plan();
    for_each_geometry([](g_node &geometry) { geometry.mark_under_defined(); });
}

/// Drags a little on trial, to mark the nodes that move. The real steps solve only those.
bool node_graph::scan_drag(listed_geometries listed) {
    const drag_settings &settings = drag_cache_.settings();
    // The engine's own geometry has been made where the drag began.
    const evaluation_mode scan_mode = settings.full_preparation ? MODE_TRIAL_FROM_START : MODE_TRIAL;
    // At a dead centre one way is barred, but not the other.
    for (const double sense : {1.0, -1.0}) {
        reset_for_drag(listed, scan_mode, STAGE_FIRST);
        set_changed_flags(false);
        for_each_nudge(listed, settings.one_matrix, apply_target, sense);
        disable_links();
        if (!run_node_step(PASS_SCAN))
            return false;
        if (all_done_ && !has_collapsed_circle(listed))
            break;
    }
    check_results(STAGE_FIRST);
    conclude_scan();
    quiet_drag_steps_ = 0;
    drag_focus_.emplace(*this);
    return true;
}

/// The plan of a drag holds the dragged geometry by its targets, which would make it look determined. So
/// those are nudged as well.
void node_graph::perturb_drag_targets() {
    std::vector<listed_geometry> dragged;
    for_each_geometry([&dragged](g_node &geometry) {
        if (geometry.record_code() != DRAG_RECORD_NONE && !geometry.is_temporary() && !geometry.is_held())
            dragged.push_back(
                {.geometry = &geometry, .value = {}, .second_value = {}, .type = geometry.drag_type()});
    });
    for (const listed_geometry &entry : dragged)
        entry.geometry->clear_radius_chain_codes();
    enable_links();
    for_each_nudge(dragged, false, apply_target);
    disable_links();
}

bool node_graph::drags_several_as_one() const {
    return is_dragging() && (drag_plan_ == drag_plan::carried ||
                             (drag_cache_.settings().one_matrix && drag_cache_.dragged_count() > 1));
}

/// Begins a stage with the links open, through which the motion reaches what is glued to the dragged
/// geometry.
void node_graph::reset_for_drag(listed_geometries listed, evaluation_mode mode, solve_stage stage) {
    prepare_lists(mode, stage);
    for (const listed_geometry &entry : listed)
        entry.geometry->clear_radius_chain_codes();
    enable_links();
}

} // namespace sketch_solver
