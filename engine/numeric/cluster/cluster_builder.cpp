#include "engine/numeric/cluster/cluster_builder.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/active_components.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/cluster/shared_unknowns.h"
#include "engine/numeric/cluster/symmetric_start.h"
#include "engine/numeric/curves/dependence_equation.h"
#include "engine/numeric/equations/gauge_equation.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

/// The component of `source` that plays the same role as `component` does among `own`.
int matching_component(const component_roles &own, int component, const component_roles &source) {
    if (component == own.rotation)
        return source.rotation;
    if (component == own.size && source.size != no_component)
        return source.size;
    return component;
}

} // namespace

bool cluster_builder::build_equations(bool reduced) {
    return build(reduced ? equation_walk::local : equation_walk::cluster, false);
}

bool cluster_builder::build_stage_equations(bool hold_lone_curve) {
    if (!build(equation_walk::stage, hold_lone_curve))
        return false;
    unify_angular_scales();
    cluster.begin_stage_members();
    return true;
}

bool cluster_builder::build(equation_walk walk, bool hold_lone_curve) {
    if (!is_handled())
        return false;
    const bool reduced = walk != equation_walk::cluster;
    cluster.prepare_records();
    // A value may lead to a dimension within a set that is not solved here.
    const auto has_records = [this](const constraint_record &record) {
        const d_node *dimension = record.connection->as_d_node();
        return !dimension || (cluster.record_of(dimension->first_end_node()) &&
                              cluster.record_of(dimension->second_end_node()));
    };
    if (!std::ranges::all_of(cluster.constraints, has_records))
        return false;
    cluster.unknowns = cluster.rows = cluster.fixed_code_count = cluster.fixed_radius_count = 0;

    identify_duplicates(cluster);
    const bool is_held = !cluster.changes_least;
    if (reduced && is_held)
        anchor_rigid_motion(cluster);
    if (walk == equation_walk::stage && is_held)
        anchor_turn_of_cut_piece(cluster);
    const bool scale_anchored = !is_held || anchor_scale(cluster);

    // These move the geometry to where the relations hold that get no rows.
    share_components(cluster);
    place_symmetric_images(cluster);
    sync_aliases(cluster);
    cluster.regenerate_curves();
    for (member_record &record : cluster.members)
        record.set_reference_point();

    if (!equation_factory(cluster, walk).make_equations())
        return false;
    cluster.rows = 0;
    cluster.for_each_equation([this](equation &member) { cluster.append_rows(member); });
    for (equation *pull : cluster.objective.members<equation>())
        pull->first_row = ROWS_NONE;
    lone_curve_held = hold_lone_curve && fix_lone_curve(cluster);
    number_referred_columns();
    number_member_columns(reduced);
    if (!assign_offset_columns() || !assign_extra_columns())
        return false;
    if (!cluster.dependent_curves.empty())
        cluster.dependences = std::make_unique<dependence_equation>(cluster);

    if (!scale_anchored)
        if (const std::optional<gauge> held = find_gauge(cluster))
            new gauge_equation(cluster.rows++, cluster.equations, *held);
    cluster.regular_rows = cluster.rows;
    return true;
}

bool cluster_builder::is_handled() const {
    const auto is_handled_geometry = [](const member_record &record) {
        const g_node &geometry = *record.node;
        return geometry.is_simple_kind() || geometry.is_set_node() || geometry.is_pattern_node() ||
               geometry.is_auxiliary_node();
    };
    return std::ranges::all_of(cluster.members, is_handled_geometry) &&
           std::ranges::all_of(cluster.referred, is_handled_geometry);
}

// A component only ever follows a record that comes before its own, referred records before members, so in
// that order every source has its final column when it is needed.

void cluster_builder::number_referred_columns() {
    for (member_record &record : cluster.referred) {
        for (int component = 0; component < record.roles.count; ++component) {
            if (record.owns(component))
                give_fixed_code(record, component);
            else
                resolve_shared_column(record, component);
        }
    }
}

