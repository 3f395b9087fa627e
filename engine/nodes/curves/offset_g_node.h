#pragma once

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// A curve at a constant distance from another (offset_family.h). Alone it is placed by changing that
/// distance, never by moving. It is erased with its parent.
class offset_g_node final : public g_node {
public:
    /// Whether an offset can be built on `parent`: a curve without a closed form for that, and in no set.
    static bool accepts_parent(const g_node &parent);

    /// The shape has not been read yet.
    offset_g_node(g_node &parent, void *application_geometry, node_list &owner);
    ~offset_g_node() override;

    bool is_offset() const override { return true; }
    g_node *offset_base() override { return &base_; }
    g_node *offset_parent() override { return &parent_; }
    bool is_offset_of(const g_node &parent) const override { return &parent == &parent_; }

    /// The base reports for its whole family, after itself.
    void refresh_identity_group(hand_over) override {}

    local_solve_code classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                          bool allow_centre_split) override;
    int record_local_sides(bool *keeps_help) override;
    void offer_neighbours(node_list &candidates) override;
    placement_level place_from_connections(bool follow) override;

private:
    bool prefers_own_distance(const link_end &outside) const;
    bool keep_distance_within_family(const link_end &end);
    bool reach_outside_geometry(const link_end &end);

    g_node &parent_;
    g_node &base_;
};

} // namespace sketch_solver
