#include "engine/evaluation/node_graph.h"

#include "engine/base/abort_check.h"
#include "engine/base/angles.h"
#include "engine/base/cyclic_counter.h"
#include "engine/evaluation/drag_history.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace sketch_solver {
namespace {

/// After two steps that have left a node alone, all copies of its status and of its motion agree, so that an
/// undo finds it as if it had taken part in the later ones.
constexpr int steps_before_narrowing = 2;

/// A relaxed plan may put all geometry into one cluster, and every step must still be fast.
constexpr int most_relaxed_geometries = 2000;

/// What a drag asks of one geometry.
struct drag_target {
    transform motion;
    std::optional<double> radius;
};

void keep_only_asked_motion(transform &motion, drag_type type) {
    if (type == GRX_DT_TRANSLATION)
        motion = transform().set_translation(motion.translation);
}

drag_target target_of(const listed_geometry &entry) {
    drag_target target{entry.motion(), entry.value};
    keep_only_asked_motion(target.motion, entry.type);
    return target;
}

void apply_target(const listed_geometry &entry, const drag_target &target) {
    entry.geometry->apply_drag(entry.type, target.motion, target.radius, true);
}

/// A point on a small circle must stay near the place where it sits. Answers the part of `motion` that allows
/// it.
double point_nudge_limit(g_node &geometry, const transform &motion) {
    if (!geometry.is_point())
        return 1.0;
    const double length = motion.displacement_of(geometry.shape->point()).length();
    double allowed = length;
    ptr_stack<link_end> coincidences;
    collect_links_of_type(geometry, GRX_COINCIDENT, coincidences);
    // A circle of no size sets no scale, and a nudge of no size would not show what the drag moves.
    for (const link_end *end : coincidences)
        if (end->far_node()->is_circle_kind() &&
            end->far_node()->shape->circle_radius() > linear_resolution())
            allowed = std::min(allowed, 0.1 * end->far_node()->shape->circle_radius());
    return 0.99 * length > allowed ? allowed / length : 1.0;
}

drag_target nudged_target(const listed_geometry &entry, double step, double sense) {
    nudge_amounts nudge = nudge_transform(step, sense);
    if (const double limit = point_nudge_limit(*entry.geometry, nudge.motion); limit < 1.0)
        nudge = nudge_transform(step, sense * limit);
    drag_target target{nudge.motion, entry.geometry->dragged_radius(entry.type)};
    keep_only_asked_motion(target.motion, entry.type);
    if (target.radius)
        *target.radius += nudge.radius;
    return target;
}

/// Geometry that moves by one matrix is nudged as one too; any other must lose its accidental relations.
template <class Operation>
void for_each_nudge(listed_geometries listed, bool one_matrix, Operation operation, double sense = 1.0) {
    cyclic_counter step(10);
    for (const listed_geometry &entry : listed) {
        operation(entry, nudged_target(entry, step.ratio(), sense));
        if (!one_matrix)
            step.step();
    }
}

/// The geometry must have made the whole motion, its turn too; only a line may have slid along itself.
bool has_reached_target(const listed_geometry &entry) {
    const solve_geometry &shape = *entry.geometry->shape;
    const std::optional<double> radius = entry.geometry->dragged_radius(entry.type);
    if (radius && entry.value && !(std::abs(*radius - *entry.value) <= linear_resolution()))
        return false;
    if (!moves_by_transform(entry.type))
        return true;

    transform motion = target_of(entry).motion;
    if (!(std::abs(std::remainder(motion.angle() - shape.selected_transform().angle(), full_turn)) <=
          angular_resolution()))
        return false;
    motion.offset_1 = shape.selected_transform().offset_1;
    motion.offset_2 = shape.selected_transform().offset_2;
    solve_geometry_copy asked(shape);
    asked.set_current_transform(motion);
    return are_identical(asked, shape);
}

/// Whether the present stage has shrunk a circle to nothing.
bool has_collapsed(const g_node &geometry) {
    const auto is_tiny = [&] { return geometry.shape->circle_radius() < 10.0 * linear_resolution(); };
    if (geometry.kind() != GRX_CIRCLE || !is_tiny())
        return false;
    const evaluation_mode_scope before_the_stage(MODE_UNMOVED);
    return !is_tiny();
}

bool is_unsolved(const listed_geometry &entry) { return entry.geometry->radius_chain_unsolved(); }

/// What has given up its place for a direction that the sketch gives anyway.
std::vector<g_node *> held_in_vain(listed_geometries listed) {
    std::vector<g_node *> found;
    for (const listed_geometry &entry : listed)
        if (entry.geometry->record_flag() == DRAG_TIE_LOOSENED)
            found.push_back(entry.geometry);
    return found;
}

bool has_followed(const listed_geometry &entry, drag_request request) {
    return !is_unsolved(entry) && (request != GRX_DRAG_SPECIFIC || has_reached_target(entry));
}

/// The older entries name no drag types: a circle that is given a radius takes it.
std::vector<listed_geometry> with_implied_types(listed_geometries listed) {
    std::vector<listed_geometry> typed(listed.begin(), listed.end());
    for (listed_geometry &entry : typed) {
        if (entry.geometry->is_circle_kind() && entry.value > linear_resolution()) {
            entry.type = entry.matrix ? GRX_DT_GENERAL_AND_RADIUS : GRX_DT_RADIUS;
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
    for (listed_geometry &entry : moved)
        entry.matrix = matrix;
    return dynamic_evaluate_core(with_implied_types(moved),
                                 {.request = request, .mode = mode, .one_matrix = true});
}

drag_outcome node_graph::dynamic_evaluate_core(listed_geometries listed, const drag_settings &settings) {
    // A target out of range is passed over: the drag goes on from where it is with the next call.
    if (check_abort() || !std::ranges::all_of(listed, &listed_geometry::is_usable) || refuse_unusable_input())
        return {};

    const bool continues = continues_drag(listed, settings);
    const report_basis basis = continues ? resume_drag() : REPORT_AGAINST_OLDER;
    bool completed =
        (continues || plan_drag(listed, settings, settings.mode)) && solve_drag(listed, settings);
    const auto try_with = [&](drag_start start) {
        completed = replan_relaxed(listed, settings, basis, start) && solve_drag(listed, settings);
    };
    if (completed && !all_done_ && is_impossible_step(listed) && could_give_way())
        try_with(drag_start::held);
    // A construction takes only one geometry at a time out of the way of the others.
    if (completed && !all_done_ && drag_start_ == drag_start::held && is_impossible_step(listed) &&
        is_worth_one_system(listed))
        try_with(drag_start::joined);
    if (completed && may_have_miscounted(listed) && (is_impossible_step(listed) || has_collapsed_circle()))
        try_with(drag_start::pulled);
    if (!completed) {
        abandon_evaluation();
        return {};
    }
    // A step that cannot be made moves nothing, not even what is held and was moved by the drag itself.
    const bool is_impossible = is_impossible_step(listed);
    if (is_impossible)
        take_step_back();

    const bool followed = !is_impossible && std::ranges::all_of(listed, [&](const listed_geometry &entry) {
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

bool node_graph::plan_drag(listed_geometries listed, const drag_settings &settings, solve_mode mode,
                           drag_start start) {
    // A drag edits nothing, so the balance holds. Counting it later would cost the drag its plan.
    balance_partition();
    const bool was_counted = balance_computed_;
    reset_state();
    balance_computed_ = was_counted;

    drag_cache_.store(listed, settings);
    solve_mode_ = mode;
    drag_start_ = start;
    kind_ = settings.full_preparation ? KIND_FULL_DRAG : KIND_DRAG;
    set_evaluation_mode(MODE_FIRST);

    const auto distribute_holding_only_places_of = [&](const std::vector<g_node *> &unturnable) {
        prepare_fresh();
        for (const listed_geometry &entry : listed)
            entry.geometry->set_drag_code(entry.type);
        for (g_node *geometry : unturnable)
            geometry->drag->role = DRAG_TIE_LOOSENED;
        return distribute(listed) && !check_abort();
    };
    bool completed = distribute_holding_only_places_of({});
    if (const std::vector<g_node *> unturnable = held_in_vain(listed); completed && !unturnable.empty()) {
        swap_statuses(REPORT_AGAINST_OLDER);
        clear_evaluated();
        completed = distribute_holding_only_places_of(unturnable);
    }
    if (completed)
        reset_transforms();
    else
        for (const listed_geometry &entry : listed)
            entry.geometry->end_drag();
    return completed;
}

/// Whether the failure of a step may be the plan's fault. A construction leaves a geometry with a freedom
/// where it is, although moving it might bring the next one within reach; and a cluster knows nothing of
/// what is constructed on it.
bool node_graph::could_give_way() {
    if (solve_mode_ == GRX_RELAXATION_SOLVE || !current_options().solve_non_algebraic)
        return false;
    int involved = 0;
    bool may_help = false;
    for_each_planned([&](const g_node &geometry) {
        const bool is_set_by_the_drag = geometry.record_code() != DRAG_RECORD_NONE &&
                                        !geometry.record_node() && moves_by_transform(geometry.drag_type());
        if (geometry.is_held() || geometry.status > NOT_CHANGED || is_set_by_the_drag)
            return;
        ++involved;
        may_help |= geometry.group_query() == GROUP_SOLVED_CLUSTER ||
                    (!geometry.is_auxiliary_node() && geometry.freedoms > geometry.freedoms_taken_by_links());
    });
    return may_help && involved <= most_relaxed_geometries;
}

/// Whether not even the small trial step could be made. Then the freedoms are not where the plan has counted
/// them: a theorem may tie the dragged geometry down and leave another one free instead.
bool node_graph::may_have_miscounted(listed_geometries listed) {
    return trial_broke_down_ && drag_start_ != drag_start::pulled && is_worth_one_system(listed);
}

bool node_graph::is_worth_one_system(listed_geometries listed) {
    if (listed.empty() || !current_options().solve_non_algebraic)
        return false;
    const listed_geometry &first = listed.front();
    if (!(first.geometry->has_position_kind() || first.geometry->is_line()) ||
        !moves_by_transform(first.type))
        return false;
    int planned = 0;
    for_each_planned([&](const g_node &) { ++planned; });
    return planned <= most_relaxed_geometries;
}

bool node_graph::has_collapsed_circle() {
    bool found = false;
    for_each_geometry([&](const g_node &geometry) { found |= has_collapsed(geometry); });
    return found;
}

/// After a failed step, makes a plan that solves all doubtful constructions together. The drag keeps its
/// beginning, from which its matrices count and to which an undo leads.
bool node_graph::replan_relaxed(listed_geometries listed, const drag_settings &settings, report_basis basis,
                                drag_start start) {
    swap_statuses(basis);
    const drag_history history(*this);
    state_ = STATE_EVALUATED; // so that the plan is dropped, although it may never have been finished
    if (!plan_drag(listed, settings, GRX_RELAXATION_SOLVE, start))
        return false;
    if (basis == REPORT_AGAINST_SAVED)
        history.restore_initial_statuses();
    if (settings.full_preparation)
        history.restore_motions();

    // The sides have been recorded where the sketch is now, so every step goes on from the last.
    for_each_geometry([](g_node &geometry) { geometry.set_shape_flag(false); });
    for_each_dimension([](d_node &dimension) { dimension.access->set_help_mode(false); });
    return true;
}

void node_graph::nudge_listed(listed_geometries listed) {
    for_each_nudge(listed, drag_cache_.settings().one_matrix,
                   [](const listed_geometry &entry, const drag_target &target) {
                       if (entry.geometry->rigid_body()->curve_has_dependence())
                           return;
                       if (moves_by_transform(entry.type))
                           entry.geometry->rigid_body()->transform_by_current(target.motion);
                       else if (target.radius)
                           entry.geometry->set_dragged_radius(entry.type, *target.radius);
                   });
}

/// An iteration finds the freedoms where they really are. What it does not take is left for the levels. No
/// point of a line can be pulled, so that is held, and moves if its holds only repeat what the sketch says.
bool node_graph::plan_one_system(g_node &pulled) {
    if (drag_start_ == drag_start::pulled && !pulled.is_line())
        pulled.relax_drag(true, unknown_list);
    const scoped_value as_one_system(plans_one_system_, true);
    const bool completed = partition_levels(false);
    unresolved_list.move_all_to(unknown_list);
    return completed;
}

void node_graph::distribute_drag(listed_geometries listed) {
    if (listed.empty())
        return;
    // All give way once together, and their weights decide among them. Only what is then still in the way is
    // loosened further.
    if (solve_mode_ == GRX_WEIGHTED_STANDARD_SOLVE) {
        for (const listed_geometry &entry : std::views::reverse(listed))
            entry.geometry->relax_drag(&entry == &listed.front(), unknown_list);
        if (!partition_levels(false))
            return;
    }

    // Only when the first geometry has given way as far as it can is a failure final, and worth an analysis.
    for (const listed_geometry &entry : std::views::reverse(listed)) {
        const bool is_first = &entry == &listed.front();
        drag_relaxation answer;
        while ((answer = entry.geometry->relax_drag(is_first, unknown_list)) == DRAG_RELAXED)
            if (!partition_levels(false))
                return;
        if ((is_first || answer == DRAG_FULLY_RELAXED) && !partition_levels(is_first))
            return;
    }
}

// The steps

bool node_graph::solve_drag(listed_geometries listed, const drag_settings &settings) {
    if (!apply_chirality_requests())
        return false;
    const bool scans = step_state_ == STEP_NONE || step_state_ == STEP_OUTDATED;
    if (scans && !scan_drag(listed, settings.one_matrix))
        return false;

    reset_for_drag(listed, settings.full_preparation ? MODE_FIRST_ON_SECOND : MODE_FIRST,
                   scans ? STAGE_SECOND : STAGE_FIRST);
    for (const listed_geometry &entry : std::views::reverse(listed))
        if (entry.geometry->status == RESOLVED || entry.geometry->is_held())
            apply_target(entry, target_of(entry));
    disable_links();
    if (!step_changed_nodes())
        return false;
    if (!all_done_ || std::ranges::any_of(listed, is_unsolved))
        widen();
    check_results(STAGE_FIRST);
    return true;
}

/// Whether the step has left all dragged geometry unsolved, or has broken a dimension that held before it.
bool node_graph::is_impossible_step(listed_geometries listed) {
    if (listed.empty() || std::ranges::all_of(listed, is_unsolved))
        return !listed.empty();
    // What no plan solves breaks without any failure: the dimensions between frozen geometry, and those that
    // the plan, perhaps under another form, counts as surplus.
    const auto is_frozen = [](const listed_geometry &entry) { return entry.geometry->is_plainly_frozen(); };
    const bool solved_ones_hold = all_done_ && std::ranges::none_of(listed, is_frozen);
    const auto holds = [solved_ones_hold](const d_node &dimension) {
        const bool is_solved = dimension.d_status() == D_SOLVED && !dimension.replaced_by;
        return !lags_behind_proxy(dimension) &&
               ((solved_ones_hold && is_solved) || dimension.check_satisfied());
    };

    for (const d_node *dimension : in_focus<d_node>(application_d_list)) {
        if (holds(*dimension) || dimension->fixedness_class() == FIXEDNESS_FIXED)
            continue;
        if (const evaluation_mode_scope before_the_step(MODE_UNMOVED); dimension->check_satisfied())
            return true;
    }
    return false;
}

void node_graph::take_step_back() {
    widen();
    all_done_ = false;
    for_each_geometry([](g_node &geometry) { geometry.reset_current_transform(true); });
    for_each_dimension([](d_node &dimension) { dimension.access->settle_help(true); });
}

/// Drags a little on trial, to mark the nodes that move. The real steps solve only those.
bool node_graph::scan_drag(listed_geometries listed, bool one_matrix) {
    // At a dead centre one way is barred, but not the other.
    for (const double sense : {1.0, -1.0}) {
        reset_for_drag(listed, MODE_THIRD, STAGE_FIRST);
        set_changed_flags(false);
        for_each_nudge(listed, one_matrix, apply_target, sense);
        disable_links();
        if (!run_node_step(PASS_SCAN))
            return false;
        trial_broke_down_ = !all_done_ || has_collapsed_circle();
        if (!trial_broke_down_)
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
    return is_dragging() && drag_cache_.settings().one_matrix && drag_cache_.dragged_count() > 1;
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
