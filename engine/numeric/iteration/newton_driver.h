#pragma once

#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/active_set.h"

#include <optional>

namespace sketch_solver {

class cluster_stepper;

struct newton_options {
    /// Dependent rows are marked over-defined instead of just failing.
    bool allow_partial = false;
    /// No other set of equations will be tried, so a singular system is worth least-squares steps.
    bool last_stage = true;
    /// Gives up as soon as whole steps do not close in fast. Up to then the iteration is sure to be on its
    /// way to the solution next to the start.
    bool only_if_near = false;
};

/// The damped Newton iteration on one set of equations. Where these leave freedoms it takes the shortest
/// steps, so that the solution stays near the start.
class newton_driver {
public:
    newton_driver(cluster_stepper &cluster_steps, newton_options settings);

    /// Runs once. Leaves the members where the iteration ended: the caller commits or abandons that.
    iteration_result run();

private:
    /// What a part of the iteration answers: a result when it is over, nothing to go on.
    using verdict = std::optional<iteration_result>;

    verdict check_start();
    verdict iterate_once();
    verdict settle_oscillation();
    verdict recover_from_singular_system();
    verdict take_step();
    bool closes_in_fast(double before);
    iteration_result give_up_over_defined();
    iteration_result final_test();

    cluster_stepper &stepper;
    numeric_cluster &cluster;
    active_set inequalities;
    newton_options options;

    int iteration = 0;
    int least_squares_tries = 0;
    bool last_step_was_least_squares = false;
    bool last_step_crept = false;
    bool perturbed = false;
    bool fallback_used = false;
};

} // namespace sketch_solver
