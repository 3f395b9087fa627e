/*
 * Solves a relation in place of an angle, remembering the angle's value at construction so that
 * the plan lapses when the value moves by the angular resolution or more.
 */
#include "engine/graph/replacement_angle_d_node.h"

#include "engine/base/resolution_context.h"
#include "engine/nodes/g_node/g_node.h"

#include <cmath>

namespace sketch_solver {

replacement_angle_d_node::replacement_angle_d_node(d_node &replaced, dimension_type_code relation,
                                                   node_list &owner)
    : d_node(*replaced.first_end_node(), *replaced.second_end_node(), &owner, relation), replaced_(replaced),
      angle_(replaced.value()) {
    begin_evaluation();
    first_end_node()->carry_labels(*second_end_node(), relation);
    // Pruned before `replaced_by` is set, after this node has begun its own evaluation.
    replaced.prune();
    replaced.replaced_by = this;
}

d_status_code replacement_angle_d_node::merge_d_status(d_status_code status) {
    // The replaced angle receives this node's own state, not the incoming `status`.
    replaced_.merge_d_status(d_status_of(state));
    return d_node::merge_d_status(status);
}

bool replacement_angle_d_node::premise_holds() const {
    return std::abs(replaced_.value() - angle_) < angular_resolution() && d_node::premise_holds();
}

} // namespace sketch_solver
