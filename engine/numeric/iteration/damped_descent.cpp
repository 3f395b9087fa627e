#include "engine/numeric/iteration/damped_descent.h"

#include "engine/base/abort_check.h"
#include "engine/base/resolution_context.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/start_values.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace sketch_solver {
namespace {

constexpr int most_tries = 100;
/// The damping compares with the length of a row's gradient, which is about 1.
constexpr double first_damping = 1.0;
constexpr double least_damping = 1e-6;
constexpr double damping_factor = 2.0;
/// A step that keeps more of the merit than this has come to the bottom of a valley without a solution.
constexpr double stagnation = 0.9995;
/// From a solution, the way is at most this many times as long as the change. Near a dead centre a valley of
/// the merit leads on and on, to a figure that has nothing to do with the drawing.
constexpr double longest_way_per_change = 10.0;

/// A drawing that was solved and has had a value changed still holds most of its equations.
bool starts_from_a_solution(const cluster_stepper &stepper) {
    const auto first = stepper.residuals.begin();
    const auto holding = std::count_if(first, first + stepper.cluster.rows, [](double residual) {
        return std::abs(residual) < linear_resolution();
    });
    return 2 * holding > stepper.cluster.rows;
}

/// Newton's steps go half the way to a double root, which leaves a quarter of each residual.
bool leads_halfway_to_double_root(double merit_left) { return std::abs(16.0 * merit_left - 1.0) < 0.1; }

double longest_shift(const cluster_stepper &stepper) {
    double longest = 0.0;
    for (int column = 0; column < stepper.cluster.unknowns; ++column)
        longest = std::max(longest, std::abs(stepper.step[column]));
    return longest;
}

} // namespace

bool descend_to_solution(cluster_stepper &stepper) {
    numeric_cluster &cluster = stepper.cluster;
    start_values last_place;
    double damping = first_damping;
    bool has_overshot = false;
    stepper.begin_iteration();
    const bool keeps_branch = starts_from_a_solution(stepper);
    double way_left = longest_way_per_change * std::sqrt(stepper.last_merit);
    sparse_matrix last_jacobian;
    bool is_linearised = false;
    for (int tries = 0; tries < most_tries && !check_abort(); ++tries) {
        if (stepper.converged(accuracy::resolution))
            return true;
        if (!is_linearised)
            stepper.linearise();
        if (!stepper.find_damped_step(damping))
            return false;

        bool stagnates = false;
        const step_outcome outcome = stepper.take_step({.holds_radii = false}, [&](double merit) {
            last_place.save(cluster);
            if (keeps_branch)
                last_jacobian = stepper.jacobian;
            stepper.apply_step();
            // Until a step has been too long, the damping alone may be why they gain so little.
            stagnates = stepper.merit() > stagnation * merit && has_overshot;
            return stepper.last_merit < merit && (!keeps_branch || stepper.is_on_branch_of(last_jacobian));
        });
        if (outcome == step_outcome::refused) {
            last_place.restore(cluster);
            stepper.merit();
            damping *= damping_factor;
            has_overshot = true;
            // Derivatives are dear where a curve has to be regenerated for each.
            is_linearised = !keeps_branch;
        } else if (outcome == step_outcome::blocked || stagnates) {
            return false;
        } else {
            is_linearised = false;
            damping = std::max(damping / damping_factor, least_damping);
            way_left -= longest_shift(stepper);
            if (keeps_branch && way_left < 0.0)
                return false;
        }
    }
    return false;
}

// Nearly dependent rows make Newton's steps run wild. A damping that falls with the residuals tames them and
// still closes in fast.
bool settle_dependent_rows(cluster_stepper &stepper) {
    constexpr int most_steps = 40;
    constexpr double most_merit_left = 0.05;
    const numeric_cluster &cluster = stepper.cluster;
    stepper.begin_iteration();
    double merit_before = std::numeric_limits<double>::infinity();
    for (int steps = 0; steps < most_steps && !check_abort(); ++steps) {
        if (stepper.converged(accuracy::rounding))
            return true;
        // So near, only a double root is not closed in on by squares.
        if (stepper.last_merit > most_merit_left * std::exchange(merit_before, stepper.last_merit) &&
            stepper.converged(accuracy::resolution))
            return false;
        const double typical_residual = std::sqrt(stepper.last_merit / cluster.rows);
        stepper.linearise();
        if (!stepper.find_damped_step(std::max(typical_residual / cluster.scale, least_damping)) ||
            stepper.take_whole_step({.holds_radii = false}) != step_outcome::taken)
            return false;
    }
    return false;
}

void refine_singular_solution(cluster_stepper &stepper) {
    constexpr int most_steps = 20;
    // The rows vanish with the distance that is left. A larger damping would stop there, and with a smaller
    // one the system is singular.
    constexpr double damping = 1e-7;
    const double best_merit = std::pow(stepper.linear_tolerance, 2);
    start_values solution;
    solution.save(stepper.cluster);
    bool holds = true;
    double merit_before = std::numeric_limits<double>::infinity();
    for (int steps = 0; steps < most_steps && stepper.last_merit > best_merit; ++steps) {
        stepper.linearise();
        if (!stepper.find_damped_step(damping))
            break;
        if (leads_halfway_to_double_root(stepper.last_merit /
                                         std::exchange(merit_before, stepper.last_merit)))
            stepper.step.scale(2.0);
        const step_outcome outcome = stepper.take_step({.holds_radii = false}, [&](double merit) {
            stepper.apply_step();
            return stepper.merit() < merit;
        });
        // The first step may gather what was spread over many rows in the one with the double root, which
        // then exceeds the resolution until the next steps.
        holds = outcome == step_outcome::taken && stepper.converged(accuracy::resolution);
        if (holds)
            solution.save(stepper.cluster);
        if (outcome != step_outcome::taken)
            break;
    }
    if (!holds) {
        solution.restore(stepper.cluster);
        stepper.merit();
    }
}

} // namespace sketch_solver
