#pragma once

// Rows of the figures that people draw most, each as they would constrain it, on one pair of fixed axes and a
// little off. Each function answers a dimension on which the whole row depends.

#include "tests/support/sketch.h"

namespace sketch_solver::test {

dimension &draw_row_of_rectangles(sketch &drawing, int repeats);
/// With the centre as the midpoint of both diagonals.
dimension &draw_row_of_centred_rectangles(sketch &drawing, int repeats);
/// The same, all about the origin.
dimension &draw_nested_rectangles(sketch &drawing, int repeats);
/// With their points of contact.
dimension &draw_row_of_slots(sketch &drawing, int repeats);
dimension &draw_row_of_mirrored_holes(sketch &drawing, int repeats);
/// A zigzag with the midpoint of each edge.
dimension &draw_outline_with_midpoints(sketch &drawing, int repeats);
/// Rectangles whose corners are mirrored in the level axis, with every relation on both halves.
dimension &draw_row_of_mirrored_rectangles(sketch &drawing, int repeats);

} // namespace sketch_solver::test
