// The rules on a single MIDPOINT.

#include "engine/rules/midpoints/midpoint_rules.h"

#include "engine/graph/midpoint_d_node.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/fixed_geometry/anchored_lines.h"
#include "engine/rules/midpoints/midpoint_hubs.h"

#include <map>

namespace sketch_solver {

namespace {

/// Adds what stands for a MIDPOINT of which two geometries are one. False when it is no such MIDPOINT.
bool restate_degenerate(graph_contents &graph, const midpoint_hub_node &hub) {
    g_node &first = *hub.end_1_geometry(), &second = *hub.end_2_geometry(), &middle = *hub.third_geometry();
    // Any point is equally far from both.
    if (first.same_set(second))
        return true;

    // When the middle is one of the ends, its distance to that end is zero, so its distance to the
    // other must be zero too: both ends become one point.
    if (first.is_point()) {
        // Ends that cannot move are left to be found apart.
        if ((!middle.same_set(first) && !middle.same_set(second)) ||
            ((first.is_held() || first.group_has_fixed_member()) &&
             (second.is_held() || second.group_has_fixed_member())))
            return false;
        second.add_identity_link(first, graph.internal_d_list);
        return true;
    }

    // Where the ends are not points, a middle lying on one is at distance zero from it and so must
    // lie on the other as well. With both incidences present nothing is added and the MIDPOINT can
    // go; with neither it is an ordinary one.
    const bool on_first = find_link_into_set(middle, first, GRX_COINCIDENT);
    const bool on_second = find_link_into_set(middle, second, GRX_COINCIDENT);
    if (on_first != on_second)
        middle.add_internal_d(on_first ? second : first, GRX_COINCIDENT, graph.internal_d_list);
    return on_first || on_second;
}

} // namespace

std::vector<midpoint_hub_node *> enabled_midpoints(const graph_contents &graph) {
    std::vector<midpoint_hub_node *> hubs;
    // A hub is reached through its GRX_MIDPOINT_SPOKE, and the first end of that spoke decides
    // whether it is in force.
    for (const d_node *spoke : graph.internal_d_list.members<d_node>())
        if (spoke->type == GRX_MIDPOINT_SPOKE && spoke->first_end->is_enabled())
            hubs.push_back(static_cast<midpoint_hub_node *>(spoke->hub_of()));
    return hubs;
}

bool rule_midpoint_degenerate(graph_contents &graph) {
    bool changed = false;
    std::map<std::array<int, 3>, midpoint_hub_node *> stated;
    for (midpoint_hub_node *hub : enabled_midpoints(graph)) {
        if (!restate_degenerate(graph, *hub)) {
            const auto [entry, is_new] = stated.try_emplace(
                midpoint_key(*hub->end_1_geometry(), *hub->end_2_geometry(), *hub->third_geometry()), hub);
            if (is_new)
                continue;
            // Of two that say the same, the one whose middle has more links stays: with 3 links on
            // the stored middle and 5 on the new one, the swap puts the new hub in the map and
            // leaves the stored one to be released.
            if (hub->third_geometry()->links.total() > entry->second->third_geometry()->links.total())
                std::swap(hub, entry->second);
        }
        hub->release_hub();
        changed = true;
    }
    return changed;
}

bool rule_midpoint_on_line(graph_contents &graph) {
    // Built at the first candidate, so a graph without one does not pay for the index.
    std::optional<fixed_line_index> fixed_lines;
    bool changed = false;
    for (midpoint_hub_node *hub : enabled_midpoints(graph)) {
        g_node &middle = *hub->third_geometry();
        if (!hub->end_1_geometry()->is_point() || middle.containing_set())
            continue;
        const g_node *first = staying_member(*hub->end_1_geometry());
        const g_node *second = first ? staying_member(*hub->end_2_geometry()) : nullptr;
        if (!second || !lie_apart(*first, *second))
            continue;
        if (!fixed_lines)
            fixed_lines.emplace(graph);
        // For ends at (0, 0) and (4, 2) this asks for a fixed line through (2, 1) at right angles
        // to (4, 2), where the points equally far from both lie.
        const vector2 from = first->shape->position(), to = second->shape->position();
        g_node *bisector = fixed_lines->find({interpolate(from, to, 0.5), (to - from).perpendicular()});
        if (!bisector || !middle.pair_not_both_held(*bisector))
            continue;
        // The incidence is put in place before the hub is released, since it takes over what the
        // hub said about the middle.
        if (!find_link_into_set(middle, *bisector, GRX_COINCIDENT))
            add_incidence_given(graph, middle, *bisector, {first, second, bisector});
        hub->release_hub();
        changed = true;
    }
    return changed;
}

bool rule_midpoint_as_symmetry(graph_contents &graph) {
    std::vector<midpoint_d_node *> midpoints;
    // The midpoints are gathered before any is converted, so keeps_hub is asked of each hub while
    // the graph is still unchanged.
    for (const midpoint_hub_node *hub : enabled_midpoints(graph))
        if (!hub->keeps_hub())
            midpoints.push_back(static_cast<midpoint_d_node *>(hub->owner_d_node()));
    for (midpoint_d_node *midpoint : midpoints)
        midpoint->convert_to_symmetric();
    return !midpoints.empty();
}

} // namespace sketch_solver
