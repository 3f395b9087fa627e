#pragma once

// Two splines that follow their control points, and have the same degree, knots and weights, are mirror
// images when those points are, one by one.

#include "engine/rules/symmetry/mirror_map.h"

namespace sketch_solver {

/// Whether the two are such splines.
bool have_like_control_points(g_node &first, g_node &second);

/// Makes the control points of mirrored splines images of each other.
bool symmetric_spline_points(mirror_map &mirrors, const symmetry &splines);

/// Of the flat ends that mirrored splines both ask for, keeps one.
void prune_mirrored_splines(mirror_map &mirrors);

/// Points or lines that are held at one parameter of mirrored splines need no symmetry of their own. Of other
/// mirrored points, lines and curves one half need not touch its spline.
void prune_mirrored_spline_contacts(mirror_map &mirrors);

} // namespace sketch_solver
