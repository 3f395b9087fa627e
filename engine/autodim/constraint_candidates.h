#pragma once

#include "engine/autodim/autoconstrain.h"
#include "engine/autodim/proposal_session.h"

namespace sketch_solver {

/// What one pass of automatic constraining has found.
struct constraint_candidates {
    std::vector<candidate> entries;
    /// These lead the classes that they are in, the first most of all.
    std::vector<g_node *> class_leaders;
};

/// The session must be solved. Geometries that are known to be alike are represented by one of them.
constraint_candidates find_constraint_candidates(const proposal_session &session,
                                                 const autoconstrain_request &request,
                                                 dimension_type_code type);

/// Whether the solved sketch does not rule the constraint out.
bool is_possible_constraint(const proposal_session &session, const candidate &entry);

/// Higher for the earlier of `order`; 0 for a geometry that is not in it.
int candidate_priority(const g_node *geometry, std::span<g_node *const> order);

} // namespace sketch_solver
