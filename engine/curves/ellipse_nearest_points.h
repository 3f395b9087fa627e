#pragma once

// The points at which an ellipse, or an offset of one, faces another geometry when no help says where. Each
// writes the two handles and answers true, or answers false.

#include "engine/curves/curve_handle.h"

namespace sketch_solver {

/// The ends of the shortest common normal with a point, line, circle or ellipse.
bool ellipse_pair_points(const solve_geometry &ellipse, const solve_geometry &other, curve_handle &on_ellipse,
                         curve_handle &on_other);

} // namespace sketch_solver
