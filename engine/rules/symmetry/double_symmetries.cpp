/*
 * Settles what follows when the same two geometries mirror each other in two different axes. For
 * each symmetry in the map, the others of its first member are searched for the same partner with
 * another axis, and each hit goes to relate_axes. That chooses between merging the axes, setting
 * them at right angles and merging the members, by labels and links first and by the drawing where
 * these leave a choice.
 */
#include "engine/rules/symmetry/double_symmetries.h"

#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/identity/turns_of_lines.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/own_images.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

// Follows only angular and identity links, each node once, until one shares the direction class of
// the target.
bool angles_lead_to(g_node &line, const g_node &target) {
    visited_set<g_node> reached;
    reached.insert(&line);
    return walk_links(line, {}, [&](link_end &end) {
        if (!is_angular_type(end.type()) && !is_identity_link(end))
            return link_step::pass;
        return share_direction_class(*end.far_node(), target) ? link_step::stop : follow_once(end, reached);
    });
}

/// Whether two axes that mirror one centre alike must cross, so that it lies on both.
bool axes_must_cross(g_node &first, g_node &second) {
    // Within one class the labels decide: perpendicular axes cross, parallel ones do not.
    if (share_direction_class(first, second))
        return first.opposite_direction_label(second);
    if (first.group_has_fixed_member() && second.group_has_fixed_member())
        return true;
    // The angles between them may add up to nothing.
    constexpr double least_sine = 0.1;
    // A chain of angles is not enough, so the drawing must also show the axes more than about 6
    // degrees apart.
    return std::abs(cross(first.shape->direction(), second.shape->direction())) > least_sine &&
           angles_lead_to(first, second);
}

/// Whether it takes less of a move to bring the two members together than to make the axes one.
bool are_nearer_than_axes(const symmetry &pair, g_node &other_axis, fixed_directions &fixed) {
    // Merging the axes costs a turn plus a shift, measured at the foot of the midpoint on the
    // first axis. If the members are 2 apart, the turn takes 1.5 and the shift 1, the members are
    // nearer.
    const vector2 first = pair.first.shape->position(), second = pair.second.shape->position();
    const vector2 on_axis = project_point_on_line(interpolate(first, second, 0.5), *pair.axis.shape);
    return (first - second).length() < way_of_turn(pair.axis, other_axis, on_axis, fixed) +
                                           distance_to_geometry(on_axis, *other_axis.shape);
}

/// Either the axes are one or the members are.
bool relate_axes(mirror_map &mirrors, fixed_directions &fixed, const symmetry &pair, g_node &other_axis) {
    const auto &[first, second, axis, hub] = pair;
    if (mirrors.is_or_was_own_image(first, axis) || mirrors.is_or_was_own_image(first, other_axis))
        return false;
    // Distinct parallel axes cannot give a point the same image: in x = 0 and x = 1, a point at 3
    // goes to -3 and -1. A line across both is the exception, being its own image in each.
    if (axis.same_direction_label(other_axis)) {
        const vector2 on_other = project_point_on_line(first.shape->position(), *other_axis.shape);
        return first.is_line() && are_one_across(pair, on_other, fixed)
                   ? mirrors.relate(first, GRX_PERPENDICULAR, axis)
                   : mirrors.relate(axis, GRX_IDENTICAL, other_axis);
    }
    // Two lines have two bisectors.
    if (first.is_line())
        return are_nearer_perpendicular(axis, other_axis) &&
               mirrors.relate(axis, GRX_PERPENDICULAR, other_axis);
    if (!axes_must_cross(axis, other_axis) && !are_nearer_than_axes(pair, other_axis, fixed))
        return mirrors.relate(axis, GRX_IDENTICAL, other_axis);
    // Crossing axes give a point the same image only where they cross, so the members fall
    // together there. Kinds other than points and circles are joined by their centres alone.
    return first.has_position_kind() &&
           mirrors.relate(first, first.is_point_or_circle() ? GRX_IDENTICAL : GRX_CONCENTRIC, second);
}

} // namespace

bool relate_double_symmetries(mirror_map &mirrors) {
    fixed_directions fixed(mirrors.graph().unknown_list);
    return mirrors.for_each([&](const symmetry &pair) {
        bool changed = false;
        // The sets are compared afresh for each pair, so axes that an earlier step made one are
        // passed over.
        for (const symmetry &other : mirrors.of(pair.first))
            if (other.second.same_set(pair.second) && !other.axis.same_set(pair.axis))
                changed |= relate_axes(mirrors, fixed, pair, other.axis);
        return changed;
    });
}

} // namespace sketch_solver
