#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

// A point or a line placed from two connections of which one or both end on an ellipse or a curve. Each case
// searches from where its dimensions meet their curves now, composes onto `motion` what satisfies both, and
// hands the new parameters to their help. A failure leaves `motion` and the help alone. A solution within the
// resolution of a double root is that root. The moving geometries of the two records are one, or two of one
// body, which a point only shifts.

namespace sketch_solver {

placement_level place_point_by_point_and_curve(const pair_move &to_point, const pair_move &to_curve,
                                               transform &motion);
placement_level place_point_by_line_and_curve(const pair_move &to_line, const pair_move &to_curve,
                                              transform &motion);
placement_level place_point_by_two_curves(const pair_move &first, const pair_move &second, transform &motion);
/// `orientation` is the `curve_direction_code` of the drawing.
placement_level place_line_by_point_and_curve(const pair_move &to_point, const pair_move &to_curve,
                                              int orientation, transform &motion);
placement_level place_line_by_two_curves(const pair_move &first, const pair_move &second, transform &motion);

/// Slides a point, at its distance from the curve, as near to the known position of `target` as it comes.
placement_level place_point_on_offset_curve(const pair_move &to_curve, const pair_move &target,
                                            transform &motion);
/// Turns a line to its angle, then shifts it to its distance from the curve.
placement_level rotate_to_curve_tangent(const pair_move &angle, const pair_move &to_curve, transform &motion);

/// Lays an ellipse or a curve on the one with which it is identical. A curve fails unless it has that shape.
placement_level place_on_identical_curve(const solve_geometry &curve, const solve_geometry &known,
                                         transform &motion);
/// Whether two curves agree at four parameters spread over the first one's range.
bool curves_coincide(const solve_geometry &first, const solve_geometry &second);

/// SIDE_POSITIVE when the line of `to_point` runs with the curve where it touches it, else SIDE_NEGATIVE.
int curve_direction_code(const pair_move &to_point, const pair_move &to_curve);
/// Whether two connections end on one curve at one place, or at a place that cannot be found.
bool same_point_on_curve(const pair_move &first, const pair_move &second);
bool same_parameter_range(const solve_geometry &first, const solve_geometry &second);

} // namespace sketch_solver
