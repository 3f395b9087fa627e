/*
 * Finds pattern instances of a geometry, and their distance in steps, with one breadth-first walk
 * over the links between nodes. `pattern_spoke_walk` lets `instance_walk` run until it has
 * gathered the whole family; `pattern_spoke_search_ext` stops it at a goal and reads the path
 * backwards from the recorded predecessors. `circular_pattern_link` repeats that search for the
 * rings at the start. The pair and row functions do not walk, but compare the spokes that two
 * geometries have themselves.
 */
#include "engine/graph/pattern_spoke_searches.h"

#include "engine/base/solving_context.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/patterns/pattern_node.h"

#include <algorithm>
#include <map>

namespace sketch_solver {

namespace {

/// An instance, and how the walk came to it.
struct arrival : pattern_instance {
    // Index of the predecessor in `arrivals`, which stays valid when the vector grows. The start
    // has 0, its own index.
    std::size_t from;
    hub_node *over; ///< null for a link that is no spoke
};

/// The instance at the other side of `end`; null when the link leads to none.
g_node *instance_behind(const link_end &end, const pattern_node *pattern, bool passes_proxies) {
    const d_node &connection = *end.dimension();
    if (connection.type == GRX_PATTERN_SPOKE)
        return !pattern || connection.hub_third_geometry() == pattern ? end.other_node() : nullptr;
    // Other parallel links say only that directions agree, so just the one between a line and its
    // proxy counts.
    const bool joins_proxy = passes_proxies && connection.type == GRX_PARALLEL &&
                             (end.owner_node()->proxy_target() == end.far_node() ||
                              end.far_node()->proxy_target() == end.owner_node());
    return connection.is_identity_link() || joins_proxy ? end.far_node() : nullptr;
}

struct instance_walk {
    const pattern_node *pattern;
    visited_set<g_node> &seen;
    bool passes_proxies = false;
    std::vector<arrival> arrivals{};

