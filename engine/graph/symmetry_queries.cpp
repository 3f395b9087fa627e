/*
 * Answers whether a geometry is symmetric to another, or to itself, about an axis, from
 * connections and direction labels rather than from coordinates. A geometry that lies suitably on
 * the axis is its own image, which coincident_with finds out; otherwise the spokes on the geometry
 * lead to its partner. Both internal_link queries rely on these two ways.
 */
#include "engine/graph/symmetry_queries.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"

#include <algorithm>

namespace sketch_solver {

namespace {

member_range<link_end> links_of(const g_node &geometry, bool include_retired) {
    return include_retired ? geometry.links.all() : geometry.links.enabled();
}

const g_node &axis_of(const link_end &end) { return *end.dimension()->third_geometry(); }

bool mirrors_onto(const link_end &spoke, const g_node &image, const g_node &axis) {
    return spoke.other_node()->same_set(image) && axis_of(spoke).same_set(axis);
}

/// The COINCIDENT that holds a point at the position of `geometry` on `axis`; null when there is none.
d_node *find_centre_on_axis(g_node &geometry, const g_node &axis, bool include_retired) {
    visited_set<g_node> seen;
    ptr_stack<g_node> waiting;
    ptr_stack<g_node> neighbours;
    waiting.push(&geometry);
    while (g_node *reached = waiting.pop()) {
        // A node can wait more than once, because it is entered as seen only when it is popped.
        if (!seen.insert(reached))
            continue;
        if (reached->is_point())
            for (const link_end *end : links_of(*reached, include_retired))
                if (end->type() == GRX_COINCIDENT && end->far_node()->same_set(axis))
                    return end->dimension();
        for (const link_end *end : links_of(*reached, include_retired))
            if (end->dimension()->has_aspect(ASPECT_POSITION) && !seen.contains(end->far_node()))
                neighbours.push(end->far_node());
        // Going through a second stack turns the order round again: links to a, b and c are popped
        // here as c, b, a, so that a ends on top of waiting and is searched first.
        while (g_node *neighbour = neighbours.pop())
            waiting.push(neighbour);
    }
    return nullptr;
}

} // namespace

bool coincident_with(g_node &geometry, const g_node &axis, bool include_retired, d_node **on_axis) {
    const bool aligned = geometry.same_direction_label(axis) || geometry.opposite_direction_label(axis);
    // A line has no centre here, so on_axis is set to null for it even when the answer is true.
    const bool has_centre =
        geometry.is_point() || geometry.is_circle_kind() || (geometry.kind() == GRX_ELLIPSE && aligned);
    d_node *found = has_centre ? find_centre_on_axis(geometry, axis, include_retired) : nullptr;
    if (on_axis)
        *on_axis = found;
    if (geometry.is_line())
        return geometry.opposite_direction_label(axis) || geometry.same_set(axis);
    return found != nullptr;
}

bool internal_link_joins(g_node &geometry, const g_node &image, const g_node &axis) {
    if (geometry.same_set(image))
        return coincident_with(geometry, axis, true);
    ptr_stack<link_end> spokes;
    collect_active_links_of_type(geometry, GRX_SYMMETRIC_SPOKE, spokes);
    return std::ranges::any_of(spokes,
                               [&](const link_end *spoke) { return mirrors_onto(*spoke, image, axis); });
}

g_node *internal_link_between(g_node &geometry, const g_node &axis, bool include_retired, d_node **spoke) {
    if (spoke)
        *spoke = nullptr;
    // On the axis the geometry is its own partner, and spoke stays null. Retired connections count
    // for this test whatever include_retired says.
    if (coincident_with(geometry, axis, true))
        return &geometry;

    ptr_stack<link_end> spokes;
    if (include_retired)
        collect_active_links_of_type(geometry, GRX_SYMMETRIC_SPOKE, spokes);
    else
        collect_links_of_type(geometry, GRX_SYMMETRIC_SPOKE, spokes);
    for (const link_end *end : spokes.top_down()) {
        if (!axis_of(*end).same_set(axis))
            continue;
        if (spoke)
            *spoke = end->dimension();
        // The first spoke from the top of the stack that belongs to this axis wins.
        return end->other_node();
    }
    return nullptr;
}

} // namespace sketch_solver
