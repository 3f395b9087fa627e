#include "engine/numeric/iteration/newton_driver.h"

#include "engine/base/abort_check.h"
#include "engine/numeric/iteration/cluster_stepper.h"

#include <cmath>

namespace sketch_solver {
namespace {

constexpr int most_iterations = 40;
constexpr int most_iterations_with_inequalities = 80;
constexpr int most_least_squares_tries = 7;

// Far from the solution a step may have to be cut down a long way. Later on, that need means that there
// is no solution nearby.
constexpr int early_iterations = 5;
constexpr int early_halvings = 40;
constexpr int late_halvings = 5;

/// Near a solution, even a double one, a whole step leaves far less of the merit than this.
constexpr double fast_contraction = 0.125;

/// The last step to a simple solution leaves far less than this, or else is as short as the rounding, here in
/// tolerances. One to a double solution leaves a sixteenth.
constexpr double creeping_contraction = 0.01;
constexpr double rounding_step = 1e4;

/// Enough to leave a singular place that active inequalities have led to.
constexpr double strong_perturbation = 10.0;

} // namespace

newton_driver::newton_driver(cluster_stepper &cluster_steps, newton_options settings)
    : stepper(cluster_steps), cluster(stepper.cluster), inequalities(stepper), options(settings) {}

iteration_result newton_driver::run() {
    inequalities.update_active_set(true);
    if (const verdict result = check_start())
        return *result;

    stepper.begin_iteration();
    const int limit = cluster.inequalities.empty() ? most_iterations : most_iterations_with_inequalities;
    for (; iteration < limit && !check_abort(); ++iteration)
        if (const verdict result = iterate_once())
            return *result;
    return final_test();
}

newton_driver::verdict newton_driver::check_start() {
    if (cluster.rows == 0)
        return iteration_result::converged;
    if (!inequalities.any_active()) {
        if (cluster.rows <= cluster.unknowns)
            return std::nullopt;
        // Labels may already have given what the surplus rows ask for.
        stepper.begin_iteration();
        return stepper.converged(accuracy::rounding) ? iteration_result::converged : iteration_result::failed;
    }

    const prepass_result result = inequalities.prepass();
    if (result == prepass_result::failed)
        return iteration_result::failed;
    if (result == prepass_result::undecided && options.allow_partial)
        return give_up_over_defined();
    return std::nullopt;
}

newton_driver::verdict newton_driver::iterate_once() {
    switch (inequalities.update_active_set(false)) {
    case active_set_change::none:
        break;
    case active_set_change::changed:
        stepper.merit();
        break;
    case active_set_change::too_many_rows:
        return give_up_over_defined();
    case active_set_change::oscillating:
        return settle_oscillation();
    }

    // A solution found by least squares, or crept up to, lies at a singular place, where small residuals do
    // not make an exact position.
    if (stepper.converged(accuracy::rounding))
        return last_step_was_least_squares || last_step_crept ? iteration_result::within_resolution
                                                              : iteration_result::converged;
    last_step_was_least_squares = false;

    stepper.linearise();
    return stepper.find_newton_step() ? take_step() : recover_from_singular_system();
}

newton_driver::verdict newton_driver::settle_oscillation() {
    stepper.merit();
    if (stepper.converged(accuracy::resolution))
        return iteration_result::within_resolution;
    if (inequalities.activate_oscillating(options.allow_partial))
        return options.allow_partial ? iteration_result::rank_deficient : iteration_result::failed;
    stepper.merit();
    return std::nullopt;
}

newton_driver::verdict newton_driver::recover_from_singular_system() {
    if (!cluster.inequalities.empty()) {
        if (!perturbed) {
            perturbed = true;
            stepper.perturb(strong_perturbation);
            stepper.merit();
            return std::nullopt;
        }
        if (inequalities.rank_deficient(options.allow_partial)) {
            cluster.moved = true;
            return iteration_result::rank_deficient;
        }
    }
    if (stepper.converged(accuracy::resolution))
        return iteration_result::within_resolution;

    if (options.last_stage && least_squares_tries < most_least_squares_tries) {
        ++least_squares_tries;
        last_step_was_least_squares = stepper.find_least_squares_step();
        if (last_step_was_least_squares)
            return take_step();
    }
    if (!fallback_used) {
        fallback_used = true;
        if (stepper.try_fallbacks())
            return std::nullopt;
    }
    return iteration_result::failed;
}

newton_driver::verdict newton_driver::take_step() {
    const double before = stepper.last_merit;
    const step_outcome outcome = stepper.take_step({}, [this](double merit) {
        return options.only_if_near
                   ? closes_in_fast(merit)
                   : stepper.backtrack(merit, iteration < early_iterations ? early_halvings : late_halvings);
    });
    last_step_crept = stepper.last_merit > creeping_contraction * before &&
                      stepper.step.squared_norm() > std::pow(rounding_step * stepper.linear_tolerance, 2);
    if (outcome != step_outcome::refused)
        return std::nullopt;
    return options.only_if_near ? iteration_result::failed : final_test();
}

/// Takes the whole step. A long slender cluster swings out on its first
/// step and back on its second, which gains nothing; so that one only must not lose what the first has
/// gained.
bool newton_driver::closes_in_fast(double before) {
    stepper.apply_step();
    return stepper.merit() <= (iteration == 1 ? before / fast_contraction : before * fast_contraction);
}

iteration_result newton_driver::give_up_over_defined() {
    cluster.moved = true;
    // Bounds that cross each other fail with independent rows.
    return options.allow_partial && inequalities.rank_deficient(true) ? iteration_result::rank_deficient
                                                                      : iteration_result::failed;
}

/// The iteration has stopped short of the rounding level; the place may still be good enough.
iteration_result newton_driver::final_test() {
    const active_set_change change = inequalities.update_active_set(false);
    if (change == active_set_change::too_many_rows)
        return iteration_result::failed;
    if (change != active_set_change::none)
        stepper.merit();
    return stepper.converged(accuracy::resolution) ? iteration_result::within_resolution
                                                   : iteration_result::failed;
}

} // namespace sketch_solver
