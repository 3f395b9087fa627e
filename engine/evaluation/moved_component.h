#pragma once

#include "engine/graph/graph_contents.h"
#include "engine/placement/drivers/rigid_frame_collector.h"

#include <span>
#include <vector>

namespace sketch_solver {

class g_node;

/// A part of the sketch that can move as one body and holds listed geometry. Solving may carry it off;
/// afterwards it is moved so that the listed geometry ends where it was asked to be.
struct moved_component {
    void apply_motion() const;

    g_node *start;
    rigid_frame_collector frame;
    bool rotates;
    bool is_hinged; ///< hangs on one held point
};

/// Appends the parts around the listed geometry to `components`, in place of those that they meet.
/// Parts that may not rotate end at the relations of directions, which a translation cannot break.
void group_moved_components(std::span<const listed_move> moves, bool rotates,
                            std::vector<moved_component> &components);

} // namespace sketch_solver
