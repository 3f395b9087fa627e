#pragma once

// The functors that change what they visit: statuses, transforms, numbers and groups.

#include "engine/base/placement_level.h"
#include "engine/base/transform.h"
#include "engine/graph/d_node.h"
#include "engine/graph/node_functor.h"
#include "engine/placement/drivers/rigid_frame_collector.h"
#include "engine/placement/geometry/geometry_moves.h"

namespace sketch_solver {

// ---- After a failure ----

/// Base of the two walks over all that was solved together with a geometry that failed, on both sides of any
/// split. They stop at held geometry.
class solved_network_functor : public node_functor {
public:
    bool enter_set(g_node &) final { return true; }
    bool enter_value_holder(link_end &) final { return true; }
    bool cross_term_link(link_end &) final { return true; }
    bool cross_value_node_link(link_end &) final { return true; }

protected:
    static bool passes_through(const g_node &geometry);

    /// The connection was solved for: by one of its ends, through a shared value, or by a group.
    static bool took_part(const link_end &end);
};

/// Makes geometry and connections NOT_CHANGED.
class not_changed_functor final : public solved_network_functor {
public:
    /// With `moved`, the geometry keeps its transform for the diagnosis and is entered there, for a
    /// `mask_clear_functor` to put back. `cross_disabled` also crosses retired connections.
    not_changed_functor(bool clear_undefined_word, bool cross_disabled, visited_set<g_node> *moved)
        : clear_undefined_word_(clear_undefined_word), cross_disabled_(cross_disabled), moved_(moved) {}

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool visit_e_node(connector &equation) override;
    bool enter_group(g_node &member) override;
    bool enter_value_node(link_end &arrival) override;

private:
    void mark_not_changed(g_node &geometry);

    bool clear_undefined_word_;
    bool cross_disabled_;
    visited_set<g_node> *moved_;
};

/// Takes back the motion of the geometry that carries `mask`, and that mark with it.
class mask_clear_functor final : public solved_network_functor {
public:
    explicit mask_clear_functor(const visit_mark &mask) : mask_(mask) {}

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override { return took_part(end); }
    bool enter_group(g_node &member) override;
    bool enter_value_node(link_end &) override { return true; }

private:
    void put_back(g_node &geometry);

    const visit_mark &mask_;
};

/// Spreads a failure status over the connections from which a geometry was placed, and so on backwards.
class value_functor final : public node_functor {
public:
    explicit value_functor(node_status failure) : status(failure) {}

