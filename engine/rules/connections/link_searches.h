#pragma once

// How the rules look around. Identical geometries count as one throughout: the links of a geometry are those
// of its identity group that leave the group. All searches see enabled connections only, unless they say
// otherwise.

#include "engine/graph/graph_contents.h"
#include "engine/graph/list_traversals.h"
#include "engine/nodes/g_node/group_links.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"

#include <limits>
#include <optional>
#include <vector>

namespace sketch_solver {

/// A search does not fan out to more neighbours than this, nor at a geometry with many times as many links. A
/// figure is found all the same when it only leads into such a geometry, or closes on it.
inline constexpr int CROWDED_LINK_COUNT = 48;

/// For a rule that runs in the loop and once more after it.
enum class rule_mode { add, prune_only };

/// The geometry at the far end of a link, and the link.
struct neighbour {
    g_node &node;
    link_end &link;
};

/// Such as `&g_node::is_line`.
using kind_test = bool (g_node::*)() const;

/// The neighbours of a geometry over connections of one type, the link that was collected last first. They
/// are gathered once; a loop passes over the links that have been disabled since.
class neighbours {
public:
    class iterator {
    public:
        iterator(const ptr_stack<link_end> &links, int depth) : links_(&links), depth_(depth) {
            skip_disabled();
        }

        neighbour operator*() const { return {*links_->get(depth_)->far_node(), *links_->get(depth_)}; }
        bool operator==(const iterator &) const = default;
        iterator &operator++() {
            ++depth_;
            skip_disabled();
            return *this;
        }

    private:
        void skip_disabled() {
            while (depth_ < links_->size() && links_->get(depth_)->is_disabled())
                ++depth_;
        }

        const ptr_stack<link_end> *links_;
        int depth_;
    };

    /// Empty when there are more than `most_found`, or so many other links that it would cost too much to
    /// tell.
    neighbours(g_node &geometry, dimension_type_code type, kind_test is_wanted = nullptr,
               int most_found = std::numeric_limits<int>::max());

    iterator begin() const { return {links_, 0}; }
    iterator end() const { return {links_, links_.size()}; }
    /// As gathered.
    int size() const { return links_.size(); }
    const ptr_stack<link_end> &links() const { return links_; }

private:
    ptr_stack<link_end> links_;
};

inline neighbours points_on(g_node &curve) { return {curve, GRX_COINCIDENT, &g_node::is_point}; }
inline neighbours lines_through(g_node &point) { return {point, GRX_COINCIDENT, &g_node::is_line}; }
inline neighbours circles_through(g_node &point) { return {point, GRX_COINCIDENT, &g_node::is_circle_kind}; }
inline neighbours tangent_lines(g_node &curve) { return {curve, GRX_TANGENT, &g_node::is_line}; }
inline neighbours tangent_circles(g_node &curve) { return {curve, GRX_TANGENT, &g_node::is_circle_kind}; }

/// One geometry of each rigid group that `is_wanted`, in the order of the list, members of sets included.
std::vector<g_node *> distinct_geometries(const graph_contents &graph, kind_test is_wanted = nullptr);
/// The enabled connections of the type: the application's, then the internal ones.
std::vector<d_node *> enabled_connections(const graph_contents &graph, dimension_type_code type);

/// The end at `geometry` of a connection of that type to `target`; null when there is none. Costs what the
/// one with fewer links costs.
link_end *find_link_into_set(g_node &geometry, g_node &target, dimension_type_code type);

/// Between two geometries that both have more links than this, a search for a common neighbour does not look:
/// every neighbour of the origin would ask again whether it lies on an axis.
inline constexpr int MOST_LINKS_TO_SEARCH = 256;
inline bool are_both_too_crowded(g_node &first, g_node &second) {
    return has_more_links_than(first, MOST_LINKS_TO_SEARCH) &&
           has_more_links_than(second, MOST_LINKS_TO_SEARCH);
}

/// Whether there is one, be it retired. A rule asks this before it adds.
bool is_or_was_linked(g_node &geometry, g_node &target, dimension_type_code type);

/// A geometry that two others are linked to, with the link ends at those two.
struct common_neighbour {
    g_node *node;
    link_end *first;
    link_end *second;
};

/// Over connections of one type, searched from the geometry with fewer links.
std::optional<common_neighbour> find_common_neighbour(g_node &first, g_node &second, dimension_type_code type,
                                                      kind_test is_wanted);

inline std::optional<common_neighbour> common_line_of(g_node &first, g_node &second) {
    return find_common_neighbour(first, second, GRX_COINCIDENT, &g_node::is_line);
}

inline std::optional<common_neighbour> common_point_of(g_node &first, g_node &second) {
    return find_common_neighbour(first, second, GRX_COINCIDENT, &g_node::is_point);
}

/// Parallel or perpendicular by their labels.
inline bool share_direction_class(const g_node &first, const g_node &second) {
    return first.same_direction_label(second) || first.opposite_direction_label(second);
}

} // namespace sketch_solver
