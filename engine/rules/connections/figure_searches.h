#pragma once

// For the rules that recognise a figure of several geometries: finding its corners at a cost that does not
// grow with the sketch, asking the drawing for its sides, and acting on it.

#include "engine/base/drawn_difference.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/connections/link_searches.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <span>
#include <unordered_map>

namespace sketch_solver {

inline bool is_crowded(g_node &geometry) { return has_more_links_than(geometry, CROWDED_LINK_COUNT); }

/// The end at `point` of its incidence with `curve`; null when there is none.
inline link_end *incidence_of(g_node &point, g_node &curve) {
    return find_link_into_set(point, curve, GRX_COINCIDENT);
}

inline link_end *tangency_of(g_node &curve, g_node &other) {
    return find_link_into_set(curve, other, GRX_TANGENT);
}

/// One of the two sides of a search for common neighbours.
struct linked_by {
    g_node &geometry;
    dimension_type_code type;
};

using common_neighbour_list = small_array<common_neighbour, 4>;

/// All of them, searched from the geometry with fewer links.
common_neighbour_list common_neighbours(linked_by first, linked_by second, kind_test is_wanted);

/// The points and circles of a partition by their centre labels, as these were when it was made.
class concentric_classes {
public:
    explicit concentric_classes(const graph_contents &graph);

    /// Null when no point lies at the centre.
    g_node *centre_of(const g_node &geometry) const;
    /// One of each rigid group; a circle is among its own.
    std::span<g_node *const> circles_about(const g_node &geometry) const;

private:
    struct members {
        g_node *point = nullptr;
        small_array<g_node *, 2> circles;
    };
    std::unordered_map<int, members> by_label_;
};

// The drawing

inline vector2 place_of(const g_node &geometry) { return geometry.shape->position(); }
inline double radius_of(const g_node &circle) { return circle.shape->circle_radius(); }

/// Whether the two are drawn so far apart, for a figure of that `size`, that they are not meant to be one.
inline bool are_drawn_apart(const g_node &first, const g_node &second, double size) {
    return (place_of(first) - place_of(second)).length() > least_meant_difference * size;
}

/// Whether two lines are neither known to be parallel nor drawn as if they were meant to be.
inline bool lines_cross(const g_node &first, const g_node &second) {
    return !first.same_direction_label(second) &&
           std::abs(cross(first.shape->line_direction(), second.shape->line_direction())) >
               least_meant_difference;
}

/// A segment of known length that leads from a point to a line can end there in two places. Whether two of
/// them end alike the drawing tells only where both plainly lean to one side `along` the line: what stands
/// upright may lean either way.
inline bool lean_to_one_side(vector2 along, vector2 first, vector2 second) {
    const double one = dot(unit_vector(first), along), other = dot(unit_vector(second), along);
    return one * other > 0.0 && std::min(std::abs(one), std::abs(other)) > least_meant_difference;
}

/// How a circle lies to another that it touches.
enum touching_way : int { TOUCHES_OUTSIDE, TOUCHES_INSIDE, ENCLOSES };

touching_way way_of_touching(const g_node &circle, const g_node &other);

/// The unit vector from the centre of a circle to where the tangency of `end`, an end at the circle, touches.
vector2 contact_direction(const link_end &end);

// Acting

/// Retires `implied` with its duplicates, provided that it is none of its `reasons` and that all of these are
/// still enabled. A null among them is a part of the figure that is missing.
bool prune_given(link_end *implied, std::span<const link_end *const> reasons);
inline bool prune_given(link_end *implied, std::initializer_list<const link_end *> reasons) {
    return prune_given(implied, std::span(reasons.begin(), reasons.size()));
}

/// Both lie in one set of the application.
bool share_containing_set(const g_node &first, const g_node &second);

/// Whether a rule may tie the two: one of them has to be able to give way.
bool may_be_tied(g_node &first, g_node &second);

/// Makes one geometry of two like ones that `may_be_tied`; two lines also become PARALLEL.
void make_identical(g_node &first, g_node &second, graph_contents &graph);

} // namespace sketch_solver
