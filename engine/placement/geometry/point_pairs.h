#pragma once

// All the places at which two geometries face, reach or cross each other, for callers that have no help to
// start from. The first handle of each pair is on `first`. Along a curve the pairs come in the order of its
// parameter, and no more than `capacity` of them; the closed forms, which have at most eight, ignore it.

#include "engine/curves/foot_and_crossing_functors.h"
#include "engine/curves/point_pair_list.h"

namespace sketch_solver {

inline constexpr int usual_pair_capacity = 20;

/// The ends of the common normals: where the distance between the two is stationary. With
/// `curve_relation::normal`, the places at which the normal of the one touches the other instead. None for
/// two geometries of which neither is curved.
point_pair_list extremal_point_pairs(const solve_geometry &first, const solve_geometry &second,
                                     curve_relation relation = curve_relation::nearest,
                                     int capacity = usual_pair_capacity);

/// Writes the nearest of all those pairs; the first of equally near ones. False when there is none.
bool closest_extremal_pair(const solve_geometry &first, const solve_geometry &second, curve_relation relation,
                           curve_handle &on_first, curve_handle &on_second);

/// Every combination of the places at which each turns back along the unit vector `direction`. None with a
/// line, and for two points.
point_pair_list direction_point_pairs(const solve_geometry &first, const solve_geometry &second,
                                      vector2 direction, int capacity = usual_pair_capacity);

/// None with a point, and for two lines.
point_pair_list intersection_point_pairs(const solve_geometry &first, const solve_geometry &second,
                                         int capacity = usual_pair_capacity);

} // namespace sketch_solver
