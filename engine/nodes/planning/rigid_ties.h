#pragma once

#include "engine/nodes/g_node/g_node.h"

// What is known of how the geometries that a node is placed from will lie to each other. The answers only
// decide which node is taken out of the graph first, so they give up where a search would be long.

namespace sketch_solver {

/// Whether a connection joins the two nodes, or what keeps a fixed position to them: their rigid regions.
bool regions_are_tied(g_node &first, g_node &second);

struct rigid_ties {
    /// Both regions hold a geometry that does not move.
    bool both_anchored = false;
    /// A distance-like connection of known value from such a geometry of the first region to the second.
    d_node *tie = nullptr;

    /// Whether the distance between the two geometries is certain. A free radius could take up a tie.
    bool settle(const g_node &first, const g_node &second) const;
};

/// Between the far geometries of two links.
rigid_ties rigid_ties_between(const link_end &first, const link_end &second);

/// The same for two links of a mirror pair, which may hang on different partners: ties count through the
/// mirror, and frozen geometry does not move either.
rigid_ties pair_rigid_ties(const link_end &first, const link_end &second, g_node &first_far,
                           g_node &second_far, const g_node &axis);

} // namespace sketch_solver
