#pragma once

#include "engine/nodes/groups/cluster_node.h"

namespace sketch_solver {

struct symmetric_pair;

/// Two mirror images that are placed together: the first from the links of both, then the second as its
/// image.
class bundle_node final : public cluster_node {
public:
    /// `pair_links` are the ends, at either geometry of the hub, of all their links but the spokes.
    bundle_node(const ptr_stack<link_end> &pair_links, hub_node &hub, node_list &resolved);

    /// Records the sides and takes both geometries and the hub out of the graph. False, with nothing changed,
    /// when no closed form places the pair.
    bool take_over(node_list &candidates);

    bool is_mirrored(const link_end &end) const override { return end.owner_node() != &first_; }
    void map_far_shape(const link_end &end, solve_geometry &far_shape) const override;
    bool map_far_value(const link_end &end, solve_geometry &far_shape, double &value) const override;
    void map_near_shape(const link_end &end, solve_geometry &near_shape) const override;
    void take_equal_radius(const g_node &known) override;

    group_kind group_query() const override { return GROUP_BUNDLE; }
    int placing_link_count() const override { return placing_count_; }
    int record_local_sides(bool *keeps_help) override;
    bool finish_solution(const finish_options &options) override;
    placement_level apply_radius_values() override;
    placement_level place_from_connections(bool follow) override;
    void mark_under_defined() override;
    void disable_links() override;
    void enable_links() override;

    void walk_not_changed(const not_changed_options &options) override;
    void walk_clear_mask(const visit_mark &mask) override;
    void spread_status_to_links(node_status failure) override;

private:
    void order_links();
    bool joins_partners(const link_end &end) const;
    bool radius_is_free() const;
    int symmetry_side() const;
    symmetric_pair shapes() const;

    int record_joined_pair();
    placement_level place_joined_pair();
    placement_level place_from_outside(transform &motion);

    hub_node &hub_;
    g_node &first_;
    g_node &second_;
    g_node &axis_;
    /// One that joins the partners comes first. Of three links of lines the last is an angular one that the
    /// others imply, and places nothing.
    small_array<link_end *, 4> links_;
    int placing_count_ = 0;
    d_node *equal_radius_link_ = nullptr; ///< between the partners; not among `links_`
};

} // namespace sketch_solver
