/*
 * Solves a dragged cluster twice, onward from the last step and again from identity transforms,
 * and leaves the members at the solution it picks.
 */
#include "engine/numeric/iteration/least_change.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/equations/change_equation.h"
#include "engine/numeric/iteration/cluster_continuation.h"
#include "engine/numeric/iteration/start_values.h"

namespace sketch_solver {

iteration_result iterate_to_least_change(numeric_cluster &cluster, iteration_options options) {
    // In squares. Between two figures that have changed about as much, the drag would flicker.
    constexpr double clearly_less = 0.25;
    start_values last;
    last.save(cluster);
    const iteration_result continued = iterate_continuously(cluster, options);
    const double change = change_since_start(cluster);
    start_values reached;
    reached.save(cluster);

    // Undoes the first try, because the loop below resets no auxiliary nodes.
    last.restore(cluster);
    for (const member_record &record : cluster.members)
        if (!record.node->is_auxiliary_node())
            record.node->shape->set_current_transform(transform());
    const iteration_result started_again = cluster.iterate(options);
    // If going on gave 4, the restart must come below 1, half the distance; if going on failed,
    // converging is enough.
    if (has_converged(started_again) &&
        (!has_converged(continued) || change_since_start(cluster) < clearly_less * change))
        return started_again;
    // The second try has moved the members away from what `continued` describes.
    reached.restore(cluster);
    return continued;
}

} // namespace sketch_solver
