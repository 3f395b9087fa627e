/*
 * Places patterns and their instances from pattern spokes, alone or paired with another
 * connection. Recording decides whether the drawing determines a solution and stores whether the
 * two instances are opposed; placing reads that flag through instances_of. A single spoke picks
 * its solver from the pattern's kind and state and from what the relation fixes. For pairs,
 * recording and placing switch over the same class pairs, so a pair added to one needs its
 * counterpart in the other.
 */
#include "engine/placement/drivers/pattern_spokes.h"

#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/patterns/pattern_image_cases.h"
#include "engine/placement/patterns/pattern_node_cases.h"

namespace sketch_solver {

namespace {

using single_case = placement_level(const pair_move &, transform &);

/// What places the pattern from this spoke alone; null when nothing does.
single_case *case_for_pattern(const d_node &spoke) {
    const pattern_node &pattern = pattern_of(spoke);
    const g_node &instance = *spoke.hub_first_geometry();
    const bool is_point_like = instance.is_point_or_circle();
    // A line never counts as having a position here, even if its relation tests one, so lines end
    // up in the line cases below.
    const bool has_position = !instance.is_line() && spoke.needs_position_test();
    const bool has_direction = !is_point_like && spoke.needs_direction_test();

    if (pattern.kind() == GRX_LINEAR_PATTERN) {
        if (instance.is_line())
            return pattern_place_linear_line;
        // A row can be aimed at a point or circle, but other curves give no single-spoke solution.
        return is_point_like ? rotate_toward_position : nullptr;
    }
    if (pattern.pattern_determined()) {
        // A ring whose step is already determined can no longer turn its instances to fit, so a
        // relation that also demands a direction is left unplaced.
        if (has_direction)
            return nullptr;
        return instance.is_line() ? pattern_place_circular_fixed_line : pattern_place_circular_fixed;
    }
    if (is_point_like || (has_position && !has_direction))
        return pattern_place_circular_position;
    // What is left demands a direction. An ellipse with both tests goes to the curve case; a line,
    // or a curve without a position test, goes to the line case.
    return has_position ? pattern_place_circular_curve : pattern_place_circular_line;
}

/// Lines that run along a row would send it far away, and points at the centre would turn a ring anywhere.
bool shows_step(const d_node &spoke) {
    pattern_node &pattern = pattern_of(spoke);
    const g_node &first = *spoke.hub_first_geometry();
    // A point at the centre is mapped onto itself by every turn, so it says nothing about the
    // step.
    if (const circular_pattern_node *ring = pattern.as_circular_pattern())
        return first.is_line() || !ring->is_at_centre(spoke);
    // A line shifted along itself covers itself, so no step can be read from it.
    return !is_drawn_along(*first.shape, *pattern.shape);
}

/// Whether the drawing shows the instances as opposed, given the step that the pattern has.
bool are_drawn_opposed(const d_node &spoke) {
    const instance_pair pair = instances_of(spoke);
    if (pair.first.kind != GRX_LINE && pair.first.kind != GRX_ELLIPSE)
        return false;
    pattern_node &pattern = pattern_of(spoke);
    // Carries the first direction over by the steps between the instances and compares it with the
    // second. With one step of 90 degrees counter-clockwise, (1, 0) becomes (0, 1); if the second
    // points along (0, -1), the agreement is -1 and the instances are opposed.
    const vector2 image =
        motion_of_steps(*pattern.shape, pair.steps).rotate_direction(pair.first.direction());
    const double agreement = dot(image, pair.second.direction());
    // Where the step is far from what the two show, their sides tell more than their directions.
    constexpr double clear_agreement = 0.85;
    const circular_pattern_node *ring = pattern.as_circular_pattern();
    // Below 0.85 the image is more than about 32 degrees away from both the second direction and
    // its reverse. The sides seen from the centre then decide, and the sign of the agreement
    // remains the fallback when they give no answer.
    if (ring && std::abs(agreement) < clear_agreement && !ring->is_at_centre(spoke))
        return opposed_by_sides(pair, pattern.shape->pattern_centre()).value_or(agreement < 0.0);
    return agreement < 0.0;
}

constexpr int orientation_if(bool is_recordable) { return is_recordable ? NO_ORIENTATION : NOT_RECORDABLE; }

} // namespace

instance_pair instances_of(const d_node &spoke) {
    return {*spoke.hub_first_geometry()->shape, *spoke.hub_second_geometry()->shape, spoke_multiplier(spoke),
            are_recorded_opposed(spoke.relation_access())};
}

int record_pattern_spoke_side(link_end &end) {
    const d_node &spoke = *end.dimension();
    // From an instance's end there is nothing to store; the opposed flag is written only when the
    // pattern itself is being placed.
    if (!end.owner_node()->is_pattern_node())
        return NO_ORIENTATION;
    // Written even if the spoke then proves not recordable, because instances_of reads this flag
    // for pairs too.
    spoke.relation_access()->offset_side = are_drawn_opposed(spoke) ? SIDE_NEGATIVE : SIDE_POSITIVE;
    return orientation_if(case_for_pattern(spoke) && shows_step(spoke));
}

placement_level place_from_pattern_spoke(const placing_link &spoke, transform &motion) {
    if (spoke.link_class() == pair_class::pattern_end_spoke)
        return place_pattern_image(spoke.move, motion);
    // Chosen afresh on each call, since the choice depends on whether the pattern is determined by
    // now.
    single_case *place = case_for_pattern(spoke.connection);
    return place ? place(spoke.move, motion) : LEVEL_NOT_PLACED;
}

int record_pattern_pair_side(const sorted_links &links) {
    const d_node &earlier = links.first.connection;
    const d_node &spoke = links.second.connection;

    using enum pair_class;
    // The labels expect the lower class first: concentric with pattern_end_spoke gives 4 * 9 + 5 =
    // 41, while the reverse gives 5 * 9 + 4 = 49, which matches no case and falls to the default.
    switch (links.classes) {
    case class_pair(distance_like, pattern_end_spoke):
        // The angular relation gives the line its direction, which leaves its offset for the
        // distance to settle.
        return orientation_if(spoke.is_angular_type() && links.second.move.first->kind == GRX_LINE &&
                              !links.first.move.involves_curve());
    case class_pair(angle_like, pattern_end_spoke):
        // The angle already settles the direction, so a relation that tests it again would ask for
        // the same freedom twice.
        return orientation_if(!spoke.needs_direction_test());
    case class_pair(angle_like, pattern_node_spoke):
        return orientation_if(!spoke.needs_direction_test() && shows_step(spoke));
    case class_pair(concentric, pattern_end_spoke):
    case class_pair(concentric, pattern_node_spoke):
        // Concentricity takes the position, so the spoke must contribute a direction and nothing
        // else, and the instance must have one.
        return orientation_if(!spoke.needs_position_test() &&
                              spoke.hub_first_geometry()->has_direction_kind());
    case class_pair(pattern_end_spoke, pattern_end_spoke):
        // Exactly one of the two must be angular: one supplies the direction, the other the
        // position.
        return orientation_if(spoke.is_angular_type() != earlier.is_angular_type());
    case class_pair(distance_like, pattern_node_spoke):
        // A relation that has kept only the directions of its lines does not tell where the centre lies.
        return spoke.needs_position_test() ? side_case_pattern_distance(links.second.move, links.first.move)
                                           : NOT_RECORDABLE;
    case class_pair(pattern_node_spoke, pattern_node_spoke):
        return orientation_if(line_pairs_place_pattern(links.first.move, links.second.move));
    default:
        return NOT_RECORDABLE;
    }
}

placement_level place_pattern_pair(const sorted_links &links, int orientation, transform &motion) {
    const pair_move &earlier = links.first.move;
    const pair_move &spoke = links.second.move;

    using enum pair_class;
    switch (links.classes) {
    case class_pair(distance_like, pattern_end_spoke):
        return place_case_distance_pattern_end(spoke, earlier, motion);
    case class_pair(angle_like, pattern_end_spoke):
        return place_case_angle_pattern_end(spoke, earlier, motion);
    case class_pair(concentric, pattern_end_spoke):
        // The turn must succeed and enter `motion` first; the position is then brought to the
        // common centre with that turn included.
        return pattern_image_orientation(spoke, motion) ? place_case_position_offset(earlier, {}, motion)
                                                        : LEVEL_NOT_PLACED;
    case class_pair(pattern_end_spoke, pattern_end_spoke):
        // Hands over the angular relation first whichever way the links were sorted, relying on
        // the recording to have admitted exactly one.
        return links.second.connection.is_angular_type()
                   ? place_case_two_pattern_ends(spoke, earlier, motion)
                   : place_case_two_pattern_ends(earlier, spoke, motion);
    case class_pair(distance_like, pattern_node_spoke):
        // The only case that takes the orientation, as it is the only one for which recording may
        // return a side.
        return place_case_distance_pattern_node(spoke, earlier, orientation, motion);
    case class_pair(angle_like, pattern_node_spoke):
        return place_case_angle_pattern_node(spoke, earlier, motion);
    case class_pair(concentric, pattern_node_spoke):
        return place_case_concentric_pattern_node(spoke, earlier, motion);
    case class_pair(pattern_node_spoke, pattern_node_spoke):
        // Both spokes place the same pattern, so the kind of either one selects the solver.
        return spoke.first->kind == GRX_LINEAR_PATTERN
                   ? place_case_linear_pattern_pair(earlier, spoke, motion)
                   : place_case_circular_pattern_pair(earlier, spoke, motion);
    default:
        return LEVEL_NOT_PLACED;
    }
}

} // namespace sketch_solver
