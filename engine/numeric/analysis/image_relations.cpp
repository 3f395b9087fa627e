/*
 * Decides whether a relation between two geometries still holds through their images under
 * symmetries and patterns, even when the connection itself is not live. `find_active_link` walks
 * from connection to connection and returns a link, while `related_through_images` walks over
 * pairs of geometries and only answers yes or no. Both spread by the same step from a pair to its
 * image pairs, and both remember what they have met, because mirroring twice leads back to the
 * start. The last two functions look up nodes and coincidences in a numeric cluster.
 */
#include "engine/numeric/analysis/image_relations.h"

#include "engine/base/solving_context.h"
#include "engine/graph/d_node.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <utility>
#include <vector>

namespace sketch_solver {
namespace {

bool is_live(const d_node &connection) {
    // A connection fails this only when it is in play and both of its ends are disabled.
    return connection.is_out_of_play() || connection.first_end->is_enabled() ||
           connection.second_end()->is_enabled();
}

/// Calls `action(a, b)` with the images of the two geometries in each axis that mirrors both, and in
/// each pattern that moves both.
template <class Action>
void for_each_image_pair(g_node &first, g_node &second, Action action) {
    for (const auto &[one, other] : neighbouring_instance_pairs(first, second))
        action(*one, *other);
    if (current_solving_context().symmetric_count == 0)
        return;
    ptr_stack<link_end> spokes;
    collect_active_links_of_type(first, GRX_SYMMETRIC_SPOKE, spokes);
    // Each spoke of `first` names an axis and the image across it. The pair counts only if
    // `second` has an image in that same axis.
    for (const link_end *spoke : spokes.top_down())
        if (g_node *image = internal_link_between(second, *spoke->dimension()->third_geometry(), true))
            action(*spoke->other_node(), *image);

    // What lies on the axis has no spoke and is its own image.
    spokes.clear();
    // Here `first` is the one on the axis, so the axes have to come from the spokes of `second`.
    // The stack was emptied so that the spokes of `first` are not taken again.
    collect_active_links_of_type(second, GRX_SYMMETRIC_SPOKE, spokes);
    for (const link_end *spoke : spokes.top_down())
        if (coincident_with(first, *spoke->dimension()->third_geometry(), true))
            action(first, *spoke->other_node());
}

/// A point lies on a line across the axis when its mirror image does. If image and axis are fixed, no
/// connection at all is left to say so.
bool is_implied_by_fixed_image(const d_node &connection) {
    g_node &point = *connection.first_end_node();
    g_node &line = *connection.second_end_node();
    if (!point.is_point() || !line.is_line())
        return false;
    for (const link_end *spoke : point.links.all()) {
        if (spoke->type() != GRX_SYMMETRIC_SPOKE)
            continue;
        g_node &image = *spoke->other_node();
        g_node &axis = *spoke->dimension()->third_geometry();
        // With the axis at x = 0 and the line at y = 3, a fixed image at (4, 3) puts the point at
        // (-4, 3), on the line. A point on the axis is its own image, and nothing would follow
        // from it.
        if (line.opposite_direction_label(axis) && find_active_coincident_link(image, line) &&
            !coincident_with(point, axis, true) && image.group_has_fixed_member() &&
            axis.group_has_fixed_member())
            return true;
    }
    return false;
}

bool has_direct_relation(g_node &first, g_node &second, dimension_type_code type) {
    ptr_stack<link_end> ends;
    collect_active_links_of_type(first, type, ends);
    // Connections that are not live do not count, even if they join the right geometries.
    return std::ranges::any_of(ends, [&](const link_end *end) {
        return is_live(*end->dimension()) && end->far_node()->source_node()->same_set(*second.source_node());
    });
}

} // namespace

link_end *find_active_link(link_end &end) {
    if (is_live(*end.dimension()))
        return &end;

    visited_set<d_node> seen;
    ptr_stack<link_end> candidates;
    const auto offer_links = [&](g_node &from, g_node &to) {
        ptr_stack<link_end> ends;
        collect_active_links_of_type(from, end.type(), ends);
        // The ends are compared before the connection is marked as seen, so one that does not fit
        // this pair can still be taken for another.
        for (link_end *other : ends.top_down())
            if (other->far_node()->same_set(to) && seen.insert(other->dimension()))
                candidates.push(other);
    };

    seen.insert(end.dimension());
    candidates.push(&end);
    // The stack serves as a queue: it grows while it is read, hence the index, and nothing is
    // removed because the loop below needs all candidates. Each connection enters once, so the
    // search ends. If A-B and its image are not live but the image of that image is, the last one
    // is returned.
    for (int i = 0; i < candidates.size(); ++i) {
        const d_node &connection = *candidates[i]->dimension();
        if (is_live(connection))
            return candidates[i];
        offer_links(*connection.first_end_node(), *connection.second_end_node());
        for_each_image_pair(*connection.first_end_node(), *connection.second_end_node(), offer_links);
    }
    // Tried only after the whole search, so a live connection is always preferred to one that
    // merely follows from fixed geometry.
    for (link_end *candidate : candidates)
        if (is_implied_by_fixed_image(*candidate->dimension()))
            return candidate;
    return nullptr;
}

bool related_through_images(g_node &first, g_node &second, dimension_type_code type) {
    using geometry_pair = std::pair<g_node *, g_node *>;
    std::set<geometry_pair> seen;
    std::vector<geometry_pair> waiting;
    const auto offer = [&](g_node &from, g_node &to) {
        if (seen.emplace(&from, &to).second)
            waiting.emplace_back(&from, &to);
    };

    // Needs no connection between the pairs on the way, only images. The starting pair is not
    // marked as seen and may be examined a second time, but each pair is queued at most once, so
    // the loop ends.
    for (geometry_pair next(&first, &second); !has_direct_relation(*next.first, *next.second, type);) {
        for_each_image_pair(*next.first, *next.second, offer);
        if (waiting.empty())
            return false;
        next = waiting.back();
        waiting.pop_back();
    }
    return true;
}

g_node *member_node_for(const numeric_cluster &cluster, g_node &geometry) {
    // A node with a cluster record stands for itself. Otherwise the members are searched before
    // the referred nodes, and null means that the cluster has neither.
    if (geometry.cluster_record)
        return &geometry;
    for (const std::vector<member_record> *records : {&cluster.members, &cluster.referred})
        for (const member_record &record : *records)
            if (record.node->same_set(geometry))
                return record.node;
    return nullptr;
}

void collect_position_coincidences(const numeric_cluster &cluster, const g_node &geometry,
                                   ptr_stack<link_end> &ends) {
    // Adds to `ends` without clearing it. A circle shares the position through its centre, so only
    // those of its coincidences that treat it as a point are taken.
    for (const g_node *other : cluster.geometries_at(geometry))
        if (other->is_point() || other->is_circle_kind())
            for (link_end *end : other->links.all())
                if (end->type() == GRX_COINCIDENT && end->treats_node_as_point())
                    ends.push(end);
}

} // namespace sketch_solver
