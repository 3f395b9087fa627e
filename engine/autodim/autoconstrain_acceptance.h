#pragma once

#include "engine/autodim/constraint_candidates.h"

namespace sketch_solver {

/// Tries the candidates all at once, and those that fail so one by one. What holds is offered to the
/// application, singly or, where the type allows, as classes. The session must be solved; afterwards no node
/// is on trial. False after an abort.
bool accept_constraint_candidates(proposal_session &session, dimension_type_code type,
                                  const constraint_candidates &found);

} // namespace sketch_solver
