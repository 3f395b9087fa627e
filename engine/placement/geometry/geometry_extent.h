#pragma once

namespace sketch_solver {

class solve_geometry;
struct bounding_box;

/// Extends the box by the shape's rough extent. A line adds its line point, a value `v` the points (v, v)
/// and (-v, -v); sets and linear patterns add nothing.
void add_to_bounding_box(const solve_geometry &shape, bounding_box &box);

/// Lines have no ends. However near to one another the places on a line are drawn, it is seen across some of
/// the drawing, and a turn moves it by that much.
double seen_reach_of_lines();
/// The same, and never 0.
double least_reach_of_lines();

} // namespace sketch_solver
