#include "engine/graph/replacement_distance_d_node.h"

#include "engine/base/resolution_context.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/closest_points.h"

#include <algorithm>

namespace sketch_solver {

replacement_distance_d_node::replacement_distance_d_node(d_node &replaced,
                                                         const std::array<g_node *, 2> &lines,
                                                         const std::array<d_node *, 2> &ties,
                                                         const g_node &reference, node_list &owner)
    : d_node(*lines[0], *lines[1], &owner, GRX_DISTANCE), replaced_(replaced), ties_(ties),
      reference_(reference) {
    access->read_value_from(*replaced.access);
    begin_evaluation();
    needs_numeric_solving = replaced.needs_numeric_solving;

    replaced.prune();
    replaced.replaced_by = this;
}

d_status_code replacement_distance_d_node::merge_d_status(d_status_code status) {
    const node_status worst = std::min<node_status>({state, ties_[0]->state, ties_[1]->state});
    replaced_.merge_d_status(d_status_of(worst));
    // The lines are not the application's, so a structural fault shows on the geometry that they stand for.
    if (worst < NOT_CONSISTENT_DIMENSIONS)
        for (g_node *end : {replaced_.end_node_1, replaced_.end_node_2})
            end->lower_status(worst);
    return d_node::merge_d_status(status);
}

void replacement_distance_d_node::update_help_points() {
    const auto follow = [this](const g_node &end, const g_node &line) {
        // The help on a curve is moved by its tie.
        if (!end.is_circle_kind() || !replaced_.access->has_help(*end.shape))
            return;
        if (const std::optional<closest_pair> touch = closest_points(*end.shape, *line.shape))
            replaced_.access->follow_help(*end.shape, touch->on_first);
    };
    follow(*replaced_.end_node_1, *end_node_1);
    follow(*replaced_.end_node_2, *end_node_2);
}

bool replacement_distance_d_node::premise_holds() const {
    // A fixed line of the drawing stands for a fixed direction only until it is turned.
    const measuring_direction direction = replaced_.distance_direction();
    return direction.kind != GRX_FIXED_DIRECTION ||
           std::abs(dot(direction.unit(), reference_.shape->line_direction())) < angular_resolution();
}

d_node &replacement_distance_d_node::tie_of(const g_node &end) const {
    return *ties_[&end == replaced_.end_node_1 ? 0 : 1];
}

} // namespace sketch_solver
