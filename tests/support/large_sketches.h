#pragma once

// Sketches of any size that ruler and compass solve, drawn a little off their solutions. Each function
// answers a dimension on which all of its sketch depends.

#include "tests/support/sketch.h"

namespace sketch_solver::test {

/// A zigzag of `count` points: two fixed, each further one at a distance from the two before it.
dimension &draw_point_chain(sketch &drawing, int count);

/// `count` circles in a row between two parallel lines, each touching both lines and the circle before it.
/// Only the lower line and one point are fixed; the distance between the lines gives all circles their size.
dimension &draw_circle_strip(sketch &drawing, int count);

/// `count` lines, each joined to the next by a quarter of a circle that touches both where they end.
dimension &draw_bends(sketch &drawing, int count);

/// A staircase of `count` lines with a point at every corner, each line perpendicular to the one before it
/// and with a length of its own.
dimension &draw_staircase(sketch &drawing, int count);
/// Where the end of its line number `index`, counted from 1, is drawn. The first line starts at the origin.
vector2 staircase_corner(int index);

} // namespace sketch_solver::test
