/*
 * Places a geometry from two connections, an ellipse also from three, and a point from two pairs
 * of shared distances. An ordinary pair goes through `place_from_table`: both ends become placing
 * links, follow their far geometries, are sorted by class and reach a table function that switches
 * on the two classes. `place_pair` and `place_pair_numeric` share this path and differ in their
 * table, except that `place_pair` first sends midpoint spokes to a driver of their own. The steps
 * must stay in this order, since the sorted records are those that following has updated. Levels
 * are capped by the weakest link.
 */
#include "engine/placement/drivers/connection_placement.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/distance_angle_cases.h"
#include "engine/placement/cases/ellipse_size_moves.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/cases/mirror_spoke_cases.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/drivers/midpoint_spokes.h"
#include "engine/placement/drivers/pattern_spokes.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {

namespace {

placement_level place_from_two_mirror_spokes(const placing_link &first, const placing_link &second,
                                             int orientation, transform &motion) {
    const bool first_is_angular = first.connection.is_angular_type();
    // The mixed case takes the angular spoke first, whichever way the two arrive, and it needs no
    // orientation.
    if (first_is_angular != second.connection.is_angular_type())
        return first_is_angular ? place_case_mirror_pair_mixed(first.move, second.move, motion)
                                : place_case_mirror_pair_mixed(second.move, first.move, motion);
    // Two spokes of the same sort are solved only for a point or a circle, and only if neither
    // connection needs a position test.
    if (!first.move.first->is_point_or_circle() || first.connection.needs_position_test() ||
        second.connection.needs_position_test())
        return LEVEL_NOT_PLACED;
    return place_case_two_mirrors(first.move, second.move, orientation, motion);
}

// Each mix of classes has a row in one order only and relies on `sorted_links` for that order. A
// distance and an angle, for instance, must arrive as `distance_like, angle_like`, or they fall
// through to the pattern driver.
placement_level place_by_classes(const sorted_links &links, const placement_request &request,
                                 transform &motion) {
    const pair_move &earlier = links.first.move;
    const pair_move &later = links.second.move;
    // In the mixed rows with a mirror spoke or an axis spoke, that spoke is the second link. The
    // cases take it as their first argument, which is why `later` stands before `earlier` there.
    const d_node &spoke = links.second.connection;

    using enum pair_class;
    switch (links.classes) {
    case class_pair(distance_like, distance_like):
        // In this table only the row for two distances looks at `translate_only`.
        return place_pair_case(earlier, later, request.orientation, motion, request.translate_only);
    case class_pair(distance_like, angle_like):
        return place_case_distance_angle(earlier, later, motion);
    case class_pair(distance_like, drag):
        return place_case_distance_nearest(earlier, later, motion);
    case class_pair(distance_like, mirror_spoke):
        // An angular spoke goes to the second case even if it needs a position test.
        return !spoke.is_angular_type() && spoke.needs_position_test()
                   ? place_case_distance_mirror_line(later, earlier, request.orientation, motion)
                   : place_case_distance_mirror(later, earlier, request.orientation, motion);
    case class_pair(distance_like, mirror_axis_spoke):
        return spoke.is_angular_type() ? place_case_angular_axis(later, earlier, motion) : LEVEL_NOT_PLACED;
    case class_pair(angle_like, mirror_spoke):
        return place_case_angle_mirror(later, earlier, motion);
    case class_pair(angle_like, mirror_axis_spoke):
        return place_case_angle_axis(later, earlier, motion);
    case class_pair(mirror_spoke, mirror_spoke):
        return place_from_two_mirror_spokes(links.first, links.second, request.orientation, motion);
    // Whatever has no row of its own ends here, two angles for instance, so the pattern driver
    // must be able to refuse a pair.
    default:
        return place_pattern_pair(links, request.orientation, motion);
    }
}

bool runs_along_an_axis(const g_node &line, const g_node &ellipse) {
    // Opposite labels count too, because a line runs along the same axis whichever way it points.
    return line.is_line() && (line.same_direction_label(ellipse) || line.opposite_direction_label(ellipse));
}

/// Snaps where the constraints say that the distance acts at the end of an axis: it is from a line along the
/// other axis, or from a point or a centre on a line that is one of the axes.
ellipse_resizing resizing_for(const placing_link &distance, const placing_link &concentric,
                              const placing_link *angle) {
    const g_node &ellipse = *distance.end.owner_node();
    g_node &known = *distance.end.far_node();
    // Without an angle a known point always leads to scaling, since `runs_along_an_axis` is false
    // for anything but a line.
    if (known.is_line() || !angle)
        return runs_along_an_axis(known, ellipse) ? ellipse_resizing::snap : ellipse_resizing::scale;
    g_node &axis = *angle->end.far_node();
    // A point stands for itself, and other geometry for its centre point. Geometry without a
    // centre point counts as being off the axis.
    const auto has_centre_on_axis = [&axis](g_node &geometry) {
        g_node *centre = geometry.is_point() ? &geometry : find_centre_point(geometry);
        return centre && find_coincident_link(*centre, axis);
    };
    // The ellipse is to be centred on the concentric's geometry. Only if that centre and the known
    // one both lie on the axis line is the distance measured along the axis, so one of them is not
    // enough.
    return runs_along_an_axis(axis, ellipse) && has_centre_on_axis(*concentric.end.far_node()) &&
                   has_centre_on_axis(known)
               ? ellipse_resizing::snap
               : ellipse_resizing::scale;
}

placement_level place_and_resize_ellipse(const placing_link &distance, const placing_link &concentric,
                                         const placing_link *angle, transform &motion) {
    // A null angle tells the resizing that only two connections are to be met.
    return resize_ellipse_to_constraint(concentric.move, distance.move, angle ? &angle->move : nullptr,
                                        resizing_for(distance, concentric, angle), motion);
}

/// Mostly one link turns the ellipse about its centre, and the other then moves the centre.
placement_level place_ellipse_by_classes(const sorted_links &links, const placement_request &,
                                         transform &motion) {
    // These names fit the rows without a distance. The two rows with a distance use the sorted
    // links directly.
    const pair_move &turning = links.first.move;
    const pair_move &shifting = links.second.move;

    using enum pair_class;
    switch (links.classes) {
    case class_pair(distance_like, angle_like):
        return place_case_distance_angle(links.first.move, links.second.move, motion);
    case class_pair(distance_like, concentric):
        return place_and_resize_ellipse(links.first, links.second, nullptr, motion);
    case class_pair(angle_like, mirror_spoke):
        // The pivot is the ellipse's own centre, so the turn leaves the centre in place and the
        // second step only has to move it.
        move_to_angle(turning, motion, turning.first->position());
        return mirror_place_position(shifting, motion);
    case class_pair(angle_like, concentric):
        move_to_angle(turning, motion, turning.first->position());
        // The empty offset asks for the two centres to coincide.
        return place_case_position_offset(shifting, {}, motion);
    case class_pair(mirror_spoke, concentric):
        // The mirror image settles how the ellipse is turned. The centre it lands on is
        // provisional and is replaced by the concentric's in the next step, so the two steps
        // cannot change places.
        mirror_move(*turning.first, *turning.second, *turning.extra, turning.side(), motion);
        return place_case_position_offset(shifting, {}, motion);
    default:
        return place_pattern_pair(links, NO_ORIENTATION, motion);
    }
}

using pair_table = placement_level(const sorted_links &, const placement_request &, transform &);

placement_level place_from_table(pair_table &table, link_end &first, link_end &second,
                                 const placement_request &request, transform &motion) {
    placing_link one(first, request);
    placing_link other(second, request);
    // Both values are tested before anything is composed, so a missing one leaves `motion` alone.
    if (!one.has_value || !other.has_value)
        return LEVEL_NOT_PLACED;
    // This changes the links as well as `motion`, so it has to run before `sorted_links` is built
    // from them.
    follow_far_geometries(one, other, request, motion);
    return limited_to(table(sorted_links(one, other), request, motion), std::min(one.level(), other.level()));
}

solve_line bisector_of_far_geometries(const link_end &first, const link_end &second, int relation) {
    return bisector_of(*first.far_node()->shape, *second.far_node()->shape, relation);
}

} // namespace

