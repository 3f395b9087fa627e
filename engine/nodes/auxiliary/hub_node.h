#pragma once

#include "engine/nodes/g_node/g_node.h"

#include <array>

namespace sketch_solver {

class numeric_cluster;

/// Which aspects of a three-geometry constraint its hub still holds. The code only ever falls.
enum hub_code : int {
    HUB_RETIRED = 0,
    HUB_POSITIONS = 1,
    HUB_DIRECTIONS = 2,
    HUB_POSITIONS_AND_DIRECTIONS = 3,
};

/// The centre of a SYMMETRIC, PATTERNED or MIDPOINT constraint during one evaluation. Three spokes join it
/// to the constraint's geometries, so that the graph holds nothing but connections with two ends. A hub has
/// no freedoms: it is retired together with the first of its geometries that is placed.
class hub_node : public g_node {
public:
    /// From the first geometry, the second, and the third (axis, pattern or middle). The first end of a
    /// spoke is at its geometry, the second on this hub.
    // On a cache line with the other fields, since whoever reads one mostly reads them all.
    alignas(64) std::array<d_node *, 3> spokes{};
    hub_code code;

    void set_connections(d_node *first, d_node *second, d_node *third) { spokes = {first, second, third}; }

    /// The constraint that this hub stands for.
    d_node *owner_d_node() const { return constraint_; }

    g_node *end_1_geometry() const;
    g_node *end_2_geometry() const;
    g_node *third_geometry() const;
    /// The second geometry for the first, the first for the second, null for any other node.
    g_node *other_end_geometry(const g_node *geometry) const;

    bool relates_directions() const { return (code & HUB_DIRECTIONS) != 0; }
    bool relates_positions() const { return (code & HUB_POSITIONS) != 0; }
    /// Whether both ends of all three spokes are enabled.
    bool fully_active() const;

    // Retiring the hub, after one of its geometries was placed from it.

    /// Resolves the spokes that are still enabled here and hides them from their geometries.
    void settle();
    /// Files the hub as resolved and offers the geometries that it let go to `candidates`.
    void refile(node_list &candidates);
    /// The same after a numeric solve: only the hub and geometries outside the cluster are refiled.
    void refile_outside(const numeric_cluster &cluster, node_list &candidates);
    /// Retires all three spokes with the status, or none of them when one refuses.
    bool retire_connections(node_status spoke_status);

    // Giving up one aspect, which lowers the freedoms that the spokes take. Each answers false, and
    // changes nothing, when the hub does not hold that aspect.

    bool release_directions();
    bool release_positions();
    /// Gives up positions; for points and circles, which have nothing else, that retires the hub.
    bool release_by_kind();

    hub_node *as_hub() override { return this; }
    bool is_temporary() const override { return true; }
    local_solve_code classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                          bool allow_centre_split) override;
    local_readiness local_solve(g_node **out_node, bool allow_centre_split) override;
    bool finish_solution(const finish_options &options) override;

protected:
    hub_node(d_node &constraint, node_list &list, hub_code initial_code);

private:
    bool release(hub_code aspect, int freedoms_released);

    d_node *constraint_;
};

class symmetric_hub_node final : public hub_node {
public:
    symmetric_hub_node(d_node &symmetry, node_list &list);

    symmetric_hub_node *as_symmetric_hub() override { return this; }
};

/// Of a PATTERNED.
class d3_hub_node final : public hub_node {
public:
    d3_hub_node(d_node &patterned, node_list &list)
        : hub_node(patterned, list, HUB_POSITIONS_AND_DIRECTIONS) {}

    d3_hub_node *as_d3_hub() override { return this; }
};

class midpoint_hub_node final : public hub_node {
public:
    midpoint_hub_node(d_node &midpoint, node_list &list);

    bool is_midpoint_hub() const override { return true; }

    /// Whether both hubs bisect lines of the same two directions, so that their bisectors may be parallel.
    bool same_line_ends(const midpoint_hub_node &other) const;
    /// A line through the middle and both end points; null when there is none.
    g_node *coincident_search() const;
    /// False when the middle is better served by a symmetry about a bisector line than by this hub.
    bool keeps_hub() const;
    /// Deletes the spokes and this hub, and makes the MIDPOINT forget it.
    void release_hub();
};

} // namespace sketch_solver
