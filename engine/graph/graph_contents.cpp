#include "engine/graph/graph_contents.h"

#include "engine/nodes/g_node/g_node.h"

#include <algorithm>

namespace sketch_solver {

g_node &graph_contents::find_extra_for(g_node &geometry) const {
    // Of duplicates the first pushed wins.
    const auto found = std::ranges::find(stand_ins_, &geometry, &g_node::source_node);
    return found == stand_ins_.end() ? geometry : **found;
}

} // namespace sketch_solver
