// Figures that are offsets of each other by one shared distance.

#include "engine/base/resolution_context.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/shared_distances/shared_distance_figures.h"

#include <cassert>
#include <cmath>
#include <tuple>

namespace sketch_solver {

/// From the centre of the circle to where it touches the other geometry.
static double reach_of(const link_end &tangency) {
    return (far_contact_point(get_connection_key(tangency)) - place_of(*tangency.owner_node())).length();
}

bool offsets_keep_tangency(const link_end &one, const link_end &other) {
    const g_node &circle = *one.owner_node(), &offset = *other.owner_node();
    const g_node &rail = *one.far_node(), &other_rail = *other.far_node();
    assert(circle.is_circle_kind() && offset.is_circle_kind());
    const double growth = radius_of(offset) - radius_of(circle);
    if (rail.is_line()) {
        const double height = std::abs(offset_from_line(place_of(circle), *rail.shape));
        return dot(contact_direction(one), contact_direction(other)) > 0.0 &&
               growth * (std::abs(offset_from_line(place_of(circle), *other_rail.shape)) - height) > 0.0;
    }
    if (rail.is_ellipse_like())
        return dot(contact_direction(one), contact_direction(other)) > 0.0 &&
               growth * (reach_of(other) - reach_of(one)) > 0.0;
    if (!rail.is_circle_kind() || rail.same_position_label(circle))
        return false;
    const touching_way way = way_of_touching(circle, rail);
    const bool grow_alike = growth * (radius_of(other_rail) - radius_of(rail)) > 0.0;
    return way == way_of_touching(offset, other_rail) && grow_alike == (way != TOUCHES_OUTSIDE);
}

namespace {

/// From the contact straight to a parallel or an offset of the geometry at this end.
vector2 step_to_offset(const link_end &tangency, const g_node &offset) {
    const curve_handle contact = near_contact(get_connection_key(tangency));
    const vector2 opposite = offset.is_line() ? project_point_on_line(contact.point(), *offset.shape)
                                              : offset.shape->evaluate(contact.parameter()).point;
    return opposite - contact.point();
}

/// The same where the ends are at a curve and its offset, and the rails are no circles.
bool curve_offsets_keep_tangency(const link_end &one, const link_end &other) {
    const auto touch_at_one_place = [](const link_end &first, const link_end &second) {
        const pair_move first_key = get_connection_key(first), second_key = get_connection_key(second);
        // A held contact has no window but its own place.
        return first.owner_node()->is_line() || contact_within_window(first_key, second_key) ||
               contact_within_window(second_key, first_key);
    };
    const link_end &rail = *one.partner_end(), &other_rail = *other.partner_end();
    return touch_at_one_place(one, other) && touch_at_one_place(rail, other_rail) &&
           dot(step_to_offset(one, *other.owner_node()), step_to_offset(rail, *other_rail.owner_node())) >
               0.0;
}

bool touches_vanished_circle(const link_end &tangency) {
    const auto has_vanished = [](const g_node *g) {
        return g->is_circle_kind() && std::abs(radius_of(*g)) < linear_resolution();
    };
    return has_vanished(tangency.owner_node()) || has_vanished(tangency.far_node());
}

/// The higher, the better a tangency is to keep of two that imply each other.
std::tuple<bool, bool, bool, int> keep_order(const link_end &tangency) {
    const d_node &connection = *tangency.dimension();
    const int offsets = tangency.owner_node()->is_offset() + tangency.far_node()->is_offset();
    return {connection.is_out_of_play(), connection.has_flag(D_PARAMETER_NODES),
            !current_options().allow_zero_radius || !touches_vanished_circle(tangency), -offsets};
}

/// The one to go, then the one to stay.
std::pair<link_end *, link_end *> choose_redundant_connection(link_end &first, link_end &second) {
    return keep_order(first) < keep_order(second) ? std::pair(&first, &second) : std::pair(&second, &first);
}

void prune_offset_tangencies(d_node &ring, connection_set &doubtful) {
    g_node &first = *ring.first_end_node(), &second = *ring.second_end_node();
    if (is_crowded(first) || is_crowded(second))
        return;
    const neighbours of_second(second, GRX_TANGENT);
    for (const auto [rail, touch] : neighbours(first, GRX_TANGENT))
        for (const auto [other_rail, other_touch] : of_second) {
            // A ring of circles has been compared from its own side.
            if (rail.same_set(other_rail) || (!first.is_circle_kind() && rail.is_circle_kind()) ||
                !(rail.same_class_for_kind(other_rail) || same_offset_base(rail, other_rail)))
                continue;
            const link_end *gap =
                find_link_between_groups(rail, other_rail, link_scope::enabled, [&](const d_node &d) {
                    return d.is_shared_distance() && d.value_node() == ring.value_node();
                });
            if (!gap || !(first.is_circle_kind() ? offsets_keep_tangency(touch, other_touch)
                                                 : curve_offsets_keep_tangency(touch, other_touch)))
                continue;
            // Without the duplicates, which may not be facts for the figures that follow.
            const auto [going, staying] = choose_redundant_connection(touch, other_touch);
            if (staying->is_enabled() && going->is_enabled() &&
                !going->dimension()->has_flag(D_PARAMETER_NODES) && going->dimension()->retire(PRUNED))
                doubtful.insert(going->dimension());
        }
}

} // namespace

connection_set shared_distance_value_pass_a(const graph_contents &graph) {
    connection_set doubtful;
    for (d_node *link : graph.internal_d_list.members<d_node>()) {
        const g_node &first = *link->first_end_node(), &second = *link->second_end_node();
        const bool are_concentric =
            first.is_circle_kind() && second.is_circle_kind() && first.same_position_label(second);
        if (link->is_shared_distance() && link->first_end->is_enabled() &&
            (are_concentric || same_offset_base(first, second)))
            prune_offset_tangencies(*link, doubtful);
    }
    return doubtful;
}

} // namespace sketch_solver
