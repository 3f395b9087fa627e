#pragma once

#include "engine/graph/d_node.h"

#include <memory>

namespace sketch_solver {

/// The tie of a dragged geometry to its target when the target cannot be reached: a distance of zero that the
/// numeric solver makes as small as it can.
class drag_constraint_d_node final : public d_node {
public:
    drag_constraint_d_node(g_node &first, g_node &second, node_list *owner)
        : d_node(std::make_unique<dimension_item>(GRX_DISTANCE, 0.0), first, second, owner, GRX_DISTANCE) {}

    bool always_satisfied() const override { return true; }
};

} // namespace sketch_solver
