#pragma once

// Rows in which every repeat states something twice, and so needs a rule of identity, tangency or shared
// distances. Each is well defined, drawn a little off, and answers a dimension that changes all of it.

#include "tests/support/sketch.h"

namespace sketch_solver::test {

/// Equal holes at one pitch on a centre line, each touching both edges of a strip.
dimension &draw_holes_in_a_strip(sketch &drawing, int count);
/// Slots on one centre line, with equal arcs at their ends and the same length between their points of
/// contact as between their centres.
dimension &draw_equal_slots(sketch &drawing, int count);
/// Squares on one floor, with all four sides equal to those of the square before.
dimension &draw_equal_squares(sketch &drawing, int count);
/// Level segments of one length, end to end, each with a line and two ends of its own.
dimension &draw_collinear_segments(sketch &drawing, int count);
/// Spokes of one length from the centre of a circle to its rim.
dimension &draw_equal_spokes(sketch &drawing, int count);

// All mirrored in the same fixed axes, with every relation stated on both halves.

/// Equal holes on an upright line, mirrored with their centres.
dimension &draw_mirrored_holes(sketch &drawing, int count);
/// Points in all four quadrants, each mirrored in both axes.
dimension &draw_points_about_two_axes(sketch &drawing, int count);
/// Level rungs between two mirrored rails, whose ends nobody calls images.
dimension &draw_mirrored_ladder(sketch &drawing, int count);
/// Lines from the origin to mirrored points on one circle.
dimension &draw_mirrored_fan(sketch &drawing, int count);

} // namespace sketch_solver::test
