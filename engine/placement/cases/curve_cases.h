#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

#include <optional>

// One distance-like connection of which one end, or both, is an ellipse or a curve. The distance runs along
// the curve's normal. From a point it is positive to the right of the rising parameter, from a line when the
// curve lies to the line's left, and between two curves when the connection's first end lies to its own right
// of the second. Every case hands the parameters that it has used to the help of the connection.

namespace sketch_solver {

/// The required distance of a point from the curve, along its normal.
double offset_along_normal(const pair_move &move);

enum class turning { allowed, forbidden };

/// Composes onto `motion` what satisfies the connection. A line or a curve is turned only where shifting will
/// not do: at a held parameter, and at the end of an open curve.
placement_level place_case_with_curve(const pair_move &move, transform &motion, turning turn);

/// Stores in the value object the side that the geometries show now.
void side_case_with_curve(const pair_move &move);

/// Stores in the value object in which sense the line runs along the curve at `touch`, and so with which of
/// its edges an ellipse faces it.
void record_tangent_sense(const solve_geometry &line, const solve_geometry &curve, double touch,
                          dimension_value_access &access);

/// Positive on the recorded side; nothing when there is no common normal.
std::optional<double> signed_value_with_curve(const pair_move &move);

} // namespace sketch_solver
