#pragma once

#include "engine/placement/cases/pair_move.h"
#include "engine/placement/cases/placement_request.h"

// A body placed from two distances. The moving geometries of the two records are one geometry, or two that
// keep their offset from each other.

namespace sketch_solver {

class transform;

/// Composes onto `motion` what satisfies both distances; `orientation` chooses among the solutions.
/// A failure leaves `motion` alone.
placement_level place_pair_case(const pair_move &first, const pair_move &second, int orientation,
                                transform &motion, bool translate_only = false);

/// The orientation (1 to 4, or a window of an ellipse) with which `place_pair_case` finds the present
/// configuration again, `NO_ORIENTATION` where there is only one solution, or `NOT_RECORDABLE`.
int side_case_two_distances(const pair_move &first, const pair_move &second,
                            const recording_request &request = {});

} // namespace sketch_solver
