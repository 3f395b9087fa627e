// A spline's way through an evaluation.

#include "engine/nodes/curves/spline_g_node.h"

#include "engine/base/callback_dispatch.h"
#include "engine/graph/spline_part_d_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/solution_reports.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

// Takes a spline from reset to hand-over. The resets let the application refresh weights and
// vectors through a callback, and set the shape back to the definition. While a plan stands, the
// shape is derived from its control points or from the motion of a set that it grows with, and
// drags act on those points. Afterwards the conditions take the statuses of their parts, and
// hand_over_shape moves the solved points into the definition, or an earlier shape back into use.
// Much of this goes through planned_nodes_ and joined_, which reset empties.
bool stands_for(const g_node *listed, const g_node &point, bool or_identical) {
    return listed && (listed == &point || (or_identical && listed->same_set(point)));
}

bool is_flat_in_force(const spline_condition &condition) {
    return condition.is_flat() && condition.part && condition.part->state != PRUNED;
}

bool are_same_points(const std::vector<vector2> &some, const std::vector<vector2> &others, double tolerance) {
    return std::ranges::equal(some, others, [tolerance](vector2 one, vector2 other) {
        return (one - other).length() <= tolerance;
    });
}

} // namespace

spline_g_node::spline_g_node(void *application, spline_definition defined, node_list &owner)
    : g_node(std::make_unique<solve_spline>(application), owner) {
    redefine(std::move(defined));
}

// Here the erased node itself counts: a point merely known to coincide with a control point can go
// without ending the spline. The connections are removed before the spline, from a snapshot, since
// each removal may alter the list.
void spline_g_node::forget(g_node &erased) {
    g_node::forget(erased);
    if (!has_defining_node(erased, false) && !has_interpolation_node(erased, false))
        return;
    // One may take another with it, as an equal parameter goes with its contacts.
    for (connector *connection : references.connections.snapshot())
        if (references.connections.contains(connection))
            connection->remove();
    remove();
}

// ---- What defines it ----

bool spline_g_node::has_defining_node(const g_node &point, bool or_identical) const {
    return std::ranges::any_of(control_point_nodes(),
                               [&](const g_node *node) { return stands_for(node, point, or_identical); });
}

bool spline_g_node::has_interpolation_node(const g_node &point, bool or_identical) const {
    return std::ranges::any_of(conditions(), [&](const spline_condition &condition) {
        return stands_for(condition.node, point, or_identical);
    });
}

// Basis functions are non-negative and sum to one, so a share of one leaves nothing for the others
// and the curve must pass through that control point. At the clamped start of a cubic the shares
// are 1, 0, 0, 0, which gives the node at shares.first; that entry may itself be null.
g_node *spline_g_node::control_point_at(double t) const {
    const basis_values shares = spline_shape().shares_at(t, 0);
    for (int i = 0; i < shares.count; ++i)
        if (shares.at(0, i) >= 1.0 - epsilon)
            return control_point_nodes()[shares.first + i];
    return nullptr;
}

bool spline_g_node::spline_has_links() const {
    // Most splines have none, and many other links.
    if (std::ranges::all_of(conditions(), &spline_condition::is_point_condition))
        return false;
    for (const link_end *end : links.enabled())
        if (is_spline_part(end->type()))
            return true;
    return false;
}

// Parameters match when they differ by less than the shape's parameter tolerance, and the first
// match is returned. Pruned parts are passed over, so a part retired as a duplicate is not found
// again.
d_node *spline_g_node::find_flat_deriv2_part(double t) const {
    for (const spline_condition &condition : conditions())
        if (is_flat_in_force(condition) && std::abs(condition.parameter - t) < shape->parameter_tolerance())
            return condition.part;
    return nullptr;
}

bool spline_g_node::retire_duplicate_deriv2_parts(const spline_g_node &other) const {
    bool retired = false;
    for (const spline_condition &condition : other.conditions())
        if (is_flat_in_force(condition) && find_flat_deriv2_part(condition.parameter))
            retired |= condition.part->retire(PRUNED);
    return retired;
}

// ---- Beginning ----

void spline_g_node::reset() {
    follows_ = false;
    // With this empty, control_point_nodes falls back to the definition's nodes, and with joined_
    // empty distance_from_joined gives zero, so push_control_points also works without a plan.
    planned_nodes_.clear();
    joined_.clear();
    // The parts go with the plan, so a pointer kept beyond it would mislead refresh_parts and
    // record_condition_statuses.
    for (spline_condition &condition : definition_.conditions)
        condition.part = nullptr;
    restore_shape();
    g_node::reset();
}

