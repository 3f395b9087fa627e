/*
 * Prepares the variables, equal parameters and equations of a graph for solving. Most functions
 * walk the application and internal lists and change the nodes in place; `unknown_values_hidden`
 * instead takes dimensions with a variable value out of play for a scope. What has to be left to
 * an iteration is marked by `needs_numeric_solving`, which `unresolved_network` reads when it
 * describes its vertices.
 */
#include "engine/evaluation/variable_preparation.h"

#include "engine/graph/p_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/equal_parameter_d_node.h"
#include "engine/graph/variables/parameter_classes.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>

namespace sketch_solver {
namespace {

void reserve_connections_on(const g_node &geometry) {
    if (geometry.is_held())
        return;
    for (const link_list *links : {&geometry.links, &geometry.radius_links})
        for (const link_end *end : links->enabled())
            end->connection()->needs_numeric_solving = true;
}

void reserve_networks_of(visited_set<g_node> &bounded) {
    // The set is also the list of work: variables inserted below are reached by the same loop.
    // With an inequality on a and an equation in a, b and c, the marks spread to b and c and then
    // to the dimensions acting on these.
    for (int next = 0; next < bounded.size(); ++next) {
        const v_node &variable = *bounded[next]->as_v_node();
        if (connector *acting = variable.acting_dimension())
            acting->needs_numeric_solving = true;
        for (const link_end *end : variable.term_links.all()) {
            const e_node *equation = end->connection()->as_e_node();
            // The mark is set in the same step that asks for it, so that an equation shared by
            // several variables is followed only once.
            if (std::exchange(end->connection()->needs_numeric_solving, true) || !equation)
                continue;
            for (const term_link *term : equation->terms())
                if (term->variable())
                    bounded.insert(term->variable());
        }
    }
}

// Places are compared as points on the curve, not as numbers, so two values that give the same
// point do not conflict. Without a fixed parameter the range is empty and the answer is no.
bool has_two_held_places(const std::vector<p_node *> &equal) {
    const auto first = std::ranges::find_if(equal, &p_node::is_fixed);
    return std::any_of(first, equal.end(), [first](const p_node *other) {
        return other->is_fixed() &&
               !other->curve.shape->same_point_at((*first)->parameter(), other->parameter());
    });
}

/// Parameters that are held at different places cannot be equal. All that would have to meet there stays
/// where it is.
void refuse_held_parameters(const graph_contents &graph) {
    for (const std::vector<p_node *> &equal : classes_of_equal_parameters(graph).members()) {
        if (!has_two_held_places(equal))
            continue;
        // The free parameters of the class are refused along with the held ones, and so are their
        // curves and the geometry at the other side.
        for (const p_node *parameter : equal) {
            parameter->dimension.set_state(NOT_RESOLVABLE);
            set_solve_state(parameter->curve, NOT_RESOLVABLE);
            set_solve_state(parameter->other_geometry(), NOT_RESOLVABLE);
        }
    }
}

template <class Action>
void for_each_equation(graph_contents &graph, Action action) {
    for (const node_list *list : {&graph.application_e_list, &graph.internal_e_list})
        for (e_node *equation : list->members<e_node>())
            action(*equation);
}

} // namespace

void measure_tied_variables(graph_contents &graph) {
    for (const d_node *dimension : graph.application_d_list.members<d_node>())
        if (v_node *variable = variable_of(*dimension))
            variable->measure_start_value();
}

void set_up_parameters(graph_contents &graph) {
    for_each_equal_parameter(graph, [](equal_parameter_d_node &equality) {
        if (equality.first_end->is_enabled())
            equality.prepare_links();
    });
    refuse_held_parameters(graph);
    for_each_equation(graph, [](e_node &equation) { equation.reserve_parameters(); });
}

unknown_values_hidden::unknown_values_hidden(graph_contents &graph) {
    for (d_node *dimension : graph.application_d_list.members<d_node>()) {
        if (!dimension->value_end)
            continue;
        // What has replaced a directed distance borrows its link to the variable.
        d_node &acting = *dimension->representative();
        // When nothing has replaced the dimension, it is its own representative and this changes
        // nothing.
        acting.value_end = dimension->value_end;
        // Added to the internal list, so the application list being walked here does not change.
        if (!acting.first_end_node()->is_held() || !acting.second_end_node()->is_held())
            acting.add_parallel_for_lines(graph.internal_d_list, true);
        acting.disable_ends();
        hidden_.push_back(&acting);
    }
}

unknown_values_hidden::~unknown_values_hidden() {
    for (d_node *dimension : hidden_) {
        // The flag is cleared before the dimension is activated again. A link lent to a
        // replacement is not taken back here.
        dimension->flags &= ~D_OUT_OF_PLAY;
        dimension->reactivate();
    }
}

void link_parameters_to_equations(graph_contents &graph) {
    for_each_equation(graph, [](e_node &equation) { equation.link_parameters(); });
    for_each_equal_parameter(graph, [](equal_parameter_d_node &equality) { equality.release_parameters(); });
    // Filled only after all equalities have released their parameters, so that the classes start
    // from separate ones.
    parameter_classes classes;
    for_each_equal_parameter(graph, [&](equal_parameter_d_node &equality) {
        // An equality that closes a circle gets no equation: of a = b, b = c and a = c, the third
        // joins nothing new. One that takes no part is not joined at all, as it would otherwise
        // make a needed one look superfluous.
        if (equality.takes_part() &&
            classes.join(equality.parameters[0]->representative(), equality.parameters[1]->representative()))
            equality.prepare_equation(graph);
    });
}

void reserve_for_numeric_solving(graph_contents &graph) {
    // Collects only the variables of inequalities as starting points; those of other equations are
    // added later if they are connected to one of these.
    visited_set<g_node> bounded;
    for_each_equation(graph, [&bounded](const e_node &equation) {
        for (const term_link *term : equation.terms()) {
            if (!term->variable() && term->is_enabled())
                reserve_connections_on(*term->owner_node());
            else if (equation.is_inequality())
                bounded.insert(term->variable());
        }
    });
    reserve_networks_of(bounded);
}

} // namespace sketch_solver
