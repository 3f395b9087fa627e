// Of the nodes that wait, the one whose links hold it most firmly is taken out of the graph first.

#include "engine/base/drawn_difference.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/nodes/planning/two_link_measure.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/numeric/cluster/local_cluster.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/pair_measures.h"
#include "engine/placement/drivers/connection_queries.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_moves.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

/// The smallest singular value of the cluster's equations over the largest.
double condition_of(local_cluster &&cluster) {
    double ratio = not_held;
    return cluster.solve(&ratio, false) == analysis_result::accepted ? ratio : not_held;
}

/// Whether the circle touches two others in one point. Placed after these it would have to shrink to that
/// point where they cross there: as the sides of a corner do, and circles of which only the tangencies to
/// this one say that they touch.
bool touches_twice_in_one_point(g_node &circle) {
    link_stack tangents;
    collect_links_of_type(circle, GRX_TANGENT, tangents);
    if (tangents.size() < 2)
        return false;

    // Searched from the circle: its points are few, while the lines may carry thousands.
    link_stack points_on_circle;
    collect_links_of_type(circle, GRX_COINCIDENT, points_on_circle);
    return std::ranges::any_of(points_on_circle, [&](const link_end *on_circle) {
        g_node &point = *on_circle->far_node();
        const auto passes_through_point = [&](const link_end *tangent) {
            return find_coincident_link(point, *tangent->far_node()) != nullptr;
        };
        return point.is_point() && !is_crowded(point) &&
               std::ranges::count_if(tangents, passes_through_point) >= 2;
    });
}

double four_distance_measure(const g_node &point, const link_stack &links) {
    const auto paired = match_shared_distance_pairs({links.get(0), links.get(1), links.get(2), links.get(3)});
    if (!paired)
        return not_held;
    const auto bisector = [&](std::size_t one, std::size_t other) {
        return bisector_near(point.shape->position(), *(*paired)[one]->far_node()->shape,
                             *(*paired)[other]->far_node()->shape);
    };
    const solve_line first = bisector(0, 1), second = bisector(2, 3);
    return rigid_pair_measure(incidence(*point.shape, first), incidence(*point.shape, second));
}

/// Two lines that are nearly one cross far away, if at all, and the axis that stands across them goes there,
/// unless it only has to turn. That of two points that lie close together turns far for a slight move of one.
double axis_measure(const link_end &spoke) {
    const d_node &connection = *spoke.dimension();
    if (!has_type(spoke, GRX_SYMMETRY_AXIS_SPOKE))
        return always_placeable;
    const g_node &axis = *spoke.owner_node();
    const solve_geometry &first = *connection.hub_first_geometry()->shape;
    const solve_geometry &second = *connection.hub_second_geometry()->shape;
    // An image swings by twice the angle by which its axis turns.
    if (first.is_point_or_circle())
        return connection.needs_direction_test() ? measure_of_leverage(2.0 * extent_of_neighbours(axis),
                                                                       first.position() - second.position())
                                                 : always_placeable;
    if (first.kind != GRX_LINE || !connection.needs_position_test())
        return always_placeable;
    const vector2 along = axis.shape->line_direction();
    const bool stands_across =
        std::abs(dot(along, first.line_direction())) < std::abs(cross(along, first.line_direction()));
    return stands_across ? std::abs(cross(first.line_direction(), second.line_direction()))
                         : always_placeable;
}

/// How firmly a line is held whose direction is found apart.
double measure_without_direction(const g_node &line) {
    double least = held_at_right_angles;
    for (const link_end *end : line.links.enabled())
        least = std::min(least, axis_measure(*end));
    return least;
}

double measure_by_links(g_node &geometry) {
    if (geometry.is_circle_kind() && touches_twice_in_one_point(geometry))
        return put_off_to_the_last;
    if (geometry.is_auxiliary_node() || geometry.is_pattern_node() || geometry.is_set_node())
        return always_placeable;

    link_stack links;
    for (link_end *end : involved_links(geometry))
        if (!has_type(*end, GRX_EQUAL_RADIUS) && !has_type(*end, GRX_PARAMETER_LINK))
            links.push(end);

    const bool is_ellipse = geometry.kind() == GRX_ELLIPSE;
    switch (links.size()) {
    case 0:
        return always_placeable;
    case 1:
        return axis_measure(*links.get(0));
    case 2:
        return is_ellipse ? always_placeable
                          : std::min({two_link_measure(geometry, *links.get(0), *links.get(1)),
                                      axis_measure(*links.get(0)), axis_measure(*links.get(1))});
    case 3:
        return is_ellipse ? always_placeable : condition_of({&geometry, geometry.placement_variant, false});
    case 4:
        return geometry.is_point() ? four_distance_measure(geometry, links) : always_placeable;
    default:
        return not_held;
    }
}

double link_measure(g_node &geometry) {
    constexpr double after_its_image = 0.9;
    return measure_by_links(geometry) * (has_nearer_image(geometry) ? after_its_image : 1.0);
}

double mirror_pair_measure(g_node &geometry) {
    const mirror_pair pair = pair_links(geometry, false);
    if (pair.links.size() == 3)
        return condition_of({&geometry, VARIANT_IDENTITY, true});
    if (pair.links.size() != 2 || !pair.spoke)
        return always_placeable;

    const auto carried_move = [&](const link_end &end, solve_geometry_copy &far) {
        far.assign(*end.far_node()->shape);
        if (end.owner_node() != &geometry)
            reflect_in_line(far, *pair.spoke->dimension()->hub_third_geometry()->shape);
        return move_between(*geometry.shape, far, end);
    };
    solve_geometry_copy first_far;
    solve_geometry_copy second_far;
    const pair_move first = carried_move(*pair.links.get(0), first_far);
    const pair_move second = carried_move(*pair.links.get(1), second_far);
    return measure_with_leverage(first, second, geometry, geometry.is_free_circle());
}

