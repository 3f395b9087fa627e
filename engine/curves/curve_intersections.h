#pragma once

#include "engine/curves/curve_handle.h"

namespace sketch_solver {

/// Moves the handles to the crossing of an ellipse or curve with a line, circle or curve that is reached from
/// where they are. False, with the handles untouched, when none is.
bool curve_intersections(const solve_geometry &curve, curve_handle &on_curve, const solve_geometry &other,
                         curve_handle &on_other);

} // namespace sketch_solver
