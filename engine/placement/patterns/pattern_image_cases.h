#pragma once

// An instance placed from its partner and their pattern. A `spoke` has the partner as `second`, the pattern
// as `extra`, and the steps from the partner to the instance. No steps place nothing. After a failure
// `motion` may hold a first step.

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

namespace sketch_solver {

/// Position and direction. A curve is placed only if it has the shape of its partner.
placement_level place_pattern_image(const pair_move &spoke, transform &motion);
/// Turns the instance where it stands.
placement_level pattern_image_orientation(const pair_move &spoke, transform &motion);

/// A line with its direction from a circular pattern, at a distance.
placement_level place_case_distance_pattern_end(const pair_move &spoke, const pair_move &distance,
                                                transform &motion);
/// At an angle, with its position from the pattern.
placement_level place_case_angle_pattern_end(const pair_move &spoke, const pair_move &angle,
                                             transform &motion);
/// With its direction from one relation and its position from another.
placement_level place_case_two_pattern_ends(const pair_move &angular, const pair_move &positional,
                                            transform &motion);

} // namespace sketch_solver
