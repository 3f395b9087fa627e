#pragma once

// Everyday sketches of any size that an evaluation or a drag may have to solve as one system of equations.
// Each has about `count` geometries, is drawn as it is dimensioned, and answers the point that a user would
// pull. The first geometry is a point, and the only one that is fixed.

#include "tests/support/sketch.h"

namespace sketch_solver::test {

using large_drawer = geometry &(*)(sketch &, int count);

/// A rigid strip of triangles that can turn about its first point.
geometry &draw_pinned_truss(sketch &drawing, int count);
/// Bars that hang on each other by their ends.
geometry &draw_loose_chain(sketch &drawing, int count);

/// A closed outline of lines with their end points. The sides have lengths; the corners are free to bend.
geometry &draw_hinged_outline(sketch &drawing, int count);
/// The same with all but three of the angles given, so that it can only turn. Each line has end points of its
/// own, which coincide with those of its neighbours.
geometry &draw_rigid_outline(sketch &drawing, int count);
/// A closed outline of steps without any length. Every corner is a right angle, which of the last one the
/// others imply.
geometry &draw_stepped_outline(sketch &drawing, int count);

/// A square grid of rectangles that share their edges. Each edge is a line of its own, and each cell has all
/// four right angles, so that many of these are implied.
geometry &draw_rectangle_grid(sketch &drawing, int count);
/// The same with a width for every column and a height for every row.
geometry &draw_dimensioned_grid(sketch &drawing, int count);
/// The same drawn rectangle by rectangle: neighbours have their corners in common, but each has its own
/// lines.
geometry &draw_tiled_rectangles(sketch &drawing, int count);
/// A grid of parallelograms that can shear: opposite edges are parallel, and one row and one column have
/// lengths.
geometry &draw_parallelogram_grid(sketch &drawing, int count);

} // namespace sketch_solver::test
