#pragma once

namespace sketch_solver {

class cluster_stepper;

/// Lowers the merit by damped least-squares steps until the equations hold within the resolutions, which is
/// answered, or until it no longer falls.
///
/// From a start far off, Newton steps tend to run into a singular place and end there. These steps are
/// slower, but shortest where the equations say least, and so get past it. But a start that was a solution
/// until a value changed says which branch of the solutions is meant, and then they neither leave that nor go
/// far along it.
bool descend_to_solution(cluster_stepper &stepper);

/// Takes a solution that only just holds within the resolutions as far inside them as the rounding allows. At
/// a singular place Newton's method stops there, and the members are off by the root of what is left: too far
/// for a constraint that they imply.
void refine_singular_solution(cluster_stepper &stepper);

/// Solves rows that depend on each other where they hold, and nearly so around there. True when they hold to
/// the rounding level.
bool settle_dependent_rows(cluster_stepper &stepper);

} // namespace sketch_solver
