#pragma once

#include "engine/base/placement_level.h"

namespace sketch_solver {

class cluster_node;

/// Side recording answers an orientation: a positive code that placement needs to find the drawn solution
/// again, or one of these two.
inline constexpr int NO_ORIENTATION = 0;
inline constexpr int NOT_RECORDABLE = -1;

/// How a group of geometries that moves as one body is placed from the links that leave it.
enum class placement_mode {
    impossible = 0,
    rigid = 1,
    /// One circle of the group has a free radius, which the placement chooses too.
    with_free_circle = 2,
};

/// What a placement needs to know besides the connections themselves.
struct placement_request {
    /// What side recording answered for the same link ends in the same order.
    int orientation = NO_ORIENTATION;
    /// Start from the motion that the known geometries have already received, so that whatever the
    /// connections leave free travels with them. Ignored with `translate_only`.
    bool follow = false;
    /// The direction of the body is settled by other connections.
    bool translate_only = false;
    /// Carries far geometries and values across a mirror or along a chain of spokes; null for plain links.
    cluster_node *context = nullptr;

    bool follows() const { return follow && !translate_only; }
};

/// What side recording needs to know besides the connections themselves.
struct recording_request {
    /// As in the `placement_request` that will follow.
    bool translate_only = false;
    cluster_node *context = nullptr;
    /// Optional; set by the caller, and cleared when a curve takes part, whose help data must be read again.
    bool *keeps_help = nullptr;

    void note_curve() const {
        if (keeps_help)
            *keeps_help = false;
    }
};

} // namespace sketch_solver
