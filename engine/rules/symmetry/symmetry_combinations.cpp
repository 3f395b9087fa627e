// Where a symmetry meets other symmetries, tangents and parallels.

#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/base/solving_context.h"
#include "engine/rules/symmetry/angle_equations.h"
#include "engine/rules/symmetry/double_symmetries.h"
#include "engine/rules/symmetry/mirror_figures.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/mirror_tests.h"
#include "engine/rules/symmetry/mirrored_neighbours.h"
#include "engine/rules/symmetry/mirrored_relations.h"
#include "engine/rules/symmetry/mirrored_splines.h"
#include "engine/rules/symmetry/own_images.h"

namespace sketch_solver {

namespace {

/// Symmetries that share directions may leave others no choice: the axis between two parallels is parallel to
/// them or crosses them at right angles, and two axes between the same directions do so with each other.
bool relate_directions(mirror_map &mirrors) {
    angle_equations stated;
    mirrors.for_each([&](const symmetry &pair) {
        if (pair.first.has_direction_kind(true) && pair.first.direction_label != 0 &&
            pair.second.direction_label != 0)
            stated.implies_or_adds(pair);
        return false;
    });
    bool changed = false;
    for (const auto &[first, type, second] : stated.implied_relations())
        changed |= mirrors.relate(*first, type, *second);
    return changed;
}

/// The images of a geometry in two axes are images in a third that mirrors these, when it is its own there.
bool symmetry_through_axis_image(mirror_map &mirrors, const symmetry &pair) {
    bool changed = false;
    for (const symmetry &axes : mirrors.of(pair.axis)) {
        const mirror_image other = mirrors.own_image(pair.first, axes.axis)
                                       ? mirrors.image_of(pair.first, axes.second)
                                       : mirror_image{};
        if (other && !other.node->same_set(pair.first))
            changed |= mirrors.add_symmetry(pair.second, *other.node, axes.axis);
    }
    return changed;
}

/// Two tangents of a circle are images in a diameter on which a second circle that touches both is centred.
bool symmetric_tangent_pair(mirror_map &mirrors, g_node &first, g_node &second, g_node &diameter,
                            const g_node &circle) {
    for (const auto [other, link] : few_tangent_circles(first)) {
        g_node *centre = other.same_position_label(circle) ? nullptr : find_centre_point(other);
        if (centre && tangency_of(second, other) && incidence_of(*centre, diameter) &&
            pair_sides_admissible(*first.shape, *second.shape, *circle.shape, *diameter.shape))
            return mirrors.add_symmetry_for_ties(first, second, diameter);
    }
    return false;
}

/// The tangents of a circle that are images or parallel to these make a rhombus.
bool symmetric_tangent_lines(mirror_map &mirrors, const symmetry &lines) {
    if (!lines.first.is_line() || lines.first.same_direction_label(lines.second))
        return false;
    bool changed = false;
    for (const auto [circle, link] : few_tangent_circles(lines.first)) {
        if (!mirrors.own_image(circle, lines.axis) || !tangency_of(lines.second, circle))
            continue;
        for (const auto [diameter, through_centre] : few_lines_through(*find_centre_point(circle)))
            if (diameter.opposite_direction_label(lines.axis))
                for (const auto [third, touch] : few_tangent_lines(circle))
                    for (const symmetry &each : lines.both_ways())
                        if (third.same_direction_label(each.first) && !third.same_set(each.first))
                            changed |= symmetric_tangent_pair(mirrors, each.second, third, diameter, circle);
    }
    return changed;
}

bool derive_symmetries(mirror_map &mirrors) {
    return mirrors.for_each([&](const symmetry &pair) {
        return symmetry_through_axis_image(mirrors, pair) |
               symmetry_through_axis_image(mirrors, pair.reversed()) |
               symmetric_tangent_lines(mirrors, pair) | symmetric_spline_points(mirrors, pair) |
               derive_symmetry_consequences(mirrors, pair);
    });
}

} // namespace

bool rule_symmetry_combinations(graph_contents &graph) {
    mirror_map mirrors(graph);
    if (relate_double_symmetries(mirrors))
        return true;
    bool changed = relate_directions(mirrors);
    changed |= relate_own_images(mirrors);
    if (changed)
        return true;

    for (const auto sub_rule :
         {derive_symmetries, symmetric_chord_points, symmetric_concentric_partners,
          mirror_concentric_and_direction_classes, propagate_relations_through_symmetries,
          symmetric_lines_through_axis_point, perpendicular_images_of_diagonal_symmetry,
          coincidences_at_bisector_intersection, relate_point_symmetries}) {
        changed |= sub_rule(mirrors);
        const bool has_none =
            sub_rule == symmetric_chord_points && current_solving_context().symmetric_count == 0;
        if (mirrors.has_merged() || has_none)
            break;
    }
    return changed;
}

} // namespace sketch_solver
