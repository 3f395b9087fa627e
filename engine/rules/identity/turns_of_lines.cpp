#include "engine/rules/identity/turns_of_lines.h"

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/connections/figure_searches.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// A line that leans by less, ten degrees, passes for a rough drawing of the other.
constexpr double sine_of_slight_lean = 0.17;

std::unordered_set<int> read_fixed_directions(const node_list &geometries) {
    std::unordered_set<int> labels;
    for (const g_node *geometry : geometries.members<g_node>())
        if (geometry->is_line() && geometry->is_plainly_fixed() && geometry->direction_label != 0)
            labels.insert(std::abs(geometry->direction_label));
    return labels;
}

/// How far from `corner` the line is drawn, with the geometry that hangs on it or that it mirrors.
double reach_of_line(g_node &line, vector2 corner) {
    double reach = (line.shape->line_point() - corner).length();
    find_group_link(line, link_scope::enabled, CROWDED_LINK_COUNT, [&](const link_end &end) {
        const d_node &link = *end.dimension();
        const g_node &far = link.hub_of() ? *link.hub_first_geometry() : *end.far_node();
        if (far.has_position_kind())
            reach = std::max(reach, (place_of(far) - corner).length());
        else if (far.is_line() && !link.is_angular_type())
            reach = std::max(reach, std::abs(height_over(far, corner)));
        return false;
    });
    return reach;
}

} // namespace

bool fixed_directions::hold(const g_node &line) {
    if (!labels_)
        labels_ = read_fixed_directions(geometries_);
    return labels_->contains(std::abs(line.direction_label));
}

double way_of_turn(g_node &first, g_node &second, vector2 corner, fixed_directions &fixed) {
    const double lean = std::abs(cross(first.shape->line_direction(), second.shape->line_direction()));
    const double on_first = reach_of_line(first, corner), on_second = reach_of_line(second, corner);
    if (lean > sine_of_slight_lean)
        return lean * std::max(on_first, on_second);
    if (fixed.hold(first))
        return lean * on_second;
    return lean * (fixed.hold(second) ? on_first : std::min(on_first, on_second));
}

} // namespace sketch_solver
