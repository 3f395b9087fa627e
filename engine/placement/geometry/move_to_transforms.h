#pragma once

// Motions that bring `moving` into one relation with `known`. None changes a geometry: each measures both as
// they stand and composes its motion after what `motion` holds already. Turns are about the position of
// `moving`. A `code` is the direction pair code of the connection; the `_nearest` forms need none and turn
// by the smaller angle.

#include "engine/base/evaluation_state.h"

namespace sketch_solver {

class solve_geometry;
class transform;

void move_to_parallel(const solve_geometry &moving, const solve_geometry &known, side_code code,
                      transform &motion);
void move_to_parallel_nearest(const solve_geometry &moving, const solve_geometry &known, transform &motion);

/// `moving_is_first`: whether `moving` is the first end of the connection that `code` belongs to.
void move_to_perpendicular(const solve_geometry &moving, const solve_geometry &known, side_code code,
                           bool moving_is_first, transform &motion);
void move_to_perpendicular_nearest(const solve_geometry &moving, const solve_geometry &known,
                                   transform &motion);

/// Direction, position and sizes, as far as the kind of `moving` has them.
void move_to_identical(const solve_geometry &moving, const solve_geometry &known, side_code code,
                       transform &motion);
void move_to_identical_nearest(const solve_geometry &moving, const solve_geometry &known, transform &motion);

void move_to_position(const solve_geometry &moving, const solve_geometry &known, transform &motion);
void move_to_equal_radius(const solve_geometry &moving, const solve_geometry &known, transform &motion);
void move_to_equal_major_radius(const solve_geometry &moving, const solve_geometry &known, transform &motion);
void move_to_equal_minor_radius(const solve_geometry &moving, const solve_geometry &known, transform &motion);

} // namespace sketch_solver
