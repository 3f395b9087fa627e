#pragma once

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// Stands in the plan for geometries that are images of each other and can only be placed together. One of
/// them is placed from the links of all; placement calls back here to have each link carried over to it.
/// In these calls `end` is the link's end at one of the cluster's geometries, and the shapes are working
/// copies.
class cluster_node : public g_node {
public:
    /// Whether a link is carried over in a mirror, which exchanges left and right.
    virtual bool is_mirrored(const link_end &end) const = 0;
    /// Carries the far geometry of a link into the frame of the geometry that is placed.
    virtual void map_far_shape(const link_end &end, solve_geometry &far_shape) const = 0;
    /// The same, and adapts the required `value` of an angle. Answers whether it has flipped the side code
    /// of the connection, which the caller flips back when it is done.
    virtual bool map_far_value(const link_end &end, solve_geometry &far_shape, double &value) const = 0;
    /// Carries the cluster's own geometry at a link into the frame of the geometry that is placed.
    virtual void map_near_shape(const link_end &end, solve_geometry &near_shape) const = 0;
    /// Gives the cluster's circles the radius of `known`.
    virtual void take_equal_radius(const g_node & /*known*/) {}

    bool is_temporary() const final { return true; }

protected:
    explicit cluster_node(node_list &resolved) : g_node(nullptr, resolved, GRX_AUXILIARY) {}

    static void flip_side(const d_node &connection);
    /// For a member that the walk may not reach: moves it back now, or leaves that to the mask.
    static void mark_member_not_changed(g_node &member, const not_changed_options &options);
};

} // namespace sketch_solver
