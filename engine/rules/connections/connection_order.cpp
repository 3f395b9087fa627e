/*
 * Puts connections in the order in which they are to be carried over to images. Levels spread from
 * the dimensioned geometries through the graph by way of the number field of each geometry, are
 * copied into entries with their connections, and are then wiped. A heap with
 * propagation_order_compare turns the entries into a list. The help predicates at the end classify
 * the choice of side, and the comparison uses one of them.
 */
#include "engine/rules/connections/connection_order.h"

#include "engine/base/priority_heap.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/list_traversals.h"

namespace sketch_solver {

namespace {

template <class Operation>
void for_each_enabled_connection(const graph_contents &graph, Operation operation) {
    for (const node_list *list : {&graph.application_d_list, &graph.internal_d_list})
        for (d_node *connection : list->members<d_node>())
            if (connection->first_end->is_enabled())
                operation(*connection);
}

std::vector<g_node *> level_seeds(const graph_contents &graph) {
    std::vector<g_node *> seeds;
    for_each_enabled_connection(graph, [&](const d_node &connection) {
        // Both dimensions and connections with a one-sided help choice serve as sources of level
        // 1.
        if (connection.is_dimension_like() || connection.help_choice() == HELP_CHOICE_ONE_SIDE)
            seeds.push_back(connection.first_end_node());
    });
    // Dragged geometries matter only when the loop above found nothing; with no seed of either
    // kind the list stays empty.
    if (seeds.empty())
        for (g_node *geometry : graph.unknown_list.members<g_node>())
            if (geometry->record_code() != DRAG_RECORD_NONE)
                seeds.push_back(geometry);
    return seeds;
}

int level_between_ends(const d_node &connection) {
    const int first = connection.first_end_node()->number, second = connection.second_end_node()->number;
    return second != 0 && second < first ? second : first;
}

} // namespace

std::vector<connection_level> seed_connection_levels(graph_contents &graph,
                                                     const std::function<bool(const d_node &)> &wanted) {
    // Must come before the entries are made, because level_between_ends reads the numbers it
    // leaves. Counting from 1 keeps 0 free for geometries that are not reached.
    propagate_levels(level_seeds(graph), 1);
    std::vector<connection_level> levels;
    for_each_enabled_connection(graph, [&](d_node &connection) {
        if (wanted(connection))
            levels.push_back({&connection, level_between_ends(connection)});
    });
    // The numbers are scratch values, and leftovers would pass for levels in a later use.
    for_each_node(graph.unknown_list, [](g_node &geometry) { geometry.number = 0; });
    return levels;
}

// The first criterion that differs decides. Parameter nodes come early, then pending help sides,
// then low levels, then the application's connections before internal ones, and last the shapes of
// the first and second ends.
bool propagation_order_compare(const connection_level &first, const connection_level &second) {
    const d_node &one = *first.connection, &other = *second.connection;
    if (one.has_flag(D_PARAMETER_NODES) != other.has_flag(D_PARAMETER_NODES))
        return other.has_flag(D_PARAMETER_NODES);
    if (help_side_pending(one) != help_side_pending(other))
        return help_side_pending(other);
    if (first.level != second.level)
        return first.level == 0 || (second.level != 0 && first.level > second.level);
    if (one.is_internal() != other.is_internal())
        return one.is_internal();
    // Shapes that compare as equal leave neither connection after the other.
    if (!one.first_end_node()->same_set(*other.first_end_node()))
        return one.first_end_node()->compare_shapes(*other.first_end_node()) == 1;
    return one.second_end_node()->compare_shapes(*other.second_end_node()) == 1;
}

std::vector<d_node *> connections_in_propagation_order(graph_contents &graph,
                                                       const std::function<bool(const d_node &)> &wanted) {
    // Shapes are compared within a tolerance, which is no order that the standard sort may be given.
    priority_heap<connection_level, decltype(&propagation_order_compare)> heap(propagation_order_compare);
    for (const connection_level &entry : seed_connection_levels(graph, wanted))
        heap.insert(entry);
    std::vector<d_node *> ordered;
    while (!heap.empty())
        ordered.push_back(heap.pop().connection);
    return ordered;
}

// HELP_CHOICE_ONE_SIDE satisfies both this test and help_side_pending, so the two are not
// opposites.
bool help_sides_settled(const d_node &connection) {
    return connection.help_choice() == HELP_CHOICE_NONE || connection.help_choice() == HELP_CHOICE_ONE_SIDE;
}

bool help_side_pending(const d_node &connection) {
    return connection.help_choice() == HELP_CHOICE_ONE_SIDE ||
           connection.help_choice() == HELP_CHOICE_TWO_SIDES;
}

// Stricter than help_sides_settled: a one-sided choice is refused too, as is the general help
// case.
bool help_allows_propagation(const d_node &connection) {
    return connection.help_case() != HELP_CHOICE_GENERAL && connection.help_choice() == HELP_CHOICE_NONE;
}

} // namespace sketch_solver
