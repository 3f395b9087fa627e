/*
 * Builds and edits the graph of one partition, and exchanges places, values and statuses with the
 * application. An edit typically checks its input, drops the plan with `reset_state` and only then
 * touches a list, though `add_g` and `erase_g` can spare the plan. Before a chain, shapes and
 * values are read in. Afterwards help points, places, geometry statuses and connection statuses
 * are handed out in that order. `pending_report_` ties these last steps together: it says whether
 * there is anything to tell and which copy of the statuses to compare with, and the final step
 * clears it.
 */
#include "engine/evaluation/node_graph.h"

#include "engine/base/callback_dispatch.h"
#include "engine/graph/chirality_request.h"
#include "engine/graph/d_node.h"
#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/normal_d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/curves/offset_g_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/sets/scalable_set_node.h"
#include "engine/placement/geometry/dimension_kinds.h"

namespace sketch_solver {
namespace {

// GRX_AUXILIARY is not among these, so an application's object of that kind is refused. `add_g`
// makes such a node only when it gets no application object.
bool can_be_added(geometry_type_code kind) {
    return kind == GRX_POINT || kind == GRX_LINE || kind == GRX_CIRCLE || kind == GRX_ELLIPSE ||
           kind == GRX_PARAMETRIC || kind == GRX_SET || kind == GRX_SCALABLE_SET;
}

g_node *make_geometry_node(void *application, node_list &owner, geometry_type_code kind) {
    if (kind == GRX_SET)
        return new set_node(application, owner);
    if (kind == GRX_SCALABLE_SET)
        return new scalable_set_node(application, owner);
    return new g_node(application, owner, kind);
}

/// The set counts its fixed members.
void note_new_fix_state(g_node &geometry) {
    if (set_node *set = as_set(geometry.owning_set()))
        set->note_changed_members();
}

/// A geometry erases the connections on its links itself, and the application hears of them in that order.
void erase_unlinked_connections(const g_node &geometry) {
    // Looks at both ends of the first link, of which the far one may be missing. A connection can
    // refer to a geometry without being linked to it: `add_d` also registers a directed distance
    // with the line that gives its direction.
    const auto is_linked = [&geometry](const connector &connection) {
        const link_end *second = connection.first_end->partner_end();
        return connection.first_end->owner_node() == &geometry ||
               (second && second->owner_node() == &geometry);
    };
    // Removing a connection changes the live list, hence the snapshot. One removal may also take
    // other connections along, so membership is tested before the pointer is followed. Swapping
    // the two tests could read a connection that is gone.
    for (connector *connection : geometry.references.connections.snapshot())
        if (geometry.references.connections.contains(connection) && !is_linked(*connection))
            connection->remove();
}

// Radii and the constraints on three or four geometries answer false, so `add_d` refuses them.
// They have their own entries in `add_r`, `add_d3` and `add_d4`.
bool joins_two_geometries(dimension_type_code type) {
    switch (type) {
    case GRX_DISTANCE:
    case GRX_ANGLE:
    case GRX_CONCENTRIC:
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
    case GRX_COINCIDENT:
    case GRX_TANGENT:
    case GRX_NORMAL:
    case GRX_IDENTICAL:
    case GRX_EQUAL_RADIUS:
    case GRX_DEPENDENCE:
        return true;
    default:
        return false;
    }
}

bool is_radius_type(dimension_type_code type) {
    return type == GRX_RADIUS || type == GRX_MAJOR_RADIUS || type == GRX_MINOR_RADIUS;
}

} // namespace

node_graph::node_graph(dimension_system_impl &instance)
    : graph_contents(instance.serials), instance_(instance) {
    context_.mode_record.mode = MODE_RESULT;
    context_.mode_record.zero_tolerance = instance.context.initial_zero_tolerance();
}

node_graph::~node_graph() {
    // Forced, because an evaluation may have stopped half way and left the state as not evaluated.
    // The connections go next, ahead of the geometries that they end on.
    reset_state(RESET_DROP_CHIRALITY_REQUESTS | RESET_FORCE);
    for (node_list *list : {&application_d_list, &application_r_list, &application_e_list})
        list->remove_all();
    unknown_list.remove_all();
}

bool node_graph::is_empty() const {
    // Every connection ends on a geometry of its partition.
    return unknown_list.empty() && resolved_list.empty() && unresolved_list.empty() &&
           application_e_list.empty();
}

// An undone solution counts too, so `add_g` can still join a newcomer to its plan.
bool node_graph::has_solution() const {
    return state_ == STATE_EVALUATED || state_ == STATE_RE_EVALUATED || state_ == STATE_UNDONE;
}

// A repeated evaluation does not count, neither as the present state nor as the saved one. A
// waiting chirality request also rules rest out, since it may change the next result.
bool node_graph::is_at_rest() const {
    return state_ == STATE_EVALUATED && saved_state_ == STATE_EVALUATED && changes_ == CHANGES_NONE &&
           saved_changes_ == CHANGES_NONE && chirality_requests.empty();
}

// Building

g_node *node_graph::add_g(void *application) {
    // It has no shape, but it is the application's: unlike the engine's own nodes it outlasts an evaluation.
    if (!application)
        return new g_node(std::make_unique<solve_geometry>(nullptr, GRX_AUXILIARY, false), unknown_list);
    const geometry_type_code kind = frustum::g_identify(application);
    if (!can_be_added(kind))
        return nullptr;

    g_node *geometry = make_geometry_node(application, unknown_list, kind);
    geometry->push_shape_to_copies();
    // The count of quiet steps holds only while nothing else is done to the partition, and the
    // balance was counted without this node.
    quiet_drag_steps_ = 0;
    balance_computed_ = false;
    // Nothing constrains the newcomer yet, so it can join the plan instead of spoiling it.
    if (has_solution()) {
        geometry->reset_solution();
        geometry->set_resolved_simple();
        geometry->move_to_list(&resolved_list);
        // While `planned_` is filled, passes read it instead of `resolved_list`, so a stale copy
        // would skip the newcomer.
        forget_planned();
    }
    return geometry;
}

d_node *node_graph::add_d(void *application, g_node &first, g_node &second) {
    if (!application || &first == &second)
        return nullptr;
    const dimension_type_code type = frustum::dimension_type(application);
    if (!joins_two_geometries(type) || !dimension_kinds_allowed(type, *first.shape, second.shape.get()))
        return nullptr;

    // Every refusal lies above this line, so a rejected dimension leaves the plan and the solution
    // standing.
    reset_state();
    d_node *dimension = type == GRX_NORMAL
                            ? new normal_d_node(nullptr, first, second, &application_d_list, application)
                            : new d_node(nullptr, first, second, &application_d_list, type, application);
    dimension->prepare();
    dimension->update_value_access(true);
    // The line of a directed distance is registered as well, so that erasing the line finds this
    // dimension. It is null when there is no such line.
    for (g_node *geometry : {&first, &second, dimension->distance_direction().line})
        if (geometry)
            geometry->add_reference(*dimension);
    return dimension;
}

r_node *node_graph::add_r(void *application, g_node &geometry) {
    if (!application)
        return nullptr;
    const dimension_type_code type = frustum::dimension_type(application);
    if (!is_radius_type(type) || !dimension_kinds_allowed(type, *geometry.shape, nullptr))
        return nullptr;

    reset_state();
    auto *radius = new r_node(nullptr, geometry, &application_r_list, type, application);
    radius->update_value_access(true);
    geometry.add_reference(*radius);
    return radius;
}

g_node *node_graph::add_offset_g(void *application, g_node &parent) {
    if (!application || !offset_g_node::accepts_parent(parent))
        return nullptr;
    reset_state();
    g_node *offset = new offset_g_node(parent, application, unknown_list);
    offset->push_shape_to_copies();
    return offset;
}

d_node *node_graph::add_d3(void *application, g_node &first, g_node &second, g_node &third) {
    // All three must differ, unlike in `add_d4`, where only the two members of a pair must.
    if (!application || &first == &second || &first == &third || &second == &third)
        return nullptr;
    const dimension_type_code type = frustum::dimension_type(application);
    if ((type != GRX_SYMMETRIC && type != GRX_MIDPOINT && type != GRX_PATTERNED) ||
        !d3_kinds_allowed(type, *first.shape, *second.shape, *third.shape))
        return nullptr;

    reset_state();
    d_node *constraint = nullptr;
    if (type == GRX_SYMMETRIC)
        constraint = new symmetric_d_node(nullptr, first, second, third, &application_d_list, application);
    else if (type == GRX_PATTERNED)
        constraint = new patterned_d_node(application, first, second, third, application_d_list);
    else
        constraint = new midpoint_d_node(nullptr, first, second, third, &application_d_list, application);
    for (g_node *geometry : {&first, &second, &third})
        geometry->add_reference(*constraint);
    return constraint;
}

g_node *node_graph::add_pattern(void *application, g_node &defining) {
    if (!application)
        return nullptr;
    reset_state();
    return make_pattern_node(application, defining, unknown_list);
}

d_node *node_graph::add_d4(void *application, g_node &first, g_node &second, g_node &third, g_node &fourth) {
    // Only the members of one pair are compared. The distances A to B and B to C may share B, as
    // far as these pointer tests go, and B is then given to `add_reference` twice.
    if (!application || &first == &second || &third == &fourth ||
        !equal_distance_pairs_allowed(frustum::dimension_type(application), *first.shape, *second.shape,
                                      *third.shape, *fourth.shape))
        return nullptr;

    reset_state();
    d_node *equality =
        new equal_distance_d_node(nullptr, first, second, third, fourth, &application_d_list, application);
    for (g_node *geometry : {&first, &second, &third, &fourth})
        geometry->add_reference(*equality);
    return equality;
}

chirality_result node_graph::change_chirality(d_node &dimension, g_node *first, g_node *second) {
    if (!has_chirality(dimension, first, second))
        return GRX_CHIRALITY_NO_CHANGE;

    // The request is handed the queue that it waits in, and it stays there unless it is removed
    // below. The cast relies on `has_chirality` to accept a `second` only for an EQUAL_DISTANCE.
    chirality_request *request =
        second ? new equal_distance_chirality_request(static_cast<equal_distance_d_node &>(dimension), first,
                                                      second, chirality_requests)
               : new chirality_request(dimension, first, chirality_requests);
    // Without an evaluation there is nothing to judge the request by, so it stays queued and the
    // answer is left open. Otherwise it stays only if it can be applied and, when nothing has
    // changed since, would also move something.
    if (state() == STATE_NOT_EVALUATED)
        return GRX_CHIRALITY_UNKNOWN;
    // After a change the next solve may find room where there is none now.
    if (request->can_apply() && !(changes() == CHANGES_NONE && request->stays_in_place()))
        return GRX_CHIRALITY_CHANGE;
    // A new plan might do otherwise than the answer says.
    request->remove();
    return GRX_CHIRALITY_NO_CHANGE;
}

bool node_graph::move_to_set(g_node &geometry, g_node *set) {
    if (set && (!set->is_set_node() || geometry.is_set_node() || geometry.is_auxiliary_node() ||
                is_in_offset_family(geometry) || geometry.is_pattern_node()))
        return false;
    // Covers geometry that is in no set and is to stay in none. Returning before the reset keeps
    // the plan.
    if (geometry.owning_set() == set)
        return true;

    reset_state();
    // The old set is left before the node changes lists, and the new one is joined only once the
    // node is on its member list.
    if (geometry.owning_set())
        geometry.leave_set();
    geometry.move_to_list(set ? set->member_list() : &unknown_list);
    if (set)
        geometry.join_set(*set);
    return true;
}

// A second call restores the first state, but the plan is dropped each time.
void node_graph::toggle_fix(g_node &geometry) {
    reset_state();
    geometry.toggle_fixed();
    note_new_fix_state(geometry);
}

void node_graph::freeze(g_node &geometry) {
    reset_state();
    geometry.toggle_frozen();
    note_new_fix_state(geometry);
}

void node_graph::erase_g(g_node &geometry) {
    // The plan survives only if nothing refers to the geometry, it is no set, and no chirality
    // request is waiting that could name it.
    if (geometry.has_no_references() && !geometry.is_set_node() && chirality_requests.empty()) {
        // The plan holds without it; only the floating parts may have been found from it.
        forget_moved_components();
        // The focus and the planned arrays hold pointers to nodes, and must not keep one to the
        // node that is about to go.
        drag_focus_.reset();
        forget_planned();
        balance_computed_ = false;
        // Keeps `is_at_rest` from answering true on the strength of the evaluation before the
        // erasure.
        changes_ = CHANGES_UNKNOWN;
    } else {
        reset_state(RESET_DROP_CHIRALITY_REQUESTS);
    }
    // Offsets of the geometry are treated along with it. Connections that merely refer to one of
    // them are removed here, before `erase` deals with the linked ones.
    for (const g_node *erased : collect_with_offsets(geometry))
        erase_unlinked_connections(*erased);
    geometry.erase();
}

void node_graph::erase_d(d_node &dimension) {
    // A queued request may refer to this dimension, so the queue is emptied before the dimension
    // goes.
    reset_state(RESET_DROP_CHIRALITY_REQUESTS);
    dimension.remove();
}

void node_graph::erase_r(r_node &radius) {
    reset_state(RESET_DROP_CHIRALITY_REQUESTS);
    radius.remove();
}

// Exchange with the application

void node_graph::push_node_shapes() {
    // A copy of a fixed line reads for itself, so that the cost does not grow with the number of its
    // siblings.
    sweep_geometry([](g_node &geometry) {
        if (geometry.is_temporary() || geometry.is_variable())
            return;
        // Curves start to keep their evaluators' answers only after this reading. They go on until
        // `send_solution` ends the pass.
        geometry.shape->read_from_application();
        if (geometry.is_parametric_or_spline())
            geometry.enable_evaluation_cache();
    });
}

/// From here on the application moves its curves.
void node_graph::end_parametric_pass() {
    if (has_curves())
        for_each_geometry([](g_node &geometry) { geometry.disable_evaluation_cache(); });
}

void node_graph::update_connection_values_for(evaluation_operation operation) {
    // All of them, also in a narrowed drag, which must notice a value that was changed without a word.
    const bool was_narrowed = std::exchange(is_narrowed_, false);
    bool any_changed = false;
    bool any_redirected = false;
    for_each_application_connection([&](connector &connection) {
        // The old value and direction must be taken before the update overwrites them. If a
        // distance read 10 at the last step and reads 12 now, `any_changed` becomes true and the
        // partition stays widened.
        const double before = connection.access->value();
        const measuring_direction along = connection.access->directed_data();
        connection.update_value_access(operation != OPERATION_UNDO);
        any_changed = any_changed || connection.access->value() != before;
        any_redirected = any_redirected || !connection.access->directed_data().agrees_with(along);
    });
    // Narrowing returns only if it was on and every value is as before, because a changed value
    // can move geometry outside the focus.
    is_narrowed_ = was_narrowed && !any_changed;
    // A plan rests on the directions of directed distances.
    if (any_redirected)
        reset_state(RESET_KEEP_CHANGES);
}

void node_graph::finish_value_access() {
    // Leaves `pending_report_` as it is, since `send_solution` and both status reports still read
    // it.
    if (!has_motion_to_report())
        return;
    for (d_node *dimension : in_focus<d_node>(application_d_list)) {
        dimension->access->report_help_updates(hand_over_occasion());
        dimension->access->flags &= ~ACCESS_HELP_REPORTED;
    }
}

// Concerns motion only. In MODE_DRAWN statuses may still be waiting, and the status reports
// therefore test `pending_report_` alone.
bool node_graph::has_motion_to_report() const {
    return pending_report_ != REPORT_NOTHING && context_.mode_record.mode != MODE_DRAWN;
}

hand_over node_graph::hand_over_occasion() const {
    // The older copy stands for the whole way from the beginning, the saved one for the last step.
    // An undo against the saved copy is thus `undo_to_previous`, while a solve against it is
    // `further_solution` unless the mode is MODE_RESULT.
    const bool spans_all_steps = pending_report_ == REPORT_AGAINST_OLDER;
    if (reports_undo_)
        return spans_all_steps ? hand_over::undo_to_initial : hand_over::undo_to_previous;
    // A step that is solved on top of the last one leaves no way back beyond it.
    return spans_all_steps || context_.mode_record.mode == MODE_RESULT ? hand_over::first_solution
                                                                       : hand_over::further_solution;
}

void node_graph::send_solution() {
    // Must come before anything is handed over: answers kept from the old places would be wrong
    // once the application has moved its curves.
    end_parametric_pass();
    send_splines();
    if (has_motion_to_report()) {
        const hand_over occasion = hand_over_occasion();
        // A step counts along a line, which must not have been told its new place yet.
        if (context_.patterned_count > 0)
            sweep_geometry([occasion](g_node &geometry) {
                if (geometry.is_pattern_node())
                    geometry.refresh_identity_group(occasion);
            });
        // Takes the lists in their own order and not in that of `sweep_geometry`, because
        // something is handed over here. Pattern nodes are left to the pass above.
        for_each_geometry([occasion](g_node &geometry) {
            if (!geometry.is_pattern_node())
                geometry.refresh_identity_group(occasion);
        });
        // Waits until both passes above are through, so no shape is refreshed while another
        // geometry still has to be handed over.
        sweep_geometry([](g_node &geometry) { geometry.refresh_shape(); });
        // Notes the mode before `clear_evaluation_mode` ends it below.
        set_saved_mode(current_evaluation_mode());
    }
    // Cleared even when there was no motion to report, so that the next solve is not announced as
    // an undo.
    reports_undo_ = false;
    clear_evaluation_mode();
}

void node_graph::report_geometry_statuses() {
    if (pending_report_ == REPORT_NOTHING)
        return;
    // True compares with the saved statuses, false with the older ones. `pending_report_` is kept
    // for the connections, which come next.
    for_each_geometry(
        [this](g_node &geometry) { geometry.report_status(pending_report_ == REPORT_AGAINST_SAVED); });
}

void node_graph::report_connection_statuses() {
    // Taken and cleared in one step, so a repeated call reports nothing. This has to be the last
    // of the reports, as the others would find nothing pending after it.
    const report_basis basis = std::exchange(pending_report_, REPORT_NOTHING);
    if (basis == REPORT_NOTHING)
        return;
    for_each_application_connection(
        [basis](connector &connection) { connection.report_d_status(basis == REPORT_AGAINST_SAVED); });
}

} // namespace sketch_solver
