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
    bool has_overshot = false;
    stepper.begin_iteration();
    for (int tries = 0; tries < most_tries && !check_abort(); ++tries) {
        if (stepper.converged(accuracy::resolution))
            return true;
        stepper.linearise();
        if (!stepper.find_damped_step(damping))
            return false;

        bool stagnates = false;
        const step_outcome outcome = stepper.take_step({.holds_radii = false}, [&](double merit) {
            last_place.save(cluster);
            stepper.apply_step();
            // Until a step has been too long, the damping alone may be why they gain so little.
            stagnates = stepper.merit() > stagnation * merit && has_overshot;
            return stepper.last_merit < merit;
        });
        if (outcome == step_outcome::refused) {
            last_place.restore(cluster);
            stepper.merit();
            damping *= damping_factor;
            has_overshot = true;
        } else if (outcome == step_outcome::blocked || stagnates) {
            return false;
        } else {
            damping = std::max(damping / damping_factor, least_damping);
        }
    }
    return false;
}

} // namespace sketch_solver
