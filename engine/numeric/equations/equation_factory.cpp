/*
 * Walks through the constraints of a cluster and makes the equations that they need. `serve` sorts
 * them into stated terms, radii, hubs and plain connections, and passes over those that are
 * absorbed elsewhere or already expressed by shared unknowns. A new equation starts at
 * `cluster.rows`, which `count_rows` must advance before the next one is made. An answer of false
 * means that a constraint cannot be expressed here, and it ends the walk. The variant of the walk
 * decides how far shared unknowns may stand in for rows.
 */
#include "engine/numeric/equations/equation_factory.h"

#include "engine/graph/r_node.h"
#include "engine/graph/spline_part_d_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/curves/curve_relation_equation.h"
#include "engine/numeric/curves/curve_symmetry_equation.h"
#include "engine/numeric/curves/curve_tangency_equation.h"
#include "engine/numeric/curves/parameter_link_equations.h"
#include "engine/numeric/curves/spline_part_equation.h"
#include "engine/numeric/equations/contact_equation_search.h"
#include "engine/numeric/equations/general_equation.h"
#include "engine/numeric/equations/midpoint_spoke_equation.h"
#include "engine/numeric/equations/pattern_spoke_equation.h"
#include "engine/numeric/equations/point_distance_search.h"
#include "engine/numeric/equations/radius_equation.h"
#include "engine/numeric/equations/signed_distance_equations.h"
#include "engine/numeric/equations/symmetry_spoke_equation.h"
#include "engine/numeric/variables/term_equations.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {

namespace {

bool has_equations(const g_node &geometry) { return geometry.is_pattern_node() || geometry.is_simple_kind(); }

bool is_fixed_link(const d_node &connection) {
    return connection.type == GRX_PARAMETER_LINK && connection.parameter_nodes[0] &&
           !connection.value_node_link();
}

bool is_handled(const d_node &connection) {
    // What acts through connections of its own, and has none here, has nothing to be measured at.
    if (connection.type == GRX_NORMAL || connection.distance_direction().is_directed())
        return false;
    // These pass without a look at their ends, because `serve` gives them equations of their own
    // kinds.
    if (connection.has_flag(D_OFFSET_FAMILY) || connection.hub_of())
        return true;
    // At least one equation class must be able to measure the connection. The choice has to agree
    // with `create_equation`, so a new class needs an entry in both places.
    return has_equations(*connection.first_end_node()) && has_equations(*connection.second_end_node()) &&
           (general_equation::quantity_of(connection) || curve_distance_equation::serves(connection) ||
            curve_relation_equation::serves(connection) || is_fixed_link(connection) ||
            is_spline_part(connection.type));
}

bool makes_components_equal(const d_node &connection) {
    return connection.type == GRX_CONCENTRIC || connection.is_identity_link();
}

// A spoke without a record counts as not dropped.
bool was_dropped(const d_node &spoke) {
    const constraint_record *record = spoke.cluster_record();
    return record && record->state == constraint_state::redundant;
}

bool holds_line(const std::vector<member_record> &records) {
    return std::any_of(records.begin(), records.end(),
                       [](const member_record &record) { return record.node->is_line(); });
}

} // namespace

// Whether there are lines is settled here once, so members and referred geometries must be in
// place before the factory is made.
equation_factory::equation_factory(numeric_cluster &target, equation_walk variant)
    : cluster(target), walk(variant), has_lines(holds_line(target.members) || holds_line(target.referred)) {}

// Stops at the first constraint that cannot be served; equations made up to then stay on their
// lists. A cluster without constraints succeeds.
bool equation_factory::make_equations() {
    return std::all_of(cluster.constraints.begin(), cluster.constraints.end(),
                       [this](const constraint_record &record) { return serve(record); });
}

