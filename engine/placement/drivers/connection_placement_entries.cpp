/*
 * Sends one, two or three links to the driver that can solve them, for a group that moves as one
 * body and for the geometry of a cluster node. Groups are sorted by their placement mode, cluster
 * nodes by whether the circle is free and which links ask for an equal radius. In a pair on a free
 * circle, and among three links of a cluster node, an equal-radius link is used up first and the
 * remaining links do the placing. A group composes that resize onto `motion`, whereas a cluster
 * node is told through `take_equal_radius` before the driver runs.
 */
#include "engine/placement/drivers/connection_placement.h"

#include "engine/nodes/groups/cluster_node.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/geometry/move_to_transforms.h"

namespace sketch_solver {

namespace {

/// Shows a shape with a trial motion until the end of the scope.
class trial_motion {
public:
    // The transform to return to is copied in the initialiser list, before the body changes the
    // shape.
    trial_motion(solve_geometry &shape, const transform &motion)
        : shape_(shape), before_(shape.selected_transform()) {
        shape.transform_by_current(motion);
    }
    // A copy would restore the same shape again at the end of its own scope, so copying is shut
    // off.
    trial_motion(const trial_motion &) = delete;
    trial_motion &operator=(const trial_motion &) = delete;
    // Runs on every way out of the scope, so the shape cannot keep the trial motion.
    ~trial_motion() { shape_.set_current_transform(before_); }

private:
    solve_geometry &shape_;
    transform before_;
};

// Turns a pair into a single placement. The resize is already part of `motion` when the other link
// is tried, so a failure of that link leaves it there for the caller to discard.
placement_level place_with_equal_radius(link_end &equal_radius, link_end &other,
                                        const placement_request &request, transform &motion) {
    const g_node &circle = *equal_radius.owner_node();
    transform resize;
    move_to_equal_radius(*circle.shape, *equal_radius.far_node()->shape, resize);
    resize.compose(motion);
    // How far a connection on the rim puts the centre depends on the radius that the circle is about to get.
    const trial_motion resized(*other.owner_node()->shape,
                               link_holds_rim(other, circle) ? resize : transform());
    // `resized` lives until this call has returned, so the placement reads the trial shape and the
    // shape is put back afterwards.
    return place_single(other, request, motion);
}

} // namespace

// ---- A group that moves as one body ----

placement_level place_entry_single(placement_mode mode, link_end &end, const placement_request &request,
                                   transform &motion) {
    return mode == placement_mode::impossible ? LEVEL_NOT_PLACED : place_single(end, request, motion);
}

placement_level place_entry_pair(placement_mode mode, link_end &first, link_end &second,
                                 const placement_request &request, g_node *circle, transform &motion) {
    if (mode == placement_mode::impossible)
        return LEVEL_NOT_PLACED;
    // A pure translation cannot change a radius, so such a request is treated like a rigid body
    // even if the mode has a free circle.
    if (mode == placement_mode::rigid || request.translate_only)
        return place_pair(first, second, request, motion);
    if (is_equal_radius(first))
        return place_with_equal_radius(first, second, request, motion);
    if (is_equal_radius(second))
        return place_with_equal_radius(second, first, request, motion);
    // `circle` is not tested for null, so a mode that gets this far must come with its free
    // circle.
    return place_pair_circles(*circle, first, second, request, motion);
}

placement_level place_entry_known(placement_mode mode, link_end &first, link_end &second, link_end &third,
                                  const placement_request &request, g_node *circle, transform &motion) {
    // This test also guards the dereference of `circle` below.
    if (mode != placement_mode::with_free_circle)
        return LEVEL_NOT_PLACED;
    return place_from_three(*circle, first, second, third, request, motion);
}

// ---- The geometry of a cluster node ----

placement_level place_entry_single_flagged(cluster_node &context, link_end &end, transform &motion) {
    return place_single(end, {.context = &context}, motion);
}

placement_level place_entry_pair_flagged(cluster_node &context, g_node &placed, link_end &first,
                                         link_end &second, int orientation, bool is_free_circle,
                                         transform &motion) {
    // The context goes along in the request, because the drivers decide by it which links count as
    // being on the rim.
    const placement_request request{.orientation = orientation, .context = &context};
    if (!is_free_circle)
        return place_pair(first, second, request, motion);
    if (!is_equal_radius(first) && !is_equal_radius(second))
        return place_pair_circles(placed, first, second, request, motion);
    // With two equal-radius links the first gives the radius and the second is placed as a single
    // link.
    context.take_equal_radius(*(is_equal_radius(first) ? first : second).far_node());
    return place_single(is_equal_radius(first) ? second : first, request, motion);
}

placement_level place_entry_known_flagged(cluster_node &context, g_node &placed, link_end &first,
                                          link_end &second, link_end &third, int orientation,
                                          transform &motion) {
    const placement_request request{.orientation = orientation, .context = &context};
    // The two links left over keep their order, on which the meaning of the orientation depends:
    // if `second` gives the radius, the pair is `first` and `third`.
    const auto with_radius_from = [&](link_end &equal_radius, link_end &one, link_end &other) {
        context.take_equal_radius(*equal_radius.far_node());
        return place_pair(one, other, request, motion);
    };
    if (is_equal_radius(first))
        return with_radius_from(first, second, third);
    if (is_equal_radius(second))
        return with_radius_from(second, first, third);
    if (is_equal_radius(third))
        return with_radius_from(third, first, second);
    return place_from_three(placed, first, second, third, request, motion);
}

} // namespace sketch_solver
