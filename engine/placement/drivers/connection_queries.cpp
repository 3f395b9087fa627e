/*
 * Sorts connections into the classes that placement code switches on, and answers yes-or-no
 * questions about link ends. A class comes from the type of the dimension, refined by its state
 * for distances and by the asking end for pattern spokes. The last query arranges four link ends
 * in two pairs by comparing the value nodes of their dimensions.
 */
#include "engine/placement/drivers/connection_queries.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>

namespace sketch_solver {

pair_class connection_pair_class(const link_end &end) {
    const d_node &connection = *end.dimension();
    switch (connection.measure_type()) {
    case GRX_DISTANCE:
        return connection.always_satisfied() ? pair_class::drag : pair_class::distance_like;
    case GRX_ANGLE:
        return pair_class::angle_like;
    case GRX_CONCENTRIC:
        return pair_class::concentric;
    case GRX_SYMMETRIC_SPOKE:
        return pair_class::mirror_spoke;
    case GRX_SYMMETRY_AXIS_SPOKE:
        return pair_class::mirror_axis_spoke;
    case GRX_PATTERN_SPOKE:
        return end.owner_node()->is_pattern_node() ? pair_class::pattern_node_spoke
                                                   : pair_class::pattern_end_spoke;
    default:
        return pair_class::other;
    }
}

bool is_equal_radius(const link_end &end) { return end.type() == GRX_EQUAL_RADIUS; }

bool any_connection_flagged(const ptr_stack<link_end> &links) {
    return std::ranges::any_of(links,
                               [](const link_end *end) { return end->connection()->needs_numeric_solving; });
}

bool any_drag_connection(const ptr_stack<link_end> &links) {
    return std::ranges::any_of(links,
                               [](const link_end *end) { return end->dimension()->always_satisfied(); });
}

std::optional<four_links> match_shared_distance_pairs(const four_links &links) {
    if (!std::ranges::all_of(links, [](const link_end *end) { return end->dimension()->value_node_link(); }))
        return std::nullopt;
    const auto value_of = [](const link_end *end) { return end->dimension()->value_node(); };

    four_links paired = links;
    const auto partner = std::ranges::find(paired.begin() + 1, paired.end(), value_of(paired[0]), value_of);
    if (partner == paired.end())
        return std::nullopt;
    // With values A, B, B, A the partner stands at index 3; the rotation gives A, A, B, B and
    // keeps the two Bs in their order, which a swap would reverse.
    std::rotate(paired.begin() + 1, partner, partner + 1);
    // Four ends with one common value pass as well, but three that share a value and a fourth that
    // does not are turned away.
    if (value_of(paired[2]) != value_of(paired[3]))
        return std::nullopt;
    return paired;
}

} // namespace sketch_solver
