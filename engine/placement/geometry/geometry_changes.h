#pragma once

namespace sketch_solver {

class solve_geometry;

/// Which parts of the shape differ between the current solution and that of the trial,
/// as `underdefined_bits`. What two solves from different starts disagree on is not determined.
unsigned change_mask(const solve_geometry &shape, double linear_tolerance, double angular_tolerance);

} // namespace sketch_solver
