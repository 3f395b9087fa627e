#include "engine/numeric/iteration/start_values.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <cassert>

namespace sketch_solver {

void start_values::save(const numeric_cluster &cluster) {
    member_places.clear();
    for (const member_record &record : cluster.members) {
        const value_node *shared = record.node->as_value_node();
        member_places.push_back({record.node->shape->selected_transform(), record.vars.reference_point,
                                 record.fixed, shared ? shared->value : 0.0});
    }

    help_places.clear();
    for (const constraint_record &record : cluster.constraints) {
        const d_node *dimension = record.connection->as_d_node();
        if (!dimension)
            continue;
        for (const g_node *end : {dimension->first_end_node(), dimension->second_end_node()})
            if (curve_handle *handle = dimension->access->help_handle(*end->shape))
                help_places.push_back({handle, *handle});
    }
}

void start_values::restore(numeric_cluster &cluster) const {
    assert(member_places.size() == cluster.members.size());
    auto place = member_places.begin();
    for (member_record &record : cluster.members) {
        record.node->set_transform_for_mode(place->motion);
        record.vars.reference_point = place->reference_point;
        record.fixed = place->fixed;
        if (value_node *shared = record.node->as_value_node())
            shared->value = place->value;
        ++place;
    }
    for (const help_place &help : help_places)
        *help.handle = help.saved;
}

void follow_referred_geometry(numeric_cluster &cluster) {
    const auto is_real = [](const member_record &record) { return !record.node->is_auxiliary_node(); };
    const auto follower = std::ranges::find_if(cluster.members, is_real);
    if (follower == cluster.members.end())
        return;

    transform average;
    for (const member_record &record : cluster.referred) {
        if (!is_real(record))
            continue;
        const transform motion = record.node->shape->relative_transform(*follower->node->shape);
        if (motion.is_identity())
            return;
        average.set_average(average, motion);
    }
    if (average.is_identity())
        return;

    // That a neighbour has grown says nothing about the radii of the members.
    average.offset_1 = average.offset_2 = 0.0;
    cluster.moved = true;
    for (const member_record &record : cluster.members)
        record.node->transform_by_current(average);
}

} // namespace sketch_solver
