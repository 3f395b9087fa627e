#pragma once

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// Stands for a fixed geometry in another partition, so that the geometry does not tie the two together.
///
/// Whoever makes a copy lists it with `add_split_copy`; erasing the copy takes it off that list. When the
/// source is erased first, its copies stay behind without one and must be erased too.
class split_copy_node final : public g_node {
public:
    split_copy_node(g_node &source, node_list &owner);
    ~split_copy_node() override;

    g_node *representative() override { return source_; }
    g_node *source() const { return source_; }

private:
    friend class g_node;
    g_node *source_; ///< null once the source is gone
};

} // namespace sketch_solver
