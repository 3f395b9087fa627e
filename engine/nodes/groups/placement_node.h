#pragma once

#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/cases/placement_request.h"

namespace sketch_solver {

/// Stands in the plan for a group of geometries that are glued together, and moves them as one body to where
/// the links that leave the group hold. The members stay in the graph with their inner links and are taken
/// out later, so they have their places relative to each other by the time this node is finished.
///
/// The placing links are hidden from the members while those are solved, and shown again afterwards.
class placement_node final : public g_node {
public:
    /// `leaving_links` are the ends at the members; there must be one.
    placement_node(const ptr_stack<link_end> &leaving_links, group_variant variant, node_list &resolved);

    /// Records the sides and retires the placing links. False, with nothing changed, when no closed form
    /// places the group.
    bool take_over(node_list &candidates);

    bool is_temporary() const override { return true; }
    group_kind group_query() const override { return GROUP_PLACEMENT; }
    bool owns_link(const connector &connection) const override;
    std::span<link_end *const> member_links() const override { return placing_links_; }

    int record_local_sides(bool *keeps_help) override;
    bool finish_solution(const finish_options &options) override;
    /// Finds the motion that takes the group to where its links hold. Moves nothing.
    placement_level place_group(bool follow, transform &motion) const;
    void mark_under_defined() override;
    void notify_connections() override;
    void disable_links() override;
    void enable_links() override;
    void disable_own_links() override;
    void enable_own_links() override;

    node_status mark_not_consistent(bool blame_dimensions, node_status failure) override;
    void walk_not_changed(const not_changed_options &options) override;
    void walk_clear_mask(const visit_mark &mask) override;
    void spread_status_to_links(node_status failure) override;

private:
    void choose_free_circle();
    g_node &first_member() const { return *placing_links_.front()->owner_node(); }
    /// Members at a fixed displacement from each other must not turn.
    bool translates_only() const;

    small_array<link_end *, 3> placing_links_;
    group_variant variant_;
    placement_mode mode_ = placement_mode::rigid;
    g_node *circle_ = nullptr; ///< the member whose radius is chosen too, in that mode
};

} // namespace sketch_solver
