#include "engine/numeric/iteration/drag_driver.h"

#include "engine/base/abort_check.h"
#include "engine/base/current.h"
#include "engine/base/resolution_context.h"
#include "engine/numeric/curves/dependence_equation.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/iteration_storage.h"
#include "engine/numeric/iteration/newton_driver.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace sketch_solver {
namespace {

// A far target takes many steps, which only a small cluster can afford in one call.
constexpr int most_steps = 60;
constexpr int most_steps_if_small = 300;
constexpr int most_unknowns_if_small = 40;
constexpr int most_corrections = 8;

/// Multipliers settle within a few steps or, where a contact point makes rows depend on each other, never.
constexpr int most_unsettled = 8;

/// The last steps close in on the best place fast. But in a large sketch with loose parts they may creep on
/// for ever along these, while the targets are out of reach. The next call goes on from there.
constexpr int least_unknowns_to_stop = 500;
constexpr double most_left_by_creeping = 0.99;
constexpr int most_creeping_steps = 5;

// The damping compares with the curvature 2 of the objective. It never vanishes: it is what keeps the
// freedoms that the drag does not need where they are.
constexpr double least_damping = 1e-6;
constexpr double first_damping = 0.1;
constexpr double most_damping = 1.0 / epsilon;
constexpr double damping_factor = 4.0;

/// Branches that come nearer than this fraction of the cluster's size count as crossing each other, as those
/// of a parallelogram do, and a step this short may pass straight through.
constexpr double crossing_fraction = 1e-3;

} // namespace

drag_driver::drag_driver(cluster_stepper &cluster_steps)
    : stepper(cluster_steps), cluster(stepper.cluster), unknowns(cluster.unknowns), rows(cluster.rows),
      start_jacobian(cluster.storage().start_jacobian), multipliers(rows),
      bordered(cluster.storage().bordered), right_hand_side(unknowns + rows), solution(unknowns + rows),
      solver(cluster.storage().bordered_solver), damping(least_damping) {}

iteration_result drag_driver::run(int steps_allowed) {
    if (!reach_valid_start())
        return iteration_result::failed;

    // A foot that the last call has left at the end of its curve may be drawn away from there.
    stepper.try_fallbacks();
    linearise();
    const int step_limit =
        std::min(steps_allowed, unknowns <= most_unknowns_if_small ? most_steps_if_small : most_steps);
    int steps = 0;
    int steps_at_release = -1;
    int unsettled = 0;
    int creeping_steps = 0;
    while (damping < most_damping) {
        if (steps == step_limit || check_abort() || !find_step())
            return iteration_result::failed;
        const bool stationary = step_length() <= linear_resolution();
        unsettled = stationary && !has_settled_multipliers() ? unsettled + 1 : 0;
        if (unsettled > 0 && unsettled <= most_unsettled) {
            std::copy_n(solution.begin() + unknowns, rows, multipliers.begin());
            ++steps;
            continue;
        }
        const double before = objective_value();
        const bool taken = curvature_along(solution) > 0.0 && try_step();
        if (stationary && leave_dead_centre())
            continue;
        if (stationary) {
            // A radius that was in the way at first may want to grow now that the rest has moved.
            if (std::exchange(steps_at_release, steps) == steps ||
                !stepper.release_radii(component_fix::at_lower_bound))
                break;
            linearise();
            continue;
        }
        if (taken) {
            ++steps;
            linearise();
            creeping_steps = objective_value() > most_left_by_creeping * before ? creeping_steps + 1 : 0;
            if (creeping_steps > most_creeping_steps && unknowns >= least_unknowns_to_stop)
                break;
        } else {
            raise_damping();
        }
    }
    if (stepper.converged(accuracy::rounding))
        return iteration_result::converged;
    // The pull leads beside a double root as far as the resolution allows, which is far enough to be seen.
    refine_singular_solution(stepper);
    return iteration_result::within_resolution;
}

/// The equations hold at the start unless the same drag has moved geometry that the cluster refers to.
bool drag_driver::reach_valid_start() {
    start.save(cluster);
    if (has_converged(newton_driver(stepper, {}).run()))
        return true;
    start.restore(cluster);
    stepper.perturb(1.0);
    return has_converged(newton_driver(stepper, {}).run());
}

void drag_driver::linearise() {
    stepper.merit();
    stepper.linearise();
    start.save(cluster);
    start_jacobian = stepper.jacobian;

    gradient.reshape(1, unknowns);
    for (equation *pull : cluster.objective.members<equation>()) {
        pull->first_row = 0;
        pull->add_derivatives(gradient, stepper.step_bounds);
    }
    if (cluster.dependences)
        cluster.dependences->add_derivatives(cluster.objective, gradient);
}

void drag_driver::fill_bordered_system() {
    const scoped_value for_a_step(cluster.stepping, true);
    bordered.reshape(unknowns + rows, unknowns + rows);
    for (equation *pull : cluster.objective.members<equation>())
        pull->add_second_derivatives(bordered, stepper.step_bounds, 0, 1.0);
    // Without the curvature of the rows the steps overshoot as soon as the target is out of reach.
    for (equation *member : cluster.equations.members<equation>())
        for (int row = 0; member->has_rows() && row < member->row_count; ++row)
            member->add_second_derivatives(bordered, stepper.step_bounds, row,
                                           -multipliers[member->first_row + row]);
    bordered.merge_repeated();

    for (int column = 0; column < unknowns; ++column)
        bordered(column, column) += damping * stepper.weight_of(column);
    right_hand_side.zero();
    for (const auto [column, slope] : gradient.row(0))
        right_hand_side[column] = slope;
    for (int row = 0; row < rows; ++row) {
        for (const auto [column, slope] : start_jacobian.row(row)) {
            bordered.append(unknowns + row, column, -slope);
            bordered.append(column, unknowns + row, -slope);
        }
        right_hand_side[unknowns + row] = -stepper.residuals[row];
    }
}

