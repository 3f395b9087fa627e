/*
 * Links an equation with the record of its constraint and keeps the two in step when the
 * constraint is dropped or restored.
 */
#include "engine/numeric/equations/equation.h"

#include "engine/graph/connector.h"
#include "engine/numeric/cluster/cluster_records.h"

namespace sketch_solver {

equation::equation(int row, equation_list &list, int rows)
    : node(&list), cluster(list.cluster), first_row(row), row_count(rows) {}

bool equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                            double /*angular_tolerance*/) const {
    return rows_within(residuals, linear_tolerance);
}

void equation::register_for(connector &constraint) {
    if (constraint_record *record = constraint.cluster_record())
        record->equation = this;
}

void equation::drop_constraint(connector &constraint, bool redundant) {
    if (constraint_record *record = constraint.cluster_record())
        record->state = redundant ? constraint_state::redundant : constraint_state::in_force;
    // Restoring does not give the rows back: `has_rows` answers false in both cases until
    // `first_row` is numbered again.
    first_row = redundant ? ROWS_DROPPED : ROWS_NONE;
}

} // namespace sketch_solver
