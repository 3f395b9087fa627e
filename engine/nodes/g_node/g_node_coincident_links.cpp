// Structure that coincident geometry holds twice, and searches around it.

#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/graph/searching_functors.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/link_walk.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/placement/geometry/geometry_tests.h"

namespace sketch_solver {

namespace {

// Walks the links around a node to find structure that repeats: a second route through parallel
// and perpendicular connections, a touching line that already has a given relation, a hub between
// two given geometries, or fixed lines that would pull a point off its place. These searches work
// from link lists and shapes, and compare positions within linear_resolution(). Only
// hand_over_links rewires the graph, moving what hangs on one node to an heir.
bool is_direction_step(const link_end &end) {
    const d_node &connection = *end.dimension();
    // A disabled connection still carries direction while it is out of play; one that computes its
    // value does so only as an implied perpendicular.
    return (connection.type == GRX_PARALLEL || connection.type == GRX_PERPENDICULAR) &&
           (end.is_enabled() || connection.is_out_of_play()) &&
           (!connection.computes_value() || connection.is_implied_perpendicular());
}

/// Adds the direction network of `line` to `reached`, and answers whether it met a node that was there
/// already.
bool mark_direction_network(g_node &line, visited_set<g_node> &reached) {
    // A start that an earlier walk put in the same set is itself a second meeting, so nothing is
    // walked again.
    if (!reached.insert(&line))
        return true;
    bool met_again = false;
    walk_links(line, {.scope = link_scope::all}, [&](link_end &end) {
        if (!is_direction_step(end))
            return link_step::pass;
        const link_step step = follow_once(end, reached);
        // Steps of other types have returned above, so a pass here means that the far node was
        // already in the set.
        met_again |= step == link_step::pass;
        return step;
    });
    return met_again;
}

bool is_related_to(const g_node &line, const g_node &other, dimension_type_code relation) {
    return find_connection_between(line.links, other.links, [relation](const d_node &connection) {
        return connection.type == relation && connection.is_fully_enabled();
    });
}

} // namespace

// ---- Clean-up ----

r_node *g_node::find_attachment_r_node(dimension_type_code type) const {
    for (const link_end *end : radius_links.enabled())
        if (connector *radius = end->connection(); radius->type == type && radius->computes_value())
            return radius->as_r_node();
    return nullptr;
}

bool g_node::direction_network_has_cycle() {
    // The set must be new for each call, or the start would count as met before the walk begins.
    visited_set<g_node> reached;
    return mark_direction_network(*this, reached);
}

void g_node::hand_over_links(g_node &heir) {
    assert(&heir != this);
    // Each move must take the end out of this list, since the loop stops only when the list is
    // empty; hence the assertion that the heir is another node.
    while (link_end *end = links.first())
        end->move_to_node(heir);

    // A radius stays, as its link end does.
    for (connector *connection : references.connections.snapshot())
        if (d_node *dimension = connection->as_d_node()) {
            remove_reference(*dimension);
            heir.add_reference(*dimension);
            dimension->refresh_after_change(this, &heir);
        }

    for (g_node *dependant : references.dependants.snapshot()) {
        remove_dependant(*dependant);
        heir.add_dependant(*dependant);
        dependant->replace_defining_node(*this, heir);
    }
}

// ---- Searches ----

g_node *find_touching_line_parallel_to(g_node &start, const g_node &other, vector2 place,
                                       dimension_type_code relation) {
    const dimension_type_code contact = start.is_point() ? GRX_COINCIDENT : GRX_TANGENT;
    for (const link_end *end : start.links.enabled()) {
        g_node &line = *end->far_node();
        if (!line.is_line() || end->type() != contact ||
            (line.shape->line_point() - place).length() > linear_resolution())
            continue;
        // Any relation other than GRX_PARALLEL is tested as perpendicular.
        const bool lies_as_asked = relation == GRX_PARALLEL ? are_parallel(*line.shape, *other.shape)
                                                            : are_perpendicular(*line.shape, *other.shape);
        // Lying parallel by chance is not enough: an enabled connection of that type must join the
        // two lines.
        if (lies_as_asked && is_related_to(line, other, relation))
            return &line;
    }
    return nullptr;
}

bool is_hub_third_of(g_node &start, const g_node &first, const g_node &second) {
    ptr_stack<link_end> spokes;
    collect_links_of_type(start, GRX_MIDPOINT_SPOKE, spokes);
    return std::ranges::any_of(spokes, [&](const link_end *spoke) {
        const hub_node *hub = spoke->far_node()->as_hub();
        const auto has_ends = [hub](const g_node &one, const g_node &other) {
            return in_one_rigid_group(*hub->end_1_geometry(), one) &&
                   in_one_rigid_group(*hub->end_2_geometry(), other);
        };
        // The hub is tested first because has_ends dereferences it; the ends may match in either
        // order.
        return hub && (has_ends(first, second) || has_ends(second, first));
    });
}

bool coincident_fixed_lines_agree(g_node &start, const g_node &partner, const solve_geometry &reference) {
    if (!partner.is_line())
        return true;
    const vector2 place = start.shape->point();
    ptr_stack<link_end> coincidences;
    collect_links_of_type(start, GRX_COINCIDENT, coincidences);
    return std::ranges::all_of(coincidences, [&](const link_end *end) {
        const g_node &line = *end->far_node();
        if (!line.is_line() || !line.is_plainly_fixed() || in_one_rigid_group(line, partner))
            return true;
        const std::optional<vector2> crossing = line_intersection(reference, *line.shape);
        // Lines without a crossing count as agreeing. With the point at (2, 0), a fixed line x = 2
        // and a reference y = 1, the crossing (2, 1) is 1 away, so the answer is false if the
        // resolution is smaller.
        return !crossing || (*crossing - place).length() <= linear_resolution();
    });
}

} // namespace sketch_solver
