#include "engine/nodes/planning/two_link_measure.h"

#include "engine/base/bounding_box.h"
#include "engine/nodes/g_node/group_links.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/pair_measures.h"
#include "engine/placement/drivers/connection_queries.h"
#include "engine/placement/drivers/pattern_spokes.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_extent.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace sketch_solver {
namespace {

pair_move move_of(const link_end &end) {
    return move_between(*end.owner_node()->offset_base()->shape, *end.far_node()->offset_base()->shape, end);
}

/// A free circle that is held at two opposite places keeps its radius by moving far sideways, unless it lies
/// between two lines or points, which tell the radius. Held twice at one place it may take any size.
bool is_held_along_a_diameter(const pair_move &first, const pair_move &second) {
    constexpr double least_sine = 0.1;
    if (rigid_pair_measure(first, second) > least_sine)
        return false;
    if (first.second->kind != second.second->kind || first.second->kind == GRX_CIRCLE)
        return true;
    const vector2 centre = first.first->position();
    const auto way_to = [centre](const pair_move &link) {
        return closest_point(centre, *link.second).value_or(centre) - centre;
    };
    return dot(way_to(first), way_to(second)) > 0.0;
}

/// Whether `other` holds the middle on the line through the two end points, which crosses their bisector.
bool is_true_middle(const link_end &spoke, const link_end &other) {
    const d_node &connection = *spoke.dimension();
    const g_node &line = *other.far_node();
    return connection.type == GRX_MIDPOINT_SPOKE && line.is_line() &&
           connection.hub_first_geometry()->is_point() &&
           find_coincident_link(*connection.hub_first_geometry(), line) &&
           find_coincident_link(*connection.hub_second_geometry(), line);
}

/// Two lines of a ring hold its centre on one of their bisectors. Where half a turn takes one side of a plate
/// to the other, that runs halfway between these, and a distance from either may say the same.
bool holds_ring_on_bisector(const link_end &end) {
    return has_type(end, GRX_PATTERN_SPOKE) && end.owner_node()->kind() == GRX_CIRCULAR_PATTERN &&
           end.dimension()->hub_first_geometry()->is_line() && end.dimension()->needs_position_test();
}

bool holds_halfway(const link_end &end) {
    return has_type(end, GRX_MIDPOINT_SPOKE) || has_type(end, GRX_MIDPOINT_END_SPOKE) ||
           holds_ring_on_bisector(end);
}

/// The link as a distance from one geometry: an end from the middle, the middle from a `bisector` made here.
pair_move move_to_halfway(const link_end &end, std::optional<solve_line> &bisector) {
    const d_node &connection = *end.dimension();
    pair_move move = move_of(end);
    if (connection.type == GRX_MIDPOINT_END_SPOKE)
        move.second = connection.hub_third_geometry()->shape.get();
    else if (connection.type == GRX_MIDPOINT_SPOKE)
        move.second = &bisector.emplace(bisector_near(end.owner_node()->shape->position(),
                                                      *connection.hub_first_geometry()->shape,
                                                      *connection.hub_second_geometry()->shape));
    else if (holds_ring_on_bisector(end))
        return incidence(*end.owner_node()->as_pattern()->defining_node->shape,
                         bisector.emplace(centre_locus_line(instances_of(connection))));
    return move;
}

double measure_halfway(const g_node &geometry, const link_end &first, const link_end &second) {
    if (is_true_middle(first, second) || is_true_middle(second, first))
        return always_placeable;
    std::optional<solve_line> first_bisector;
    std::optional<solve_line> second_bisector;
    return measure_with_leverage(move_to_halfway(first, first_bisector),
                                 move_to_halfway(second, second_bisector), geometry, false);
}

/// A symmetry that has given up its positions holds a point on the normal from its partner to the axis.
bool holds_on_normal(const link_end &end) {
    return has_type(end, GRX_SYMMETRIC_SPOKE) && !end.dimension()->needs_position_test() &&
           end.owner_node()->shape->is_point_or_circle();
}

/// Across this direction the link lets its geometry slide.
vector2 held_direction(const link_end &end) {
    return holds_on_normal(end) ? end.dimension()->hub_third_geometry()->shape->line_direction()
                                : pair_normal(move_of(end));
}

/// Whether the links put a point on two curves that are tangent to each other. They never cross, and yet they
/// are sure to meet.
bool is_point_of_tangency(const link_end &first, const link_end &second) {
    if (!first.owner_node()->is_point() || !has_type(first, GRX_COINCIDENT) ||
        !has_type(second, GRX_COINCIDENT))
        return false;
    // A tangency that a rule has pruned holds all the same.
    return find_link_between_groups(
               *first.far_node(), *second.far_node(), link_scope::all, [](const d_node &link) {
                   return link.type == GRX_TANGENT && (!link.is_retired() || link.state == PRUNED);
               }) != nullptr;
}

/// Whether a circle of known radius touches a curve where a point of that curve lies on it. Then it has one
/// place beside the curve, although its links nearly repeat each other there.
bool is_placed_by_its_contact(const link_end &contact, const link_end &end) {
    return contact.owner_node()->is_circle_kind() && has_type(contact, GRX_TANGENT) &&
           has_type(end, GRX_COINCIDENT) && end.far_node()->is_point() &&
           find_link_between_groups(
               *contact.far_node(), *end.far_node(), link_scope::all, [](const d_node &link) {
                   return link.type == GRX_COINCIDENT && (!link.is_retired() || link.state == PRUNED);
               }) != nullptr;
}

} // namespace

