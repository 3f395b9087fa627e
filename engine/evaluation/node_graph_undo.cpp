#include "engine/evaluation/node_graph.h"

#include "engine/graph/d_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/patterns/pattern_node.h"

namespace sketch_solver {

void node_graph::undo_partition(undo_mode mode) {
    reports_undo_ = true;
    quiet_drag_steps_ = 0;
    if (mode == GRX_UNDO_TO_INITIAL)
        undo_to_initial();
    else if (state_ == STATE_EVALUATED || state_ == STATE_UNDONE)
        undo_to_previous();
    if (has_motion_to_report())
        regenerate_dependent_curves();
}

/// Lets all motions count from where the first plan was made. A later one begins elsewhere, so it is not to
/// be used again.
void node_graph::count_from_initial() {
    for_each_geometry([this](g_node &geometry) {
        if (geometry.shape->count_from_initial())
            kind_ = KIND_NONE;
    });
    for (d_node *dimension : application_d_list.members<d_node>())
        dimension->access->count_help_from_initial();
}

/// The result then holds the whole motion, and outlives the plan.
void node_graph::undo_to_initial() {
    set_evaluation_mode(MODE_RESULT);
    if (!has_solution())
        reset_state();
    count_from_initial();
    for_each_geometry([](g_node &geometry) { geometry.invert_current_transform(); });
    for (d_node *dimension : application_d_list.members<d_node>())
        dimension->access->swap_help();
    swap_statuses(REPORT_AGAINST_OLDER);
    pending_report_ = REPORT_AGAINST_OLDER;

    if (state_ == STATE_RE_EVALUATED) {
        state_ = std::exchange(saved_state_, STATE_RE_EVALUATED);
        lacks_first_stage_ = true;
    } else if (has_solution()) {
        saved_state_ = std::exchange(state_, STATE_RE_EVALUATED);
    }
}

/// The way back leads to where the last solve has started.
void node_graph::undo_to_previous() {
    set_evaluation_mode(MODE_RESULT_FROM_START);
    for_each_geometry([](g_node &geometry) { geometry.exchange_transforms(); });
    for (d_node *dimension : application_d_list.members<d_node>())
        dimension->access->swap_help_saved();
    swap_statuses(REPORT_AGAINST_SAVED);
    pending_report_ = REPORT_AGAINST_SAVED;

    lacks_first_stage_ = true;
    state_ = state_ == STATE_UNDONE ? STATE_EVALUATED : STATE_UNDONE;
}

void node_graph::forget_earlier_solutions() {
    for_each_geometry([](g_node &geometry) {
        if (spline_g_node *spline = geometry.as_spline())
            spline->forget_earlier_shapes();
        else if (pattern_node *pattern = geometry.as_pattern())
            pattern->forget_earlier_steps();
        else if (v_node *variable = geometry.as_v_node())
            variable->forget_solution();
    });
}

} // namespace sketch_solver
