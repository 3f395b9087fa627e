#include "engine/evaluation/node_graph.h"

#include "engine/base/abort_check.h"
#include "engine/evaluation/status_snapshot.h"
#include "engine/graph/d_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/straight_stretches.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {
namespace {

void count_constraint(balance_record &record, int freedoms) {
    ++record.constraint_count;
    record.taken_freedoms += freedoms;
}

void count_constraints(const node_graph &partition, balance_record &record) {
    for (const d_node *dimension : partition.application_d_list.members<d_node>()) {
        const bool in_use = dimension->first_end->is_enabled() || dimension->second_end()->is_enabled();
        if (in_use && !dimension->is_out_of_play() && !dimension->ends_in_one_set())
            count_constraint(record, dimension->freedoms_taken);
    }
    for (const d_node *dimension : partition.internal_d_list.members<d_node>()) {
        if (dimension->first_end->is_disabled() || dimension->is_out_of_play())
            continue;
        // Each of the three spokes of a hub takes what the constraint takes once, so the third is subtracted.
        const bool is_third_spoke = dimension->hub_third_geometry() == dimension->first_end_node();
        count_constraint(record, is_third_spoke ? -dimension->freedoms_taken : dimension->freedoms_taken);
    }
    for (const node_list *list : {&partition.application_e_list, &partition.internal_e_list})
        for (const e_node *equation : list->members<e_node>())
            if (!equation->is_inequality() && equation->state != RESOLVED)
                count_constraint(record, 1);
}

/// The freedoms of such a point are the spline's, also if the engine has made it.
bool is_control_point(const g_node &geometry) {
    for (const link_end *end : geometry.links.all())
        if (end->type() == GRX_DEPENDENCE && end->far_node()->is_spline())
            return true;
    return false;
}

void count_geometry_freedoms(g_node &geometry, balance_record &record) {
    if (geometry.representative() != &geometry) {
        ++record.copy_count;
        return;
    }
    if (geometry.is_variable()) {
        geometry.is_temporary() ? --record.constrained_freedoms : ++record.geometry_freedoms;
        return;
    }
    ++record.representative_count;
    record.last_rigid_freedoms = geometry.is_auxiliary_node() ? 0 : kind_rigid_freedoms(geometry.kind());
    record.all_auxiliary = record.all_auxiliary && geometry.is_auxiliary_node();
    record.only_points_and_lines = record.only_points_and_lines && geometry.is_kind(GRX_POINT, GRX_LINE);

    const freedom_counts freedoms = geometry.freedoms_of();
    record.held_freedoms += freedoms.held;
    record.constrained_freedoms += geometry.radius_freedoms();
    if (slides_on_straight_stretch(geometry))
        --record.constrained_freedoms;
    if (const pattern_node *pattern = geometry.as_pattern(); pattern && pattern->pattern_determined())
        ++record.taken_freedoms;
    // Each DEPENDENCE has been counted as taking one freedom.
    if (geometry.curve_has_dependence() && !geometry.is_plainly_fixed())
        if (const int count = count_dependence_links(geometry, true); count > 0)
            record.taken_freedoms += count == 1 ? 1 : freedoms.free - count;
    if (!geometry.is_temporary() || geometry.is_set_node() || is_control_point(geometry)) {
        record.geometry_freedoms += freedoms.free;
        return;
    }

    // What the engine's own geometry uses up of the constraints is not taken from the application's.
    record.temporary_freedoms += freedoms.held;
    record.constrained_freedoms -= freedoms.free;
    if (geometry.is_simple_kind() && !geometry.is_plainly_fixed())
        record.constrained_freedoms += std::max(geometry.freedoms - geometry.freedoms_taken_by_links(), 0);
}

} // namespace

void balance_record::add(const balance_record &other) {
    geometry_freedoms += other.geometry_freedoms;
    constrained_freedoms += other.constrained_freedoms;
    constraint_count += other.constraint_count;
    taken_freedoms += other.taken_freedoms;
    held_freedoms += other.held_freedoms;
    temporary_freedoms += other.temporary_freedoms;
    class_count += other.class_count;
    representative_count += other.representative_count;
    last_rigid_freedoms += other.last_rigid_freedoms;
    copy_count += other.copy_count;
    all_auxiliary = all_auxiliary && other.all_auxiliary;
    only_points_and_lines = only_points_and_lines && other.only_points_and_lines;
}

int balance_status(const balance_record &record) {
    if (record.all_auxiliary)
        return 0;
    // Only the engine's own reference line is fixed: the sketch may shift but not turn.
    if (record.held_freedoms > 0 && record.held_freedoms == record.temporary_freedoms)
        return 2;
    if (record.representative_count < 2)
        return record.held_freedoms == 0 ? record.last_rigid_freedoms : 0;
    if (record.held_freedoms >= 3)
        return 0;

    // Geometry that all has one centre, or one direction, is its own image under one of the rigid motions.
    const bool all_identical = record.only_points_and_lines && record.taken_freedoms > 0 &&
                               record.taken_freedoms == 2 * record.constraint_count;
    const bool one_class = all_identical || record.class_count - record.copy_count == 1;
    return (record.held_freedoms > 0 ? 1 : 3) - (one_class ? 1 : 0);
}

void node_graph::count_balance() {
    balance_ = {};
    count_constraints(*this, balance_);
    for (const node_list *list : {&resolved_list, &unresolved_list, &unknown_list})
        for (g_node *geometry : list->members<g_node>())
            count_geometry_freedoms(*geometry, balance_);
    balance_.constrained_freedoms += balance_.taken_freedoms;
    balance_.class_count = class_count_;
    balance_computed_ = true;
}

void node_graph::discount_redundant_freedoms(int freedoms) {
    // A drag keeps the count of the evaluation before it, in which this has been done.
    if (balance_computed_ && !is_dragging())
        balance_.constrained_freedoms -= freedoms;
}

balance_record node_graph::balance_partition() {
    if (balance_computed_)
        return balance_;
    reset_state();
    push_node_shapes();
    update_connection_values_for(OPERATION_EVALUATE);

    // The rules run on the trial, so that the last motion can still be undone.
    const status_snapshot statuses(*this);
    const evaluation_mode_scope trial(MODE_TRIAL);
    context_.reset();
    for_each_geometry([](g_node &geometry) {
        geometry.reset_saved_transforms_and_level(STAGE_FIRST);
        geometry.count_held();
        geometry.status = UNRESOLVED;
    });
    begin_connections();
    prepare_rules();
    run_rule_loop();
    if (!check_abort())
        count_balance();
    clear_evaluated();
    return balance_computed_ ? balance_ : balance_record();
}

} // namespace sketch_solver
