#pragma once

#include "engine/placement/cases/pair_move.h"
#include "engine/placement/cases/placement_request.h"

namespace sketch_solver {

class transform;

/// Turns the body to the angle, then shifts it to the distance. After a failure `motion` may hold the turn.
placement_level place_case_distance_angle(const pair_move &distance, const pair_move &angle,
                                          transform &motion);

/// There is one solution, so nothing is recorded; only tells `request` when a curve takes part.
int side_case_distance_angle(const pair_move &distance, const pair_move &angle,
                             const recording_request &request);

/// Translates to where `distance` holds and `target.first` comes nearest to `target.second`.
placement_level place_case_distance_nearest(const pair_move &distance, const pair_move &target,
                                            transform &motion);

} // namespace sketch_solver
