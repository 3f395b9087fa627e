/*
 * Estimates how far the drawing would move if one line were turned onto another or square to it.
 * The sine or cosine of the angle between them is multiplied by the reach of the line that turns,
 * which is the distance from the corner to the farthest thing taken along.
 */
#include "engine/rules/identity/turns_of_lines.h"

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/placement/geometry/geometry_extent.h"
#include "engine/rules/connections/figure_searches.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace sketch_solver {

namespace {

std::unordered_set<int> read_fixed_directions(const node_list &geometries) {
    std::unordered_set<int> labels;
    // Absolute labels make a direction count as fixed when a fixed line is parallel or at right
    // angles to it.
    for (const g_node *geometry : geometries.members<g_node>())
        if (geometry->is_line() && geometry->is_plainly_fixed() && geometry->direction_label != 0)
            labels.insert(std::abs(geometry->direction_label));
    return labels;
}

/// How far from `corner` the line is seen, with the geometry that hangs on it or that it mirrors.
double reach_of_line(g_node &line, vector2 corner) {
    double reach = std::max(seen_reach_of_lines(), (line.shape->line_point() - corner).length());
    find_group_link(line, link_scope::enabled, CROWDED_LINK_COUNT, [&](const link_end &end) {
        const d_node &link = *end.dimension();
        // A hub stands between the line and its partner, so the hub's first geometry is measured
        // instead.
        const g_node &far = link.hub_of() ? *link.hub_first_geometry() : *end.far_node();
        if (far.has_position_kind())
            reach = std::max(reach, (place_of(far) - corner).length());
        else if (far.is_line() && !link.is_angular_type())
            reach = std::max(reach, std::abs(offset_from_line(corner, *far.shape)));
        // Nothing is ever accepted, so the search goes on while `reach` collects the maximum.
        return false;
    });
    return reach;
}

double reach_of_turn(g_node &line, vector2 corner, fixed_directions &fixed) {
    // Infinity makes the minimum in `way_of_turn` fall on the other line.
    return fixed.hold(line) ? std::numeric_limits<double>::infinity() : reach_of_line(line, corner);
}

} // namespace

bool fixed_directions::hold(const g_node &line) {
    // Read once and then kept, so lines fixed later are not noticed.
    if (!labels_)
        labels_ = read_fixed_directions(geometries_);
    return labels_->contains(std::abs(line.direction_label));
}

double way_of_turn(g_node &first, g_node &second, vector2 corner, fixed_directions &fixed) {
    // With a sine of 0.1 and reaches of 50 and 200, the way is 5.
    return std::abs(cross(first.shape->line_direction(), second.shape->line_direction())) *
           std::min(reach_of_turn(first, corner, fixed), reach_of_turn(second, corner, fixed));
}

double way_of_turn_across(g_node &line, g_node &axis, vector2 corner, fixed_directions &fixed) {
    return std::abs(dot(line.shape->line_direction(), axis.shape->line_direction())) *
           reach_of_turn(fixed.hold(line) ? axis : line, corner, fixed);
}

} // namespace sketch_solver
