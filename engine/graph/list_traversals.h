#pragma once

#include "engine/base/evaluation_state.h"
#include "engine/base/operation_codes.h"
#include "engine/graph/node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// Applies `operation` to each geometry (`g_node &`) of the list in order, and after a set to its members.
/// The operation must leave the geometry on its list.
template <class Operation>
void for_each_node(const node_list &list, Operation &&operation) {
    for (g_node *geometry : list.members<g_node>()) {
        operation(*geometry);
        if (const node_list *members = geometry->member_list())
            for_each_node(*members, operation);
    }
}

/// Adds the change mark of one more node to a summary.
constexpr change_state combine_change_mode(change_state summary, changed_mode mode) {
    const unsigned known = summary == CHANGES_UNKNOWN ? CHANGES_NONE : summary;
    switch (mode) {
    case CHANGED_UNTIL_RE_EVALUATE:
        return static_cast<change_state>(known | CHANGES_UNTIL_RE_EVALUATE);
    case CHANGED_UNTIL_EVALUATE:
        return static_cast<change_state>(known | CHANGES_UNTIL_EVALUATE);
    default:
        return static_cast<change_state>(known);
    }
}

} // namespace sketch_solver
