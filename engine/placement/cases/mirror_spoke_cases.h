#pragma once

#include "engine/placement/cases/pair_move.h"
#include "engine/placement/cases/placement_request.h"

// A geometry placed from a spoke of a symmetry and one more connection. Such a spoke takes a single freedom:
// the other half of the symmetry follows from other connections. A `spoke` has the mirror partner as
// `second`, the axis as `extra` and `mirror_value` as its value; an `axis_spoke` has the axis as `first` and
// the partners as `second` and `extra`. After a failure `motion` may hold a first step.

namespace sketch_solver {

class transform;

/// Where `partner` stands against the axis: for a point or a parallel line its signed distance, for a
/// crossing line the abscissa of the crossing.
double mirror_value(const solve_geometry &partner, const solve_geometry &axis);

/// A line at an angle, through the point where its partner crosses the axis.
placement_level place_case_angle_mirror(const pair_move &spoke, const pair_move &angle, transform &motion);
/// A point on the normal from its partner to the axis, or a line with the mirrored direction, at a distance.
placement_level place_case_distance_mirror(const pair_move &spoke, const pair_move &distance, int orientation,
                                           transform &motion);
/// A line at a distance, through the point where its partner crosses the axis.
placement_level place_case_distance_mirror_line(const pair_move &spoke, const pair_move &distance,
                                                int orientation, transform &motion);
/// A point where the normals from two partners to their axes cross.
placement_level place_case_two_mirrors(const pair_move &first, const pair_move &second, int orientation,
                                       transform &motion);
/// A line with its direction from one symmetry and its position from another.
placement_level place_case_mirror_pair_mixed(const pair_move &angular, const pair_move &positional,
                                             transform &motion);
/// An axis at an angle, through the middle of its partners.
placement_level place_case_angle_axis(const pair_move &axis_spoke, const pair_move &angle, transform &motion);
/// An axis with the direction that its partners ask for, at a distance.
placement_level place_case_angular_axis(const pair_move &axis_spoke, const pair_move &distance,
                                        transform &motion);

/// The orientations for the two cases that have a choice.
int side_case_mirror_distance(const pair_move &spoke, const pair_move &distance,
                              const recording_request &request);
int side_case_mirror_distance_line(const pair_move &spoke, const pair_move &distance,
                                   const recording_request &request);

} // namespace sketch_solver