void cluster_builder::number_member_columns(bool share) {
    for (member_record &record : cluster.members) {
        if (record.node->is_offset())
            continue;
        if (share)
            copy_line_sense(record);
        for (int component = 0; component < record.roles.count; ++component) {
            if (record.alias == 0 && var_fixed(record, component))
                give_fixed_code(record, component);
            else if (record.alias == 0 && (!share || record.owns(component)))
                number_own_component(record, component);
            else
                resolve_shared_column(record, component);
        }
    }
}

/// An offset curve moves with its base, and has only its distance to itself.
bool cluster_builder::assign_offset_columns() {
    for (member_record &record : cluster.members) {
        if (!record.node->is_offset())
            continue;
        const member_record *base = cluster.record_of(carrier_of(*record.node));
        if (!base)
            return false;
        const int distance = record.roles.size;
        std::copy_n(base->columns.begin(), distance, record.columns.begin());
        std::copy_n(base->fixed.begin(), distance, record.fixed.begin());
        std::copy_n(base->reversed.begin(), distance, record.reversed.begin());
        if (var_fixed(record, distance))
            give_fixed_code(record, distance);
        else
            record.columns[distance] = cluster.unknowns++;
    }
    return true;
}

void cluster_builder::number_own_component(member_record &record, int component) {
    if (component_is_active(cluster, *record.node, component)) {
        record.columns[component] = cluster.unknowns++;
    } else {
        record.fixed[component] = component_fix::inactive;
        give_fixed_code(record, component);
    }
}

void cluster_builder::give_fixed_code(member_record &record, int component) {
    record.columns[component] = -++cluster.fixed_code_count;
    if (record.node->is_circle_kind() && component == COMPONENT_RADIUS)
        ++cluster.fixed_radius_count;
}

void cluster_builder::resolve_shared_column(member_record &record, int component) {
    const member_record &source = cluster.record_by_sharing_code(record.columns[component]);
    const int source_component = matching_component(record.roles, component, source.roles);
    assert(source.has_component(source_component));

    // Lines turn counter-clockwise with their unknown, ellipses clockwise.
    if (component == record.roles.rotation)
        record.reversed[component] = source.reversed[source_component] != (source_component != component);
    record.columns[component] = source.columns[source_component];
    record.fixed[component] = source.fixed[source_component];
}

/// Coincident lines share their offset, which moves each along its own normal.
void cluster_builder::copy_line_sense(member_record &record) {
    const int source_code = record.columns[COMPONENT_LINE_OFFSET];
    if (!record.node->is_line() || record.owns(COMPONENT_LINE_OFFSET) || record.owns(COMPONENT_LINE_ANGLE) ||
        source_code < 0)
        return;
    const member_record &source = cluster.members[source_code];
    const bool opposed = dot(record.node->shape->direction(), source.node->shape->direction()) < 0.0;
    record.reversed[COMPONENT_LINE_OFFSET] = source.reversed[COMPONENT_LINE_OFFSET] != opposed;
}

/// Geometries that share a rotation must turn alike for one step of it: all get the largest of their scales.
void cluster_builder::unify_angular_scales() {
    std::vector<double> scales(cluster.unknowns, 0.0);
    const auto for_each_rotation = [&](auto action) {
        for (member_record &record : cluster.members) {
            const int rotation = record.roles.rotation;
            if (record.has_component(rotation) && !var_fixed(record, rotation))
                action(record.vars.angular_scale, scales[record.columns[rotation]]);
        }
    };
    for_each_rotation([](double own, double &common) { common = std::max(common, own); });
    for_each_rotation([](double &own, double common) { own = common; });
}

bool cluster_builder::assign_extra_columns() {
    for (equation_list *list : {&cluster.equations, &cluster.inactive})
        for (equation *member : list->members<equation>())
            cluster.unknowns += member->assign_columns(cluster.unknowns);
    for (equation *member : cluster.equations.members<equation>())
        if (!member->link_partners())
            return false;
    return true;
}

} // namespace sketch_solver
