/*
 * Answers for one connection what the solver asks whatever its rows measure: the distance
 * required, the signs of the radii, and its part in the redundancy analysis and the preliminary
 * pass. Most of these answers turn on whether the connection has a value of its own. One that has
 * never joins the trial solves, is no candidate for redundancy and cannot be dropped. The free
 * functions below fix the pass in which the others join and spread the status OVER_DEF.
 */
#include "engine/numeric/equations/dimension_equation.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/variables/term_equations.h"
#include "engine/placement/sides/side_codes.h"

#include <limits>

namespace sketch_solver {

namespace {

// A dimension whose value comes from a value node counts as having none of its own.
bool has_own_value(const d_node &connection) {
    return connection.is_dimension_like() && !connection.value_node_link();
}

} // namespace

dimension_equation::dimension_equation(int row, d_node &dimension, equation_list &list, int rows)
    : equation(row, list, rows), connection(dimension) {
    register_for(connection);
}

double dimension_equation::required_distance() const {
    // A computed value goes before a shared one, and the connection's own access is read only when
    // neither applies.
    if (connection.computes_value()) {
        // A value that is not to be had must not pass for zero.
        const std::optional<placement_target> target = connection.placement_value();
        // NaN fails the comparison in `each_row_within`, so a residual made from it is never taken
        // for satisfied.
        return target ? target->value : std::numeric_limits<double>::quiet_NaN();
    }
    return connection.is_shared_distance() ? connection.value_node()->value : connection.access->value();
}

side_signs dimension_equation::rim_signs() const {
    const g_node &first = *connection.first_end_node();
    const g_node &second = *connection.second_end_node();
    if (!first.is_circle_kind() && !second.is_circle_kind())
        return {};
    side_signs signs = decode_side_code(connection.chirality());
    // The radius drops out where an end has no rim or is measured at its centre. For a circle of
    // radius 3 whose centre is 10 from a point, signs of 1 for the centres and -1 for the circle
    // give 10 - 3 = 7.
    if (!first.is_circle_kind() || connection.acts_on_centre(first))
        signs.first = 0;
    if (!second.is_circle_kind() || connection.acts_on_centre(second))
        signs.second = 0;
    return signs;
}

ptr_stack<g_node> dimension_equation::measured_geometries() const {
    ptr_stack<g_node> ends;
    ends.push(connection.first_end_node());
    ends.push(connection.second_end_node());
    return ends;
}

void dimension_equation::commit() {
    if (connection.is_shared_distance())
        connection.value_node()->as_d4_value_node()->publish_value();
}

void dimension_equation::mark_over_defined() {
    mark_connection_over_defined(connection);
    // The source of the value shares the blame, but only if this cluster holds it.
    if (g_node *variable = connection.value_node_object(); cluster.has_member(variable))
        set_solve_state(*variable, OVER_DEF);
    if (connection.is_shared_distance() && cluster.has_member(connection.value_node()))
        set_solve_state(*connection.value_node(), OVER_DEF);
}

// True means that the equation still waits. A tangency that takes one freedom typically waits
// until the pass for tangencies, whereas a parallel without a value joins at once.
bool dimension_equation::counts_in_mode(trial_pass pass) const {
    return has_own_value(connection) || !joins_trial_in(connection, pass);
}

bool dimension_equation::is_redundancy_candidate() const { return !has_own_value(connection); }

// The iteration leaves these to shared unknowns, so they would hold on there, and something else would be one
// too many.
bool dimension_equation::can_drop() const {
    const bool is_left_to_labels = connection.type == GRX_PARALLEL || connection.type == GRX_PERPENDICULAR ||
                                   connection.type == GRX_EQUAL_RADIUS;
    return !is_left_to_labels && !has_own_value(connection);
}

void dimension_equation::drop(bool redundant) { drop_constraint(connection, redundant); }

prepass_role dimension_equation::role_in_prepass() const {
    if (only_serves_a_bound(connection))
        return prepass_role::set_aside;
    // A dimension with its own value stays out of the preliminary pass unless it needs numeric
    // solving.
    return has_own_value(connection) && !connection.needs_numeric_solving ? prepass_role::joins_later
                                                                          : prepass_role::takes_part;
}

// The passes overlap: a parallel without a value node fits both alignments and plain dimensions,
// and the first match decides. No connection is left over, since a tangency fits its own pass and
// any other type fits plain dimensions or shared values, depending on its value node.
bool joins_trial_in(const d_node &connection, trial_pass pass) {
    switch (pass) {
    case trial_pass::alignments:
        return connection.type == GRX_PARALLEL || connection.type == GRX_CONCENTRIC ||
               connection.is_identity_link() || connection.hub_of();
    case trial_pass::perpendicular_or_several_freedoms:
        return connection.type == GRX_PERPENDICULAR || connection.freedoms_taken >= 2;
    case trial_pass::plain_dimensions:
        return connection.type != GRX_TANGENT && !connection.value_node_link();
    case trial_pass::tangencies:
        return connection.type == GRX_TANGENT;
    case trial_pass::shared_values:
        return connection.value_node_link() != nullptr;
    }
    return false;
}

void mark_connection_over_defined(d_node &connection) {
    set_solve_state(*connection.first_end->node_or_set(), OVER_DEF);
    set_solve_state(*connection.second_end()->node_or_set(), OVER_DEF);
    connection.set_state(OVER_DEF);
}

void mark_links_over_defined(const g_node &from, dimension_type_code type, const g_node &to) {
    for (const link_end *end : from.links.enabled())
        if (end->type() == type && end->far_node()->same_set(to))
            mark_connection_over_defined(*end->dimension());
}

double recorded_sign(const dimension_value_access &access) {
    return access.offset_side == SIDE_NEGATIVE ? -1.0 : 1.0;
}

} // namespace sketch_solver
