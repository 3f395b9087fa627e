#include "engine/numeric/iteration/damped_descent.h"

#include "engine/base/abort_check.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/start_values.h"

#include <algorithm>

namespace sketch_solver {
namespace {

constexpr int most_tries = 100;
/// The damping compares with the length of a row's gradient, which is about 1.
constexpr double first_damping = 1.0;
constexpr double least_damping = 1e-6;
constexpr double damping_factor = 2.0;
/// A step that keeps more of the merit than this has come to the bottom of a valley without a solution.
constexpr double stagnation = 0.9995;

} // namespace

bool descend_to_solution(cluster_stepper &stepper) {
    numeric_cluster &cluster = stepper.cluster;
    start_values last_place;
    double damping = first_damping;
    double merit = stepper.merit();
    bool has_overshot = false;
    for (int tries = 0; tries < most_tries && !check_abort(); ++tries) {
        if (stepper.converged(accuracy::resolution))
            return true;
        stepper.fill_jacobian();
        if (!stepper.find_damped_step(damping))
            return false;
        stepper.bound_step();
        if (!stepper.step_check())
            return false;

        last_place.save(cluster);
        stepper.apply_step();
        const double reached = stepper.merit();
        if (reached < merit) {
            // Until a step has been too long, the damping alone may be why they gain so little.
            if (has_overshot && reached > stagnation * merit)
                return false;
            merit = reached;
            damping = std::max(damping / damping_factor, least_damping);
        } else {
            last_place.restore(cluster);
            stepper.merit();
            damping *= damping_factor;
            has_overshot = true;
        }
    }
    return false;
}

} // namespace sketch_solver
