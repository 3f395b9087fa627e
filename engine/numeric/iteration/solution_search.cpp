#include "engine/numeric/iteration/solution_search.h"

#include "engine/base/abort_check.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/start_values.h"

namespace sketch_solver {
namespace {

class solution_search {
public:
    solution_search(cluster_stepper &cluster_steps, newton_options settings)
        : stepper(cluster_steps), cluster(stepper.cluster), options(settings) {
        start.save(cluster);
    }

    iteration_result run() {
        // A drag has its own ways to keep to a branch, and no time for a long search.
        const graph_contents *graph = cluster.origin->top_owner();
        const bool is_over =
            graph && graph->is_dragging() ? newton() || descend() : newton_if_near() || descend() || newton();
        return is_over ? result : iteration_result::failed;
    }

private:
    // Each answers whether the search is over; if not, it has put the members back.

    bool settle(iteration_result reached) {
        result = reached;
        if (result != iteration_result::failed || check_abort())
            return true;
        start.restore(cluster);
        return false;
    }

    bool newton() { return settle(newton_driver(stepper, options).run()); }

    bool newton_if_near() {
        newton_options near = options;
        near.only_if_near = true;
        return settle(newton_driver(stepper, near).run());
    }

    bool descend() { return descend_to_solution(stepper) ? newton() : settle(iteration_result::failed); }

    cluster_stepper &stepper;
    numeric_cluster &cluster;
    const newton_options options;
    start_values start;
    iteration_result result = iteration_result::failed;
};

} // namespace

iteration_result search_solution(cluster_stepper &stepper, newton_options options) {
    const numeric_cluster &cluster = stepper.cluster;
    // A descent knows no inequalities, and a stage that is not the last leaves the hard cases to the next.
    if (!options.last_stage || !cluster.inequalities.empty() || cluster.rows > cluster.unknowns)
        return newton_driver(stepper, options).run();
    return solution_search(stepper, options).run();
}

} // namespace sketch_solver
