/*
 * Looks up links, neighbours and connections for the rules, treating geometries of one rigid group
 * as one. The basic steps are `neighbours`, which collects the links of a type at a geometry up to
 * a limit, and `find_link_into_set`, which looks for a link between two groups;
 * `find_common_neighbour` combines them.
 */
#include "engine/rules/connections/link_searches.h"

namespace sketch_solver {

namespace {

auto is_of_type(dimension_type_code type) {
    return [type](const d_node &connection) { return connection.type == type; };
}

bool passes(const g_node &geometry, kind_test is_wanted) { return !is_wanted || (geometry.*is_wanted)(); }

} // namespace

neighbours::neighbours(g_node &geometry, dimension_type_code type, kind_test is_wanted, int most_found) {
    // Over a COINCIDENT the search may go on at an identical geometry.
    if (!geometry.may_have_link(type, GRX_COINCIDENT))
        return;
    // To look through a list costs little beside what is done for each that is found.
    constexpr int links_for_each = 5;
    // Guards the multiplication against overflow: a limit of 10 allows 50 links to be looked at,
    // while a limit near the largest `int` stays unbounded.
    const int most_links = most_found < std::numeric_limits<int>::max() / links_for_each
                               ? links_for_each * most_found
                               : std::numeric_limits<int>::max();
    const auto finished = find_group_link(geometry, link_scope::enabled, most_links, [&](link_end &end) {
        if (end.type() == type && passes(*end.far_node(), is_wanted) &&
            !in_one_rigid_group(*end.far_node(), geometry))
            links_.push(&end);
        return links_.size() > most_found;
    });
    // Beyond the limit the list is emptied rather than cut short, so callers see all neighbours or
    // none. Both tests are needed: the first catches too many links looked at, the second a search
    // stopped by one match too many.
    if (!finished || links_.size() > most_found)
        links_.clear();
}

// The first geometry that passes the test stands for its rigid group; those without a positive
// label are left out.
std::vector<g_node *> distinct_geometries(const graph_contents &graph, kind_test is_wanted) {
    std::vector<g_node *> distinct;
    std::vector<bool> is_taken;
    for_each_node(graph.unknown_list, [&](g_node &geometry) {
        if (!passes(geometry, is_wanted) || geometry.rigid_label <= 0)
            return;
        const auto label = static_cast<std::size_t>(geometry.rigid_label);
        // Doubling makes room for the label itself only because it is positive: label 5 gives size
        // 10.
        if (label >= is_taken.size())
            is_taken.resize(2 * label);
        if (!is_taken[label])
            distinct.push_back(&geometry);
        is_taken[label] = true;
    });
    return distinct;
}

// The result is a separate list, so callers may add or retire connections while going through it.
std::vector<d_node *> enabled_connections(const graph_contents &graph, dimension_type_code type) {
    std::vector<d_node *> found;
    for (const node_list *list : {&graph.application_d_list, &graph.internal_d_list})
        for (d_node *connection : list->members<d_node>())
            if (connection->type == type && connection->first_end->is_enabled())
                found.push_back(connection);
    return found;
}

link_end *find_link_into_set(g_node &geometry, g_node &target, dimension_type_code type) {
    return in_one_rigid_group(geometry, target)
               ? nullptr
               : find_link_between_groups(geometry, target, link_scope::enabled, is_of_type(type));
}

// Counts retired links too, unlike `find_link_into_set`.
bool is_or_was_linked(g_node &geometry, g_node &target, dimension_type_code type) {
    return find_link_between_groups(geometry, target, link_scope::all, is_of_type(type)) != nullptr;
}

// Stops at the first match. None may also mean that the only candidates were skipped as too
// crowded to check.
std::optional<common_neighbour> find_common_neighbour(g_node &first, g_node &second, dimension_type_code type,
                                                      kind_test is_wanted) {
    const bool from_second = is_more_crowded(first, second);
    for (const auto [common, link] : neighbours(from_second ? second : first, type, is_wanted)) {
        if (are_both_too_crowded(common, from_second ? first : second))
            continue;
        if (link_end *match = find_link_into_set(from_second ? first : second, common, type))
            return from_second ? common_neighbour{&common, match, &link}
                               : common_neighbour{&common, &link, match};
    }
    return std::nullopt;
}

} // namespace sketch_solver
