#include "engine/numeric/iteration/solution_search.h"

#include "engine/base/abort_check.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/start_values.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

namespace sketch_solver {
namespace {

constexpr int most_scattered_starts = 12;
/// How far they are scattered, in typical residuals of the drawing.
constexpr double scatter_reach = 2.0;
/// A drawing is rough when its typical residual is above this share of its size.
constexpr double least_roughness = 0.01;

/// The median of the magnitudes: a few changed values in a drawing that was solved do not show in it.
double typical_residual(cluster_stepper &stepper) {
    stepper.merit();
    std::vector<double> magnitudes(stepper.residuals.begin(),
                                   stepper.residuals.begin() + stepper.cluster.rows);
    for (double &magnitude : magnitudes)
        magnitude = std::isfinite(magnitude) ? std::abs(magnitude) : 0.0;
    const auto middle = magnitudes.begin() + std::ssize(magnitudes) / 2;
    std::nth_element(magnitudes.begin(), middle, magnitudes.end());
    return *middle;
}

class solution_search {
public:
    solution_search(cluster_stepper &cluster_steps, newton_options settings)
        : stepper(cluster_steps), cluster(stepper.cluster), options(settings) {
        start.save(cluster);
    }

    iteration_result run() {
        // A drag has its own ways to keep to a branch, and no time for a long search.
        const graph_contents *graph = cluster.origin->top_owner();
        const bool is_over = graph && graph->is_dragging() ? newton() || descend()
                                                           : newton_if_near() || descend() || newton() ||
                                                                 descend_from_scattered_starts();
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

    /// A drawing that holds most of its dimensions says which solution is meant, and no other will do. A
    /// rough one says so only as far as it is right, and may lie in a hollow of the merit that holds no
    /// solution.
    bool descend_from_scattered_starts() {
        const double roughness = typical_residual(stepper);
        if (cluster.members.size() == 1 || roughness <= least_roughness * cluster.scale)
            return false;
        for (int tries = 0; tries < most_scattered_starts; ++tries) {
            scatter(scatter_reach * roughness);
            if (descend())
                return true;
        }
        return false;
    }

    void scatter(double reach) {
        stepper.fill_jacobian();
        for (int column = 0; column < cluster.unknowns; ++column) {
            const double share = 2.0 * static_cast<double>(random()) / std::minstd_rand::max() - 1.0;
            stepper.step[column] = share * std::min(reach, stepper.step_bounds[column]);
        }
        if (stepper.step_check())
            stepper.apply_step();
    }

    cluster_stepper &stepper;
    numeric_cluster &cluster;
    const newton_options options;
    start_values start;
    iteration_result result = iteration_result::failed;
    std::minstd_rand random;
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
