#pragma once

// A directed distance is measured along a given direction, between the extreme points of its two ends in that
// direction. Of the two extreme points of a circle it takes the one nearer its help point; without help
// points, the pair that gives the least distance.

#include "engine/placement/geometry/closest_points.h"

#include <array>
#include <optional>

namespace sketch_solver {

class dimension_value_access;

/// The two points between which the distance is measured along the unit vector `direction`. None when an end
/// has no extreme point, as a line.
std::optional<closest_pair> nearest_points_along(const solve_geometry &first, const solve_geometry &second,
                                                 const dimension_value_access &access, vector2 direction);

/// The lines through the two ends between which a directed distance is being solved.
using measuring_lines = std::array<const solve_geometry *, 2>;

/// Unsigned. Help points follow only when a solve is over; until then `lines` tell which side they chose.
std::optional<double> distance_along_direction(const solve_geometry &first, const solve_geometry &second,
                                               const dimension_value_access &access, vector2 direction,
                                               const measuring_lines &lines = {});

} // namespace sketch_solver
