#include "engine/rules/symmetry/double_symmetries.h"

#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/identity/identity_choices.h"
#include "engine/rules/identity/turns_of_lines.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/own_images.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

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
    if (share_direction_class(first, second))
        return first.opposite_direction_label(second);
    if (first.group_has_fixed_member() && second.group_has_fixed_member())
        return true;
    // The angles between them may add up to nothing.
    constexpr double least_sine = 0.1;
    return std::abs(cross(first.shape->direction(), second.shape->direction())) > least_sine &&
           angles_lead_to(first, second);
}

/// Two lines that are images in two parallel axes are one line across both, unless it takes less of a move to
/// make the axes one than to turn the lines.
bool are_one_across(const symmetry &pair, const g_node &other_axis) {
    if (!are_one_line_across(pair))
        return false;
    const auto crossing = line_intersection(*pair.first.shape, *pair.axis.shape);
    const double gap = crossing ? distance_to_geometry(*crossing, *other_axis.shape) : 0.0;
    return are_one_line_across(pair, (gap + linear_resolution()) / current_mode_record().box.largest_side());
}

/// Whether it takes less of a move to bring the two members together than to make the axes one.
bool are_nearer_than_axes(const symmetry &pair, g_node &other_axis, fixed_directions &fixed) {
    const solve_geometry &axis = *pair.axis.shape;
    const vector2 first = pair.first.shape->position(), second = pair.second.shape->position();
    const vector2 on_axis = project_point_on_line(interpolate(first, second, 0.5), axis);
    return (first - second).length() < way_of_turn(pair.axis, other_axis, on_axis, fixed) +
                                           distance_to_geometry(on_axis, *other_axis.shape);
}

/// Either the axes are one or the members are.
bool relate_axes(mirror_map &mirrors, identity_choices &choices, fixed_directions &fixed,
                 const symmetry &pair, g_node &other_axis) {
    const auto &[first, second, axis, hub] = pair;
    if (mirrors.is_or_was_own_image(first, axis) || mirrors.is_or_was_own_image(first, other_axis))
        return false;
    if (axis.same_direction_label(other_axis))
        return are_one_across(pair, other_axis) ? mirrors.relate(first, GRX_PERPENDICULAR, axis)
                                                : mirrors.relate(axis, GRX_IDENTICAL, other_axis);
    // Two lines have two bisectors.
    if (first.is_line())
        return are_nearer_perpendicular(axis, other_axis) &&
               mirrors.relate(axis, GRX_PERPENDICULAR, other_axis);

    const std::array points{std::min(first.sort_key(), second.sort_key()),
                            std::max(first.sort_key(), second.sort_key())};
    const bool must_cross = axes_must_cross(axis, other_axis);
    const bool makes_axes_one =
        !must_cross && are_nearer_than_axes(pair, other_axis, fixed) == choices.is_needless(points);
    const bool changed =
        makes_axes_one
            ? mirrors.relate(axis, GRX_IDENTICAL, other_axis)
            : first.has_position_kind() &&
                  mirrors.relate(first, first.is_point_or_circle() ? GRX_IDENTICAL : GRX_CONCENTRIC, second);
    if (changed && !must_cross && points[0] != 0)
        choices.made.push_back(
            {points, makes_axes_one ? std::array{&first, &second} : std::array{&axis, &other_axis}});
    return changed;
}

bool relate_double_symmetry_axes(mirror_map &mirrors, identity_choices &choices, fixed_directions &fixed,
                                 const symmetry &pair) {
    bool changed = false;
    for (const symmetry &other : mirrors.of(pair.first))
        if (other.second.same_set(pair.second) && !other.axis.same_set(pair.axis))
            changed |= relate_axes(mirrors, choices, fixed, pair, other.axis);
    return changed;
}

} // namespace

bool relate_double_symmetries(graph_contents &graph, mirror_map &mirrors, identity_choices &choices) {
    fixed_directions fixed(graph.unknown_list);
    // Lines that run across their two axes leave a doubt whether those are one. Points leave none.
    for (const bool are_lines : {false, true})
        if (mirrors.for_each([&](const symmetry &pair) {
                return pair.first.is_line() == are_lines &&
                       relate_double_symmetry_axes(mirrors, choices, fixed, pair);
            }))
            return true;
    return false;
}

} // namespace sketch_solver
