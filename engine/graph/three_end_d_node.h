#pragma once

#include "engine/graph/d_node.h"

namespace sketch_solver {

/// A spoke: the connection from one geometry of a three-geometry constraint (its first end) to the
/// constraint's hub (its second end). The three spokes carry the constraint through one evaluation, and are
/// retired and settled together.
class three_end_d_node : public d_node {
public:
    hub_node *hub_of() const final;
    g_node *third_geometry() const final { return hub_third_geometry(); }
    dimension_value_access *relation_access() const final;

    bool is_angular_type() const final;
    bool both_in_one_set() const final;
    fixedness fixedness_class() const final;

    void begin_evaluation() final;
    bool retire(node_status final_state) final;
    void settle(node_status final_state) final;
    void settle_value_link() final;
    void refile_value_node(node_list &waiting) final;
    void refile_value_node_if_free(node_list &) final {}
    void detach_outside(const numeric_cluster &cluster) final;
    void refile_outside(const numeric_cluster &cluster, node_list &waiting) final;

protected:
    three_end_d_node(dimension_type_code spoke_type, g_node &geometry, hub_node &hub, node_list &owner);
};

/// From a mirrored geometry (GRX_SYMMETRIC_SPOKE) or from the axis (GRX_SYMMETRY_AXIS_SPOKE).
class symmetric_spoke_d_node final : public three_end_d_node {
public:
    symmetric_spoke_d_node(dimension_type_code spoke_type, g_node &geometry, hub_node &hub, node_list &owner)
        : three_end_d_node(spoke_type, geometry, hub, owner) {}

    /// Where the mirror partner stands against the axis.
    std::optional<placement_target> placement_value() const override;
};

/// From an end (GRX_MIDPOINT_END_SPOKE) or from the middle (GRX_MIDPOINT_SPOKE).
class midpoint_spoke_d_node final : public three_end_d_node {
public:
    midpoint_spoke_d_node(dimension_type_code spoke_type, g_node &geometry, hub_node &hub, node_list &owner)
        : three_end_d_node(spoke_type, geometry, hub, owner) {}

    /// The distance from the middle to the opposite end.
    std::optional<placement_target> placement_value() const override;
};

/// A constraint between its two ends and a third geometry, on which it has no link end. It is never solved
/// itself: each evaluation gives it a hub with three spokes, and it becomes REDUNDANT.
class three_geometry_d_node : public d_node {
public:
    g_node *third_geometry() const final { return third_; }
    fixedness fixedness_class() const final;
    void refresh_after_change(const g_node *old_node, g_node *new_node) final;

protected:
    three_geometry_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second,
                          g_node &third, node_list *owner, dimension_type_code dimension_type,
                          void *application);

    /// Joins the three geometries to `hub` by new spokes on `spokes`, which take over from this constraint.
    template <class Spoke>
    void hand_over_to(hub_node &hub, dimension_type_code end_type, dimension_type_code third_type,
                      node_list &spokes) {
        d_node *from_first = new Spoke(end_type, *first_end_node(), hub, spokes);
        d_node *from_second = new Spoke(end_type, *second_end_node(), hub, spokes);
        d_node *from_third = new Spoke(third_type, *third_, hub, spokes);
        start_spokes(hub, *from_first, *from_second, *from_third);
    }

private:
    void start_spokes(hub_node &hub, d_node &from_first, d_node &from_second, d_node &from_third);

    g_node *third_;
};

} // namespace sketch_solver
