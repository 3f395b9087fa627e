#pragma once

#include <array>

namespace sketch_solver {

class g_node;

/// For up to four nodes, versions of them (each node itself or one of its split copies) that lie in one
/// graph. When there are none, every node is its own version.
class node_version_set {
public:
    explicit node_version_set(g_node *first, g_node *second = nullptr, g_node *third = nullptr,
                              g_node *fourth = nullptr);

    /// Null when `key` is none of the four.
    g_node *version_of(const g_node *key) const;

private:
    bool choose_beside(g_node &first_version);

    std::array<g_node *, 4> keys;
    std::array<g_node *, 4> versions;
};

} // namespace sketch_solver
