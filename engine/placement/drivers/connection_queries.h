#pragma once

#include "engine/base/ptr_stack.h"

#include <array>
#include <optional>

namespace sketch_solver {

class link_end;

/// What a connection asks of the geometry that it helps to place.
enum class pair_class {
    distance_like,
    angle_like,
    mirror_spoke,
    mirror_axis_spoke,
    concentric,
    pattern_end_spoke,
    pattern_node_spoke,
    drag,
    other,
};

/// The class of the dimension at `end`, seen from the node that holds `end`.
pair_class connection_pair_class(const link_end &end);

/// One number for two classes, for the labels of a `switch`. Its users sort the two first.
constexpr int class_pair(pair_class first, pair_class second) {
    return static_cast<int>(first) * (static_cast<int>(pair_class::other) + 1) + static_cast<int>(second);
}

/// An EQUAL_RADIUS is settled by itself, before the other connections place the circle.
bool is_equal_radius(const link_end &end);

/// Whether the connection of some link end needs numeric solving.
bool any_connection_flagged(const ptr_stack<link_end> &links);
bool any_drag_connection(const ptr_stack<link_end> &links);

/// Four link ends of one geometry.
using four_links = std::array<link_end *, 4>;

/// The same link ends in two pairs that share a value each: the first one, its partner, the other two in
/// their order. Nothing unless all four are shared distances that pair up so.
std::optional<four_links> match_shared_distance_pairs(const four_links &links);

} // namespace sketch_solver
