/*
 * Strips symmetries of what the rest of the graph already says. `prune_symmetry_parts` settles the
 * angle parts first, then builds one `mirror_map` that its three position passes share.
 * `prune_symmetries_same_position` is an entry of its own: it compares symmetries by their centre
 * labels and their axis and leaves one position part for each such key. Both use `keep_score` to
 * choose which symmetry stays, and both change the hubs in place.
 */
#include "engine/rules/symmetry/symmetry_pruning.h"

#include "engine/graph/symmetry_queries.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/connections/relations_to_keep.h"
#include "engine/rules/symmetry/angle_equations.h"
#include "engine/rules/symmetry/mirror_map.h"
#include "engine/rules/symmetry/symmetry_rules.h"

#include <algorithm>
#include <cstdlib>

namespace sketch_solver {

namespace {

double keep_score(const hub_node &hub) { return relation_keep_score(*hub.spokes[0]->first_end); }

/// Of angle parts that imply one of them, those stay that serve placement best.
void prune_angle_parts(const graph_contents &graph) {
    std::vector<std::pair<double, hub_node *>> scored;
    for (const symmetry &pair : enabled_symmetries(graph))
        if (pair.has(HUB_DIRECTIONS) && pair.first.has_direction_kind(true) &&
            pair.first.direction_label != 0 && pair.second.direction_label != 0)
            scored.emplace_back(keep_score(pair.hub), &pair.hub);
    // The highest score comes first, so a later part that the stated ones imply is the one to go.
    // With equal scores the order of the graph decides.
    std::ranges::stable_sort(scored, std::greater(), [](const auto &entry) { return entry.first; });
    angle_equations stated;
    for (const auto &[score, hub] : scored)
        if (stated.implies_or_adds(symmetry::of(*hub)))
            hub->release_directions();
}

/// The connections that keep the radii equal stay.
void drop_centres(hub_node &hub) {
    // Between points or circles the connections of the hub are retired as PRUNED; other geometry
    // gives up its position part alone.
    if (hub.end_1_geometry()->is_point_or_circle())
        hub.retire_connections(PRUNED);
    else
        hub.release_positions();
}

bool has_one_centre_on_axis(const symmetry &pair) {
    // Both images share one centre here. If that already lies on the axis, the position part has
    // nothing to add, and the caller drops it without comparing.
    g_node *centre = pair.first.same_position_label(pair.second) ? find_centre_point(pair.first) : nullptr;
    return centre && coincident_with(*centre, pair.axis, false);
}

} // namespace

void prune_symmetries_same_position(graph_contents &graph) {
    label_map<hub_node *> best_of;
    for (const symmetry &pair : enabled_symmetries(graph)) {
        if (!pair.has(HUB_POSITIONS) || !pair.first.has_position_kind() || pair.first.centre_label == 0)
            continue;
        hub_node *other = &pair.hub;
        if (!has_one_centre_on_axis(pair)) {
            const label_key key =
                unordered_key(pair.first.centre_label, pair.second.centre_label, pair.axis.rigid_label);
            const auto [best, is_new] = best_of.try_emplace(key, other);
            if (is_new)
                continue;
            // After the swap `other` is the loser, and the map holds the one to keep. With scores
            // 3, 5, 4 the second displaces the first, which is dropped, and the third is dropped
            // at once. A tie keeps the earlier.
            if (keep_score(*other) > keep_score(*best->second))
                std::swap(other, best->second);
        }
        drop_centres(*other);
    }
}

void prune_symmetry_parts(graph_contents &graph) {
    prune_angle_parts(graph);
    const mirror_map mirrors(graph);
    prune_double_symmetries_pass(mirrors);
    prune_double_symmetry_pass(mirrors);
    prune_symmetry_triangles_pass(mirrors);
}

} // namespace sketch_solver
