/*
 * Reads a connection's side, signed value and curve contact from its value object and the shared
 * side helpers.
 */
#include "engine/placement/cases/pair_move.h"

#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/sides/dimension_end_parameters.h"
#include "engine/placement/sides/side_codes.h"

namespace sketch_solver {

int pair_move::side() const { return value_object ? value_object->offset_side : SIDE_NONE; }

double pair_move::signed_value() const { return side() == SIDE_POSITIVE ? value : -value; }

double pair_move::signed_rim_offset() const {
    // The qualifier is needed because the member hides the free function of the same name.
    return sketch_solver::signed_rim_offset(*second, value, a_is_first, code);
}

std::optional<double> pair_move::contact_start() const {
    const std::optional<double> start = curve_end_parameter(*second, value_object, *first);
    // A start of 0.3 becomes -0.3 on a mirror image; a missing start stays missing.
    return start && second_is_mirrored ? -*start : start;
}

// Needs a value object.
bool pair_move::is_satisfied() const {
    return tangency_satisfied(*first, *second, *value_object, code, a_is_first);
}

} // namespace sketch_solver
