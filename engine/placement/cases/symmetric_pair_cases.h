#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

// Two mirror partners placed together from the dimension that joins them: a distance puts each half of it
// from the axis, an angle each at half of it. Unlike the other cases these move the geometries themselves.
//
// `joining` is that dimension, seen from either partner; `outer` is one more connection of either partner.
// Each side case answers the orientation for its place case, or `NOT_RECORDABLE`. An angle must carry its
// required value for the side cases too.

namespace sketch_solver {

struct symmetric_pair {
    /// The two partners, in any order.
    solve_geometry &one;
    solve_geometry &other;
    const solve_geometry &axis;
    /// The side code of the symmetry.
    int side;
};

/// Points or circles at a distance.
placement_level place_symmetric_pair_distance(const symmetric_pair &pair, const pair_move &joining);
int side_symmetric_pair_distance(const symmetric_pair &pair, const pair_move &joining);

/// Lines at an angle.
placement_level place_symmetric_pair_angle(const symmetric_pair &pair, const pair_move &joining,
                                           int orientation);
int side_symmetric_pair_angle(const symmetric_pair &pair, const pair_move &joining);

/// Points or circles at a distance, one of them at a distance from a known geometry.
placement_level place_symmetric_pair_two_distances(const symmetric_pair &pair, const pair_move &joining,
                                                   const pair_move &outer, int orientation);
int side_symmetric_pair_two_distances(const symmetric_pair &pair, const pair_move &joining,
                                      const pair_move &outer);

/// Lines at an angle, one of them at a distance from a known point or circle.
placement_level place_symmetric_pair_angle_and_point(const symmetric_pair &pair, const pair_move &joining,
                                                     const pair_move &outer, int orientation);
int side_symmetric_pair_angle_and_point(const symmetric_pair &pair, const pair_move &joining,
                                        const pair_move &outer);

/// Parallel lines at a distance, one of them at an angle to a known line.
placement_level place_symmetric_pair_distance_angle(const symmetric_pair &pair, const pair_move &joining,
                                                    const pair_move &outer, int orientation);
int side_symmetric_pair_distance_angle(const symmetric_pair &pair, const pair_move &joining,
                                       const pair_move &outer);

} // namespace sketch_solver
