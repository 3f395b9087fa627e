#pragma once

namespace sketch_solver {

class solve_geometry;

/// The order by which nodes are sorted, so that a solve does not depend on how the sketch was built.
/// Answers 1 when `first` has the lower rank of kinds (points, circles, lines, sets, patterns, curves), else
/// the larger coordinates, else the smaller serial number; otherwise -1.
int geometry_order(const solve_geometry &first, const solve_geometry &second);

} // namespace sketch_solver
