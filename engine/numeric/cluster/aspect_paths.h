#pragma once

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/link_walk.h"
#include "engine/placement/sides/side_codes.h"

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

namespace sketch_solver {

class numeric_cluster;

/// Tells which geometries of a cluster its constraints in force tie together in one aspect. In the thorough
/// pass the copies of a geometry count as tied. Valid while the records and their aliases stay as they are.
class aspect_paths {
public:
    explicit aspect_paths(const numeric_cluster &prepared_cluster) : cluster(prepared_cluster) {}

    /// Both geometries must have a record. Two members are not tied by what ties each of them to a known
    /// geometry: where they do not follow that one, each has an equation with it.
    bool has_aspect_path(const g_node &first, const g_node &second, connection_aspect aspect);

private:
    /// A forest over the records in which each tree is one class.
    using class_forest = std::vector<int>;

    void find_classes(connection_aspect aspect, bool among_members, class_forest &forest) const;
    int index_of(int own_code) const;

    const numeric_cluster &cluster;
    /// Per aspect, once it has been asked for.
    std::array<class_forest, ASPECT_NONE> classes;
    std::array<class_forest, ASPECT_NONE> member_classes;
};

/// Follows the parallels and perpendiculars from one geometry. Their network may span the whole sketch, so
/// the search goes only as far as it must, and each question takes it up where the last has left it.
class direction_chains {
public:
    explicit direction_chains(g_node &target) { reach(&target, 0); }

    /// How the direction of the target lies to that of `geometry` by the chiralities between them, wherever
    /// the two are now. Nothing when no chain is known.
    std::optional<direction_pair> code_from(const g_node &geometry);

private:
    void reach(g_node *geometry, int quarter_turns);
    bool search_on();
    std::optional<int> turns_at(const g_node &geometry) const;
    std::optional<int> known_turns_from(const g_node &geometry) const;

    std::vector<g_node *> reached;
    const g_node *fixed_line = nullptr; ///< the first of them that is one
    std::size_t searched = 0;           ///< the search has come to so many of them
    link_cursor links;                  ///< what is left of the last of those
    /// From each of them to the target, counter-clockwise.
    std::unordered_map<const g_node *, int> turns;
};

} // namespace sketch_solver
