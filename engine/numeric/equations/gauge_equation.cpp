/*
 * Asks each step to leave a signed sum of two unknowns unchanged, by unit derivatives against a
 * zero residual.
 */
#include "engine/numeric/equations/gauge_equation.h"

#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_matrix.h"

#include <cmath>

namespace sketch_solver {

void gauge_equation::add_residuals(dense_vector &residuals) { residuals[first_row] = 0.0; }

void gauge_equation::add_derivatives(sparse_matrix &jacobian, dense_vector & /*step_bounds*/) {
    // Rates of 3 and -0.5 give entries of 1 and -1.
    for (const unknown_rate &each : {held.first, held.second})
        if (each.rate != 0.0)
            jacobian(first_row, each.column) += std::copysign(1.0, each.rate);
}

} // namespace sketch_solver
