// Solving for the sake of dimensions that are only on trial. The application gets none of these solutions.

#include "engine/evaluation/node_graph.h"

namespace sketch_solver {

namespace {

/// How far the solution has taken the geometry from where it is drawn; `size` is that of the sketch.
double drift_of(const g_node &geometry, double size) {
    const transform motion = geometry.current_transform();
    const vector2 drawn = geometry.shape->raw_position(), shift = motion.apply_to_point(drawn) - drawn;
    const double apart =
        geometry.is_line() ? std::abs(cross(shift, geometry.shape->direction())) : shift.length();
    const double turn = geometry.has_direction_kind() ? std::abs(motion.sine) * size : 0.0;
    return std::max({apart, turn, std::abs(motion.offset_1), std::abs(motion.offset_2)});
}

} // namespace

bool node_graph::autodimension_ready() const {
    // An undo and its redo may bring a solution back without its plan. All is planned anew here, so that does
    // not matter.
    return state_ == STATE_EVALUATED && (holds_evaluation_plan() || kind_ == KIND_NONE);
}

void node_graph::resolve_after_trial(evaluation_kind kind, int round) {
    const scoped_value purpose(fresh_kind_, kind);
    const scoped_value nudges(trial_round_, round);
    evaluate({}, GRX_STANDARD_SOLVE);
    clear_evaluation_mode();
}

bool node_graph::solution_is_drawing() {
    const evaluation_mode_scope solved(MODE_RESULT_FROM_START);
    bool is_same = true;
    for_each_geometry([&, size = context_.mode_record.box.largest_side()](const g_node &geometry) {
        is_same = is_same && (geometry.is_temporary() || !geometry.is_simple_kind() ||
                              drift_of(geometry, size) <= linear_resolution());
    });
    return is_same;
}

void node_graph::end_trials(bool keep_plan) {
    if (state_ == STATE_NOT_EVALUATED && pending_report_ == REPORT_NOTHING)
        return;
    // A fresh solve takes the statuses that it finds for those that the application knows.
    if (std::exchange(pending_report_, REPORT_NOTHING) != REPORT_NOTHING) {
        swap_statuses(REPORT_AGAINST_OLDER);
        keep_plan = false;
    }
    if (keep_plan && solution_is_drawing())
        kind_ = KIND_EVALUATE;
    else
        reset_state();
    reset_transforms();
    lacks_first_stage_ = true;
    regenerate_dependent_curves();
    end_parametric_pass();
}

} // namespace sketch_solver
