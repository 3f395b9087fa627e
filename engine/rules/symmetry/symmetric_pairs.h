#pragma once

// What follows from one symmetry and the labels of its own geometries. Each answers whether it has changed
// the graph; `spoke` is the link end of a symmetric spoke at a member.

#include "engine/base/type_codes.h"

namespace sketch_solver {

class graph_contents;
class link_end;

constexpr bool is_incidence_type(dimension_type_code type) {
    return type == GRX_CONCENTRIC || type == GRX_COINCIDENT || type == GRX_TANGENT;
}

/// A member that is its own image is the other member, and one that is parallel to the axis makes the other
/// so.
bool merge_invariant_symmetry(graph_contents &graph, link_end &spoke);
/// Two lines across the axis that pass through the members, or touch them on one side, are one line.
bool identify_perpendicular_images(graph_contents &graph, link_end &spoke);

} // namespace sketch_solver