pair_move move_between(const solve_geometry &own, const solve_geometry &far, const link_end &end) {
    return {.first = &own,
            .second = &far,
            .value_object = end.connection()->value_access(),
            .a_is_first = end.connection()->first_end == &end,
            .code = end.dimension()->chirality()};
}

double extent_of_neighbours(const g_node &line) {
    constexpr double share_of_drawing = 0.1;
    bounding_box box;
    if (!is_crowded(line))
        for (const link_end *end : line.links.all()) {
            const bool mirrors = has_type(*end, GRX_SYMMETRY_AXIS_SPOKE);
            const g_node &far = mirrors ? *end->dimension()->hub_first_geometry() : *end->far_node();
            if (mirrors || far.has_position_kind())
                box.extend(far.shape->position());
        }
    return box.count_above_one() ? box.largest_side()
                                 : share_of_drawing * current_mode_record().box.largest_side();
}

double measure_of_leverage(double reach, vector2 gap) {
    constexpr double harmless_leverage = 4.0;
    const double steady_reach = harmless_leverage * gap.length();
    return reach > steady_reach ? steady_reach / reach : always_placeable;
}

double measure_with_leverage(const pair_move &first, const pair_move &second, const g_node &geometry,
                             bool chooses_radius) {
    if (chooses_radius && is_held_along_a_diameter(first, second))
        return not_held;
    const double measure = chooses_radius ? pair_measure(first, second) : rigid_pair_measure(first, second);
    if (!(geometry.is_line() || chooses_radius) || !first.second->is_point_or_circle() ||
        !second.second->is_point_or_circle())
        return measure;
    const double reach =
        geometry.is_line() ? extent_of_neighbours(geometry) : geometry.shape->circle_radius();
    return std::min(measure, measure * measure_of_leverage(reach, first.position() - second.position()));
}

bool are_drawn_on_one_another(const link_end &first, const link_end &second) {
    constexpr double largest_share_of_gap = 1.0 / 8.0;
    if (!first.owner_node()->is_line() || !has_type(first, GRX_COINCIDENT) ||
        !has_type(second, GRX_COINCIDENT) || !first.far_node()->is_point() || !second.far_node()->is_point())
        return false;
    const solve_geometry &line = *first.owner_node()->shape;
    const vector2 one = first.far_node()->shape->position(), other = second.far_node()->shape->position();
    const auto distance_from_line = [&line](vector2 point) {
        return std::abs(offset_from_line(point, line));
    };
    const double gap = (one - other).length();
    return gap < least_reach_of_lines() &&
           distance_from_line(one) + distance_from_line(other) > largest_share_of_gap * gap;
}

double two_link_measure(g_node &geometry, const link_end &first, const link_end &second) {
    const d_node &one = *first.dimension();
    const d_node &other = *second.dimension();
    if (one.always_satisfied() || other.always_satisfied())
        return always_placeable;
    if (are_drawn_on_one_another(first, second))
        return held_doubtfully;
    if (holds_halfway(first) || holds_halfway(second))
        return measure_halfway(geometry, first, second);
    const bool first_on_normal = holds_on_normal(first), second_on_normal = holds_on_normal(second);
    if ((one.hub_of() && !first_on_normal) || (other.hub_of() && !second_on_normal) ||
        is_point_of_tangency(first, second))
        return always_placeable;
    if (first_on_normal || second_on_normal)
        return geometry.is_free_circle() ? always_placeable
                                         : std::abs(cross(held_direction(first), held_direction(second)));

    const bool chooses_radius = geometry.local_code == LOCAL_GROUP
                                    ? geometry.free_circle_group_test(geometry.placement_variant)
                                    : geometry.is_free_circle();
    if (chooses_radius && (one.freedoms_taken + other.freedoms_taken == geometry.freedoms ||
                           first.treats_node_as_point() != second.treats_node_as_point()))
        return held_at_right_angles;
    if (!chooses_radius &&
        (is_placed_by_its_contact(first, second) || is_placed_by_its_contact(second, first)))
        return always_placeable;
    return measure_with_leverage(move_of(first), move_of(second), geometry, chooses_radius);
}

} // namespace sketch_solver
