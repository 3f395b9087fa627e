#include "engine/numeric/iteration/free_motion.h"

#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/start_values.h"

#include <cmath>

namespace sketch_solver {
namespace {

/// Along a freedom the way back to the solutions is far shorter than the way gone. From a double root it
/// leads back to the start.
bool settle_nearby(cluster_stepper &stepper, double way_gone) {
    constexpr int most_steps = 4;
    constexpr double longest_share = 0.2;
    for (int steps = 0; steps < most_steps && !stepper.converged(accuracy::rounding); ++steps) {
        stepper.linearise();
        if (!stepper.find_newton_step() ||
            std::sqrt(stepper.step.squared_norm()) > longest_share * way_gone ||
            stepper.take_whole_step({.holds_radii = false}) != step_outcome::taken)
            return false;
    }
    return stepper.converged(accuracy::rounding);
}

} // namespace

void move_along_freedoms(cluster_stepper &stepper) {
    numeric_cluster &cluster = stepper.cluster;
    if (cluster.rows >= cluster.unknowns || !cluster.inequalities.empty())
        return;
    start_values solution;
    solution.save(cluster);
    stepper.linearise();
    if (!stepper.find_free_step())
        return;
    // The other solve starts from the drawing, and could end just where a way back to it leads.
    if (stepper.leads_towards_drawing())
        stepper.step.scale(-1.0);
    // Where a freedom bends sharply, it can only be followed a little way.
    const dense_vector whole_step = stepper.step;
    for (const double share : {1.0, 0.1}) {
        stepper.step = whole_step.scaled(share);
        const double way = std::sqrt(stepper.step.squared_norm());
        if (stepper.take_whole_step({.holds_radii = false}) == step_outcome::taken &&
            settle_nearby(stepper, way))
            return;
        solution.restore(cluster);
        stepper.begin_iteration();
    }
}

} // namespace sketch_solver
