/*
 * Writes one linear row that holds a foot at a fixed parameter. The foot belongs to the equation
 * of the linked dimension, so link_partners must have found it before the row is written.
 */
#include "engine/numeric/curves/parameter_link_equations.h"

#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/cluster_records.h"
#include "engine/numeric/curves/curve_parameter.h"

#include <cmath>

namespace sketch_solver {

bool parameter_link_equation_plain::link_partners() {
    const constraint_record *record = connection.parameter_nodes[0]->dimension.cluster_record();
    foot =
        record && record->equation ? record->equation->find_parameter(*connection.first_end_node()) : nullptr;
    return foot && foot->column >= 0;
}

void parameter_link_equation_plain::write_row(int, const row_request &request) const {
    double miss = foot->value - connection.parameter_nodes[0]->parameter();
    // A closed curve takes the shorter way round: with period 10, a foot at 9.5 and a target of
    // 0.5 miss by -1, not 9.
    if (!foot->geometry().is_bounded())
        miss = std::remainder(miss, foot->geometry().period());
    request.set_residual(miss * foot->scale());
    request.add_slope(foot->column, 1.0);
}

} // namespace sketch_solver
