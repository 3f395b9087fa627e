#pragma once

namespace sketch_solver {

class node_list;

/// A dependent curve cannot be moved to satisfy a connection to what it is derived from, or to another such
/// curve. These connections either hold by the way in which it is derived, and are pruned, or they become
/// NOT_RESOLVABLE.
void settle_dependence_connections(node_list &connections);

} // namespace sketch_solver