placement_level place_pair(link_end &first, link_end &second, const placement_request &request,
                           transform &motion) {
    if (is_midpoint_spoke(first) || is_midpoint_spoke(second))
        return place_midpoint_spoke_pair(first, second, request, motion);
    return place_from_table(place_by_classes, first, second, request, motion);
}

// The ellipse table does not read the request itself, so no orientation chooses among its
// solutions.
placement_level place_pair_numeric(link_end &first, link_end &second, const placement_request &request,
                                   transform &motion) {
    return place_from_table(place_ellipse_by_classes, first, second, request, motion);
}

placement_level place_three_mixed(link_end &first, link_end &second, link_end &third,
                                  const placement_request &request, transform &motion) {
    // The ends may come in any order. Nothing is returned unless they can be told apart as a
    // distance, an angle and a concentric.
    const std::optional<mixed_ends> ends = sort_mixed_ends(first, second, third);
    if (!ends)
        return LEVEL_NOT_PLACED;
    const placing_link distance(*ends->distance, request);
    const placing_link angle(*ends->angle, request);
    const placing_link concentric(*ends->concentric, request);
    // Only the distance and the angle are asked for a value. The concentric still counts in the
    // level below.
    if (!distance.has_value || !angle.has_value)
        return LEVEL_NOT_PLACED;
    return limited_to(place_and_resize_ellipse(distance, concentric, &angle, motion),
                      std::min({distance.level(), angle.level(), concentric.level()}));
}

placement_level place_shared_distance_axes(const four_links &links, int orientation, transform &motion) {
    const std::optional<four_links> paired = match_shared_distance_pairs(links);
    if (!paired)
        return LEVEL_NOT_PLACED;
    const auto &[first, first_partner, second, second_partner] = *paired;
    const solve_geometry &own = *first->owner_node()->shape;
    // One orientation number carries two choices, a bisector relation for each pair.
    const bisector_pair relations = bisector_pair::of(orientation);
    const solve_line axis = bisector_of_far_geometries(*first, *first_partner, relations.first);
    const solve_line other_axis = bisector_of_far_geometries(*second, *second_partner, relations.second);

    // A pair that has come together is equally far from everywhere. What is left to say is then met by the
    // shortest way.
    const bool is_idle = are_identical(*first->far_node()->shape, *first_partner->far_node()->shape);
    const bool other_is_idle = are_identical(*second->far_node()->shape, *second_partner->far_node()->shape);
    // Neither pair asks for anything, so the point stays where it is and `motion` is unchanged.
    if (is_idle && other_is_idle)
        return LEVEL_EXACT;
    // Runs through the point at right angles to the bisector that still counts, so the crossing is
    // the foot of the perpendicular. A point at (3, 4) with the x axis as bisector gets the line x
    // = 3 and lands on (3, 0). With no idle pair this line is not used.
    const solve_line way{own.position(), (is_idle ? other_axis : axis).direction().perpendicular()};
    return place_at_axes_intersection(own, is_idle ? way : axis, other_is_idle ? way : other_axis, motion);
}

} // namespace sketch_solver
