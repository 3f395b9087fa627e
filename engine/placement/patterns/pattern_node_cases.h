#pragma once

// A pattern placed from instances that are known. A `spoke` has the pattern as `first`, the two instances as
// `second` and `extra`, and the steps between them. The step changes through the first offset of `motion`.
// No steps place nothing. After a failure `motion` may hold a first step.

#include "engine/placement/cases/pair_move.h"
#include "engine/placement/cases/placement_request.h"

namespace sketch_solver {

// From one spoke

/// Direction and step from two positions.
placement_level rotate_toward_position(const pair_move &spoke, transform &motion);
/// The step from two lines; the direction stays.
placement_level pattern_place_linear_line(const pair_move &spoke, transform &motion);
/// The nearest centre that is equally far from two positions, and the step about it.
placement_level pattern_place_circular_position(const pair_move &spoke, transform &motion);
/// The step from two directions, and for lines the nearest centre that suits it.
placement_level pattern_place_circular_line(const pair_move &spoke, transform &motion);
/// The step from two directions, and then the one centre that suits the positions.
placement_level pattern_place_circular_curve(const pair_move &spoke, transform &motion);
/// These two keep the step, and find the centre from two positions, respectively the nearest from two lines.
placement_level pattern_place_circular_fixed(const pair_move &spoke, transform &motion);
placement_level pattern_place_circular_fixed_line(const pair_move &spoke, transform &motion);

// From two pairs of lines

placement_level place_case_linear_pattern_pair(const pair_move &first, const pair_move &second,
                                               transform &motion);
placement_level place_case_circular_pattern_pair(const pair_move &first, const pair_move &second,
                                                 transform &motion);
/// Whether the two pairs are lines that lie so that these cases have one solution, and a steady one.
bool line_pairs_place_pattern(const pair_move &first, const pair_move &second);

// From a spoke and a connection of the pattern itself

placement_level place_case_concentric_pattern_node(const pair_move &spoke, const pair_move &concentric,
                                                   transform &motion);
placement_level place_case_angle_pattern_node(const pair_move &spoke, const pair_move &angle,
                                              transform &motion);
/// Moves the centre only.
placement_level place_case_distance_pattern_node(const pair_move &spoke, const pair_move &distance,
                                                 int orientation, transform &motion);
int side_case_pattern_distance(const pair_move &spoke, const pair_move &distance);

} // namespace sketch_solver
