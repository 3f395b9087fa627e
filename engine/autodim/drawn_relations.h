#pragma once

// Whether the drawing, as it stands, satisfies a relation within given tolerances.

#include "engine/autodim/candidate.h"
#include "engine/autodim/contact_points.h"

namespace sketch_solver {

/// Whether a relation of `type` is looked for between geometries of these kinds. Of SYMMETRIC and MIDPOINT
/// they are the pair, of EQUAL_DISTANCE one of the pairs.
bool deduction_pair_allowed(dimension_type_code type, const g_node &a, const g_node &b);

/// For the types that hold or do not, without a place. The ends are in the order of the dimension.
bool is_drawn_so(dimension_type_code type, const candidate_ends &ends, drawing_tolerances tolerances);

/// A relation of two geometries: one candidate for each place at which it holds, with help there.
std::vector<candidate> deduce_pair(dimension_type_code type, g_node &a, g_node &b,
                                   drawing_tolerances tolerances);

} // namespace sketch_solver