    const node_status status;

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    void note_radius_link(r_node &radius) override;
    bool visit_e_node(connector &equation) override;
    bool enter_value_holder(link_end &end) override { return end.is_disabled(); }
    bool cross_term_link(link_end &end) override { return end.is_enabled(); }
    bool enter_image_source(g_node &) override { return false; }
    bool enter_owned_node(g_node &) override { return false; }
    bool enter_offset(g_node &) override { return false; }
    g_node *computed_target(link_end &end) override;
    bool enter_group(g_node &member) override;
    bool enter_value_node(link_end &arrival) override;
    bool cross_value_node_link(link_end &end) override;
};

/// One side of a split has been refused as not algebraic: makes the other side so too.
class failure_reset_functor final : public node_functor {
public:
    /// The walk stops at `reference`, which may be null. With `reset_transform` the geometry goes back.
    failure_reset_functor(const g_node *reference, bool reset_transform)
        : reference_(reference), reset_transform_(reset_transform) {}

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool enter_set(g_node &) override { return true; }
    bool enter_image_source(g_node &image) override;
    bool enter_owned_node(g_node &owned) override;

private:
    const g_node *reference_;
    bool reset_transform_;
};

// ---- Moving ----

/// Moves a part that was split off the graph and has been solved, as one body.
class transform_spread_functor final : public node_functor {
public:
    /// With `stop_at_angular` the motion is a translation. It runs along `reference`, unless that is null.
    /// `sparingly` leaves behind what a translation does not part from the rest.
    transform_spread_functor(const transform &motion, bool stop_at_angular, bool sparingly,
                             const g_node *reference, placement_level level);

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool cross_term_link(link_end &end) override { return end.is_enabled(); }
    bool enter_set(g_node &) override { return true; }
    bool enter_image_source(g_node &image) override;
    bool enter_owned_node(g_node &owned) override;

private:
    transform motion_;
    bool stop_at_angular_;
    /// Connections that this shift leaves satisfied are not crossed.
    std::optional<vector2> sparing_shift_;
    const g_node *reference_;
    placement_level level_;
};

/// Moves the geometry that is glued to a placed one, by the variant's connections, along with it.
class transform_node_functor final : public node_functor {
public:
    /// Only what is identical to `resized`, which may be null, takes the radius changes of `motion` too.
    transform_node_functor(const transform &motion, const g_node *resized, group_variant variant,
                           placement_level level);

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool enter_set(g_node &) override { return true; }
    bool enter_image_source(g_node &image) override;
    bool enter_owned_node(g_node &owned) override;

private:
    transform full_;
    transform without_offsets_;
    const g_node *resized_;
    group_variant variant_;
    placement_level level_;
};

/// Moves the geometry of a network that has no solution of its own. With a null `motion` it only marks.
class status_transform_functor final : public node_functor {
public:
    status_transform_functor(const visit_mark &mark, const transform *motion)
        : node_functor(mark), motion_(motion) {}

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override { return end.is_enabled(); }
    bool enter_set(g_node &) override { return true; }
    bool enter_image_source(g_node &) override { return false; }
    bool enter_owned_node(g_node &) override { return false; }

private:
    const transform *motion_;
};

/// Base of the walks over what moves as one body when the application moves a geometry. Equal radii tie
/// nothing together, and relations of directions only when the body may rotate.
class moved_body_functor : public node_functor {
public:
    bool enter_set(g_node &) final { return true; }
    bool enter_proxy_target(g_node &) final { return true; }

protected:
    explicit moved_body_functor(bool rotates) : rotates_(rotates) {}
    moved_body_functor(const visit_mark &mark, bool rotates) : node_functor(mark), rotates_(rotates) {}

    bool ties_motion(const d_node &connection) const;

private:
    bool rotates_;
};

/// Numbers the geometry of such a body, and collects the held geometry that it hangs on in `frame`.
class number_functor final : public moved_body_functor {
public:
    number_functor(const visit_mark &mark, int number, bool rotates)
        : moved_body_functor(mark, rotates), number_(number) {}

    rigid_frame_collector frame;
    /// An equation names some of the geometry, and may say where it is to be.
    bool is_placed_by_equation = false;

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool enter_image_source(g_node &image) override;

private:
    int number_;
};

/// Moves such a body.
class transform_apply_functor final : public moved_body_functor {
public:
    transform_apply_functor(const transform &motion, bool rotates)
        : moved_body_functor(rotates), motion_(motion) {}

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool enter_image_source(g_node &image) override;

private:
    transform motion_;
};

// ---- Groups ----

/// Scales the unsolved geometry of a group. No shared distance ties it together: one that is met only hands
/// on its length, and is measured once the group has its size.
class scale_functor final : public non_angular_link_functor {
public:
    /// `anchor` is the retired connection that gives the group its size.
    scale_functor(const scaling_about_point &scaling, const connector *anchor);

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;

private:
    scaling_about_point scaling_;
    bool factor_is_one_;
};

/// Makes `group` the group of all that enabled connections other than angular ones reach.
class group_assign_functor final : public non_angular_link_functor {
public:
    explicit group_assign_functor(g_node &group) : group_(group) {}

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool enter_value_node(link_end &) override { return true; }
    bool cross_value_node_link(link_end &end) override { return end.is_enabled(); }
    bool enter_image_source(g_node &) override { return false; }
    bool enter_owned_node(g_node &) override { return false; }

private:
    g_node &group_;
};

} // namespace sketch_solver
