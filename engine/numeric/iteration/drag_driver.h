#pragma once

#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/start_values.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/linear_solvers.h"

#include <limits>

namespace sketch_solver {

class cluster_stepper;

/// Solves a cluster that is being pulled: makes the objective f, the squared distance between what is dragged
/// and its target, as small as the equations r = 0 allow.
///
/// Each step d solves the bordered system of the Lagrangian f - lambda . r,
///
///     | H + damping   -J^T |  | d      |     | -grad f |
///     | -J             0   |  | lambda |  =  |  r      |
///
/// with H its curvature, and is followed by Newton steps back onto the equations. So the cluster moves as a
/// mechanism does, from one valid place to the next. A step is taken back, and the damping raised, unless it
/// ends nearer to the target and on the same branch of the solutions.
class drag_driver {
public:
    explicit drag_driver(cluster_stepper &cluster_steps);

    /// Runs once. Leaves the members where the iteration ended: the caller commits or abandons that.
    iteration_result run(int steps_allowed = std::numeric_limits<int>::max());

private:
    bool reach_valid_start();
    void linearise();
    void fill_bordered_system();
    bool find_step();
    double step_length() const;
    bool has_settled_multipliers() const;
    double curvature_along(const dense_vector &way) const;
    bool leave_dead_centre();
    bool try_step();
    bool return_to_equations();
    double objective_value() const;
    double objective_noise() const;
    void raise_damping();

    cluster_stepper &stepper;
    numeric_cluster &cluster;
    const int unknowns;
    const int rows;

    // At the valid place from which the next step starts
    start_values start;
    sparse_matrix &start_jacobian;
    sparse_matrix gradient; ///< of the objective, in one row
    dense_vector multipliers;

    sparse_matrix &bordered;
    dense_vector right_hand_side;
    dense_vector solution; ///< the step, then the multipliers at its end

    linear_solver &solver;
    double damping;
};

} // namespace sketch_solver
