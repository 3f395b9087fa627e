#pragma once

namespace sketch_solver {

class solve_geometry;
class transform;

/// Which parts of the shape differ between the current solution and the one kept in its third transform,
/// as `underdefined_bits`. What two solves from different starts disagree on is not determined.
unsigned change_mask(const solve_geometry &shape, double linear_tolerance, double angular_tolerance);

/// How far the shape is from where it stood when its selected transform was `earlier`. A turn counts by what
/// it moves at the distance `lever`.
double distance_from(const transform &earlier, solve_geometry &shape, double lever);

} // namespace sketch_solver
