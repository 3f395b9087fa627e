#pragma once

#include "engine/base/vector2.h"

#include <optional>

namespace sketch_solver {

class solve_geometry;
struct pair_move;

// How firmly two connections that end on the same geometry would hold it. Near 0 the two conditions are
// almost the same one and the placement is ill-conditioned; the larger the measure the better.

/// The measure for a circle whose radius is free, by the kinds of the two far geometries.
double pair_measure(const pair_move &first, const pair_move &second);

/// The measure for what only moves: a point, a line or a circle of known radius; 0 for any other geometry.
double rigid_pair_measure(const pair_move &first, const pair_move &second);

/// The unit direction in which the connection holds its first geometry; (0, 0) when it has none.
vector2 pair_normal(const pair_move &connection);

/// A line, by one of its points and its unit direction.
struct axis_line {
    vector2 point;
    vector2 direction;
};

/// The line of the points that are equally far from two points or from two lines. Crossing lines have two
/// such lines: `along_difference` chooses the one along the difference of their directions, not the sum.
axis_line bisector_axis(const solve_geometry &first, const solve_geometry &second, bool along_difference);

/// A point of the bisector of two lines that has this direction: where they cross, or, if they run along it
/// and so cross far away or nowhere, halfway between them beside `near`.
std::optional<vector2> point_on_bisector(const solve_geometry &first, const solve_geometry &second,
                                         vector2 direction, vector2 near);

} // namespace sketch_solver
