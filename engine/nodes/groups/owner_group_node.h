#pragma once

#include "engine/base/small_array.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

class computed_d_node;

/// The record of a split: a set, or a part of the graph, has been cut off at one or two geometries and holds
/// images in their place. Both sides are solved without regard to where the other lies. This node comes after
/// them in the plan, and moves the side of the images so that these lie on their sources.
///
/// It puts itself at the front of the resolved list. When it has been solved its images are *busy*: whatever
/// moves their sources from then on takes them along.
class owner_group_node : public g_node {
public:
    /// The two sides stay tied by their directions, so the motion is a translation.
    const bool angular;

    /// Undoes the split, and erases this node.
    virtual void replace_group() = 0;
    /// Moves to `waiting` the nodes at the cut that have gained a local solution.
    void requeue(node_list &waiting);
    /// Those of the side that stays first.
    small_array<g_node *, 4> nodes_at_cut() const;
    /// Notes a connection of the side that is moved. By the time of the motion it may be retired.
    void carry_ends_of(const d_node &connection);
    const small_array<g_node *, 2> &images() const { return images_; }
    /// A node at the cut on the side of the images.
    g_node &imaged_node() const { return *images_[0]; }
    /// The connection across the cut on that side; null for a cut at one geometry.
    virtual computed_d_node *link() const { return nullptr; }

    bool is_owner_group() const final { return true; }
    bool finish_solution(const finish_options &options) final;
    void mark_under_defined() final;
    void walk_not_changed(const not_changed_options &options) final;
    void walk_clear_mask(const visit_mark &mask) final;
    void spread_status_to_links(node_status failure) override;

protected:
    owner_group_node(node_list &resolved, bool is_angular);

    /// Composes onto `motion` what brings the images onto their sources; false when they do not fit.
    virtual bool find_motion(transform &motion) = 0;
    /// A line of the cut that both sides share, and along which the motion runs; null when there is none.
    virtual const g_node *reference() const { return nullptr; }
    virtual void pass_on_refusal(bool /*fits*/) {}

    /// The set that has been split; null for a part of the graph.
    g_node *split_set() const { return images_[0]->containing_set(); }

    small_array<g_node *, 2> images_;

private:
    bool apply_motion(const finish_options &options);
    void carry_images(const transform &motion, bool sparingly);
    bool is_moved_in_scan() const;

    std::vector<g_node *> carried_;
};

/// A cut at one geometry.
class image_owner_group_node final : public owner_group_node {
public:
    image_owner_group_node(g_node &image, node_list &resolved, bool is_angular);

    void replace_group() override;

private:
    bool find_motion(transform &motion) override;
};

/// A cut at two geometries, which a ring of computed connections ties on both sides.
class anchor_owner_group_node final : public owner_group_node {
public:
    /// An end of `between_images` that is not imaged is a line that both sides share.
    anchor_owner_group_node(computed_d_node &between_images, bool first_imaged, bool second_imaged,
                            node_list &resolved, bool is_angular);

    void replace_group() override;
    computed_d_node *link() const override { return &link_; }
    void spread_status_to_links(node_status failure) override;

private:
    bool find_motion(transform &motion) override;
    const g_node *reference() const override;
    void pass_on_refusal(bool fits) override;
    void scale_set_to_fit();

    computed_d_node &link_;
    const bool first_imaged_;
    const bool second_imaged_;
};

/// Whether an image lies where its source does.
bool agrees_with_source(g_node &image);

} // namespace sketch_solver