bool equation_factory::serve(const constraint_record &record) {
    // A constraint without a list needs no equation, which is no failure.
    equation_list *list = cluster.equation_list_for(record.connection);
    if (!list)
        return true;
    if (e_node *stated = record.connection->as_e_node()) {
        // Asked before `is_inequality`, because a bound that is held acts as an ordinary row for
        // the variable of its first term. An inequality that is not held takes no row number here
        // and is not counted.
        if (const auto held = cluster.held_bounds.find(stated); held != cluster.held_bounds.end())
            count_rows(new held_bound_equation(cluster.rows, *stated->terms().front()->variable(),
                                               held->second, *list));
        else if (stated->is_inequality())
            new inequality_term_equation(static_cast<inequality_node &>(*stated), *list);
        else if (record.state == constraint_state::in_force)
            count_rows(new term_equation(cluster.rows, *stated, *list));
        return true;
    }
    // A radius that is not in force is passed over before its geometry is examined, so it cannot
    // fail the walk.
    if (r_node *radius = record.connection->as_r_node())
        return record.state != constraint_state::in_force || serve_radius(*radius, *list);
    if (record.state != constraint_state::in_force || record.alias != 0)
        return true;
    // An equation enters itself in the record of a constraint, so this one may already be covered
    // by a contact point on a pair of curves.
    const bool is_absorbed =
        record.equation && record.equation->kind() == equation_kind::curve_pair_contact_point;
    if (is_absorbed || record.connection->type == GRX_DEPENDENCE)
        return true;
    d_node *connection = record.connection->as_d_node();
    if (!connection || !is_handled(*connection))
        return false;
    // Hubs leave before the test for records below, since `serve_hub` makes its own for the ends
    // of all spokes.
    if (connection->hub_of())
        return serve_hub(*connection, *list);
    // The dimension of a variable may lie within a set that is placed apart from the cluster.
    if (!cluster.record_of(connection->first_end_node()) || !cluster.record_of(connection->second_end_node()))
        return false;
    if (connection->has_flag(D_OFFSET_FAMILY))
        count_rows(new same_geometry_equation(cluster.rows, *connection, *list));
    else if (!is_left_to_shared_unknowns(*connection))
        count_rows(create_equation(*connection, *list));
    // Also reached without a new equation, when shared unknowns already express the connection.
    return true;
}

bool equation_factory::serve_radius(r_node &radius, equation_list &list) {
    if (!has_equations(*radius.first_end->owner_node()))
        return false;
    count_rows(new radius_equation(cluster.rows, radius, list));
    return true;
}

/// The first spoke that is met gets the equations for all three, except those that were dropped.
bool equation_factory::serve_hub(d_node &spoke, equation_list &list) {
    hub_node &hub = *spoke.hub_of();
    // The insertion fails for a hub that is already known, so its remaining spokes succeed without
    // another equation.
    if (!served_hubs.insert(&hub))
        return true;
    for (const d_node *each : hub.spokes)
        if (!cluster.record_of(each->first_end_node()))
            return false;
    // A symmetry of ellipses goes the other way and gets a single equation, which stands or falls
    // with the record of the first spoke.
    if (hub.as_symmetric_hub() && !hub.end_1_geometry()->is_ellipse_like())
        make_symmetry_equations(hub, list);
    else if (!was_dropped(*hub.spokes[0]))
        count_rows(create_hub_equation(hub, list));
    return true;
}

// Positions and directions can be dropped independently, each judged by the spoke that
// `namesake_of` answers. Counting after each keeps the rows consecutive: if the positions start at
// row 10 and take two, the directions start at 12.
void equation_factory::make_symmetry_equations(hub_node &hub, equation_list &list) {
    for (const hub_code aspect : {HUB_POSITIONS, HUB_DIRECTIONS})
        if ((hub.code & aspect) && !was_dropped(symmetry_spoke_equation::namesake_of(hub, aspect)))
            count_rows(new symmetry_spoke_equation(cluster.rows, hub, aspect, list));
}

equation *equation_factory::create_hub_equation(hub_node &hub, equation_list &list) const {
    if (hub.is_midpoint_hub())
        return new midpoint_spoke_equation(cluster.rows, hub, list);
    if (hub.as_d3_hub())
        return new pattern_spoke_equation(cluster.rows, hub, list);
    return new curve_symmetry_equation(cluster.rows, hub, list);
}

bool equation_factory::is_left_to_shared_unknowns(const d_node &connection) {
    const g_node &first = *connection.first_end_node();
    const g_node &second = *connection.second_end_node();
    // Ends with one record move together, and a computed value asks nothing of them. This holds in
    // every walk, so it is tested before the variant.
    if (connection.computes_value() && cluster.record_of(&first) == cluster.record_of(&second))
        return true;
    // This walk leaves nothing further to shared unknowns and writes out the remaining
    // connections.
    if (walk == equation_walk::cluster)
        return false;
    if (ends_on_set(connection))
        return !alignments.says_something_new(connection);
    if (first.is_ellipse_like() || second.is_ellipse_like())
        return curves_share_unknowns(connection);
    switch (connection.type) {
    // The stage walk leaves parallels out whatever the shapes look like; otherwise one is left out
    // only if the shapes already stand parallel, and gets a row if not. Perpendiculars are treated
    // alike.
    case GRX_PARALLEL:
        return walk == equation_walk::stage || are_parallel(*first.shape, *second.shape);
    case GRX_PERPENDICULAR:
        return walk == equation_walk::stage || are_perpendicular(*first.shape, *second.shape);
    case GRX_EQUAL_RADIUS:
        return true;
    // No rows remain when the leading components already share their column, or when the
    // connection takes no freedom.
    default:
        return rows_of(connection) == 0;
    }
}

