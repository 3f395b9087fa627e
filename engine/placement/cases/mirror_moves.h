#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

// The moves of a symmetry: a geometry onto the mirror image of its partner, and the axis between the two.
// All compose onto `motion` and change no geometry. A `side` is the side code of the symmetry: 2 when the
// geometry points against the mirrored direction of its partner, else 1.

namespace sketch_solver {

/// Direction, position and radii, as far as the kind of `moving` has them.
void move_to_mirror_image(const solve_geometry &moving, const solve_geometry &partner,
                          const solve_geometry &axis, int side, transform &motion);
/// The turn alone, about the position of `moving`.
void mirror_move(const solve_geometry &moving, const solve_geometry &partner, const solve_geometry &axis,
                 int side, transform &motion);
/// The translation alone.
void move_to_mirror_position(const solve_geometry &moving, const solve_geometry &partner,
                             const solve_geometry &axis, transform &motion);

// The same for a spoke, whose `second` is the partner and whose `extra` is the axis. Radii are left alone.

placement_level mirror_place_position(const pair_move &spoke, transform &motion);
placement_level mirror_place_line(const pair_move &spoke, transform &motion);
placement_level mirror_place_ellipse(const pair_move &spoke, transform &motion);
/// Fails when the two curves differ in shape; `motion` holds the move all the same.
placement_level mirror_place_curve(const pair_move &spoke, transform &motion);
/// Stores the side of a symmetry between lines or ellipses.
void side_case_mirror_direction(const pair_move &spoke);

/// The direction, in either sense, of an axis that mirrors the direction `first` onto `second`.
vector2 mirror_axis_direction(vector2 first, vector2 second, int side);

/// Turn and shift of the axis that make `first` and `second` mirror images, if their shapes allow it.
void turn_axis_between(const solve_geometry &axis, const solve_geometry &first, const solve_geometry &second,
                       int side, transform &motion);
void shift_axis_between(const solve_geometry &axis, const solve_geometry &first, const solve_geometry &second,
                        transform &motion);

// Both at once for the spoke of an axis, whose `second` and `extra` are the mirror partners.

placement_level axis_place_position(const pair_move &spoke, transform &motion);
placement_level axis_place_line(const pair_move &spoke, transform &motion);
/// Turns the axis of two lines where it stands.
placement_level axis_place_direction(const pair_move &spoke, transform &motion);
/// Fails when the two curves differ in shape; `motion` holds the move all the same.
placement_level axis_place_curve(const pair_move &spoke, transform &motion);

} // namespace sketch_solver
