#pragma once

// Which geometries are instances of each other, and how many steps apart. All searches go breadth first along
// the spokes of a pattern and along identity links, and may cost as much as the family is large.

#include "engine/graph/patterned_d_node.h"
#include "engine/graph/visit_mark.h"

#include <optional>
#include <utility>
#include <vector>

namespace sketch_solver {

/// The pattern maps the geometry onto itself: a line along a linear one, a point or circle at the centre of a
/// circular one.
bool is_pattern_reference(const g_node &geometry, const pattern_node &pattern);

struct pattern_instance {
    g_node *node;
    step_count step; ///< from the start of the walk
};

/// `start` and all that enabled links other than `excluded` lead to, but for members of `seen`, which they
/// join. With a null pattern the spokes of every pattern are followed and all steps are 0.
std::vector<pattern_instance> pattern_spoke_walk(g_node &start, const pattern_node *pattern,
                                                 visited_set<g_node> &seen, const d_node *excluded = nullptr);

struct pattern_path {
    step_count steps = 0;
    /// The node that was reached, and those before it, without the start.
    std::vector<g_node *> nodes;
    /// The hubs that were crossed, likewise the last one first.
    std::vector<hub_node *> hubs;
};

/// Which links a search for a path follows.
enum class pattern_links { enabled, with_retired };

/// A way from `start` into the rigid group of `target`. It also passes between a line and its proxy.
std::optional<pattern_path> pattern_spoke_search_ext(g_node &start, const g_node &target,
                                                     const pattern_node &pattern,
                                                     pattern_links links = pattern_links::enabled);

/// The pairs to which one relation each, of the same pattern and steps, takes the two geometries. What a
/// pattern maps onto itself needs none.
std::vector<std::pair<g_node *, g_node *>> neighbouring_instance_pairs(g_node &first, g_node &second);

/// Two points on one line are both instances of one linear pattern, which runs across that line.
bool points_related_by_linear_patterns(g_node &first, g_node &second);

struct ring_relation {
    step_count steps;
    step_count period;
};

/// Of the first circular pattern of known period that leads from `start` to `target`.
std::optional<ring_relation> circular_pattern_link(g_node &start, const g_node &target);

} // namespace sketch_solver
