#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>
#include <cstdlib>

namespace sketch_solver {

namespace {

label_key symmetry_key(int first, int second, int axis, hub_code aspect) {
    return {std::min(first, second), std::max(first, second), axis, aspect};
}

label_key rigid_key(const g_node &first, const g_node &second, const g_node &axis) {
    return symmetry_key(first.rigid_label, second.rigid_label, axis.rigid_label,
                        HUB_POSITIONS_AND_DIRECTIONS);
}

/// Of the four symmetries between the corners of a rectangle, any three imply the fourth.
void prune_mirrored_symmetries(const graph_contents &graph, const std::vector<hub_node *> &hubs) {
    const auto is_about_first_axis = [&](const hub_node *hub) {
        return hub->third_geometry()->same_set(*hubs.front()->third_geometry());
    };
    if (std::ranges::all_of(hubs, is_about_first_axis))
        return;

    const mirror_map mirrors(graph);
    label_map<hub_node *> by_geometry;
    for (hub_node *hub : hubs)
        by_geometry.try_emplace(
            rigid_key(*hub->end_1_geometry(), *hub->end_2_geometry(), *hub->third_geometry()), hub);
    const auto in_force = [&](const g_node &first, const g_node &second, const g_node &axis) -> hub_node * {
        const auto found = by_geometry.find(rigid_key(first, second, axis));
        return found != by_geometry.end() && found->second->code == HUB_POSITIONS_AND_DIRECTIONS
                   ? found->second
                   : nullptr;
    };
    for (hub_node *hub : hubs) {
        g_node &first = *hub->end_1_geometry(), &second = *hub->end_2_geometry(),
               &axis = *hub->third_geometry();
        for (const auto &[other_axis, first_image] : mirrors.reflections_of(first)) {
            const g_node *second_image = mirrors.image_of(second, *other_axis);
            if (!second_image || !other_axis->opposite_direction_label(axis))
                continue;
            const hub_node *image = in_force(*first_image, *second_image, axis);
            if (image && image != hub && in_force(first, *first_image, *other_axis) &&
                in_force(second, *second_image, *other_axis))
                hub->retire_connections(PRUNED);
        }
    }
}

/// Parallel or perpendicular lines have mirrored directions if any two of them have.
void prune_repeated_line_symmetry(hub_node &hub, label_set &said) {
    const g_node &first = *hub.end_1_geometry(), &second = *hub.end_2_geometry(),
                 &axis = *hub.third_geometry();
    const int first_class = std::abs(first.direction_label), second_class = std::abs(second.direction_label);
    const int axis_class = std::abs(axis.direction_label);
    // Turning just one of the two by a right angle contradicts instead of repeating, and must be left to be
    // found.
    const int sign = (first.direction_label < 0) == (second.direction_label < 0) ? 1 : -1;
    if ((first_class == axis_class && first.same_direction_label(second)) ||
        !said.insert(symmetry_key(first_class, second_class, sign * axis_class, HUB_DIRECTIONS)).second)
        hub.release_directions();
    if (!said.insert(rigid_key(first, second, axis)).second)
        hub.release_positions();
}

/// The connection that keeps the radii of two circles equal stays.
void prune_repeated_centre_symmetry(hub_node &hub, label_set &said) {
    const label_key key = symmetry_key(hub.end_1_geometry()->centre_label, hub.end_2_geometry()->centre_label,
                                       hub.third_geometry()->rigid_label, HUB_POSITIONS);
    if (!said.insert(key).second)
        hub.retire_connections(PRUNED);
}

} // namespace

void prune_repeated_symmetries(graph_contents &graph) {
    const std::vector<hub_node *> hubs = enabled_symmetries(graph);
    label_set said;
    // The first to say a thing keeps it. Points come before circles, since a pair of them is easier to place.
    for (const geometry_type_code kind : {GRX_LINE, GRX_POINT, GRX_CIRCLE})
        for (hub_node *hub : hubs)
            if (hub->end_1_geometry()->kind() == kind)
                (kind == GRX_LINE ? prune_repeated_line_symmetry : prune_repeated_centre_symmetry)(*hub,
                                                                                                   said);
    prune_mirrored_symmetries(graph, enabled_symmetries(graph));
}

} // namespace sketch_solver
