/*
 * Rates a relation from its two geometries alone, in whole-number steps, with a fraction from
 * their sort keys that decides between equal steps.
 */
#include "engine/rules/connections/relations_to_keep.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <limits>

namespace sketch_solver {

double relation_keep_score(const link_end &spoke) {
    constexpr double joined_score = 50.0, dragged_score = 40.0, point_score = 16.0;
    // For keys from 0 up the sum is at most twice the largest int, so dividing by one more keeps
    // the fraction below 1, and it cannot lift a pair into the next step.
    constexpr double beyond_any_serial = 2.0 * std::numeric_limits<int>::max() + 1.0;
    const g_node &geometry = *spoke.owner_node(), &image = *spoke.other_node();
    const double tie_break =
        (static_cast<double>(geometry.sort_key()) + image.sort_key()) / beyond_any_serial;

    const auto joins = [](const d_node &connection) {
        // The relation's own constraint has stepped aside for its spokes.
        return !connection.is_equal_radius_like() && connection.first_end->is_enabled();
    };
    if (find_connection_between(geometry.links, image.links, joins))
        return joined_score + tie_break;
    if (geometry.record_code() != DRAG_RECORD_NONE || image.record_code() != DRAG_RECORD_NONE)
        return dragged_score + tie_break;
    return point_score - static_cast<int>(geometry.kind()) + tie_break;
}

} // namespace sketch_solver
