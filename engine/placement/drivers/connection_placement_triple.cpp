// A circle with a free radius from three connections: sorts them into those on its rim and those on its
// centre, for recording and for placing alike.

#include "engine/graph/p_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/cases/circle_from_three.h"
#include "engine/placement/cases/circle_on_parameter_point.h"
#include "engine/placement/cases/free_circle_cases.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/midpoint_spokes.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/drivers/side_recording.h"

#include <algorithm>
#include <array>

namespace sketch_solver {

namespace {

bool has_closed_form(const link_end *end) {
    // A parameter link that `find_parameter_point` could not match with a connection on the rim
    // gets as far as this test and is turned down.
    if (end->type() == GRX_PARAMETER_LINK)
        return false;
    const geometry_type_code known = end->far_node()->folded_kind();
    // A midpoint spoke passes whatever the kind of its far node.
    return known == GRX_POINT || known == GRX_LINE || is_midpoint_spoke(*end);
}

/// The three link ends with those on the rim first; both groups keep their order.
struct sorted_ends {
    std::array<link_end *, 3> ends{};
    // The first `on_rim` entries hold the rim and the rest the centre. After `sort_ends` it is
    // between 1 and 3.
    int on_rim = 0;
};

/// Nothing when no construction takes these connections.
std::optional<sorted_ends> sort_ends(const g_node &circle, const std::array<link_end *, 3> &ends,
                                     const cluster_node *context) {
    const auto spokes =
        std::ranges::count_if(ends, [](const link_end *end) { return is_midpoint_spoke(*end); });
    // One midpoint spoke at most can be used, and a single end without a closed form rules out all
    // three.
    if (spokes > 1 || !std::ranges::all_of(ends, has_closed_form))
        return std::nullopt;

    // A cluster node has links only on the circle and its images.
    const auto holds_rim = [&](const link_end *end) {
        // The spoke test has to come first, because with a context every other link counts as
        // being on the rim.
        return !is_midpoint_spoke(*end) && (context || link_holds_rim(*end, circle));
    };
    sorted_ends sorted;
    // Two passes with the same predicate fill exactly three places. If the ends are A on the
    // centre and B and C on the rim, the first pass writes B and C, the second adds A, and
    // `on_rim` becomes 2.
    const auto first_on_centre = std::ranges::copy_if(ends, sorted.ends.begin(), holds_rim).out;
    std::ranges::remove_copy_if(ends, first_on_centre, holds_rim);
    sorted.on_rim = static_cast<int>(first_on_centre - sorted.ends.begin());
    // With nothing on the rim no connection would determine the radius.
    if (sorted.on_rim == 0)
        return std::nullopt;
    return sorted;
}

/// Two connections place the centre, and the third then gives the radius.
placement_level place_centre_then_radius(const g_node &circle, const sorted_ends &sorted,
                                         const placement_request &request, transform &motion) {
    // With one link on the rim, sorting has put it at index 0 and the two centre links behind it.
    // Its value is tested before `place_pair` changes `motion`.
    const placing_link rim(*sorted.ends[0], request);
    if (!rim.has_rim_value())
        return LEVEL_NOT_PLACED;
    const placement_level centre_level = place_pair(*sorted.ends[1], *sorted.ends[2], request, motion);
    if (centre_level == LEVEL_NOT_PLACED)
        return LEVEL_NOT_PLACED;

    // The rim is measured from the centre that the pair has just given, so the copy must be made
    // after `place_pair`.
    const solve_geometry_copy moved = moved_copy(*circle.shape, motion);
    const placement_level radius_level = move_to_distance_from(moved, rim.rim_move(moved), motion);
    // By now `motion` holds both the centre and the radius, which is what the rim link has to be
    // tested against.
    if (radius_level == LEVEL_NOT_PLACED || !rim.rim_holds_after(motion, circle))
        return LEVEL_NOT_PLACED;
    return limited_to(limited_to(radius_level, centre_level), rim.level());
}

placement_level place_all_at_once(const g_node &circle, const sorted_ends &sorted,
                                  const placement_request &request, transform &motion) {
    const std::array<placing_link, 3> links{placing_link(*sorted.ends[0], request),
                                            placing_link(*sorted.ends[1], request),
                                            placing_link(*sorted.ends[2], request)};
    three_connections connections;
    // Of three links on the rim none holds the centre. With two on the rim the last record is the
    // centre's.
    connections.last_holds_centre = sorted.on_rim == 2;
    for (int index = 0; index < 3; ++index) {
        const placing_link &link = links[index];
        const bool on_rim = index < sorted.on_rim;
        // A link on the rim needs a value that can be measured from the rim, while a link on the
        // centre needs only its plain value.
        if (on_rim ? !link.has_rim_value() : !link.has_value)
            return LEVEL_NOT_PLACED;
        connections.records[index] = on_rim ? link.rim_move(*circle.shape) : link.move;
    }

    placement_level level = place_circle_from_three(connections, request.orientation, motion);
    for (int index = 0; index < 3 && level != LEVEL_NOT_PLACED; ++index) {
        // Only links on the rim are tested again after the construction, but all three cap the
        // level.
        if (index < sorted.on_rim && !links[index].rim_holds_after(motion, circle))
            return LEVEL_NOT_PLACED;
        level = limited_to(level, links[index].level());
    }
    return level;
}

/// The connection on the rim whose parameter a third one fixes, and the connection on the centre.
struct parameter_point_ends {
    link_end *rim;
    link_end *centre;
};

// Takes the array by value because it reorders it. On success the rim connection is at index 0,
// the centre connection at 1 and the parameter link at 2.
std::optional<parameter_point_ends> find_parameter_point(const g_node &circle,
                                                         std::array<link_end *, 3> ends) {
    const auto link =
        std::ranges::find(ends, GRX_PARAMETER_LINK, [](const link_end *end) { return end->type(); });
    if (link == ends.end())
        return std::nullopt;
    // Brings the parameter link to the end: (P, A, B) becomes (B, A, P). If it is last already,
    // the swap changes nothing.
    std::iter_swap(link, ends.end() - 1);
    const p_node *parameter = find_p_node(*ends[2]->dimension()->first_end_node(), *ends[2]->dimension());
    // The parameter belongs to one particular connection, which is recognised by its address and
    // brought to the front.
    if (parameter && &parameter->dimension == ends[1]->dimension())
        std::swap(ends[0], ends[1]);
    // Fails if there is no parameter node, if its connection is not among the other two links, or
    // if the remaining link holds the rim as well. A midpoint spoke is spared the last test.
    if (!parameter || &parameter->dimension != ends[0]->dimension() ||
        (!is_midpoint_spoke(*ends[1]) && link_holds_rim(*ends[1], circle)))
        return std::nullopt;
    return parameter_point_ends{ends[0], ends[1]};
}

placement_level place_from_three_parameter_link(const g_node &circle, parameter_point_ends ends,
                                                const placement_request &request, transform &motion) {
    const placing_link rim(*ends.rim, request);
    const placing_link centre(*ends.centre, request);
    // The rim value is needed before `rim_move` builds its record from the circle.
    if (!rim.has_rim_value() || !centre.has_value)
        return LEVEL_NOT_PLACED;
    return limited_to(place_two_known_parameter_point(rim.rim_move(*circle.shape), centre.move,
                                                      request.orientation, motion),
                      std::min(rim.level(), centre.level()));
}

int record_side_from_three_parameter_link(parameter_point_ends ends, const recording_request &request) {
    // The relation is recorded before `centre` is built from the spoke, so that the record already
    // reflects it.
    if (is_midpoint_spoke(*ends.centre))
        hub_record_relation(*ends.centre->dimension());
    const placing_link rim(*ends.rim, request), centre(*ends.centre, request);
    return record_two_known_parameter_point(rim.move, centre.move, request);
}

} // namespace

placement_level place_from_three(g_node &circle, link_end &first, link_end &second, link_end &third,
                                 const placement_request &request, transform &motion) {
    // Parameter links are looked for first because `sort_ends` turns down any set that contains
    // one.
    if (const auto ends = find_parameter_point(circle, {&first, &second, &third}))
        return place_from_three_parameter_link(circle, *ends, request, motion);
    const auto sorted = sort_ends(circle, {&first, &second, &third}, request.context);
    if (!sorted)
        return LEVEL_NOT_PLACED;
    // One link on the rim leaves two for the centre, which then can be placed without the radius.
    // With two or three on the rim, centre and radius depend on each other and are solved
    // together.
    return sorted->on_rim == 1 ? place_centre_then_radius(circle, *sorted, request, motion)
                               : place_all_at_once(circle, *sorted, request, motion);
}

// Sorts with the same helpers as `place_from_three`, so that the orientation recorded here is read
// by the same construction.
int record_side_from_three(g_node &circle, link_end &first, link_end &second, link_end &third,
                           const recording_request &request) {
    if (const auto ends = find_parameter_point(circle, {&first, &second, &third}))
        return record_side_from_three_parameter_link(*ends, request);
    const auto sorted = sort_ends(circle, {&first, &second, &third}, request.context);
    if (!sorted)
        return NOT_RECORDABLE;
    // Midpoint spokes are sorted to the centre, so with two or three links on the rim only `last`
    // can be one.
    const auto [rim, middle, last] = sorted->ends;
    // The orientation is that of the two centre links alone, because `place_pair` is what reads it
    // when placing.
    if (sorted->on_rim == 1)
        return record_side_by_pair_class(*middle, *last, request);

    // The relation chooses between the two bisectors of crossing lines, so it is needed first.
    if (is_midpoint_spoke(*last))
        hub_record_relation(*last->dimension());
    const placing_link rim_link(*rim, request), middle_link(*middle, request), last_link(*last, request);
    // The records go in sorted order with the same centre flag as in `place_all_at_once`.
    return record_circle_from_three({{rim_link.move, middle_link.move, last_link.move}, sorted->on_rim == 2});
}

} // namespace sketch_solver
