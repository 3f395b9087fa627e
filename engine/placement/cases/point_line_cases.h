#pragma once

#include "engine/base/placement_level.h"
#include "engine/base/vector2.h"
#include "engine/placement/cases/pair_move.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/sides/side_codes.h"

#include <optional>

// One connection between point-like geometries (points, centres of circles) and lines.

namespace sketch_solver {

/// The side on which a signed distance lies; zero counts as positive.
constexpr recorded_side side_of(double signed_distance) {
    return signed_distance < 0.0 ? SIDE_NEGATIVE : SIDE_POSITIVE;
}

/// Whether a computed point is near enough to turn about: farther out than the model size, the rounding of
/// an angle alone moves geometry by more than the resolution.
inline bool is_usable_pivot(vector2 pivot) { return pivot.length() <= model_size(); }

/// Composes onto `motion` the turn about `pivot` that takes the direction `from` to `to`.
inline void turn_onto(vector2 from, vector2 to, vector2 pivot, transform &motion) {
    motion.rotate_about(pivot, cross(to, from), dot(to, from));
}

// Place cases: each composes onto `motion` what moves `move.first` to where the connection holds.

/// Moves along the present ray from the known point.
placement_level place_case_point_point(const pair_move &move, transform &motion);
placement_level place_case_point_line(const pair_move &move, transform &motion);
placement_level place_case_line_point(const pair_move &move, transform &motion);
/// Only shifts: fails, leaving `motion` alone, unless the lines are parallel already.
placement_level place_case_line_line(const pair_move &move, transform &motion);
/// The one of these four, or of the cases with a curve, that the kinds call for. Turns nothing.
placement_level place_case_distance(const pair_move &move, transform &motion);
/// Translates to the known geometry's position plus `offset`.
placement_level place_case_position_offset(const pair_move &move, vector2 offset, transform &motion);
/// Turns until the counter-clockwise angle from the connection's first end to its second is `move.value`:
/// about `pivot`, else about the crossing of the two axes, else about the geometry's own position.
placement_level move_to_angle(const pair_move &move, transform &motion, std::optional<vector2> pivot = {});

// Side cases: each stores in the value object the side that the geometries show now.

void side_case_point_line(const pair_move &move);
void side_case_line_point(const pair_move &move);
void side_case_line_line(const pair_move &move);

// Measures: positive on the recorded side.

/// The counter-clockwise angle from the direction of `move.first` to that of `move.second`, in [0, 2 pi).
double measure_case_angle(const pair_move &move);
/// The distance between the positions, lines or curves; nothing for crossing lines and for kinds without one.
std::optional<double> measure_by_kind_pair(const pair_move &move);

} // namespace sketch_solver