    /// True when a link has led to a goal, which is then the last arrival, be it seen before or not.
    template <class Follows, class IsGoal>
    bool run(g_node &start, Follows follows, IsGoal is_goal) {
        // A start that is in `seen` already gives an empty walk.
        if (seen.insert(&start))
            arrivals.push_back({{&start, 0}, 0, nullptr});
        // The list is also the queue and grows during the loop, hence the index, and the copy in
        // `here` that a reallocation cannot invalidate.
        for (std::size_t at = 0; at < arrivals.size(); ++at) {
            const pattern_instance here = arrivals[at];
            for (const link_end *end : here.node->links.all()) {
                g_node *next = follows(*end) ? instance_behind(*end, pattern, passes_proxies) : nullptr;
                hub_node *hub = end->dimension()->hub_of();
                // Does not go on over the hub just crossed. As a goal may be a node seen before,
                // the trip straight back could otherwise pass for a way to it.
                if (!next || (hub && hub == arrivals[at].over))
                    continue;
                // Steps add up with their sign: a spoke of 3 and then one of -1 end at step 2.
                // Identity and proxy links add 0.
                const step_count steps = hub && pattern ? spoke_multiplier(*end->dimension(), *here.node) : 0;
                const arrival reached{{next, here.step + steps}, at, hub};
                const bool is_found = is_goal(reached);
                // The goal is tested first, so it is recorded even if seen, and `run` can rely on
                // it being the last arrival.
                if (is_found || seen.insert(next))
                    arrivals.push_back(reached);
                if (is_found)
                    return true;
            }
        }
        return false;
    }
};

} // namespace

bool is_pattern_reference(const g_node &geometry, const pattern_node &pattern) {
    if (pattern.kind() == GRX_LINEAR_PATTERN)
        return geometry.is_line() && geometry.same_direction_label(pattern);
    return (geometry.is_point() || geometry.is_circle_kind()) && geometry.same_position_label(pattern);
}

std::vector<pattern_instance> pattern_spoke_walk(g_node &start, const pattern_node *pattern,
                                                 visited_set<g_node> &seen, const d_node *excluded) {
    instance_walk walk{pattern, seen};
    walk.run(
        start, [&](const link_end &end) { return end.is_enabled() && end.dimension() != excluded; },
        [](const arrival &) { return false; });
    return {walk.arrivals.begin(), walk.arrivals.end()};
}

std::optional<pattern_path> pattern_spoke_search_ext(g_node &start, const g_node &target,
                                                     const pattern_node &pattern, pattern_links links) {
    visited_set<g_node> seen;
    instance_walk walk{&pattern, seen, true};
    // The start itself is not tested, so a target in its own group is found only if some link
    // leads there.
    if (!walk.run(
            start,
            [&](const link_end &end) { return links == pattern_links::with_retired || end.is_enabled(); },
            [&](const arrival &at) { return at.node->same_set(target); }))
        return std::nullopt;

    pattern_path path{.steps = walk.arrivals.back().step, .nodes = {}, .hubs = {}};
    // Runs from the goal back to index 0, the start, which is left out. From the start over hub H
    // to A, then by an identity link to B, gives nodes B, A and hubs H.
    for (std::size_t at = walk.arrivals.size() - 1; at != 0; at = walk.arrivals[at].from) {
        path.nodes.push_back(walk.arrivals[at].node);
        if (walk.arrivals[at].over)
            path.hubs.push_back(walk.arrivals[at].over);
    }
    return path;
}

std::vector<std::pair<g_node *, g_node *>> neighbouring_instance_pairs(g_node &first, g_node &second) {
    std::vector<std::pair<g_node *, g_node *>> pairs;
    if (current_solving_context().patterned_count == 0)
        return pairs;
    // Key of a spoke: its pattern and the steps it takes from this geometry. Equal keys at both
    // geometries mean the same motion.
    const auto motion_of = [](const link_end &spoke) {
        const pattern_node &pattern = pattern_of(*spoke.dimension());
        return std::pair(
            pattern.sort_key(),
            pattern.step_difference(spoke_multiplier(*spoke.dimension(), *spoke.owner_node()), 0));
    };
    ptr_stack<link_end> at_first, at_second;
    collect_active_links_of_type(first, GRX_PATTERN_SPOKE, at_first);
    collect_active_links_of_type(second, GRX_PATTERN_SPOKE, at_second);

    std::map<std::pair<int, step_count>, g_node *> images_of_second;
    for (const link_end *spoke : at_second) {
        if (!spoke->other_node())
            continue;
        // `emplace` keeps the first image if a second spoke has the same key.
        images_of_second.emplace(motion_of(*spoke), spoke->other_node());
        if (is_pattern_reference(first, pattern_of(*spoke->dimension())))
            pairs.emplace_back(&first, spoke->other_node());
    }
    for (const link_end *spoke : at_first) {
        if (!spoke->other_node())
            continue;
        // If one pattern takes the first geometry to A and the second to B, both by 2 steps, the
        // pair is (A, B). Without such a partner, the second may stand for its own image if the
        // pattern maps it onto itself.
        if (const auto image = images_of_second.find(motion_of(*spoke)); image != images_of_second.end())
            pairs.emplace_back(spoke->other_node(), image->second);
        else if (is_pattern_reference(second, pattern_of(*spoke->dimension())))
            pairs.emplace_back(spoke->other_node(), &second);
    }
    return pairs;
}

bool points_related_by_linear_patterns(g_node &first, g_node &second) {
    if (current_solving_context().patterned_count == 0 || !first.is_point() || !second.is_point())
        return false;
    const g_node *join = common_coincident_line(first, second);
    if (!join)
        return false;
    ptr_stack<link_end> at_first, at_second;
    collect_links_of_type(first, GRX_PATTERN_SPOKE, at_first);
    collect_links_of_type(second, GRX_PATTERN_SPOKE, at_second);
    visited_set<g_node> rows_across;
    for (const link_end *spoke : at_first)
        if (pattern_node &pattern = pattern_of(*spoke->dimension());
            pattern.as_linear_pattern() && pattern.defining_node->opposite_direction_label(*join))
            rows_across.insert(&pattern);
    // One shared pattern is enough; how many steps lie between the points does not matter.
    return std::ranges::any_of(at_second, [&](const link_end *spoke) {
        return rows_across.contains(&pattern_of(*spoke->dimension()));
    });
}

std::optional<ring_relation> circular_pattern_link(g_node &start, const g_node &target) {
    visited_set<g_node> tried;
    for (const link_end *end : start.links.enabled()) {
        if (end->type() != GRX_PATTERN_SPOKE)
            continue;
        circular_pattern_node *ring = pattern_of(*end->dimension()).as_circular_pattern();
        // Several spokes at the start may belong to one ring; `tried` lets each ring be searched
        // once. Divisor 0 gives no period to report.
        if (!ring || ring->divisor == 0 || !tried.insert(ring))
            continue;
        // The steps are passed on as the path added them up, not reduced by the period: 2 steps on
        // a ring with divisor 6 give {2, 6}.
        if (const std::optional<pattern_path> path = pattern_spoke_search_ext(start, target, *ring))
            return ring_relation{path->steps, ring->divisor};
    }
    return std::nullopt;
}

} // namespace sketch_solver
