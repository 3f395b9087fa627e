#pragma once

namespace sketch_solver {

class solve_geometry;

/// By so much two solves may differ in the place of what an iteration has only approximated.
double slight_difference();
/// The same for a direction, at most. An approximate one may stand at a double root, where the damping of the
/// steps along a freedom leaves a larger error. Well below the turn of a nudge.
constexpr double slight_turn(bool is_approximate) { return is_approximate ? 3e-6 : 1e-7; }

/// Which parts of the shape differ between the current solution and the one kept in its third transform,
/// as `underdefined_bits`. What two solves from different starts disagree on is not determined.
unsigned change_mask(const solve_geometry &shape, double linear_tolerance, double angular_tolerance);

} // namespace sketch_solver