bool drag_driver::find_step() {
    fill_bordered_system();
    if (solver.solve_linear_system(bordered, right_hand_side, solution))
        return true;
    // Rows that depend on each other leave their multipliers open. The smallest will do.
    constexpr double damping_of_multipliers = 1e-10;
    for (int row = 0; row < rows; ++row)
        bordered.append(unknowns + row, unknowns + row, -damping_of_multipliers);
    return solver.solve_linear_system(bordered, right_hand_side, solution);
}

double drag_driver::step_length() const {
    double longest = 0.0;
    for (int column = 0; column < unknowns; ++column)
        longest = std::max(longest, std::abs(solution[column]));
    return longest;
}

/// Near a place where branches cross, the multipliers are so large that the rows look far too curved, and the
/// next step comes to nothing wherever the target is. Rows are curved by about one over the cluster's size.
bool drag_driver::has_settled_multipliers() const {
    double change = 0.0;
    for (int row = 0; row < rows; ++row)
        change = std::max(change, std::abs(solution[unknowns + row] - multipliers[row]));
    return change <= cluster.scale;
}

/// d . (H + damping) d. Where it is not positive the step d leads towards a farthest place, not a nearest.
double drag_driver::curvature_along(const dense_vector &way) const {
    double curvature = 0.0;
    for (int row = 0; row < unknowns; ++row)
        for (const auto [column, value] : bordered.row(row))
            if (column < unknowns)
                curvature += way[row] * value * way[column];
    return curvature;
}

/// No first step leads out of a place where the target is farthest: a linkage that is stretched out stays so,
/// however its end is pushed. Answers whether there was a way aside that leads nearer.
bool drag_driver::leave_dead_centre() {
    const double before = objective_value();
    if (rows >= unknowns || before <= linear_resolution() * linear_resolution())
        return false;
    linearise();
    bool leads_nearer = false;
    if (stepper.find_free_step(true) && curvature_along(stepper.step) < 0.0) {
        stepper.apply_step();
        leads_nearer = return_to_equations() && objective_value() + objective_noise() < before;
        if (!leads_nearer)
            start.restore(cluster);
    }
    linearise();
    return leads_nearer;
}

/// Takes as much of the step as its bounds allow; when that does not pay, goes back and answers false.
bool drag_driver::try_step() {
    const double before = objective_value();
    std::copy_n(solution.begin(), unknowns, stepper.step.begin());
    const double squared_length = stepper.step.squared_norm();
    double fraction = 0.0;
    double gain = 0.0;
    const step_outcome outcome = stepper.take_step({}, [&](double) {
        fraction = std::sqrt(stepper.step.squared_norm() / squared_length);
        const bool is_short = fraction * step_length() < crossing_fraction * cluster.scale;
        stepper.apply_step();
        const bool valid = return_to_equations() && (is_short || stepper.is_on_branch_of(start_jacobian));
        gain = before - objective_value() + objective_noise();
        return valid && gain >= 0.0;
    });
    if (outcome != step_outcome::taken) {
        // What was in the way at its bound is held now, and the drag goes on without it.
        if (outcome == step_outcome::refused)
            start.restore(cluster);
        linearise();
        return false;
    }

    const double curvature = curvature_along(solution);
    double weighted_length = 0.0;
    for (int column = 0; column < unknowns; ++column)
        weighted_length += stepper.weight_of(column) * solution[column] * solution[column];
    const double expected_gain =
        fraction * curvature - 0.5 * fraction * fraction * (curvature - damping * weighted_length);
    if (gain > 0.5 * expected_gain)
        damping = std::max(damping / damping_factor, least_damping);
    else if (gain < 0.25 * expected_gain)
        raise_damping();
    for (int row = 0; row < rows; ++row)
        multipliers[row] += fraction * (solution[unknowns + row] - multipliers[row]);
    return true;
}

/// Plain Newton steps, which must close in fast: otherwise the step has left the reach of its branch.
bool drag_driver::return_to_equations() {
    constexpr double contraction = 0.25;
    const auto closes_in = [this](double merit) {
        stepper.apply_step();
        return stepper.merit() <= contraction * merit;
    };
    stepper.merit();
    for (int correction = 0; correction < most_corrections; ++correction) {
        if (stepper.converged(accuracy::rounding))
            return true;
        stepper.linearise();
        if (!(stepper.find_newton_step() || stepper.find_least_squares_step()) ||
            stepper.take_step({.bounded = false, .holds_radii = false}, closes_in) == step_outcome::refused)
            break;
    }
    return stepper.converged(accuracy::resolution);
}

double drag_driver::objective_value() const {
    double sum = 0.0;
    for (equation *pull : cluster.objective.members<equation>())
        sum += pull->measure();
    return sum;
}

/// By how much rounding alone can change the objective. The last steps gain less than that.
double drag_driver::objective_noise() const {
    double sensitivity = 0.0;
    for (const sparse_matrix::element &slope : gradient.row(0))
        sensitivity += std::abs(slope.value);
    for (const double multiplier : multipliers)
        sensitivity += std::abs(multiplier);
    return sensitivity * stepper.linear_tolerance + epsilon * objective_value();
}

void drag_driver::raise_damping() {
    damping = damping > least_damping ? damping_factor * damping : first_damping;
}

} // namespace sketch_solver
