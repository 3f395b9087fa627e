#pragma once

#include <unordered_map>
#include <vector>

namespace sketch_solver {

class d_node;
class dimension_system_impl;
class e_node;
class g_node;
class node;
class r_node;
class v_node;

/// The application's nodes of one instance, partition after partition, and the numbers by which a transmit
/// file tells their places in the lists. These are not kept in `node::number`, which an evaluation that is
/// under way has its own use for. A dimension that the application is only offered is not among them.
class sketch_census {
public:
    explicit sketch_census(const dimension_system_impl &instance);

    std::vector<g_node *> geometries;
    std::vector<v_node *> variables;
    std::vector<d_node *> dimensions;
    std::vector<r_node *> radii;
    std::vector<e_node *> equations;

    /// Of a partition, geometry, connection or link end, counted from 1; 0 for one that is on none of the
    /// lists.
    int number_of(const node *member) const;

private:
    void number_geometry(const g_node &geometry);
    template <class Members>
    void number_in_order(const Members &members);

    std::unordered_map<const node *, int> numbers_;
    int geometry_nodes_ = 0;
};

} // namespace sketch_solver
