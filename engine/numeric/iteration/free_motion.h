#pragma once

namespace sketch_solver {

class cluster_stepper;

/// Takes the members from a solution to another one by changing all that is free. Two solves from different
/// starts may agree on a freedom by chance, or where it turns back; afterwards they do not. Without freedoms,
/// or where the equations depend on each other, nothing moves.
void move_along_freedoms(cluster_stepper &stepper);

} // namespace sketch_solver
