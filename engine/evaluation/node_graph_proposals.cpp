// Solving for the sake of dimensions that are only on trial. The application gets none of these solutions.

#include "engine/evaluation/node_graph.h"

namespace sketch_solver {

namespace {

bool is_negligible(const transform &motion) {
    return motion.is_identity(precision::loose) &&
           std::max(std::abs(motion.offset_1), std::abs(motion.offset_2)) < linear_resolution();
}

} // namespace

bool node_graph::autodimension_ready() const { return state_ == STATE_EVALUATED && holds_evaluation_plan(); }

void node_graph::resolve_after_trial(evaluation_kind kind) {
    const scoped_value purpose(fresh_kind_, kind);
    evaluate({}, GRX_STANDARD_SOLVE);
    clear_evaluation_mode();
}

void node_graph::end_trials(bool keep_plan) {
    if (state_ == STATE_NOT_EVALUATED && pending_report_ == REPORT_NOTHING)
        return;
    // A fresh solve takes the statuses that it finds for those that the application knows.
    if (std::exchange(pending_report_, REPORT_NOTHING) != REPORT_NOTHING) {
        swap_statuses(REPORT_AGAINST_OLDER);
        keep_plan = false;
    }
    if (keep_plan) {
        const evaluation_mode_scope solved(MODE_FIRST_ON_SECOND);
        for_each_geometry([&](const g_node &geometry) {
            keep_plan = keep_plan && (geometry.is_temporary() || is_negligible(geometry.current_transform()));
        });
    }

    if (keep_plan)
        kind_ = KIND_EVALUATE;
    else
        reset_state();
    reset_transforms();
    lacks_first_stage_ = true;
    regenerate_dependent_curves();
    end_parametric_pass();
}

} // namespace sketch_solver
