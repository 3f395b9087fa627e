/*
 * Works out how geometry should travel with its neighbours before its own connections are solved.
 * The answers build on the motion of a neighbour relative to the geometry to be placed, with the
 * size offsets cleared. Ordinary connections take over that motion or the mean of two, while
 * midpoint spokes combine the motions within their relation so that the middle stays between the
 * ends.
 */
#include "engine/placement/drivers/far_motion.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

namespace {

/// The motion of `leader` that `follower` has not had yet. A change of size is no motion to follow.
transform motion_to_follow(const g_node &leader, const g_node &follower) {
    transform motion =
        leader.shape->underlying_geometry().relative_transform(follower.shape->underlying_geometry());
    motion.offset_1 = 0.0;
    motion.offset_2 = 0.0;
    return motion;
}

} // namespace

std::optional<transform> far_geometry_motion(const link_end &end, bool one_of_several) {
    const g_node &known = *end.far_node();
    if (end.dimension()->is_angular_type() || known.curve_has_dependence())
        return std::nullopt;
    const transform motion = motion_to_follow(known, *end.owner_node());
    if (motion.is_identity())
        return std::nullopt;
    // An ellipse may spin about its centre, which says little about where its neighbours should go.
    if (one_of_several && known.shape->kind == GRX_ELLIPSE)
        return transform().set_translation(motion.translation);
    return motion;
}

transform average_far_motion(const link_end &first, const link_end &second) {
    // Passing true makes an ellipse at either far end contribute its translation alone.
    const std::optional<transform> first_motion = far_geometry_motion(first, true);
    const std::optional<transform> second_motion = far_geometry_motion(second, true);
    if (first_motion && second_motion)
        return transform().set_average(*first_motion, *second_motion);
    return first_motion ? *first_motion : second_motion.value_or(transform());
}

transform end_spoke_motion(const link_end &spoke) {
    const d_node &connection = *spoke.dimension();
    const g_node &own = *spoke.owner_node();
    const transform of_middle = motion_to_follow(*connection.third_geometry(), own);
    const transform of_other_end = motion_to_follow(*connection.other_node_of(&own), own);
    // The motion of the middle counts twice and that of the other end is taken back: if the middle
    // shifts by 3 and the other end by 1, this end shifts by 2 * 3 - 1 = 5, and the mean of 1 and
    // 5 is 3 again. Without an inverse the other end counts as unmoved.
    return of_other_end.inverse().value_or(transform()) * of_middle * of_middle;
}

transform end_spoke_motion(const link_end &spoke, const link_end &other) {
    const transform own = end_spoke_motion(spoke);
    if (other.type() == GRX_MIDPOINT_END_SPOKE)
        return transform().set_average(own, end_spoke_motion(other));
    const std::optional<transform> suggested = far_geometry_motion(other, true);
    return suggested ? transform().set_average(own, *suggested) : own;
}

transform middle_spoke_motion(const link_end &spoke) {
    const d_node &connection = *spoke.dimension();
    const transform first = motion_to_follow(*connection.hub_first_geometry(), *spoke.owner_node());
    const transform second = motion_to_follow(*connection.hub_second_geometry(), *spoke.owner_node());
    // Ends that both moved, or both stayed, are averaged; below this, exactly one of them has
    // moved.
    if (first.is_identity() == second.is_identity())
        return transform().set_average(first, second);
    const transform &moved = first.is_identity() ? second : first;
    const bool only_shifts = moved.is_translation() && moved.cosine > 0.0;
    // The middle goes half as far as the one end that shifted, so a shift of 4 gives 2. A motion
    // that also turns is taken over whole.
    return only_shifts ? transform().set_translation(0.5 * moved.translation) : moved;
}

} // namespace sketch_solver
