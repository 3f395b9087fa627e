#pragma once

namespace sketch_solver {

class g_node;
class numeric_cluster;

/// Whether a constraint of the cluster acts on the component of a member, or on that of a member that is
/// identical to it. Any other component would be an empty column. Needs the records prepared.
bool component_is_active(const numeric_cluster &cluster, g_node &member, int component);

} // namespace sketch_solver
