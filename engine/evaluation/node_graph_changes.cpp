#include "engine/evaluation/node_graph.h"

#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"

#include <cmath>

namespace sketch_solver {

void node_graph::changed_d(d_node &dimension, changed_mode mode) {
    if (note_change(dimension.change_mode, mode))
        dimension.mark_changed(mode);
}

void node_graph::changed_r(r_node &radius, changed_mode mode) {
    if (note_change(radius.change_mode, mode))
        radius.mark_changed(mode);
}

void node_graph::changed_e(e_node &equation, changed_mode mode) {
    if (note_change(equation.change_mode, mode))
        equation.mark_changed(mode);
}

void node_graph::mark_changed(g_node &geometry, changed_mode mode) {
    // Also one that is marked already lies elsewhere now. Around fixed geometry the sides stay.
    is_redrawn_ = is_redrawn_ || !geometry.is_held();
    if (note_change(geometry.change_mode, mode))
        geometry.reset_public_status(mode);
}

/// Whether a node that is marked `before` has to take the mark `now`; if so the summary follows.
bool node_graph::note_change(changed_mode before, changed_mode now) {
    quiet_drag_steps_ = 0;
    // A drag solves without taking marks off, so only a lasting mark vouches for the next change as well.
    if (kind_ == KIND_AUTODIMENSION || (now == before && now == CHANGED_UNTIL_EVALUATE))
        return false;
    if (step_state_ == STEP_DONE || step_state_ == STEP_INCOMPLETE)
        step_state_ = STEP_OUTDATED;
    // A mark that is replaced may have been the only one of its kind.
    changes_ = before != UNCHANGED || changes_ == CHANGES_UNKNOWN ? CHANGES_UNKNOWN
                                                                  : combine_change_mode(changes_, now);
    return true;
}

void node_graph::refresh_change_state() {
    if (changes_ != CHANGES_UNKNOWN)
        return;
    changes_ = CHANGES_NONE;
    const auto add = [this](const auto &marked) {
        changes_ = combine_change_mode(changes_, marked.change_mode);
    };
    for_each_application_connection(add);
    sweep_geometry(add);
}

void node_graph::expire_re_evaluation_changes() {
    refresh_change_state();
    if (changes_ != CHANGES_UNTIL_RE_EVALUATE && changes_ != CHANGES_OF_BOTH)
        return;
    clear_change_marks(true);
    changes_ = changes_ == CHANGES_OF_BOTH ? CHANGES_UNTIL_EVALUATE : CHANGES_NONE;
}

void node_graph::clear_changes(bool with_marks) {
    set_changed_flags(false);
    step_state_ = STEP_NONE;
    is_redrawn_ = is_redrawn_ && !with_marks;
    if (with_marks && changes_ != CHANGES_NONE) {
        clear_change_marks(false);
        changes_ = CHANGES_NONE;
    }
}

void node_graph::clear_change_marks(bool keep_until_evaluate) {
    for_each_application_connection(
        [=](connector &connection) { connection.expire_change(keep_until_evaluate); });
    sweep_geometry([=](g_node &geometry) { geometry.reset_change_mode(keep_until_evaluate); });
}

/// The same values will keep changing, so it pays to find once which nodes they move, and to solve only
/// those.
bool node_graph::re_evaluate_changes(evaluation_mode mode) {
    const bool scans = step_state_ == STEP_NONE || step_state_ == STEP_OUTDATED;
    if (scans) {
        set_changed_flags(false);
        prepare_lists(mode == MODE_RESULT_FROM_START ? MODE_TRIAL_FROM_START : MODE_TRIAL, STAGE_FIRST);
        nudge_changed_values(linear_resolution() / std::sqrt(angular_resolution()) * 1.92837465);
        const bool completed = run_node_step(PASS_SCAN);
        nudge_changed_values(0.0);
        if (!completed)
            return false;
        conclude_scan();
    }
    prepare_lists(mode, scans ? STAGE_SECOND : STAGE_FIRST);
    if (!step_changed_nodes())
        return false;
    check_results(STAGE_SECOND);
    return true;
}

/// Sets the offsets of the changed values to between 1.1 and 2 times `size`, so that they do not cancel out.
void node_graph::nudge_changed_values(double size) {
    int step = 0;
    for_each_application_connection([&](connector &connection) {
        if (connection.change_mode == UNCHANGED)
            return;
        step = step % 10 + 1;
        connection.access->offset = (1.0 + 0.1 * step) * size;
    });
}

} // namespace sketch_solver
