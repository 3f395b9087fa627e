#pragma once

// How firmly two links together hold the geometry that is to be placed from them.

#include "engine/placement/cases/pair_move.h"

namespace sketch_solver {

class g_node;
class link_end;

// Sines and ratios of singular values lie between `not_held` and `held_at_right_angles`.
inline constexpr double put_off_to_the_last = -1.0;
inline constexpr double not_held = 0.0;
/// In a small sketch an iteration goes before the construction; in a large one that would cost too much.
inline constexpr double held_doubtfully = 0.5;
inline constexpr double held_at_right_angles = 1.0;
inline constexpr double always_placeable = 2.0;

/// By the kinds of the links, how they are drawn, and how far the geometry reaches beyond what holds it.
double two_link_measure(g_node &geometry, const link_end &first, const link_end &second);

/// Whether the links put two points on one line that are drawn near to one another, and off the line by some
/// part of that gap. Then the way from one to the other tells nothing of where the line runs.
bool are_drawn_on_one_another(const link_end &first, const link_end &second);

/// The angle at which two links hold a geometry does not tell all. A line or a free circle through two
/// supports that lie close together swings far for a slight move of one, and takes along what is placed on
/// it.
double measure_with_leverage(const pair_move &first, const pair_move &second, const g_node &geometry,
                             bool chooses_radius);
/// What has a reach of a few times the gap between its two supports still moves little when one of them does.
double measure_of_leverage(double reach, vector2 gap);

/// The extent of the positions that a line is tied to, whether it is placed from them or they from it. Where
/// they do not tell, it is seen across some of the drawing.
double extent_of_neighbours(const g_node &line);

/// The link at `end` between two shapes that may stand in for those of its nodes.
pair_move move_between(const solve_geometry &own, const solve_geometry &far, const link_end &end);

} // namespace sketch_solver
