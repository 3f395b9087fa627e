#pragma once

#include "engine/base/solving_context.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// The number of links that one question of local solving may look at.
inline constexpr int local_search_limit = 128;

/// Whether the links of the node are too many to be walked on behalf of each of its neighbours.
inline bool is_crowded(const g_node &geometry) { return geometry.links.active() > local_search_limit; }

/// Keeps the classification of one node from costing more in a large sketch than in a small one.
///
/// A node is classified again whenever a neighbour is placed, and by every neighbour that wants to know
/// whether it waits. A line with thousands of dimensions, or a member of a group of thousands, therefore
/// counts as having no local solution and is marked G_SEARCH_POSTPONED. Usually its neighbours are then taken
/// away one by one until it is small. What is still marked when nothing else can be placed is classified
/// once without a limit, so that no closed form is lost, only put off.
class search_budget {
public:
    explicit search_budget(g_node &classified) : classified_(classified) {}

    /// Pays for a look at the enabled links of `visited`. False when the search must be given up.
    bool spend_on(const g_node &visited) {
        solving_context &context = current_solving_context();
        if (context.searches_unlimited)
            return true;
        left_ -= visited.links.active();
        if (left_ >= 0)
            return true;
        classified_.state_flags |= G_SEARCH_POSTPONED;
        context.searches_postponed = true;
        return false;
    }

private:
    g_node &classified_;
    int left_ = local_search_limit;
};

} // namespace sketch_solver
