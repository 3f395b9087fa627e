#pragma once

// The test application's dependent curves, and its dimensions that are held at a place of a curve.

#include "tests/support/sketch_objects.h"

namespace sketch_solver::test {

/// Puts the control points of `curve` where the engine now has the geometries that they follow: on a point or
/// centre, or in the middle of another curve.
void regenerate(geometry &curve, const dimension_system &engine);
/// How far the control point of a DEPENDENCE is from what it follows.
double lag_of(const dimension &dependence);

/// Makes and fixes the parameter nodes that the help of a new dimension asks for; false when one is refused.
bool hold_fixed_help(dimension &added, dimension_system &engine);
/// A right angle and a directed distance meet a curve along another line than the one to the other geometry.
bool has_foot_on_its_ends(const dimension &measured);
/// By how much `other` misses having its foot on a curve, or touching it, at the place of `help`. Another
/// curve is not measured.
double miss_at(const help_point &help, const figure &other);
/// Rounding a help point leaves its place on a flat ellipse open, or the tangent there.
bool tells_its_place(const help_point &help);
/// The place of a help point on its curve.
vector2 place_of(const help_point &help);

/// By how much the other geometry misses having its foot, or touching, where the dimension is held.
double fixed_help_violation(const dimension &measured);

} // namespace sketch_solver::test
