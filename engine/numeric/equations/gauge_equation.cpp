#include "engine/numeric/equations/gauge_equation.h"

#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_matrix.h"

namespace sketch_solver {

void gauge_equation::add_residuals(dense_vector &residuals) { residuals[first_row] = 0.0; }

void gauge_equation::add_derivatives(sparse_matrix &jacobian, dense_vector & /*step_bounds*/) {
    for (const std::size_t i : {0, 1})
        jacobian(first_row, held.columns[i]) += held.weights[i];
}

} // namespace sketch_solver
