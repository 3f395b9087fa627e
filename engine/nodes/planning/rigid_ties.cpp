/*
 * Grows from each of two geometries the set of nodes that keep a position to it, then looks for
 * geometry that does not move and for links that cross from one set to the other. The searches
 * stop early in large graphs, so a negative answer means that nothing was found, not that nothing
 * exists. The caller gets the finding as a `rigid_ties` and has `settle` judge it against the free
 * radii.
 */
#include "engine/nodes/planning/rigid_ties.h"

#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/search_budget.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// As `g_node::is_free_circle`, without searching thousands of links for an EQUAL_RADIUS.
bool radius_is_free(const g_node &geometry) {
    // A crowded circle held only by an equal radius counts as free here, which can only make
    // `settle` less certain.
    if (!is_crowded(geometry))
        return geometry.is_free_circle();
    return geometry.kind() == GRX_CIRCLE && geometry.radius_freedoms() == 0;
}

/// The first connection from `from` to `to` that `accepts` its end in `from`. The links of a crowded node are
/// looked for from the other side.
template <class Test>
d_node *find_tie(const visited_set<g_node> &from, const visited_set<g_node> &to, Test accepts) {
    for (const g_node *member : from)
        if (!is_crowded(*member))
            for (const link_end *end : member->links.enabled())
                if (to.contains(end->far_node()) && accepts(*end))
                    return end->dimension();

    // Makes up for the crowded members skipped above. The partner end is passed because `accepts`
    // expects the end that lies in `from`. A link between two crowded nodes is found by neither
    // pass.
    if (std::ranges::any_of(from, [](const g_node *member) { return is_crowded(*member); }))
        for (const g_node *member : to)
            if (!is_crowded(*member))
                for (const link_end *end : member->links.enabled())
                    if (from.contains(end->far_node()) && accepts(*end->partner_end()))
                        return end->dimension();
    return nullptr;
}

bool holds_a_distance(const d_node &connection) {
    return !connection.is_angular_type() && !connection.value_end;
}

/// A tie to another circle of the region says nothing about the rim of a circle without a radius dimension.
bool tie_reaches(const g_node &tied, const g_node &target) {
    return target.kind() != GRX_CIRCLE || target.radius_freedoms() > 0 || tied.same_set(target);
}

/// The rigid region of the node as far as a short search finds it, without `excluded` and what lies behind.
void collect_rigid_region(g_node &geometry, visited_set<g_node> &region,
                          std::initializer_list<const g_node *> excluded = {}) {
    // The region grows while it is walked, hence the index. The limit is tested before a member is
    // expanded, so it can be overshot: after 100 links a member with 120 is still walked, and the
    // search ends at 220.
    region.insert(&geometry);
    int links_seen = 0;
    for (int index = 0; index < region.size() && links_seen < local_search_limit; ++index) {
        const g_node &member = *region[index];
        // Such a member belongs to the region, but nothing is reached through it.
        if (member.is_plainly_fixed() || is_crowded(member))
            continue;
        links_seen += member.links.active();
        for (const link_end *end : member.links.enabled())
            if (end->dimension()->has_flag(D_POSITION_PAIR) &&
                std::ranges::count(excluded, end->far_node()) == 0)
                region.insert(end->far_node());
    }
}

} // namespace

// A node reached from both sides counts too, since the link that led to it already joins the
// regions.
bool regions_are_tied(g_node &first, g_node &second) {
    visited_set<g_node> first_region;
    visited_set<g_node> second_region;
    collect_rigid_region(first, first_region);
    collect_rigid_region(second, second_region);
    return find_tie(first_region, second_region, [](const link_end &) { return true; }) != nullptr;
}

bool rigid_ties::settle(const g_node &first, const g_node &second) const {
    // A tie is judged by the radii at its own ends, anchoring by those of the two geometries asked
    // about. A tie with a free end still leaves the second test to decide.
    if (tie && !radius_is_free(*tie->first_end_node()) && !radius_is_free(*tie->second_end_node()))
        return true;
    return both_anchored && !radius_is_free(first) && !radius_is_free(second);
}

rigid_ties rigid_ties_between(const link_end &first, const link_end &second) {
    visited_set<g_node> first_region;
    visited_set<g_node> second_region;
    // Without the exclusion both regions could run through the node being placed and meet there.
    collect_rigid_region(*first.far_node(), first_region, {first.owner_node(), second.owner_node()});
    // Both answers need a fixed member in the first region, so the second search can be spared.
    if (std::ranges::none_of(first_region, &g_node::is_plainly_fixed))
        return {};
    collect_rigid_region(*second.far_node(), second_region, {first.owner_node(), second.owner_node()});

    const auto is_tie = [&](const link_end &end) {
        return end.owner_node()->is_plainly_fixed() && holds_a_distance(*end.dimension()) &&
               tie_reaches(*end.far_node(), *second.far_node());
    };
    return {std::ranges::any_of(second_region, &g_node::is_plainly_fixed),
            find_tie(first_region, second_region, is_tie)};
}

rigid_ties pair_rigid_ties(const link_end &first, const link_end &second, g_node &first_far,
                           g_node &second_far, const g_node &axis) {
    visited_set<g_node> first_region;
    visited_set<g_node> second_region;
    collect_rigid_region(first_far, first_region, {first.owner_node(), second.owner_node()});
    collect_rigid_region(second_far, second_region, {first.owner_node(), second.owner_node()});
    rigid_ties ties{std::ranges::any_of(first_region, &g_node::is_held) &&
                    std::ranges::any_of(second_region, &g_node::is_held)};

    // A link from a held member to some node counts when the image of that node in `axis` lies in
    // the second region.
    for (const g_node *member : first_region) {
        if (!member->is_held() || is_crowded(*member))
            continue;
        for (const link_end *end : member->links.enabled()) {
            if (!holds_a_distance(*end->dimension()) || is_crowded(*end->far_node()))
                continue;
            const g_node *image = internal_link_between(*end->far_node(), axis, false);
            if (image && image->status != RESOLVED && second_region.contains(image) &&
                tie_reaches(*image, second_far)) {
                // The tie is the link on the first side, so `settle` tests the radius of the node
                // itself, not of its image.
                ties.tie = end->dimension();
                return ties;
            }
        }
    }
    return ties;
}

} // namespace sketch_solver
