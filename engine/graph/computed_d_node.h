#pragma once

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

class owner_group_node;

/// One of two connections that say the same about two copies of a pair of geometries, where a set or the
/// graph has been split. Neither has a value: it is measured on one of them and imposed on the other.
///
/// Both start *active*. The one that places geometry first is active no more, and the other is then retired
/// and only measured. Its ends are planned later, so they are solved earlier.
class computed_d_node final : public d_node {
public:
    computed_d_node(dimension_type_code dimension_type, g_node &first, g_node &second, node_list &owner);

    /// Both must have their ends in the same order.
    void join_ring(computed_d_node &other);
    /// Decides at once that the value is measured here.
    void give_value();
    /// The two need not agree after all: neither constrains anything from now on.
    void release();
    /// Merges the ends of this connection, which are images, into those of the other, and removes both.
    void dissolve();

    /// The scalable set in which the length is measured; null when there is none.
    g_node *partner_scalable_set() const;

    /// The node that joins the two sides of the split again.
    owner_group_node *owner_group = nullptr;
    /// While it is there, this is the value in place of the measured one.
    std::optional<double> stored_value;

    bool computes_value() const override { return true; }
    d_node *ring_next() const override { return other_; }
    bool is_active_member() const override { return active_; }
    bool acts_on_centre(const g_node &circle) const override { return circle.is_circle_kind(); }
    bool has_companion() const override;
    bool is_implied_perpendicular() const override;

    std::optional<placement_target> placement_value() const override;
    vector2 target_vector(bool reversed) const override;
    dimension_value_access *measuring_access() const override;
    placement_level solve_level() const override;

    void settle_value_link() override;
    void refile_value_node(node_list &waiting) override;
    void refile_value_node_if_free(node_list &waiting) override { refile_value_node(waiting); }
    void visit_ends(node_functor &functor) override;

private:
    const computed_d_node &measured() const { return other_->active_ ? *other_ : *this; }

    computed_d_node *other_ = this;
    bool active_ = true;
};

/// A computed connection that takes part in the running evaluation; it is a ring of its own so far.
computed_d_node &add_computed_d(g_node &first, g_node &second, node_list &list, dimension_type_code type);

/// The first enabled connection of `geometry` that keeps it at the size that a scalable set happens to have;
/// null when there is none.
computed_d_node *find_scale_distance(const g_node &geometry);

} // namespace sketch_solver
