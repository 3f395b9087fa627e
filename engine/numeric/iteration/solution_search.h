#pragma once

#include "engine/numeric/iteration/newton_driver.h"

namespace sketch_solver {

/// Solves the cluster's equations, by the first of these that succeeds, each from the start:
///  1. Newton's method as long as it closes in fast, which is all that a small change needs;
///  2. the same after the figure has been carried to a new place as one body;
///  3. a damped descent, which is slower but takes no leap past the nearest solution, and leads aside from a
///     turning point;
///  4. Newton's method with steps cut down as far as need be;
///  5. the descent from farther aside, but no farther than a turning point lets a slight change lead.
/// A solution far from a nearly solved start gives way to a near one, if a descent finds that; one that is
/// absurdly far is none.
/// The same in every run. Leaves the members where the search ended: the caller commits or abandons that.
iteration_result search_solution(cluster_stepper &stepper, newton_options options);

/// Solves rows that may depend on each other at the solution, and be more than the unknowns.
iteration_result solve_dependent_rows(cluster_stepper &stepper);

} // namespace sketch_solver
