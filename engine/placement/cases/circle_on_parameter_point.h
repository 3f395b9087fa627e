#pragma once

#include "engine/placement/cases/pair_move.h"
#include "engine/placement/cases/placement_request.h"

// A circle with a free radius whose rim meets a curve at a given parameter. Its centre lies on the curve's
// normal there, at the place that a second connection, on the centre, chooses.

namespace sketch_solver {

/// `rim` has the dimension's own value. A failure leaves `motion` alone.
placement_level place_two_known_parameter_point(const pair_move &rim, const pair_move &centre,
                                                int orientation, transform &motion);
int record_two_known_parameter_point(const pair_move &rim, const pair_move &centre,
                                     const recording_request &request);

} // namespace sketch_solver
