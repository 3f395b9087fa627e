/*
 * Simplifies symmetries whose own members, axis or fixed geometry leave little open: members that
 * are their own images, images that must be one, and axes that fixed pairs determine. Two entry
 * points look at the single symmetry of a spoke, and two rules walk the graph's symmetries through
 * a mirror_map. The pattern throughout is to state the simpler relation first and retire the
 * symmetry or contact only once that has succeeded, so that a constraint is not lost. Results are
 * passed up as booleans, and a later step often runs only when the earlier ones report false.
 */
#include "engine/rules/symmetry/symmetric_pairs.h"

#include "engine/base/solving_context.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/mirror_tests.h"
#include "engine/rules/symmetry/symmetry_rules.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace sketch_solver {

namespace {

/// Whether the two are one afterwards.
bool make_one(graph_contents &graph, g_node &first, g_node &second) {
    // Two that already share a set count as success without a new relation, so callers still go on
    // to retire the symmetry.
    return first.same_set(second) || add_implied_relation(graph, first, GRX_IDENTICAL, second);
}

/// The connection that keeps the radii of two circles equal stays.
bool retire_replaced(const symmetry &replaced) { return replaced.hub.retire_connections(REDUNDANT); }

// ---- Members that are their own images ----

bool merge_with_own_image(graph_contents &graph, const symmetry &pair) {
    // The order matters: were the symmetry retired before the merge succeeded, nothing would hold
    // the two members together.
    return make_one(graph, pair.first, pair.second) && retire_replaced(pair);
}

// Handles a line mirrored onto itself, which must be either the axis or a perpendicular to it. If
// labels already relate the two directions they settle which; otherwise the drawn angle does.
bool degenerate_lines(mirror_map &mirrors, const symmetry &lines) {
    if (!lines.first.same_set(lines.second))
        return false;
    // A line is its own image in two ways. Where the relations leave both open, the drawing decides.
    const bool is_the_axis = share_direction_class(lines.first, lines.axis)
                                 ? lines.first.same_direction_label(lines.axis)
                                 : !are_nearer_perpendicular(lines.first, lines.axis);
    return mirrors.relate(lines.first, is_the_axis ? GRX_IDENTICAL : GRX_PERPENDICULAR, lines.axis) &&
           retire_replaced(lines);
}

// Handles members that share a centre. The centre must lie on the axis, but the members become one
// only if the shape is its own image there too.
bool degenerate_centres(mirror_map &mirrors, const symmetry &pair) {
    if (!pair.first.same_position_label(pair.second))
        return false;
    bool changed = mirrors.put_centre_on(pair.first, pair.axis);
    // Ellipses about one centre may cross.
    if (mirrors.is_or_was_own_image(pair.first, pair.axis))
        changed |= merge_with_own_image(mirrors.graph(), pair);
    return changed;
}

bool degenerate_symmetry(mirror_map &mirrors, const symmetry &pair) {
    return pair.first.is_line() ? degenerate_lines(mirrors, pair) : degenerate_centres(mirrors, pair);
}

// A line perpendicular to the axis is its own image, so if it passes through one member it passes
// through the other. Two such lines, one at each member, therefore coincide. For circles of radius
// 1 about (-3, 0) and (3, 0) with axis x = 0, y = 1 and y = -1 both touch both, so the sides must
// match before lines are joined.
bool join_lines_across(graph_contents &graph, const symmetry &pair) {
    const dimension_type_code type = pair.first.is_point() ? GRX_COINCIDENT : GRX_TANGENT;
    if (!pair.first.is_point_or_circle() || pair.first.same_set(pair.second))
        return false;
    bool changed = false;
    for (const auto [line, link] : few_neighbours(pair.first, type, &g_node::is_line))
        if (line.opposite_direction_label(pair.axis))
            for (const auto [other, other_link] : few_neighbours(pair.second, type, &g_node::is_line))
                if (other.same_direction_label(line) && !other.same_set(line) &&
                    circle_sides_mirrored({get_connection_key(link), get_connection_key(other_link)},
                                          *pair.axis.shape))
                    changed |= add_implied_relation(graph, line, GRX_IDENTICAL, other);
    return changed;
}

// ---- Images that are one ----

bool identify_images(mirror_map &mirrors, const symmetry &pair) {
    // Both readings are tried because the shared member may stand on either side. Once the two
    // images are one, the symmetries say the same, so only `mine` is retired and `other` carries
    // on.
    for (const symmetry &mine : pair.both_ways())
        for (const symmetry &other : mirrors.of(mine.first))
            if (other.axis.same_set(mine.axis) && !other.second.same_set(mine.second) &&
                mirrors.relate(mine.second, GRX_IDENTICAL, other.second))
                return retire_replaced(mine);
    return false;
}

// A circle and its image have equal radii. Touching from outside, they meet on the axis: radius 2
// about (-2, 0) and (2, 0) touch at the origin, so x = 0 is tangent to both. Touching from inside
// is possible only if they are one circle.
bool tangent_to_own_image(mirror_map &mirrors, const symmetry &circles) {
    const auto &[circle, image, axis, hub] = circles;
    link_end *contact = circle.is_circle_kind() ? tangency_of(circle, image) : nullptr;
    if (!contact || contact->dimension()->is_out_of_play())
        return false;
    // An existing tangency to the axis is enough; a new relation is requested only when neither
    // circle has one.
    const bool is_replaced =
        tangency_of(circle, axis) || tangency_of(image, axis) ||
        (contact_beyond_centres(*circle.shape, *image.shape) ? mirrors.relate(circle, GRX_IDENTICAL, image)
                                                             : mirrors.relate(circle, GRX_TANGENT, axis));
    return is_replaced && contact->dimension()->retire(PRUNED);
}

// ---- Axes between fixed geometry ----

/// The line that mirrors one onto the other; of two, the one that lies more like `drawn`.
std::optional<solve_line> mirror_between(const solve_geometry &first, const solve_geometry &second,
                                         const solve_geometry &drawn) {
    // For parallel lines too this lies on the axis, whichever points represent them: one on y = 0
    // and one on y = 4 always average to y = 2.
    const vector2 middle = interpolate(first.position(), second.position(), 0.5);
    if (first.kind != GRX_LINE) {
        if (same_position(first, second) || (!first.is_point_or_circle() && first.kind != GRX_ELLIPSE))
            return std::nullopt;
        // For centres (0, 0) and (4, 0) this is the vertical through (2, 0).
        return solve_line(middle, (second.position() - first.position()).perpendicular());
    }
    if (const std::optional<vector2> crossing = line_intersection(first, second)) {
        // Turning the second direction to within a right angle of the first keeps the sum below
        // from nearly vanishing when the two are almost opposite.
        const vector2 sense =
            dot(first.direction(), second.direction()) < 0.0 ? -second.direction() : second.direction();
        const vector2 halving = first.direction() + sense;
        // True when the drawn axis is within 45 degrees of this bisector; otherwise the other
        // bisector, at right angles to it, is taken.
        const bool is_meant =
            std::abs(dot(halving, drawn.direction())) > std::abs(cross(halving, drawn.direction()));
        return solve_line(*crossing, is_meant ? halving : halving.perpendicular());
    }
    // Coinciding lines are mirrored by themselves and by every perpendicular, so they determine no
    // single axis.
    return are_identical(first, second) ? std::nullopt : std::optional(solve_line(middle, first.direction()));
}

// An axis that is not fixed itself, with the place that its fixed pairs give it. Once two pairs
// disagree it stays inconsistent, and later steps pass over it.
struct determined_axis {
    g_node &axis;
    solve_line place;
    bool is_consistent = true;
};

// Collects one entry for each rigid label of an axis. The first pair sets the place and later
// pairs are only checked against it.
std::vector<determined_axis> determined_axes(const mirror_map &mirrors, const fixed_members &fixed) {
    std::vector<determined_axis> axes;
    // Holds indices rather than pointers, since `axes` may move its elements as it grows.
    std::unordered_map<int, std::size_t> index_of;
    mirrors.for_each([&](const symmetry &pair) {
        const g_node *first = fixed.of(pair.first), *second = fixed.of(pair.second);
        if (!first || !second || fixed.of(pair.axis))
            return false;
        if (const auto place = mirror_between(*first->shape, *second->shape, *pair.axis.shape)) {
            const auto [entry, is_new] = index_of.try_emplace(pair.axis.rigid_label, axes.size());
            if (is_new)
                axes.push_back({pair.axis, *place});
            axes[entry->second].is_consistent &= are_identical(axes[entry->second].place, *place);
        }
        return false;
    });
    return axes;
}

/// The same for parallel and for perpendicular directions, and changing no faster than they do.
double slant_of(const solve_geometry &shape) { return shape.direction().x * shape.direction().y; }

// Relates each consistent axis to the fixed directions it is parallel or perpendicular to,
// searching by slant instead of comparing every pair.
void relate_axes_to_fixed_directions(mirror_map &mirrors, const std::vector<determined_axis> &axes,
                                     const fixed_members &fixed) {
    std::multimap<double, g_node *> by_slant;
    std::unordered_set<int> classes;
    // The absolute label puts a direction and its perpendicular in one class, so one geometry
    // stands for both.
    for (g_node *geometry : fixed.all())
        if (geometry->has_direction_kind(true) && classes.insert(std::abs(geometry->direction_label)).second)
            by_slant.emplace(std::abs(slant_of(*geometry->shape)), geometry);

    for (const auto &[axis, place, is_consistent] : axes) {
        // An axis whose class already holds a fixed direction has nothing to gain here.
        if (!is_consistent || classes.contains(std::abs(axis.direction_label)))
            continue;
        const double slant = std::abs(slant_of(place));
        // Equal slant only makes a candidate: directions (0.6, 0.8) and (0.8, 0.6) both give 0.48
        // yet are neither parallel nor perpendicular. Hence the exact tests inside the loop.
        for (auto entry = by_slant.lower_bound(slant - angular_resolution());
             entry != by_slant.end() && entry->first <= slant + angular_resolution(); ++entry) {
            g_node &geometry = *entry->second;
            if (are_parallel(place, *geometry.shape))
                mirrors.relate(axis, GRX_PARALLEL, geometry);
            else if (are_perpendicular(place, *geometry.shape))
                mirrors.relate(axis, GRX_PERPENDICULAR, geometry);
        }
    }
}

// Identifies axes that fixed pairs put in the same place, even when nothing else in the graph
// connects them.
bool place_free_axes(mirror_map &mirrors) {
    const fixed_members fixed(mirrors.graph());
    const std::vector<determined_axis> axes = determined_axes(mirrors, fixed);
    if (axes.empty())
        return false;
    relate_axes_to_fixed_directions(mirrors, axes, fixed);

    constexpr vector2 unremarkable_point{0.6180339887, 0.3660254038};
    bool changed = false;
    // Identical lines are equally far from any one point, so distance narrows the search for a
    // twin. Different lines can share a distance, which is why each candidate is still compared in
    // full.
    std::multimap<double, const determined_axis *> by_distance;
    for (const determined_axis &each : axes) {
        if (!each.is_consistent)
            continue;
        const double distance = distance_to_geometry(unremarkable_point, each.place);
        auto twin = by_distance.lower_bound(distance - linear_resolution());
        const auto last = by_distance.upper_bound(distance + linear_resolution());
        while (twin != last && !are_identical(twin->second->place, each.place))
            ++twin;
        // The first axis at a place stays as its representative, and later ones are related to
        // that one. The stored pointers hold because `axes` no longer changes.
        if (twin == last)
            by_distance.emplace(distance, &each);
        else
            changed |= mirrors.relate(each.axis, GRX_IDENTICAL, twin->second->axis);
    }
    return changed;
}

} // namespace

