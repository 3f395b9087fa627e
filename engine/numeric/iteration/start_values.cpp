/*
 * Takes a snapshot of a cluster that a later call can put back, and moves members along with the
 * geometry they refer to. Saving goes through the members and what they contain, the help handles
 * of dimensions and the unknowns of the equations. Restoring sets transforms and node values
 * first, then regenerates the curves, and puts the equations' unknowns back last. The two
 * functions for referred geometry share one averaging routine and differ in what they measure each
 * motion against.
 */
#include "engine/numeric/iteration/start_values.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>

namespace sketch_solver {

void start_values::save(numeric_cluster &cluster) {
    shape_places.clear();
    of_nodes.clear();
    for (member_record &record : cluster.members) {
        of_nodes.keep(record.vars.reference_point);
        of_nodes.keep(record.fixed);
        save_geometry(*record.node);
    }
    for (const constraint_record &record : cluster.constraints) {
        const d_node *dimension = record.connection->as_d_node();
        if (!dimension)
            continue;
        for (const g_node *end : {dimension->first_end_node(), dimension->second_end_node()})
            if (curve_handle *handle = dimension->access->help_handle(*end->shape))
                of_nodes.keep(*handle);
    }

    generation = cluster.generation;
    of_equations.clear();
    for (equation_list *list : {&cluster.equations, &cluster.inactive})
        for (equation *member : list->members<equation>())
            member->save_unknowns(of_equations);
}

void start_values::save_geometry(g_node &geometry) {
    if (value_node *shared = geometry.as_value_node())
        of_nodes.keep(shared->value);
    // An auxiliary node that is not variable gets no entry of its own, but its members are still
    // visited below.
    if (!geometry.is_auxiliary_node() || geometry.is_variable())
        shape_places.push_back({geometry.shape.get(), geometry.shape->selected_transform()});
    if (const node_list *members = geometry.member_list())
        for (g_node *member : members->members<g_node>())
            save_geometry(*member);
}

void start_values::restore(numeric_cluster &cluster) const {
    for (const shape_place &place : shape_places)
        place.shape->set_current_transform(place.motion);
    of_nodes.restore();
    cluster.regenerate_curves();
    // Equations may have been deleted once the generation differs, so their saved unknowns are
    // then left alone, while the transforms and node values above still go back.
    if (generation == cluster.generation)
        of_equations.restore();
}

namespace {

bool is_real(const member_record &record) { return !record.node->is_auxiliary_node(); }

template <class Motion>
transform average_motion(const std::vector<member_record> &referred, Motion motion_of) {
    transform average;
    for (const member_record &record : referred) {
        if (!is_real(record))
            continue;
        const transform motion = motion_of(*record.node->shape);
        // One real neighbour that has stayed settles the result: its identity is returned at once,
        // whatever was averaged before it.
        if (motion.is_identity())
            return motion;
        average.set_average(average, motion);
    }
    // That a neighbour has grown says nothing about the radii of the members.
    average.offset_1 = average.offset_2 = 0.0;
    return average;
}

} // namespace

transform motion_of_referred_geometry(const numeric_cluster &cluster) {
    return average_motion(cluster.referred,
                          [](const solve_geometry &shape) { return shape.selected_transform(); });
}

void follow_referred_geometry(numeric_cluster &cluster) {
    const auto follower = std::ranges::find_if(cluster.members, is_real);
    if (follower == cluster.members.end())
        return;
    // Each motion is taken relative to the first member that is not auxiliary, which stands for
    // the whole cluster here.
    const transform average = average_motion(cluster.referred, [&](const solve_geometry &shape) {
        return shape.relative_transform(*follower->node->shape);
    });
    if (average.is_identity())
        return;
    cluster.moved = true;
    // Auxiliary members are carried along too, though they had no say in the average.
    for (const member_record &record : cluster.members)
        record.node->transform_by_current(average);
}

} // namespace sketch_solver
