#pragma once

// Images stand in for a geometry on the other side of a split, of a set or of the graph. Each shows the shape
// of its source through transforms of its own, is listed among the source's owned nodes, and lasts for one
// plan.

#include "engine/graph/r_node.h"
#include "engine/nodes/sets/set_node.h"

namespace sketch_solver {

/// What the classes of images have in common; `Base` is the class of node that the image is.
template <class Base>
class member_image_part : public Base {
public:
    g_node *companion_node() final { return source_; }
    g_node *source_node() final { return source_->source_node(); }
    g_node *image_base() final { return source_node(); }
    void set_image_word(g_node &source) final { source_ = &source; }

    bool image_query() const final { return is_busy_; }
    void mark_busy() final { is_busy_ = true; }
    void clear_busy() final { is_busy_ = false; }

    void record_status(g_status_code new_status) final;
    /// `target` stands for the same geometry. It takes over all connections and images, and this one is
    /// erased.
    void image_hook(g_node &target) override;

protected:
    member_image_part(g_node &source, node_list &list);

private:
    g_node *source_;
    bool is_busy_ = false;
};

/// The image of a single geometry. A set only moves its splines, so their images are like those of any curve.
class set_member_image final : public member_image_part<g_node> {
public:
    set_member_image(g_node &source, node_list &list) : member_image_part(source, list) {}
};

/// The image of a rigid set, with images of those members that connections constrain.
class set_image_node final : public member_image_part<set_node> {
public:
    set_image_node(set_node &source, node_list &list);

    void remove() override;
    void reset() override { remove(); }
    void image_hook(g_node &target) override;
};

/// Gives an image the radius that `original` gives its source.
class image_r_node final : public r_node {
public:
    image_r_node(g_node &image, const r_node &original, node_list &owner);

    double value() const override { return original_.value(); }

private:
    const r_node &original_;
};

/// An image on `list`, the member list of a set, that keeps the size of `member` for it: from now on the
/// radii of `member` are no freedoms.
g_node &make_member_image(g_node &member, node_list &list);

/// Moves to `heir` the ends of all connections between `member` and other members of its set.
void hand_over_inner_links(const g_node &member, g_node &heir);

} // namespace sketch_solver