bool merge_invariant_symmetry(graph_contents &graph, link_end &spoke) {
    const symmetry pair = symmetry::at(spoke);
    if (!pair.is_whole())
        return false;
    // A member on the axis is its own image, so the other member must be the same geometry.
    if (coincident_with(pair.first, pair.axis, false) || coincident_with(pair.second, pair.axis, false))
        return merge_with_own_image(graph, pair);
    if (!pair.first.has_direction_kind(true))
        return false;
    // Reflection keeps the direction of the axis, so whichever member is parallel to it passes
    // that on to its image.
    for (const symmetry &each : pair.both_ways()) {
        if (!each.first.same_direction_label(each.axis))
            continue;
        // A line that is its own image and parallel to the axis cannot be a perpendicular, so it
        // is the axis itself.
        if (each.first.is_line() && each.first.same_set(each.second))
            return make_one(graph, each.first, each.axis) && retire_replaced(each);
        return add_implied_relation(graph, each.second, GRX_PARALLEL, each.axis);
    }
    return false;
}

bool identify_perpendicular_images(graph_contents &graph, link_end &spoke) {
    const symmetry pair = symmetry::at(spoke);
    return pair.is_whole() && join_lines_across(graph, pair);
}

bool rule_symmetry_axis_degenerate(graph_contents &graph) {
    const auto is_degenerate = [](const symmetry &pair) {
        return pair.first.same_set(pair.second) || pair.first.same_position_label(pair.second);
    };
    // This scan avoids building the mirror map when no symmetry qualifies.
    if (std::ranges::none_of(enabled_symmetries(graph), is_degenerate))
        return false;
    mirror_map mirrors(graph);
    return mirrors.for_each([&](const symmetry &pair) { return degenerate_symmetry(mirrors, pair); });
}

bool rule_symmetric_spoke_identity(graph_contents &graph) {
    mirror_map mirrors(graph);
    // The stages run in order and stop at the first that reports a change. Axes come last and need
    // at least two fixed geometries, since a place is derived from a pair of them.
    return mirrors.for_each([&](const symmetry &pair) { return identify_images(mirrors, pair); }) ||
           mirrors.for_each([&](const symmetry &pair) { return tangent_to_own_image(mirrors, pair); }) ||
           (current_solving_context().fixed_count >= 2 && place_free_axes(mirrors));
}

} // namespace sketch_solver
