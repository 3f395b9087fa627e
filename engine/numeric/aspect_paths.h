#pragma once

#include "engine/graph/d_node.h"
#include "engine/placement/side_codes.h"

#include <array>
#include <optional>
#include <vector>

namespace sketch_solver {

class numeric_cluster;

/// Tells which geometries of a cluster its constraints in force tie together in one aspect. In the thorough
/// pass the copies of a geometry count as tied. Valid while the records and their aliases stay as they are.
class aspect_paths {
public:
    explicit aspect_paths(const numeric_cluster &prepared_cluster) : cluster(prepared_cluster) {}

    /// Both geometries must have a record.
    bool has_aspect_path(const g_node &first, const g_node &second, connection_aspect aspect);

private:
    void find_classes(connection_aspect aspect);
    int index_of(int own_code) const;

    const numeric_cluster &cluster;
    /// Per aspect, once it has been asked for: a forest over the records in which each tree is one class.
    std::array<std::vector<int>, ASPECT_NONE> parents;
};

/// How the direction of `target` lies to that of `geometry` by the chiralities of the parallels and
/// perpendiculars between them, wherever the two are now. Nothing when no such chain is known.
std::optional<direction_pair> direction_chain_code(g_node &geometry, const g_node &target);

} // namespace sketch_solver
