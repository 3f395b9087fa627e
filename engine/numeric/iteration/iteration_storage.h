#pragma once

#include "engine/numeric/linear/linear_solvers.h"

namespace sketch_solver {

/// The matrices of the iterations on one cluster. Nothing in them has a meaning from one iteration to the
/// next, but memory that has been touched, and pivots that have been chosen, make the next several times
/// faster.
struct iteration_storage {
    sparse_matrix jacobian;
    linear_solver newton_solver;

    // Of a drag
    sparse_matrix start_jacobian;
    sparse_matrix bordered;
    linear_solver bordered_solver;

    /// Before another cluster takes the storage over, so that its solution does not depend on this one's.
    void forget_pivots() {
        newton_solver.forget_pivots();
        bordered_solver.forget_pivots();
    }
};

} // namespace sketch_solver
