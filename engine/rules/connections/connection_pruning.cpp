/*
 * Takes connections out of play that others imply. Most calls end in the span form of
 * prune_with_duplicates, which retires the connection and then marks its duplicates with the same
 * reasons. Shared distances are retired alone, and of several with the same meaning the first
 * stays.
 */
#include "engine/rules/connections/connection_pruning.h"

#include "engine/graph/duplicate_connections.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/rules/connections/link_searches.h"

#include <algorithm>

namespace sketch_solver {

// Duplicates are marked only after the connection has really been retired; if it is disabled or
// cannot be retired, nothing else changes and the result is false.
bool prune_with_duplicates(d_node &implied, std::span<d_node *const> reasons) {
    if (implied.first_end->is_disabled() || !implied.retire(PRUNED))
        return false;
    mark_duplicate_d_nodes(implied, reasons);
    mark_direct_duplicate_d_nodes(implied, reasons);
    return true;
}

bool prune_with_duplicates(d_node &implied, std::initializer_list<d_node *> reasons) {
    return prune_with_duplicates(implied, std::span(reasons.begin(), reasons.size()));
}

bool prune_with_duplicates(link_end &implied, std::initializer_list<const link_end *> reasons) {
    small_array<d_node *, 16> connections;
    // Null reasons are allowed and left out, so a caller can pass links that may not exist.
    for (const link_end *reason : reasons)
        if (reason)
            connections.push_back(reason->dimension());
    return prune_with_duplicates(*implied.dimension(), std::span(connections.begin(), connections.end()));
}

bool prune_d_node(d_node &implied) {
    if (implied.is_shared_distance())
        return implied.first_end->is_enabled() && implied.retire(PRUNED);
    return prune_with_duplicates(implied);
}

bool prune_link_connection(link_end &implied) { return prune_d_node(*implied.dimension()); }

bool prune_repeated_shared_distances(std::span<d_node *const> equal_distances) {
    bool pruned = false;
    for (auto kept = equal_distances.begin(); kept != equal_distances.end(); ++kept)
        for (auto later = kept + 1; later != equal_distances.end(); ++later)
            if (*later != *kept && (*kept)->is_fully_enabled() &&
                (*later)->value_node() == (*kept)->value_node())
                pruned |= prune_d_node(**later);
    return pruned;
}

int merge_duplicate_shared_distances(g_node &geometry) {
    small_array<link_end *, 16> distances;
    for (const auto [far, link] : neighbours(geometry, GRX_DISTANCE))
        if (link.dimension()->is_shared_distance())
            distances.push_back(&link);
    if (distances.size() < 2)
        return 0;
    // Distances to one far set become neighbours, and the stable sort leaves them in the order
    // found, so the first found is kept.
    std::ranges::stable_sort(distances, {}, [](const link_end *end) { return end->far_node()->rigid_label; });

    int pruned = 0;
    const link_end *kept = nullptr;
    for (link_end *end : distances) {
        if (end->is_disabled())
            continue;
        // A new far set, or a kept link that has since been disabled, starts a new run.
        if (!kept || kept->is_disabled() || !kept->far_node()->same_set(*end->far_node())) {
            kept = end;
            continue;
        }
        // Two distances between the same sets are equal, so their values are joined before one
        // goes; pruning alone would lose what the dropped value tells of other distances.
        merge_value_nodes(*end->dimension()->value_node(), *kept->dimension()->value_node());
        pruned += prune_link_connection(*end) ? 1 : 0;
    }
    return pruned;
}

} // namespace sketch_solver