void spline_g_node::reset_solution() {
    notify_update();
    // The present status becomes both the saved and the reported one before it is cleared:
    // D_SOLVED leaves D_SOLVED in both and D_UNKNOWN as the current status.
    for (spline_condition &condition : definition_.conditions)
        condition.saved_d_status = condition.reported_d_status = std::exchange(condition.d_status, D_UNKNOWN);
    g_node::reset_solution();
    if (earlier_points_)
        earlier_points_->begin_plan();

    // The dimensions are about to record their sides, and the application may have moved control points.
    restore_shape();
    // prepare has yet to decide follows_, so will_follow answers for the coming plan. The push
    // must come after restore_shape, which would otherwise overwrite the points just taken.
    if (will_follow())
        push_control_points();
}

void spline_g_node::reset_report_state() {
    notify_update();
    g_node::reset_report_state();
}

void spline_g_node::reset_for_evaluation(solve_stage stage) {
    notify_update();
    g_node::reset_for_evaluation(stage);
}

void spline_g_node::notify_update() {
    // Conditions without a node need vectors from the application. A spline without conditions
    // asks for none, and the callback still runs when the mask is zero.
    const bool has_vectors = !std::ranges::all_of(conditions(), &spline_condition::node);
    const scoped_value running(in_callback_, true);
    frustum::spline_update(application_geometry(), (has_vectors ? GRX_BS_INTERP_VECTORS : 0) |
                                                       (shape->is_rational() ? GRX_BS_CP_WEIGHTS : 0));
}

void spline_g_node::refresh_parts() {
    for (const spline_condition &condition : conditions()) {
        if (!condition.part || condition.node)
            continue;
        // make_parts ties a point condition to an internal point as the second end, and gives the
        // others a spline_part_d_node, which is what makes the cast valid.
        if (condition.is_point_condition())
            condition.part->end_node_2->shape->take_values_from(solve_point(condition.target));
        else
            static_cast<spline_part_d_node *>(condition.part)->target = condition.target;
    }
}

// ---- Following ----

vector2 spline_g_node::distance_from_joined(int control_point) const {
    const std::vector<vector2> &drawn = definition_.curve.points;
    // Zero for the first of a joined group. If point 3 is joined to point 0 and they are drawn at
    // (2, 1) and (2, 0), the answer is (0, 1), which push_control_points adds to the position of
    // their shared node.
    return joined_.empty() ? vector2{} : drawn[control_point] - drawn[joined_[control_point]];
}

void spline_g_node::push_control_points() {
    const std::vector<g_node *> &nodes = control_point_nodes();
    for (int i = 0; i < std::ssize(nodes); ++i)
        if (nodes[i])
            spline_shape().set_control_point(i, nodes[i]->shape->point() + distance_from_joined(i));
    push_shape_to_copies();
}

void spline_g_node::refresh_after_solve() {
    if (follows_) {
        push_control_points();
    } else if (grows_with_set(*this)) {
        // The motion is applied to the definition's points and not to the shape's present ones, so
        // repeated calls do not pile it up.
        const transform motion =
            current_evaluation_mode() == MODE_DRAWN ? transform() : containing_set()->current_transform();
        for (int i = 0; i < shape->control_point_count(); ++i)
            shape->set_control_point(i, motion.apply_to_point(definition_.curve.points[i]));
        push_shape_to_copies();
    }
}

void spline_g_node::apply_drag(::sketch_solver::drag_type type, const transform &motion,
                               std::optional<double> radius, bool is_listed) {
    g_node::apply_drag(type, motion, radius, is_listed);
    if (!follows_ || !moves_by_transform(type))
        return;
    // make_set has put the points of a scalable spline into one set, so the first of them finds it
    // and the set moves as a whole. Without a set the points move singly, except those that are
    // held, belong to a set or are not resolved.
    if (set_node *set = rigidity() == GRX_BS_RIGIDITY_SCALABLE ? set_of(*planned_nodes_.front()) : nullptr) {
        if (!set->is_fixed() && set->status == RESOLVED)
            set->place_with_anchors(motion);
    } else {
        for (g_node *point : planned_nodes_)
            if (!point->is_held() && !point->owning_set() && point->status == RESOLVED)
                point->set_transform_for_mode(motion);
    }
    propagate_dependence_change();
}

// ---- Results ----

bool spline_g_node::meets_control_nodes() const {
    for (std::size_t i = 0; i < definition_.control_nodes.size(); ++i)
        if (const g_node *point = definition_.control_nodes[i];
            point && !shape->control_point(static_cast<int>(i)).equals(point->shape->position()))
            return false;
    return true;
}

