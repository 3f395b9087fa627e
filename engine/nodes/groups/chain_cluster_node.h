#pragma once

#include "engine/nodes/groups/cluster_node.h"

#include <vector>

namespace sketch_solver {

struct spoke_chain;

/// Geometries that are each the image of the one before, across a mirror or along a row, held by one link at
/// either end of the chain. The first is placed from both links, and the others follow, each with what is
/// glued to it. As with a `placement_node`, the geometries stay in the graph with their inner links and are
/// solved before this node.
class chain_cluster_node final : public cluster_node {
public:
    /// The chain must have two leaving links; `variant` is what glues other geometry to its members.
    chain_cluster_node(const spoke_chain &chain, group_variant variant, node_list &resolved);

    /// Records the sides and retires the hubs and the two links. False, with nothing changed, when no closed
    /// form places the chain.
    bool take_over(node_list &candidates);

    bool is_mirrored(const link_end &end) const override;
    void map_far_shape(const link_end &end, solve_geometry &far_shape) const override;
    bool map_far_value(const link_end &end, solve_geometry &far_shape, double &value) const override;
    void map_near_shape(const link_end &end, solve_geometry &near_shape) const override;

    group_kind group_query() const override { return GROUP_CHAIN; }
    bool owns_link(const connector &connection) const override;
    int record_local_sides(bool *keeps_help) override;
    bool finish_solution(const finish_options &options) override;
    placement_level place_from_connections(bool follow) override;
    void mark_under_defined() override;
    void disable_links() override;
    void enable_links() override;

    void walk_not_changed(const not_changed_options &options) override;
    void walk_clear_mask(const visit_mark &mask) override;
    void spread_status_to_links(node_status failure) override;

private:
    template <class Operation>
    void for_each_connection(Operation operation) const;
    void start_from_last_solution();
    void move_with_group(g_node &geometry, const transform &motion, placement_level level) const;
    void place_images(placement_level level) const;

    link_end &first_link_;
    link_end &last_link_;
    std::vector<link_end *> spokes_; ///< from the first geometry on, each at the geometry nearer to it
    group_variant variant_;
};

} // namespace sketch_solver