template <connection_aspect Aspect>
bool is_in_chain(const d_node *connection) {
    return connection->type == GRX_SYMMETRIC_SPOKE || connection->has_aspect(Aspect);
}

/// How the two links of a chain cross as drawn, once the last of them is carried back to the first.
double crossing_of_chain_links(g_node &geometry) {
    const spoke_chain chain = collect_chain_boundary(geometry, geometry.placement_variant);
    if (chain.leaving_links.size() != 2)
        return always_placeable;
    const link_end &first = *chain.leaving_links.get(0), &last = *chain.leaving_links.get(1);
    solve_geometry_copy near(*last.owner_node()->shape), far(*last.far_node()->shape);
    for (solve_geometry_copy *end : {&near, &far})
        carry_to_chain_start({chain.spokes.begin(), chain.spokes.end()}, *end);
    return measure_with_leverage(move_between(*first.owner_node()->shape, *first.far_node()->shape, first),
                                 move_between(near, far, last), geometry, false);
}

/// The cluster tells how firmly the chain is held next to the drawing. But values may keep it where it is
/// drawn. Of circles, which keep their radii, the cluster would let these change.
double chain_measure(g_node &geometry) {
    if (geometry.is_circle_kind())
        return crossing_of_chain_links(geometry);
    return std::min(condition_of({&geometry, geometry.is_line() ? is_in_chain<ASPECT_LINE_DISTANCE>
                                                                : is_in_chain<ASPECT_POSITION>}),
                    crossing_of_chain_links(geometry));
}

} // namespace

double local_measure_of(g_node &geometry) {
    if (const v_node *variable = geometry.as_v_node())
        return variable->hold();
    switch (geometry.local_code) {
    case LOCAL_SPLIT_CENTRE:
    case LOCAL_SPLIT_ELLIPSE_RADII:
    case LOCAL_SET_ONE_ANCHOR_ANGLE:
    case LOCAL_SET_TWO_ANCHORS_ANGLE:
    case LOCAL_SET_ONE_POINT:
        return held_at_right_angles;
    case LOCAL_SPLIT_PROXY:
        return geometry.is_circle_kind() ? link_measure(geometry) : measure_without_direction(geometry);
    case LOCAL_SYMMETRIC_PAIR:
        return mirror_pair_measure(geometry);
    case LOCAL_SPOKE_CHAIN:
    case LOCAL_SPOKE_CHAIN_NO_CIRCLE:
        return chain_measure(geometry);
    case LOCAL_LINE_CLUSTER:
    case LOCAL_CLUSTER:
        // The measure was found when its readiness was judged.
        return geometry.measure;
    default:
        return link_measure(geometry);
    }
}

bool has_nearer_image(const g_node &geometry) {
    for (const link_end *end : geometry.links.enabled()) {
        if (!has_type(*end, GRX_SYMMETRIC_SPOKE))
            continue;
        const solve_geometry &axis = *end->dimension()->hub_third_geometry()->shape;
        const double own = offset_from_line(geometry.shape->position(), axis);
        const double other = offset_from_line(end->other_node()->shape->position(), axis);
        if (own * other > 0.0 && std::abs(own) > std::abs(other))
            return true;
    }
    return false;
}

bool is_drawn_beside_its_points(g_node &line) {
    const link_stack links = involved_links(line);
    return links.size() == 2 && are_drawn_on_one_another(*links.get(0), *links.get(1));
}

void g_node::refresh_measure() { measure = local_measure_of(*this); }

ptr_stack<g_node> involved_nodes(g_node &geometry) {
    if (geometry.local_code == LOCAL_GROUP) {
        visited_set<g_node> members;
        collect_local_group(geometry, geometry.placement_variant, members);
        return members.members();
    }

    ptr_stack<g_node> nodes;
    if (geometry.local_code != LOCAL_NONE)
        nodes.push(&geometry);
    if (geometry.local_code == LOCAL_SYMMETRIC_PAIR)
        if (const link_end *spoke = pair_links(geometry, false).spoke)
            nodes.push(spoke->other_node());
    return nodes;
}

link_stack involved_links(g_node &geometry) {
    if (geometry.local_code == LOCAL_SYMMETRIC_PAIR)
        return pair_links(geometry, true).links;
    if (is_end_of_spoke_chain(geometry))
        return collect_chain_boundary(geometry, geometry.placement_variant).leaving_links;

    link_stack links;
    if (geometry.local_code == LOCAL_GROUP) {
        visited_set<g_node> members;
        collect_local_group(geometry, geometry.placement_variant, members);
        for (const g_node *member : members)
            for (link_end *end : member->links.enabled())
                if (!has_type(*end, GRX_EQUAL_RADIUS) && !members.contains(end->far_node()))
                    links.push(end);
        return links;
    }

    bool has_equal_radius = false;
    for (link_end *end : geometry.links.enabled()) {
        const bool repeats_radius = has_type(*end, GRX_EQUAL_RADIUS) && std::exchange(has_equal_radius, true);
        if (!repeats_radius && !end->dimension()->is_out_of_play() && !has_type(*end, GRX_PARAMETER_LINK))
            links.push(end);
    }
    return links;
}

} // namespace sketch_solver