/// Not every curve carries labels, so this asks what has really been shared.
bool equation_factory::curves_share_unknowns(const d_node &connection) const {
    // Both records must exist; `serve` has checked that before it asks.
    const member_record &first = *cluster.record_of(connection.first_end_node());
    const member_record &second = *cluster.record_of(connection.second_end_node());
    // Components are found by role, because the same role may have a different index in each
    // curve. What is compared is the column: equal columns mean one unknown. A curve that lacks
    // the component shares nothing.
    const auto share = [&](int component_roles::*role) {
        return first.has_component(first.roles.*role) && second.has_component(second.roles.*role) &&
               first.columns[first.roles.*role] == second.columns[second.roles.*role];
    };
    switch (connection.type) {
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return share(&component_roles::rotation);
    case GRX_EQUAL_MAJOR_RADIUS:
        return share(&component_roles::size);
    case GRX_EQUAL_MINOR_RADIUS:
        return share(&component_roles::minor_radius);
    default:
        return rows_of(connection) == 0;
    }
}

/// Or on a circle that has left its set, and has no radius to share either.
bool equation_factory::ends_on_set(const d_node &connection) const {
    const bool is_about_radius = connection.type == GRX_EQUAL_RADIUS || connection.is_identity_link();
    return std::ranges::any_of(std::array{connection.first_end_node(), connection.second_end_node()},
                               [&](const g_node *end) {
                                   return cluster.record_of(end)->node->is_set_node() ||
                                          (is_about_radius && end->kind() == GRX_CIRCLE_IN_SET);
                               });
}

/// One for each freedom that the connection takes, but none for components that are one unknown already.
int equation_factory::rows_of(const d_node &connection) const {
    // Only components that the connection makes equal can be saved by sharing, and only where both
    // ends have columns of their own instead of those of a set.
    if (walk == equation_walk::cluster || !makes_components_equal(connection) || ends_on_set(connection))
        return connection.freedoms_taken;
    const member_record &first = *cluster.record_of(connection.first_end_node());
    const member_record &second = *cluster.record_of(connection.second_end_node());
    int rows = 0;
    // The count ends at the first pair with the same column, so the rows stand for the leading
    // components. With three freedoms and columns 4, 5, 6 against 7, 8, 6 it answers 2, and the
    // third component needs no row.
    while (rows < connection.freedoms_taken && var_column(first, rows) != var_column(second, rows))
        ++rows;
    return rows;
}

// The tests run from the special to the general and the first match wins, so their order matters.
// Both ends must have records, since `rows_of` reads them.
equation *equation_factory::create_equation(d_node &connection, equation_list &list) {
    const bool first_is_point = connection.first_end_node()->is_point();
    const bool second_is_point = connection.second_end_node()->is_point();
    equation *special = nullptr;
    // Exactly one end must be a point; the contact is then made from the link end at that point.
    if (connection.type == GRX_COINCIDENT && first_is_point != second_is_point) {
        link_end &at_point = first_is_point ? *connection.first_end : *connection.second_end();
        special = make_contact_equation(cluster, at_point, cluster.rows, contact_coincidences);
    } else if (connection.type == GRX_DISTANCE && first_is_point && second_is_point && has_lines &&
               connection.freedoms_taken == 1 && !connection.always_satisfied()) {
        special = make_point_distance_equation(connection, cluster.rows, list);
    }
    // Either maker may answer null, and the connection then goes through the ordinary choices
    // below.
    if (special)
        return special;
    if (is_fixed_link(connection))
        return new parameter_link_equation_plain(cluster.rows, connection, list);
    if (is_spline_part(connection.type))
        return new spline_part_equation(cluster.rows, connection, list);
    if (curve_tangency_equation::serves(connection))
        return new curve_tangency_equation(cluster.rows, connection, list);
    if (curve_distance_equation::serves(connection))
        return new curve_distance_equation(cluster.rows, connection, list);
    if (curve_relation_equation::serves(connection))
        return new curve_relation_equation(cluster.rows, connection, list, rows_of(connection));
    // The last resort, which relies on `is_handled` having turned away what no class can measure.
    return new general_equation(cluster.rows, connection, list, rows_of(connection));
}

// Only equations on the cluster's main list take up rows; one on another list leaves the numbering
// alone. With 7 rows so far, an equation of 2 rows makes the next one start at 9.
void equation_factory::count_rows(const equation *made) {
    if (made->owner() == &cluster.equations)
        cluster.rows += made->row_count;
}

} // namespace sketch_solver
