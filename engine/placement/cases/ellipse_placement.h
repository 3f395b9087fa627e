#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

// A point at a distance from a known point and from an ellipse. The normals through the known point cut the
// ellipse into two or four windows, within each of which the distance only rises or only falls, so that each
// holds one solution at most. The window is to this case what a side is to the others.

namespace sketch_solver {

/// The window in which the dimension meets the ellipse now, counted from the nearest foot: 1 or 2 of two, 5
/// to 8 of four, and 9 or 13 where the count would not survive a small change.
int ellipse_window_code(const pair_move &to_point, const pair_move &to_ellipse);

/// Like the cases of curve_placement.h. `orientation` is the window code of the drawing.
placement_level place_point_by_point_and_ellipse(const pair_move &to_point, const pair_move &to_ellipse,
                                                 int orientation, transform &motion);

} // namespace sketch_solver
