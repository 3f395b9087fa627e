#pragma once

// Sketches of any size that hang together by relations, drawn a little off their solutions. Each function
// answers a dimension on which all of its sketch depends.

#include "tests/support/sketch.h"

namespace sketch_solver::test {

/// A zigzag of points beside an axis, `count` with their images. The axis is placed by an angle, which is the
/// answer. Of the two distances that hold a pair, one is given on each half.
dimension &draw_mirrored_points(sketch &drawing, int count);

enum class equal_to { previous, first };

/// `count` circles that lie on a fixed line and touch each other. One has a radius, the others EQUAL_RADIUS.
dimension &draw_equal_circles(sketch &drawing, int count, equal_to pattern);

/// `count` points on a fixed line, the first of them fixed. One step has a length, the others EQUAL_DISTANCE.
dimension &draw_equal_steps(sketch &drawing, int count, equal_to pattern);

/// `count` circles that touch the same two lines, each with its centre on a line of its own. The answer is
/// the angle between the two.
dimension &draw_circles_in_a_wedge(sketch &drawing, int count);

} // namespace sketch_solver::test
