#include "engine/numeric/equations/contact_equation_search.h"

#include "engine/base/solving_context.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/numeric/analysis/image_relations.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/contact_point_equation.h"

#include <algorithm>
#include <optional>

namespace sketch_solver {

namespace {

// not handled yet: contacts with ellipses and other curves, and the images of a contact in a pattern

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

/// Whether a point's COINCIDENT puts it on a line or on the rim of a circle.
bool lies_on_line_or_rim(const link_end &at_point) {
    const g_node &carrier = *at_point.far_node();
    return carrier.is_line() || (carrier.is_circle_kind() && at_point.dimension()->chirality() != 0);
}

/// The TANGENT between a circle and a line or circle. It is looked for on a circle, since any number of
/// geometries may hang on one line.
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

std::optional<contact_triangle> find_contact_triangle(const link_end &at_point) {
    if (!at_point.owner_node()->is_point() || !lies_on_line_or_rim(at_point))
        return std::nullopt;
    g_node *point = at_point.owner_node();
    g_node *first = at_point.far_node();
    ptr_stack<link_end> coincidences;
    collect_active_links_of_type(*point, GRX_COINCIDENT, coincidences);
    for (const link_end *end : coincidences.top_down()) {
        g_node *second = end->far_node();
        if (second == first || !lies_on_line_or_rim(*end))
            continue;
        if (d_node *tangency = find_tangency(*first, *second))
            return contact_triangle{point, first, second, at_point.dimension(), end->dimension(), tangency};
    }
    return std::nullopt;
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
    make_live(triangle.tangency);
    return make_live(triangle.on_first) && make_live(triangle.on_second);
}

bool contact_configuration_allowed(const numeric_cluster &cluster, const contact_triangle &triangle) {
    if (triangle.first->is_line())
        return line_circle_contact_allowed(cluster, *triangle.point, *triangle.first, *triangle.second);
    if (triangle.second->is_line())
        return line_circle_contact_allowed(cluster, *triangle.point, *triangle.second, *triangle.first);
    return circle_pair_contact_allowed(*triangle.point, *triangle.first, *triangle.second);
}

equation *contact_equation_at(numeric_cluster &cluster, const link_end &at_point, int first_row,
                              visited_set<d_node> &taken) {
    if (taken.contains(at_point.dimension()))
        return nullptr;
    std::optional<contact_triangle> triangle = find_contact_triangle(at_point);
    if (!triangle || !map_contact_triangle(cluster, *triangle) ||
        !contact_configuration_allowed(cluster, *triangle))
        return nullptr;
    for (d_node *coincidence : {triangle->on_first, triangle->on_second})
        if (cluster.has_constraint(coincidence))
            taken.insert(coincidence);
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

/// Pushes the mirror images of a point's coincidence, each by its end at the point.
void collect_mirrored_coincidences(const numeric_cluster &cluster, const link_end &at_point,
                                   ptr_stack<link_end> &images) {
    g_node &point = *at_point.owner_node();
    g_node &carrier = *at_point.far_node();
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
    if (equation *made = contact_equation_at(cluster, at_point, first_row, taken))
        return made;
    if (current_solving_context().symmetric_count == 0)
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
        collect_mirrored_coincidences(cluster, *end, images);
        for (const link_end *image : images)
            if (equation *made = contact_equation_at(cluster, *image, first_row, taken))
                return made;
        for (link_end *image : images.top_down())
            waiting.push(image);
    }
    return nullptr;
}

} // namespace sketch_solver
