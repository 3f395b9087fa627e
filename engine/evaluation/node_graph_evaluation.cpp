#include "engine/evaluation/node_graph.h"

#include "engine/base/abort_check.h"
#include "engine/base/evaluation_switches.h"
#include "engine/evaluation/motion_history.h"
#include "engine/evaluation/variable_preparation.h"
#include "engine/graph/chirality_request.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/planning/loose_rings.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/geometry/dimension_kinds.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <optional>

namespace sketch_solver {

// The chains

void node_graph::evaluate(listed_geometries listed, solve_mode mode) {
    solve_mode_ = mode;
    const bool keeps_drawn_sides = keeps_sides();
    reset_state(RESET_KEEP_CHANGES);
    if (!prepare_fresh_evaluation())
        return;
    if (!make_plan(listed) || !solve_first_stage(MODE_TRIAL_FROM_START) ||
        !solve_last_stage(MODE_RESULT_FROM_START, STAGE_SECOND)) {
        abandon_evaluation();
        return;
    }
    assign_statuses();
    settle_listed_nodes();
    apply_results(REPORT_AGAINST_OLDER, keeps_drawn_sides);
    lacks_first_stage_ = false;
    clear_changes(true);
}

bool node_graph::re_evaluate_entry(listed_geometries listed, bool classify, solve_mode mode) {
    // After an undo to the initial solution there is no earlier start to go back to.
    return re_evaluate(listed, classify, mode, state_ != STATE_RE_EVALUATED);
}

bool node_graph::re_evaluate(listed_geometries listed, bool classify, solve_mode mode, bool full) {
    const scoped_value outside_re_solve(current_mode_record().from_saved_solution, false);
    const bool keeps_mode = std::exchange(solve_mode_, mode) == mode;
    const bool keeps_drawn_sides = keeps_sides();
    refresh_change_state();
    saved_changes_ = changes_;

    // What has been redrawn shows its sides anew, and no way leads back from there.
    const bool is_redrawn = std::exchange(is_redrawn_, false);
    const bool keeps_plan = keeps_mode && !is_redrawn && holds_evaluation_plan() && has_solution() &&
                            has_usable_input() && plan_premises_hold();
    // A new plan is made where the sketch lies now, but an undo has to lead further back.
    std::optional<motion_history> past;
    if (full && has_solution() && !keeps_plan && !is_redrawn) {
        count_from_initial();
        past = take_history(MODE_RESULT_FROM_START);
    }
    report_basis basis = past ? REPORT_AGAINST_SAVED : REPORT_AGAINST_OLDER;
    if (keeps_plan) {
        basis = prepare_repeated_evaluation(full);
    } else {
        reset_state(RESET_KEEP_CHANGES);
        if (!prepare_fresh_evaluation())
            return false;
        if (past)
            past->restore_initial_statuses();
    }

    const bool from_first_start = full || !keeps_plan || current_mode_record().from_saved_solution;
    const bool planned = keeps_plan ? apply_chirality_requests() : make_plan(listed);
    if (!planned || !solve_again(classify, from_first_start, keeps_plan)) {
        abandon_evaluation();
        return keeps_plan;
    }
    if (classify)
        assign_statuses();
    if (!listed_numbering_intact(listed))
        prepare_listed_nodes(listed);
    settle_listed_nodes();
    apply_results(basis, keeps_drawn_sides);
    if (past && has_solution())
        past->keep_with_plan();
    lacks_first_stage_ = !classify;
    expire_re_evaluation_changes();
    if (keeps_plan)
        flag_parameters_changed();
    return keeps_plan;
}

motion_history node_graph::take_history(evaluation_mode last_mode) {
    const evaluation_mode_scope ending(last_mode);
    for_each_geometry([](g_node &geometry) { geometry.reset_saved_transforms_and_level(STAGE_SECOND); });
    for_each_dimension([](d_node &dimension) { dimension.release_after_solve(STAGE_SECOND); });
    set_evaluation_mode(MODE_RESULT_FROM_START);
    return motion_history(*this);
}

bool node_graph::solve_again(bool classify, bool from_first_start, bool keeps_plan) {
    const evaluation_mode last_mode = from_first_start ? MODE_RESULT_FROM_START : MODE_RESULT;
    if (classify)
        return solve_first_stage(from_first_start ? MODE_TRIAL_FROM_START : MODE_TRIAL) &&
               solve_last_stage(last_mode, STAGE_SECOND);
    if (keeps_plan && changes_ == CHANGES_UNTIL_EVALUATE)
        return re_evaluate_changes(last_mode);
    return solve_last_stage(last_mode, STAGE_FIRST);
}

void node_graph::abandon_evaluation() {
    reset_state(RESET_DROP_CHIRALITY_REQUESTS | RESET_FORCE);
    // The application has heard of no motion, so there must be none to undo.
    reset_transforms();
    forget_earlier_solutions();
    clear_evaluation_mode();
    regenerate_dependent_curves();
    pending_report_ = REPORT_NOTHING;
    for_each_geometry([](g_node &geometry) {
        set_solve_state(geometry, UNKNOWN);
        geometry.public_status = geometry.g_status();
    });
    for_each_application_connection([](connector &connection) {
        connection.set_state(UNKNOWN);
        connection.public_status = D_UNKNOWN;
    });
}

// Preparation

bool node_graph::holds_evaluation_plan() const {
    return kind_ == KIND_EVALUATE || kind_ == KIND_RE_EVALUATE || kind_ == KIND_FULL_RE_EVALUATE;
}

/// The plan has drawn conclusions from how held geometry lay, which the application may have redrawn since,
/// and from whether what says something twice agrees, which new values may have changed.
bool node_graph::plan_premises_hold() {
    const evaluation_mode_scope as_given(MODE_DRAWN);
    bool hold = unresolved_list.empty();
    for_each_node(resolved_list, [&hold](const g_node &geometry) {
        const solved_group_node *solved = as_solved_group(geometry);
        hold = hold && !(solved && solved->repetition);
    });
    for_each_dimension([&hold](const d_node &dimension) {
        hold = hold && (is_spoke(dimension.type) || dimension.premise_holds());
    });
    return hold;
}

/// False when the partition cannot be solved at all; its statuses then say so.
bool node_graph::prepare_fresh_evaluation() {
    if (refuse_unusable_input())
        return false;
    kind_ = fresh_kind_;
    set_evaluation_mode(MODE_RESULT);
    if (switches.list_sort) {
        reset_transforms();
        unknown_list.sort();
        application_d_list.sort();
        application_r_list.sort();
    }
    prepare_fresh();
    return true;
}

/// Keeps the plan, and brings the statuses that the application knows into the copy that the answer names.
node_graph::report_basis node_graph::prepare_repeated_evaluation(bool full) {
    report_basis basis = REPORT_AGAINST_SAVED;
    if (state_ == STATE_RE_EVALUATED) {
        // The plan's own statuses lie behind as many undos as were made.
        swap_statuses(REPORT_AGAINST_OLDER);
        if (saved_state_ == STATE_UNDONE)
            swap_statuses(REPORT_AGAINST_SAVED);
        else
            save_statuses();
        basis = REPORT_AGAINST_OLDER;
    } else if (state_ == STATE_UNDONE && full) {
        swap_statuses(REPORT_AGAINST_SAVED);
    } else {
        save_statuses();
        current_mode_record().from_saved_solution = !full;
    }

    if (!full) {
        const evaluation_mode_scope unmoved(MODE_DRAWN);
        for_each_geometry([](g_node &geometry) { geometry.reset_report_state(); });
    }
    state_ = full ? STATE_EVALUATED : STATE_RE_EVALUATED;
    kind_ = full ? KIND_FULL_RE_EVALUATE : KIND_RE_EVALUATE;
    follow_shared_sides();
    return basis;
}

/// Where the last solve has taken a shared distance through zero, all that share it stand on the other side
/// now. An iteration takes that from the drawing for some of them, so what the plan has recorded has to
/// follow.
void node_graph::follow_shared_sides() {
    if (!has_shared_values())
        return;
    const evaluation_mode_scope as_handed_over(MODE_DRAWN);
    visited_set<value_node> followed;
    for_each_planned([&followed](const g_node &geometry) {
        const solved_group_node *iterated = as_solved_group(geometry);
        if (!iterated)
            return;
        for (const constraint_record &record : iterated->cluster->constraints) {
            const d_node *dimension = record.connection->as_d_node();
            value_node *value = dimension ? dimension->value_node() : nullptr;
            if (value && value->is_d4_value_node() && followed.insert(value))
                value->as_d4_value_node()->follow_sides();
        }
    });
}

void node_graph::prepare_fresh(const motion_history *past) {
    context_.reset();
    cluster_counter_ = 1;
    step_state_ = STEP_NONE;
    for_each_geometry([](g_node &geometry) { geometry.reset_transforms(); });
    if (past)
        past->go_back();
    for_each_geometry([](g_node &geometry) { geometry.reset_solution(); });
    begin_connections();
    if (past)
        past->take_help_back();
    measure_tied_variables(*this);
    measure_zero_tolerance();
}

void node_graph::begin_connections() {
    for_each_application_connection([](connector &connection) { connection.begin_evaluation(); });
    for_each_parameter([](p_node &parameter) { parameter.make_parameter_unknown(); });
    for (g_node *geometry : unknown_list.members<g_node>())
        if (pattern_node *pattern = geometry->as_pattern())
            pattern->prepare_evaluation();
}

bool node_graph::has_curves() const {
    return context_.ellipse_count + context_.parametric_count + context_.spline_count > 0;
}

/// Rounding grows with the coordinates, and so does what counts as zero.
void node_graph::measure_zero_tolerance() {
    evaluation_mode_record &record = context_.mode_record;
    record.box.reset();
    sweep_geometry([&record](g_node &geometry) { geometry.add_to_bounding_box(record.box); });
    if (!record.box.count_above_one())
        record.zero_tolerance = current_context().initial_zero_tolerance();
    else if (const double size = record.box.largest_side(); size > linear_resolution())
        record.zero_tolerance = std::min(5.0 * size * epsilon, linear_resolution());
}

bool node_graph::make_plan(listed_geometries listed) {
    if (check_abort() || !distribute(listed))
        return false;
    // The turn of a move is asked for, and no slight error.
    if (kind_ != KIND_MOVE)
        mark_loose_rings(resolved_list);
    prepare_listed_nodes(listed);
    if (!apply_chirality_requests())
        return false;
    // Planning tries geometry out in other places.
    reset_transforms();
    return true;
}

/// The other modes let all that is loose give way. If they still turn it over, nothing else is left. And with
/// a side that the application has asked for, others have to change.
bool node_graph::keeps_sides() const {
    return solve_mode_ == GRX_STANDARD_SOLVE && chirality_requests.empty();
}

bool node_graph::apply_chirality_requests() {
    if (check_abort())
        return false;
    if (chirality_requests.empty())
        return true;
    // A request records sides anew, for which a node needs the links that it is placed from.
    for_each_node(resolved_list, [](g_node &geometry) { geometry.enable_own_links(); });
    for (chirality_request *request : chirality_requests.members<chirality_request>())
        request->apply();
    chirality_requests.remove_all();
    // What the other side moves has never been scanned for.
    step_state_ = STEP_NONE;
    return true;
}

// Resets

void node_graph::reset_state(unsigned options) {
    widen();
    drag_focus_.reset();
    forget_planned();
    if (options & RESET_DROP_CHIRALITY_REQUESTS)
        chirality_requests.remove_all();
    if (state_ != STATE_NOT_EVALUATED || (options & RESET_FORCE))
        clear_evaluated();
    if (!(options & RESET_KEEP_CHANGES)) {
        clear_changes(options & RESET_CLEAR_CHANGE_MARKS);
        kind_ = KIND_NONE;
    }
    balance_computed_ = false;
    changes_ = CHANGES_UNKNOWN;
}

void node_graph::clear_evaluated() {
    forget_moved_components();
    for (node_list *list : {&internal_d_list, &internal_r_list, &internal_e_list})
        list->remove_all();
    for_each_application_connection([](connector &connection) { connection.restore_ends(); });
    clear_geometry_plans();
    for (d_node *dimension : application_d_list.members<d_node>())
        dimension->access->set_help_mode(true);
    state_ = STATE_NOT_EVALUATED;
}

/// Brings the application's geometry back to `unknown_list` and erases the engine's own.
void node_graph::clear_geometry_plans() {
    for (node_list *list : {&unresolved_list, &resolved_list, &unresolvable_list, &level_1_list})
        list->move_all_to(unknown_list);

    ptr_stack<set_node> sets;
    for (g_node *geometry : unknown_list.members<g_node>())
        if (set_node *set = as_set(geometry))
            sets.push(set);
    for (set_node *set : sets)
        set->restore_member_sources();

    // A node that is erased may take others with it, so the loop takes whatever is first.
    node_list waiting(this);
    unknown_list.move_all_to(waiting);
    while (g_node *geometry = waiting.members<g_node>().front()) {
        geometry->move_to_list(&unknown_list);
        geometry->reset();
    }
    for_each_geometry([](g_node &geometry) { geometry.set_shape_flag(true); });
}

void node_graph::reset_transforms() {
    for_each_geometry([](g_node &geometry) { geometry.reset_transforms(); });
    for_each_dimension([](d_node &dimension) { dimension.access->reset_help_displacements(); });
}

// The copies of the statuses

void node_graph::save_statuses() {
    sweep_geometry([](g_node &geometry) { geometry.save_state(); });
    for_each_application_connection([](connector &connection) { connection.keep_state(); });
}

void node_graph::swap_statuses(report_basis copy) {
    if (copy == REPORT_AGAINST_SAVED) {
        sweep_geometry([](g_node &geometry) { geometry.swap_saved_state(); });
        for_each_application_connection([](connector &connection) { connection.restore_saved(); });
    } else {
        sweep_geometry([](g_node &geometry) { geometry.swap_reported_state(); });
        for_each_application_connection([](connector &connection) { connection.restore_older_state(); });
    }
}

void node_graph::flag_parameters_changed() {
    sweep_geometry([](g_node &geometry) { geometry.state_flags |= G_INCREMENTAL; });
    for_each_parameter([](p_node &parameter) { parameter.flags |= P_INCREMENTAL; });
    for (d_node *dimension : in_focus<d_node>(application_d_list))
        dimension->flags |= D_INCREMENTAL;
    for (r_node *radius : in_focus<r_node>(application_r_list))
        radius->incremental = true;
    for (e_node *equation : in_focus<e_node>(application_e_list))
        equation->incremental = true;
}

} // namespace sketch_solver
