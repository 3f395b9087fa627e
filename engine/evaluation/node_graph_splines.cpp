/*
 * Runs the steps that concern splines alone: preparing them, following their control points,
 * collecting their parts, and recording and reporting their statuses. Each step gathers the
 * splines afresh through splines(), so no list has to be kept up to date.
 */
#include "engine/evaluation/node_graph.h"

#include "engine/nodes/curves/spline_g_node.h"

namespace sketch_solver {

std::vector<spline_g_node *> node_graph::splines() {
    std::vector<spline_g_node *> found;
    // An undo may come after partitions have been merged, and before their geometry is counted.
    if (context_.spline_count > 0 || reports_undo_)
        for_each_geometry([&found](g_node &geometry) {
            if (spline_g_node *spline = geometry.as_spline())
                found.push_back(spline);
        });
    return found;
}

void node_graph::prepare_splines() {
    for (spline_g_node *spline : splines())
        spline->prepare(*this);
}

void node_graph::sync_control_points() {
    // Only splines that follow their control points pass the change on; the others are left alone.
    for (spline_g_node *spline : splines())
        if (spline->follows_control_points())
            spline->propagate_dependence_change();
}

std::vector<d_node *> node_graph::spline_parts() {
    std::vector<d_node *> parts;
    // Conditions without a part are passed over, so the result holds no null.
    for (const spline_g_node *spline : splines())
        for (const spline_condition &condition : spline->conditions())
            if (condition.part)
                parts.push_back(condition.part);
    return parts;
}

void node_graph::record_spline_statuses() {
    for (spline_g_node *spline : splines())
        spline->record_condition_statuses();
}

void node_graph::send_splines() {
    if (pending_report_ == REPORT_NOTHING)
        return;
    for (spline_g_node *spline : splines()) {
        // The shape goes out before the status, and only when there is motion to report; status
        // changes are reported either way.
        if (has_motion_to_report())
            spline->hand_over_shape(hand_over_occasion());
        spline->report_status_change(pending_report_ == REPORT_AGAINST_SAVED);
    }
}

} // namespace sketch_solver
