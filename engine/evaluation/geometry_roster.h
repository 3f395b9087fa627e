#pragma once

#include <vector>

namespace sketch_solver {

class g_node;
class node_graph;

/// The application's geometry and variables of a partition, noted while its planning runs. Meanwhile they lie
/// on many lists, and a callback may ask for them.
class geometry_roster {
public:
    explicit geometry_roster(const node_graph &partition);
    geometry_roster(const geometry_roster &) = delete;
    geometry_roster &operator=(const geometry_roster &) = delete;
    ~geometry_roster() { innermost_ = outer_; }

    /// From the roster, or from the lists of a partition that is not being planned.
    static std::vector<g_node *> geometry_of(const node_graph &partition);

private:
    const node_graph *partition_;
    std::vector<g_node *> geometry_;
    const geometry_roster *outer_;
    static inline const geometry_roster *innermost_ = nullptr;
};

} // namespace sketch_solver
