/*
 * Decides, from the drawing as it stands, which of several solutions a later placement has to
 * choose. The entry functions sort by number of links, kind of geometry and placement mode until a
 * driver for one link, a pair, an ellipse or a free circle applies; the driver then picks a case
 * by geometry kinds or link classes. An answer other than `NOT_RECORDABLE` is a success, even when
 * it carries no orientation. Four links are judged by side codes that are already stored, so those
 * of the single connections have to be there first.
 */
#include "engine/placement/drivers/side_recording.h"

#include "engine/nodes/groups/cluster_node.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/curve_cases.h"
#include "engine/placement/cases/curve_placement.h"
#include "engine/placement/cases/distance_angle_cases.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/cases/mirror_spoke_cases.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/drivers/midpoint_spokes.h"
#include "engine/placement/drivers/pattern_spokes.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/geometry/kind_freedoms.h"

namespace sketch_solver {

namespace {

bool has_side(dimension_type_code type) {
    switch (type) {
    case GRX_DISTANCE:
    case GRX_ANGLE:
    case GRX_CONCENTRIC:
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
    case GRX_COINCIDENT:
    case GRX_TANGENT:
    case GRX_SYMMETRIC_SPOKE:
    case GRX_PATTERN_SPOKE:
    case GRX_DISPLACEMENT:
    case GRX_MIDPOINT_END_SPOKE:
    case GRX_MIDPOINT_SPOKE:
        return true;
    default:
        return false;
    }
}

int record_mirror_side(link_end &end) {
    // The request is empty, so no context is set and `take_copies`, which asserts against such
    // spokes, is not run.
    const placing_link spoke(end, recording_request());
    const solve_geometry &own = *spoke.move.first;
    // A mirror can reverse the direction of a line or an ellipse, so that is what gets recorded.
    // Points and circles have none and pass with nothing stored.
    if (own.kind == GRX_LINE || own.kind == GRX_ELLIPSE)
        side_case_mirror_direction(spoke.move);
    else if (own.is_ellipse_like())
        spoke.move.value_object->offset_side = SIDE_POSITIVE; // a curve's image runs the same way
    else if (!own.is_point_or_circle())
        return NOT_RECORDABLE;
    return NO_ORIENTATION;
}

int record_plain_side(link_end &end, const recording_request &request) {
    const placing_link link(end, request);
    // Angular connections leave here, so the line and line case below is met only by the others.
    if (link.connection.is_angular_type())
        return NO_ORIENTATION;
    // The placed geometry comes first in the pair, so point against line and line against point
    // are separate cases with functions of their own.
    switch (link.move.folded_kinds()) {
    case kind_pair(GRX_POINT, GRX_POINT):
        return NO_ORIENTATION;
    case kind_pair(GRX_POINT, GRX_LINE):
        side_case_point_line(link.move);
        return NO_ORIENTATION;
    case kind_pair(GRX_LINE, GRX_POINT):
        side_case_line_point(link.move);
        return NO_ORIENTATION;
    case kind_pair(GRX_LINE, GRX_LINE):
        // The side is needed later, but without the parallelism that it implies the distance places nothing.
        side_case_line_line(link.move);
        return NOT_RECORDABLE;
    default:
        if (!link.move.involves_curve())
            return NOT_RECORDABLE;
        // The curve is noted through the request unless a line is being placed; the side is
        // recorded either way.
        if (link.move.first->kind != GRX_LINE)
            request.note_curve();
        side_case_with_curve(link.move);
        return NO_ORIENTATION;
    }
}

constexpr int recordable_if(bool condition) { return condition ? NO_ORIENTATION : NOT_RECORDABLE; }

int record_two_mirror_spokes(const placing_link &first, const placing_link &second) {
    // One angular and one positional spoke are accepted for any placed geometry; the stricter test
    // below is for two of the same sort.
    if (first.connection.is_angular_type() != second.connection.is_angular_type())
        return NO_ORIENTATION;
    // Alike, they place only a point, and only when each keeps it on a normal of its axis.
    return recordable_if(first.move.first->is_point_or_circle() && !first.connection.needs_position_test() &&
                         !second.connection.needs_position_test());
}

/// Only two points or two lines have a straight bisector.
bool far_geometries_have_bisector(const link_end &first, const link_end &second) {
    const geometry_type_code kind = first.far_node()->shape->kind;
    return (kind == GRX_POINT || kind == GRX_LINE) && second.far_node()->shape->kind == kind;
}

// Compares codes that were stored earlier; nothing is recorded here.
side_relation relation_of(const link_end &first, const link_end &second) {
    return side_code_relation(first.connection()->access->offset_side,
                              second.connection()->access->offset_side);
}

} // namespace

// ---- The drivers ----

int record_side_by_kind_pair(link_end &end, const recording_request &request) {
    switch (end.type()) {
    case GRX_MIDPOINT_END_SPOKE:
        return record_end_spoke_side(end);
    case GRX_MIDPOINT_SPOKE:
        return NO_ORIENTATION;
    case GRX_SYMMETRIC_SPOKE:
        return record_mirror_side(end);
    case GRX_SYMMETRY_AXIS_SPOKE:
        return recordable_if(end.owner_node()->shape->kind == GRX_LINE);
    case GRX_PATTERN_SPOKE:
        return record_pattern_spoke_side(end);
    default:
        // A cluster node carries over the side that the connection recorded for itself.
        return request.context ? NO_ORIENTATION : record_plain_side(end, request);
    }
}

int record_side_by_pair_class(link_end &first, link_end &second, const recording_request &request) {
    if (is_midpoint_spoke(first) || is_midpoint_spoke(second))
        return record_midpoint_spoke_pair_side(first, second, request);

    // With a context, these links may flip side codes while they live. The answer is worked out
    // before their destructors put the codes back.
    const placing_link one(first, request);
    const placing_link another(second, request);
    const sorted_links links(one, another);
    const d_node &later = links.second.connection;

    using enum pair_class;
    switch (links.classes) {
    case class_pair(distance_like, distance_like):
    case class_pair(distance_like, drag):
        // The caller's order is kept here, not the sorted one, so either argument may be the drag.
        return side_case_two_distances(one.move, another.move, request);
    case class_pair(distance_like, angle_like):
        return side_case_distance_angle(links.first.move, links.second.move, request);
    case class_pair(distance_like, mirror_spoke):
        // The spoke sorts behind the distance but is passed first. Only a positional spoke that
        // needs a position test takes the line variant; an angular one takes the other, whatever
        // that test says.
        return !later.is_angular_type() && later.needs_position_test()
                   ? side_case_mirror_distance_line(links.second.move, links.first.move, request)
                   : side_case_mirror_distance(links.second.move, links.first.move, request);
    case class_pair(distance_like, mirror_axis_spoke):
        return recordable_if(later.is_angular_type() && !links.first.move.involves_curve());
    case class_pair(angle_like, mirror_spoke):
    case class_pair(angle_like, mirror_axis_spoke):
        // The angle settles the turn, so the spoke must act on position and take exactly one
        // freedom. One that takes 2 is refused.
        return recordable_if(!later.is_angular_type() && later.freedoms_taken == 1);
    case class_pair(mirror_spoke, mirror_spoke):
        return record_two_mirror_spokes(one, another);
    default:
        // Pairs outside the table end up here too, and without a pattern spoke they are not
        // recordable.
        return record_pattern_pair_side(links);
    }
}

int record_ellipse_pair(link_end &first, link_end &second, const recording_request &request) {
    const placing_link one(first, request);
    const placing_link another(second, request);
    const sorted_links links(one, another);

    using enum pair_class;
    switch (links.classes) {
    case class_pair(distance_like, angle_like):
    case class_pair(distance_like, concentric):
        if (links.first.end.far_node()->is_ellipse_like())
            request.note_curve();
        return NO_ORIENTATION;
    case class_pair(angle_like, mirror_spoke):
        // The mirror spoke has to supply what the other link lacks: position beside an angle here,
        // direction beside a concentric link below.
        return recordable_if(!links.second.connection.is_angular_type());
    case class_pair(angle_like, concentric):
        return NO_ORIENTATION;
    case class_pair(mirror_spoke, concentric):
        return recordable_if(links.first.connection.is_angular_type());
    default:
        return record_pattern_pair_side(links);
    }
}

// ---- A geometry on its own ----

int record_connection_side(link_end &end, bool *keeps_help) {
    const d_node &connection = *end.dimension();
    if (!has_side(connection.type))
        return NO_ORIENTATION;
    // A connection that takes one freedom can leave a choice of side, which depends on the kinds
    // of geometry. The two spoke types go the same way however many freedoms they take.
    if (connection.freedoms_taken == 1 || connection.type == GRX_SYMMETRIC_SPOKE ||
        connection.type == GRX_PATTERN_SPOKE)
        return record_side_by_kind_pair(end, {.keeps_help = keeps_help});

    // The connection takes the whole position, which leaves no choice.
    const solve_geometry &own = *end.owner_node()->shape;
    if (own.kind == GRX_PARAMETRIC || own.kind == GRX_SPLINE)
        return recordable_if(same_parameter_range(own, *end.far_node()->shape));
    // Accepted are two freedoms or everything the ellipse has. If that were 5, connections taking
    // 2 or 5 would pass and one taking 3 would not.
    if (own.kind == GRX_ELLIPSE)
        return recordable_if(connection.freedoms_taken == 2 ||
                             connection.freedoms_taken == kind_freedoms(own));
    return recordable_if(own.is_point_or_circle());
}

int record_two_connection_sides(link_end &first, link_end &second, bool radius_is_known, bool *keeps_help) {
    g_node &own = *first.owner_node();
    const recording_request request{.keeps_help = keeps_help};
    if (own.shape->kind == GRX_ELLIPSE)
        return record_ellipse_pair(first, second, request);
    if (!own.is_free_circle())
        return record_side_by_pair_class(first, second, request);

    // With 3 freedoms, a link that takes 2 and one that takes 1 add up and settle the circle at
    // once. Two links that take 1 each give only 2 and go on to the tests below.
    if (first.dimension()->freedoms_taken + second.dimension()->freedoms_taken == own.freedoms) {
        // One gives the centre and the other the radius.
        if (first.far_node()->is_auxiliary_node() || second.far_node()->is_auxiliary_node())
            return NOT_RECORDABLE;
        if (first.far_node()->is_ellipse_like() || second.far_node()->is_ellipse_like())
            request.note_curve();
        return NO_ORIENTATION;
    }
    // An unknown radius can be left out only if both links treat the circle as a point. A single
    // link on the rim makes the radius part of the solution.
    if (!radius_is_known && !(first.treats_node_as_point() && second.treats_node_as_point()))
        return record_circle_pair_sides(own, first, second, request);
    return record_side_by_pair_class(first, second, request);
}

int record_three_connection_sides(link_end &first, link_end &second, link_end &third, bool *keeps_help) {
    g_node &own = *first.owner_node();
    if (own.shape->kind == GRX_ELLIPSE) {
        const std::optional<mixed_ends> ends = sort_mixed_ends(first, second, third);
        if (ends && ends->distance->far_node()->is_ellipse_like())
            recording_request{.keeps_help = keeps_help}.note_curve();
        return recordable_if(ends.has_value());
    }
    if (!own.is_free_circle())
        return NOT_RECORDABLE;
    return record_side_from_three(own, first, second, third, {.keeps_help = keeps_help});
}

int record_four_connection_sides(const four_links &links) {
    const std::optional<four_links> paired = match_shared_distance_pairs(links);
    if (!paired)
        return NO_ORIENTATION;
    // The pairs are read in the matched order, which need not be the caller's.
    const auto &[first, first_partner, second, second_partner] = *paired;
    if (!far_geometries_have_bisector(*first, *first_partner) ||
        !far_geometries_have_bisector(*second, *second_partner))
        return NOT_RECORDABLE;
    // One answer covers both pairs, each reduced to the relation between its two stored sides.
    return bisector_pair{relation_of(*first, *first_partner), relation_of(*second, *second_partner)}
        .orientation();
}

// ---- A group that moves as one body ----

int record_entry_single(placement_mode mode, link_end &end, bool *keeps_help) {
    if (mode == placement_mode::impossible)
        return NOT_RECORDABLE;
    return record_side_by_kind_pair(end, {.keeps_help = keeps_help});
}

int record_entry_pair(placement_mode mode, link_end &first, link_end &second, bool translate_only,
                      g_node *circle, bool *keeps_help) {
    const recording_request request{.translate_only = translate_only, .keeps_help = keeps_help};
    if (mode == placement_mode::impossible)
        return NOT_RECORDABLE;
    // A group that only translates goes the rigid way even when the mode has a free circle.
    if (mode == placement_mode::rigid || translate_only)
        return record_side_by_pair_class(first, second, request);
    // An equal-radius link settles the radius, so the other link is recorded alone. If both are of
    // that sort, the second is the one recorded.
    if (is_equal_radius(first) || is_equal_radius(second))
        return record_side_by_kind_pair(is_equal_radius(first) ? second : first, request);
    // Reached only when the mode is neither impossible nor rigid, so `circle` must not be null
    // here.
    return record_circle_pair_sides(*circle, first, second, request);
}

int record_entry_known(placement_mode mode, link_end &first, link_end &second, link_end &third,
                       g_node *circle, bool *keeps_help) {
    if (mode != placement_mode::with_free_circle)
        return NOT_RECORDABLE;
    return record_side_from_three(*circle, first, second, third, {.keeps_help = keeps_help});
}

// ---- The geometry of a cluster node ----

int record_entry_single_flagged(cluster_node &context, link_end &end, bool *keeps_help) {
    return record_side_by_kind_pair(end, {.context = &context, .keeps_help = keeps_help});
}

int record_entry_pair_flagged(cluster_node &context, g_node &placed, link_end &first, link_end &second,
                              bool is_free_circle, bool *keeps_help) {
    const recording_request request{.context = &context, .keeps_help = keeps_help};
    if (!is_free_circle)
        return record_side_by_pair_class(first, second, request);
    if (is_equal_radius(first) || is_equal_radius(second))
        return record_side_by_kind_pair(is_equal_radius(first) ? second : first, request);
    return record_circle_pair_sides(placed, first, second, request);
}

int record_entry_known_flagged(cluster_node &context, g_node &placed, link_end &first, link_end &second,
                               link_end &third, bool *keeps_help) {
    const recording_request request{.context = &context, .keeps_help = keeps_help};
    // The first equal-radius link found drops out and the other two are recorded as an ordinary
    // pair. A second such link is not filtered and goes into that pair.
    if (is_equal_radius(first))
        return record_side_by_pair_class(second, third, request);
    if (is_equal_radius(second))
        return record_side_by_pair_class(first, third, request);
    if (is_equal_radius(third))
        return record_side_by_pair_class(first, second, request);
    return record_side_from_three(placed, first, second, third, request);
}

} // namespace sketch_solver
