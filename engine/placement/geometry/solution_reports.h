#pragma once

// What the application is told about one geometry after a solve. Shapes that stand for no application
// geometry are never reported.

#include "engine/base/status_codes.h"

namespace sketch_solver {

class solve_geometry;

/// Hands over the scale, motion and radii that the current transform holds, each only if it changed.
/// `dependants_moved` matters to offset curves only.
void report_solved_geometry(const solve_geometry &shape, bool dependants_moved);

/// Whether the application has every callback that this report needs. It is told of a missing one.
bool can_report_solved_geometry(const solve_geometry &shape);

/// The notices are sent only when the two values differ.
void notify_g_status(g_status_code old_status, g_status_code new_status, const solve_geometry &shape);
void notify_p_status(g_status_code old_status, g_status_code new_status, void *application);

/// The words are `underdefined_bits`, or negative for "not classified", which the application sees as 0.
void notify_underdefined_status(int old_bits, int new_bits, const solve_geometry &shape);

/// Asks the application to regenerate a spline or a dependent curve.
void notify_curve_changed(const solve_geometry &shape);

} // namespace sketch_solver
