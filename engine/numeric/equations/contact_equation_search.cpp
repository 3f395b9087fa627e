#include "engine/numeric/equations/contact_equation_search.h"

#include "engine/base/solving_context.h"
#include "engine/graph/p_node.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/group_links.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/numeric/analysis/image_relations.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/curves/curve_contact_point_equations.h"
#include "engine/numeric/equations/contact_point_equation.h"

#include <algorithm>
#include <optional>

namespace sketch_solver {

namespace {

template <class Test>
bool any_far_node(const ptr_stack<link_end> &ends, Test test) {
    return std::any_of(ends.begin(), ends.end(), [&](const link_end *end) { return test(*end->far_node()); });
}

/// A radius of the circle that is a line of the sketch, perpendicular to `line` and through the point,
/// says all that the contact equation would.
bool line_circle_contact_allowed(const numeric_cluster &cluster, const g_node &point, const g_node &line,
                                 const g_node &circle) {
    ptr_stack<link_end> at_point;
    ptr_stack<link_end> at_centre;
    collect_position_coincidences(cluster, point, at_point);
    collect_position_coincidences(cluster, circle, at_centre);
    return !any_far_node(at_centre, [&](const g_node &radius) {
        return radius.is_line() && radius.opposite_direction_label(line) &&
               any_far_node(at_point, [&](const g_node &other) { return other.same_set(radius); });
    });
}

/// So does a line through the point and both centres.
bool circle_pair_contact_allowed(g_node &point, const g_node &first, const g_node &second) {
    ptr_stack<link_end> at_point;
    collect_links_of_type(point, GRX_COINCIDENT, at_point);
    return !any_far_node(at_point, [&](g_node &line) {
        if (!line.is_line())
            return false;
        ptr_stack<link_end> on_line;
        collect_active_links_of_type(line, GRX_COINCIDENT, on_line);
        return any_far_node(on_line, [&](const g_node &other) { return other.same_position_label(first); }) &&
               any_far_node(on_line, [&](const g_node &other) { return other.same_position_label(second); });
    });
}

/// Whether a point's COINCIDENT puts it on a line, on a curve or on the rim of a circle.
bool lies_on_line_or_rim(const link_end &at_point) {
    const g_node &carrier = *at_point.far_node();
    return carrier.is_line() || carrier.is_ellipse_like() ||
           (carrier.is_circle_kind() && at_point.dimension()->chirality() != 0);
}

/// The TANGENT between two geometries. It is not looked for on a line, on which any number of geometries may
/// hang.
d_node *find_tangency(g_node &first, g_node &second) {
    if (first.is_line() && second.is_line())
        return nullptr;
    g_node &circle = first.is_line() ? second : first;
    const g_node &touched = first.is_line() ? first : second;
    ptr_stack<link_end> tangencies;
    collect_active_links_of_type(circle, GRX_TANGENT, tangencies);
    for (const link_end *end : tangencies.top_down())
        if (end->far_node()->same_set(touched))
            return end->dimension();
    return nullptr;
}

/// Replaces a retired connection by the live one that stands for it; false, leaving it, when there is none.
bool make_live(d_node *&connection) {
    const link_end *live = find_active_link(*connection->first_end);
    if (live)
        connection = live->dimension();
    return live != nullptr;
}

/// Puts the geometries and connections that the cluster works with in the place of the triangle's.
bool map_contact_triangle(const numeric_cluster &cluster, contact_triangle &triangle) {
    for (g_node **corner : {&triangle.point, &triangle.first, &triangle.second}) {
        *corner = member_node_for(cluster, **corner);
        if (!*corner)
            return false;
    }
    // A point that stays put meets no double root but with the tangency itself, which may be gone for its
    // sake.
    if (cluster.has_member(triangle.point))
        make_live(triangle.tangency);
    return make_live(triangle.on_first) && make_live(triangle.on_second);
}

bool has_curve(const contact_triangle &triangle) {
    return triangle.first->is_ellipse_like() || triangle.second->is_ellipse_like();
}

/// The feet are those of these very connections, so none may stand in for another, and their parameters must
/// be free to meet.
bool curve_contact_allowed(const numeric_cluster &cluster, const contact_triangle &triangle) {
    const d_node &tangency = *triangle.tangency;
    const auto ends_at = [](const d_node &connection, const g_node *geometry) {
        return connection.first_end_node() == geometry || connection.second_end_node() == geometry;
    };
    const auto has_own_foot = [&](const d_node &coincidence, const g_node *geometry) {
        return !geometry->is_ellipse_like() || ends_at(coincidence, geometry);
    };
    // Two that are to be equal may well meet, unless an equation has made unknowns of them.
    const auto is_tied = [&cluster](const d_node &connection, const g_node *geometry) {
        const p_node *parameter = find_p_node(*geometry, connection);
        return cluster.has_constraint(&connection) &&
               (connection.has_flag(D_HELP_UNKNOWN) ||
                (parameter && parameter->fixed_link && cluster.has_constraint(parameter->fixed_link)));
    };
    return ends_at(tangency, triangle.first) && ends_at(tangency, triangle.second) &&
           has_own_foot(*triangle.on_first, triangle.first) &&
           has_own_foot(*triangle.on_second, triangle.second) &&
           !is_tied(*triangle.on_first, triangle.first) && !is_tied(*triangle.on_second, triangle.second) &&
           !is_tied(tangency, triangle.first) && !is_tied(tangency, triangle.second);
}

/// Whether the coincidence is still to get its equation.
bool is_waiting(const d_node *coincidence) {
    const constraint_record *record = coincidence->cluster_record();
    return record && !record->equation && record->state == constraint_state::in_force && record->alias == 0;
}

/// Between two curves the point needs neither coincidence, if both are still to get their equations.
int curve_contact_rows(const contact_triangle &triangle) {
    const bool takes_both = triangle.first->is_ellipse_like() && triangle.second->is_ellipse_like() &&
                            is_waiting(triangle.on_first) && is_waiting(triangle.on_second);
    return takes_both ? 2 : 1;
}

/// A tangency that others imply may be implied by the very coincidence that would have to go.
bool tangency_is_certain(const numeric_cluster &cluster, const contact_triangle &triangle) {
    return cluster.has_constraint(triangle.tangency) ||
           !(cluster.has_member(triangle.first) || cluster.has_member(triangle.second));
}

bool contact_configuration_allowed(const numeric_cluster &cluster, const contact_triangle &triangle) {
    if (has_curve(triangle))
        return curve_contact_allowed(cluster, triangle);
    if (triangle.first->is_line())
        return line_circle_contact_allowed(cluster, *triangle.point, *triangle.first, *triangle.second);
    if (triangle.second->is_line())
        return line_circle_contact_allowed(cluster, *triangle.point, *triangle.second, *triangle.first);
    return circle_pair_contact_allowed(*triangle.point, *triangle.first, *triangle.second);
}

/// The contact of the point's two curves whose tangency is in force. Where three circles touch in one point,
/// one of the tangencies is implied.
std::optional<contact_triangle> find_contact_triangle(numeric_cluster &cluster, const link_end &at_point) {
    if (!at_point.owner_node()->is_point() || !lies_on_line_or_rim(at_point))
        return std::nullopt;
    g_node *point = at_point.owner_node();
    g_node *first = at_point.far_node();
    ptr_stack<link_end> coincidences;
    // A thousand lines may pass through the origin, and most of them touch nothing.
    if (point->links.total() > first->links.total() + FIRST_LINK_BUDGET) {
        ptr_stack<link_end> tangencies;
        collect_active_links_of_type(*first, GRX_TANGENT, tangencies);
        if (tangencies.empty())
            return std::nullopt;
    }
    collect_active_links_of_type(*point, GRX_COINCIDENT, coincidences);
    for (const link_end *end : coincidences.top_down()) {
        g_node *second = end->far_node();
        if (second == first || !lies_on_line_or_rim(*end))
            continue;
        contact_triangle triangle{
            point, first, second, at_point.dimension(), end->dimension(), find_tangency(*first, *second)};
        if (triangle.tangency && check_contact_triangle(cluster, triangle) &&
            map_contact_triangle(cluster, triangle) && contact_configuration_allowed(cluster, triangle) &&
            tangency_is_certain(cluster, triangle))
            return triangle;
    }
    return std::nullopt;
}

/// `served` is the coincidence whose equation is wanted: that of `at_point`, or one of which it is an image.
equation *contact_equation_at(numeric_cluster &cluster, const link_end &at_point, const link_end &served,
                              int first_row, visited_set<d_node> &taken) {
    if (taken.contains(at_point.dimension()))
        return nullptr;
    std::optional<contact_triangle> triangle = find_contact_triangle(cluster, at_point);
    if (!triangle)
        return nullptr;
    // A drag may hold the point where it is on the line already. The coincidence with the line must then be
    // seen to repeat that: in the place of its equation, that of the contact would seem to size the circle.
    if (triangle->first->is_line() && is_waiting(triangle->on_second) &&
        triangle->point->record_code() != DRAG_RECORD_NONE)
        return nullptr;
    for (d_node *coincidence : {triangle->on_first, triangle->on_second})
        if (cluster.has_constraint(coincidence))
            taken.insert(coincidence);
    cluster.has_contact_equations = true;
    if (has_curve(*triangle))
        return new curve_contact_point_equation(first_row, *triangle, cluster.equations,
                                                &at_point == &served ? curve_contact_rows(*triangle) : 1);
    return new contact_point_equation(first_row, *triangle, cluster.equations);
}

/// Pushes the ends at `from` of the coincidences with `to` that lie between members of the cluster.
void collect_member_coincidences(const numeric_cluster &cluster, g_node &from, const g_node &to,
                                 ptr_stack<link_end> &found) {
    ptr_stack<link_end> coincidences;
    collect_active_links_of_type(from, GRX_COINCIDENT, coincidences);
    for (link_end *end : coincidences.top_down())
        if (end->far_node()->same_set(to) && cluster.has_member(end->owner_node()) &&
            cluster.has_member(end->far_node()))
            found.push(end);
}

/// Pushes the images of a point's coincidence in symmetries and patterns, each by its end at the point.
void collect_image_coincidences(const numeric_cluster &cluster, const link_end &at_point,
                                ptr_stack<link_end> &images) {
    g_node &point = *at_point.owner_node();
    g_node &carrier = *at_point.far_node();
    for (const auto &[point_image, carrier_image] : neighbouring_instance_pairs(point, carrier))
        collect_member_coincidences(cluster, *point_image, *carrier_image, images);

    ptr_stack<link_end> spokes;
    collect_active_links_of_type(point, GRX_SYMMETRIC_SPOKE, spokes);
    for (const link_end *spoke : spokes.top_down())
        if (g_node *mirrored = internal_link_between(carrier, *spoke->dimension()->third_geometry(), true))
            collect_member_coincidences(cluster, *spoke->other_node(), *mirrored, images);

    // A point on an axis is its own image.
    if (!cluster.has_member(&point))
        return;
    spokes.clear();
    collect_active_links_of_type(carrier, GRX_SYMMETRIC_SPOKE, spokes);
    for (const link_end *spoke : spokes.top_down())
        if (coincident_with(point, *spoke->dimension()->third_geometry(), true))
            collect_member_coincidences(cluster, point, *spoke->other_node(), images);
}

} // namespace

equation *make_contact_equation(numeric_cluster &cluster, link_end &at_point, int first_row,
                                visited_set<d_node> &taken) {
    if (cluster.takes_contacts_as_stated)
        return nullptr;
    if (equation *made = contact_equation_at(cluster, at_point, at_point, first_row, taken))
        return made;
    if (current_solving_context().symmetric_count + current_solving_context().patterned_count == 0)
        return nullptr;

    // Depth first through the images, and the images of those; all images of a coincidence are tried
    // before the search goes on from the first.
    visited_set<d_node> visited;
    ptr_stack<link_end> waiting;
    waiting.push(&at_point);
    while (const link_end *end = waiting.pop()) {
        if (taken.contains(end->dimension()) || !visited.insert(end->dimension()))
            continue;
        ptr_stack<link_end> images;
        collect_image_coincidences(cluster, *end, images);
        for (const link_end *image : images)
            if (equation *made = contact_equation_at(cluster, *image, at_point, first_row, taken))
                return made;
        for (link_end *image : images.top_down())
            waiting.push(image);
    }
    return nullptr;
}

} // namespace sketch_solver
