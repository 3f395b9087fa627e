#pragma once

// Which kinds of geometry a dimension of each type may join, and what its type alone tells of it.

#include "engine/base/type_codes.h"

namespace sketch_solver {

class solve_geometry;

/// Joins a geometry to the hub of a constraint of three. It has no value of its own, no help points, and
/// rests on nothing that the application could redraw. Large sketches hold so many that passes look no
/// further.
inline bool is_spoke(dimension_type_code type) {
    return type == GRX_SYMMETRIC_SPOKE || type == GRX_SYMMETRY_AXIS_SPOKE || type == GRX_PATTERN_SPOKE ||
           type == GRX_MIDPOINT_END_SPOKE || type == GRX_MIDPOINT_SPOKE;
}

/// Dimensions between two geometries, and radius dimensions, for which `second` is null.
bool dimension_kinds_allowed(dimension_type_code type, const solve_geometry &first,
                             const solve_geometry *second);

/// SYMMETRIC, PATTERNED and MIDPOINT; `third` is the axis, the pattern or the midpoint.
bool d3_kinds_allowed(dimension_type_code type, const solve_geometry &first, const solve_geometry &second,
                      const solve_geometry &third);

/// EQUAL_DISTANCE between two different pairs.
bool equal_distance_pairs_allowed(dimension_type_code type, const solve_geometry &first_from,
                                  const solve_geometry &first_to, const solve_geometry &second_from,
                                  const solve_geometry &second_to);

/// Whether the distance between the two can be one side of an EQUAL_DISTANCE.
bool equal_distance_pair_allowed(const solve_geometry &from, const solve_geometry &to);

} // namespace sketch_solver
