#pragma once

#include "engine/nodes/planning/local_codes.h"

#include <optional>

namespace sketch_solver {

class g_node;
struct link_census;

// Which local solution the links of a curve admit. No answer means that they admit no closed form, but that
// the curve may still be placed with its mirror image or by a small numeric cluster.

std::optional<local_solve_code> classify_ellipse(const g_node &ellipse);
/// For a parametric curve or a spline.
std::optional<local_solve_code> classify_curve(const g_node &curve, const link_census &census);

} // namespace sketch_solver