void spline_g_node::record_condition_statuses() {
    // Inside a set, prepare makes parts only when the set is scalable, so a lasting condition left
    // without one is reported as lying between set members. Others without a part keep the status
    // they have.
    for (spline_condition &condition : definition_.conditions) {
        if (condition.part)
            condition.d_status = condition.part->public_status;
        else if (condition.duration == GRX_BS_IDURATION_ALWAYS && owning_set())
            condition.d_status = D_BETWEEN_SET_MEMBERS;
    }
}

void spline_g_node::withdraw_outdated_statuses() {
    if ((public_status == G_WELL_DEFINED || public_status == G_UNDER_DEFINED) && !meets_control_nodes())
        public_status = G_UNKNOWN;
    bool any = false;
    for (spline_condition &condition : definition_.conditions)
        if (condition.d_status == D_SOLVED &&
            !meets_condition(*shape, condition.type, condition.parameter, condition.vector_of())) {
            condition.d_status = D_UNKNOWN;
            any = true;
        }
    if (any)
        frustum::spline_status(application_geometry());
}

void spline_g_node::hand_over_shape(hand_over occasion) {
    std::vector<vector2> &known = definition_.curve.points;
    // The first call must remember the definition's points before they are overwritten below.
    if (!earlier_points_)
        earlier_points_.emplace(known);
    const std::optional<std::vector<vector2>> earlier = earlier_points_->exchange(occasion, known);
    // A rigid motion lies in the transform and leaves the control points alone, so there is
    // nothing to do unless an earlier shape comes back with no motion left.
    if (!follows_ && !grows_with_set(*this) && !(earlier && current_transform().is_identity()))
        return;

    // The engine's own points know the way back only as far as their plan reaches.
    const std::vector<g_node *> &nodes = control_point_nodes();
    // Only the engine's own first point of each joined group is moved, by the gap to its earlier
    // place: from (5, 0) back to (3, 0) is a translation by (-2, 0).
    for (int i = 0; follows_ && earlier && i < std::ssize(nodes); ++i)
        if (!definition_.control_nodes[i] && joined_[i] == i)
            nodes[i]->shape->translate_current((*earlier)[i] - nodes[i]->shape->point());
    // This reads a following spline from its points, including those just moved back. For one that
    // grows with its set, the earlier points are then copied in only if the set's motion already
    // lands within linear resolution of them.
    refresh_after_solve();
    // The way of a set may lead past the last shape, to the solution before it.
    if (!follows_ && earlier &&
        (!grows_with_set(*this) ||
         are_same_points(*earlier, spline_shape().curve().points, linear_resolution())))
        for (int i = 0; i < std::ssize(nodes); ++i)
            shape->set_control_point(i, (*earlier)[i]);

    const std::vector<vector2> &solved = spline_shape().curve().points;
    // The comparison comes before the assignment because known refers to the definition's own
    // points. Within the zero tolerance they stay, and the application hears nothing.
    if (are_same_points(known, solved, zero_tolerance()))
        return;
    known = solved;
    push_shape_to_copies();
    notify_curve_changed(*shape);
}

void spline_g_node::refresh_identity_group(hand_over occasion) {
    // The motion is put into the control points and the definition takes them over. Otherwise
    // restore_shape would find a difference and bring back the unmoved points.
    if (!shape->is_back_at_raw_values() && !current_transform().is_identity()) {
        shape->transform_control_points();
        definition_.curve.points = spline_shape().curve().points;
        shape->read_from_application();
    }
    g_node::refresh_identity_group(occasion);
}

void spline_g_node::report_status_change(bool against_saved) const {
    const auto has_changed = [against_saved](const spline_condition &condition) {
        return condition.d_status != (against_saved ? condition.saved_d_status : condition.reported_d_status);
    };
    if (std::ranges::any_of(conditions(), has_changed))
        frustum::spline_status(application_geometry());
}

void spline_g_node::save_state() {
    for (spline_condition &condition : definition_.conditions)
        condition.saved_d_status = condition.d_status;
    g_node::save_state();
}

// Swapping keeps both statuses, so a second call restores what the first one replaced.
void spline_g_node::swap_saved_state() {
    for (spline_condition &condition : definition_.conditions)
        std::swap(condition.d_status, condition.saved_d_status);
    g_node::swap_saved_state();
}

void spline_g_node::swap_reported_state() {
    for (spline_condition &condition : definition_.conditions)
        std::swap(condition.d_status, condition.reported_d_status);
    g_node::swap_reported_state();
}

} // namespace sketch_solver
