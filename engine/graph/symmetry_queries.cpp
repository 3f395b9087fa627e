#include "engine/graph/symmetry_queries.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"

#include <algorithm>

namespace sketch_solver {

namespace {

member_range<link_end> links_of(const g_node &geometry, bool include_retired) {
    return include_retired ? geometry.links.all() : geometry.links.enabled();
}

bool is_mirror_spoke(const link_end &end) { return end.dimension()->type == GRX_SYMMETRIC_SPOKE; }

const g_node &axis_of(const link_end &end) { return *end.dimension()->third_geometry(); }

bool mirrors_onto(const link_end &spoke, const g_node &image, const g_node &axis) {
    return spoke.other_node()->same_set(image) && axis_of(spoke).same_set(axis);
}

// Where a walk goes on from a link end; null where it does not.

g_node *across_identity(const link_end &end) {
    return end.dimension()->is_identity_link() ? end.far_node() : nullptr;
}

g_node *across_position(const link_end &end) {
    return end.dimension()->has_aspect(ASPECT_POSITION) ? end.far_node() : nullptr;
}

g_node *across_centre(const link_end &end) {
    const d_node &connection = *end.dimension();
    return connection.is_identity_link() || connection.simple_identity_or_concentric() ? end.far_node()
                                                                                       : nullptr;
}

g_node *across_mirror(const link_end &end) {
    return is_mirror_spoke(end) ? end.other_node() : across_identity(end);
}

/// Shows `finds` each geometry that `across` leads to from `start`, once and depth first, until it answers
/// true.
template <class Visitor>
bool search(g_node &start, bool include_retired, g_node *(*across)(const link_end &), Visitor finds) {
    visited_set<g_node> seen;
    ptr_stack<g_node> waiting;
    ptr_stack<g_node> neighbours;
    waiting.push(&start);
    while (g_node *geometry = waiting.pop()) {
        if (!seen.insert(geometry))
            continue;
        if (finds(*geometry))
            return true;
        for (const link_end *end : links_of(*geometry, include_retired))
            if (g_node *neighbour = across(*end); neighbour && !seen.contains(neighbour))
                neighbours.push(neighbour);
        while (g_node *neighbour = neighbours.pop())
            waiting.push(neighbour);
    }
    return false;
}

/// Pushes the spoke ends that `accepts` of all geometry that enabled links and `across` lead to.
template <class Predicate>
void collect_spokes(g_node &start, g_node *(*across)(const link_end &), ptr_stack<link_end> &spokes,
                    Predicate accepts) {
    search(start, false, across, [&](const g_node &geometry) {
        for (link_end *end : geometry.links.all())
            if (is_mirror_spoke(*end) && accepts(*end))
                spokes.push(end);
        return false;
    });
}

/// The COINCIDENT that holds a point at the position of `geometry` on `axis`; null when there is none.
d_node *find_centre_on_axis(g_node &geometry, const g_node &axis, bool include_retired) {
    d_node *found = nullptr;
    search(geometry, include_retired, across_position, [&](const g_node &reached) {
        if (reached.is_point())
            for (const link_end *end : links_of(reached, include_retired))
                if (!found && end->dimension()->type == GRX_COINCIDENT && end->far_node()->same_set(axis))
                    found = end->dimension();
        return found != nullptr;
    });
    return found;
}

void gather_symmetry_pairs_of(g_node &line, bool perpendicular, ptr_stack<g_node> &lines,
                              ptr_stack<d_node> &spokes, const g_node *parallel_to) {
    ptr_stack<g_node> related;
    collect_parallel_lines(line, related, perpendicular, !perpendicular);
    ptr_stack<link_end> their_spokes;
    while (g_node *other = related.pop())
        collect_axis_spokes(*other, their_spokes, parallel_to);

    visited_set<g_node> gathered;
    while (const link_end *spoke = their_spokes.pop()) {
        if (!spoke->dimension()->needs_direction_test())
            continue;
        collect_parallel_lines(*spoke->other_node(), related, perpendicular, !perpendicular);
        while (g_node *image = related.pop()) {
            if (gathered.insert(image)) {
                lines.push(image);
                spokes.push(spoke->dimension());
            }
        }
    }
}

} // namespace

bool coincident_with(g_node &geometry, const g_node &axis, bool include_retired, d_node **on_axis) {
    const bool aligned = geometry.same_direction_label(axis) || geometry.opposite_direction_label(axis);
    const bool has_centre =
        geometry.is_point() || geometry.is_circle_kind() || (geometry.kind() == GRX_ELLIPSE && aligned);
    d_node *found = has_centre ? find_centre_on_axis(geometry, axis, include_retired) : nullptr;
    if (on_axis)
        *on_axis = found;
    if (geometry.is_line())
        return geometry.opposite_direction_label(axis) || geometry.same_set(axis);
    return found != nullptr;
}

d_node *find_internal_link_between(g_node &geometry, const g_node &image, const g_node &axis) {
    if (geometry.same_set(image) || geometry.same_set(axis))
        return nullptr;
    d_node *found = nullptr;
    search(geometry, false, across_identity, [&](const g_node &reached) {
        for (const link_end *end : reached.links.enabled())
            if (!found && is_mirror_spoke(*end) && mirrors_onto(*end, image, axis))
                found = end->dimension();
        return found != nullptr;
    });
    return found;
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
        return end->other_node();
    }
    return nullptr;
}

bool has_symmetric_to(g_node &geometry, const g_node &image, const g_node &axis) {
    ptr_stack<link_end> symmetries;
    collect_links_of_type(geometry, GRX_SYMMETRIC, symmetries);
    return std::ranges::any_of(symmetries, [&](const link_end *end) {
        return end->far_node()->same_set(image) && axis_of(*end).same_set(axis);
    });
}

void collect_internal_links(g_node &geometry, ptr_stack<link_end> &spokes) {
    collect_spokes(geometry, across_centre, spokes, [](const link_end &end) { return end.is_enabled(); });
}

void collect_disabled_internal_links(g_node &geometry, ptr_stack<link_end> &spokes) {
    collect_spokes(geometry, across_centre, spokes, [](const link_end &end) { return end.is_disabled(); });
}

void collect_axis_spokes(g_node &geometry, ptr_stack<link_end> &spokes, const g_node *parallel_to) {
    collect_spokes(geometry, across_identity, spokes, [parallel_to](const link_end &end) {
        return end.is_enabled() && (!parallel_to || axis_of(end).same_direction_label(*parallel_to));
    });
}

void gather_symmetry_pairs(g_node &line, ptr_stack<g_node> &lines, ptr_stack<d_node> &spokes,
                           const g_node *parallel_to) {
    if (!line.is_line())
        return;
    for (const bool perpendicular : {true, false})
        gather_symmetry_pairs_of(line, perpendicular, lines, spokes, parallel_to);
}

void number_mirror_group(g_node &geometry, int number) {
    if (geometry.number == number)
        return;
    search(geometry, false, across_mirror, [number](g_node &reached) {
        reached.number = number;
        return false;
    });
}

} // namespace sketch_solver
