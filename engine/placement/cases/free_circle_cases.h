#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

// Circles whose radius is free. A rim record has the circle as `first`, the dimension's own value and its
// chirality code. Radii change through the first offset of the transform.

namespace sketch_solver {

class transform;

/// A radius that has to give way lands on a double root whatever the start was. The trial solve goes beyond
/// it by its nudge, which this answers, or the radius would look well defined. 0 in any other solve.
double trial_overshoot(const solve_geometry &circle);

/// Composes onto `motion` what takes the circle `rim.first` to the position of `centre` and gives it the
/// radius at which `rim` holds there. Fails, leaving `motion` alone, when that is no acceptable radius.
placement_level move_to_distance_from(const solve_geometry &centre, const pair_move &rim, transform &motion);

/// Moves `circle`, which is `rim.first`, as `move_to_distance_from` says. Fails, leaving it alone, unless
/// `rim` holds afterwards.
placement_level fit_radius_and_check(solve_geometry &circle, const solve_geometry &centre,
                                     const pair_move &rim);

/// Gives `circle` the centre and the radius of `known`.
placement_level place_identical_circle(solve_geometry &circle, const solve_geometry &known);

// Two conditions on the rim leave one freedom. The circle keeps its radius where that has a solution, and
// else takes one at the border of those that have. A failure leaves `motion` alone.

/// Both known geometries are points or circles. `mirrored` asks for the solution opposite to `orientation`.
placement_level place_circle_two_rims(const pair_move &first, const pair_move &second, int orientation,
                                      bool mirrored, transform &motion);
placement_level place_circle_point_line(const pair_move &to_point, const pair_move &to_line, int orientation,
                                        bool mirrored, transform &motion);
/// In an acute wedge the radius leans towards the one that fits at the present centre.
placement_level place_circle_two_lines(const pair_move &first, const pair_move &second, transform &motion);

/// The orientations with which the cases above find the present configuration again.
int record_circle_two_rims(const pair_move &first, const pair_move &second);
int record_circle_point_line(const pair_move &to_point, const pair_move &to_line);

// How well two rim conditions determine a circle: near 0 when they are about to degenerate, near 1 at best.

double pair_measure_two_points(const pair_move &first, const pair_move &second);
double pair_measure_point_line(const pair_move &to_point, const pair_move &to_line);
inline constexpr double pair_measure_two_lines = 1.0;

} // namespace sketch_solver
