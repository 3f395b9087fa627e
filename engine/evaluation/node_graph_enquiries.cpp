/*
 * Answers questions about a node_graph from outside a solve: how far a geometry has moved, and
 * which nodes it holds. The two transform enquiries look the geometry up under the mode of the
 * last solution, not the one now current. The list methods append to the caller's vector without
 * clearing it, and leave out what the engine keeps for itself or has only on trial.
 */
#include "engine/evaluation/node_graph.h"

#include "engine/evaluation/geometry_roster.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Between evaluations the geometry is looked at as it was when its solution was handed over.
evaluation_mode solution_mode() {
    const evaluation_mode_record &record = current_mode_record();
    // With mode MODE_DRAWN and saved_mode MODE_RESULT this gives MODE_RESULT; MODE_DRAWN comes out
    // only when both are MODE_DRAWN.
    return record.mode == MODE_DRAWN ? record.saved_mode : record.mode;
}

} // namespace

transform node_graph::enquire_transform(g_node &geometry) {
    if (solution_mode() == MODE_DRAWN)
        return {};
    const evaluation_mode_scope solved(solution_mode());
    return find_extra_for(geometry).current_transform();
}

transform node_graph::enquire_selected_transform(g_node &geometry) {
    // A re-evaluation that is not full ends in STATE_RE_EVALUATED and so gets the default
    // transform too, while STATE_UNDONE still goes on to the lookup.
    if (state_ == STATE_NOT_EVALUATED || state_ == STATE_RE_EVALUATED)
        return {};
    const evaluation_mode_scope solved(solution_mode());
    return find_extra_for(geometry).shape->motion_from_initial();
}

void node_graph::list_geometries(std::vector<g_node *> &found) {
    for (g_node *geometry : geometry_roster::geometry_of(*this))
        if (!geometry->is_auxiliary_node())
            found.push_back(geometry);
}

void node_graph::list_dimensions(std::vector<d_node *> &found) {
    for (d_node *dimension : application_d_list.members<d_node>())
        if (!dimension->is_on_trial())
            found.push_back(dimension);
}

void node_graph::list_radii(std::vector<r_node *> &found) {
    for (r_node *radius : application_r_list.members<r_node>())
        if (!radius->is_on_trial())
            found.push_back(radius);
}

void node_graph::list_parameters(std::vector<p_node *> &found) {
    // Parameters are reached through their dimensions, and those of a dimension on trial are not
    // left out here.
    for (const d_node *dimension : application_d_list.members<d_node>())
        for (p_node *parameter : p_nodes_of(*dimension))
            if (parameter->is_of_application())
                found.push_back(parameter);
}

void node_graph::list_equations(std::vector<e_node *> &found) {
    for (e_node *equation : application_e_list.members<e_node>())
        found.push_back(equation);
}

void node_graph::list_variables(std::vector<v_node *> &found) {
    // Auxiliary nodes are not skipped as in list_geometries, so a variable that is one is still
    // found.
    for (g_node *geometry : geometry_roster::geometry_of(*this))
        if (v_node *variable = geometry->as_v_node())
            found.push_back(variable);
}

} // namespace sketch_solver
