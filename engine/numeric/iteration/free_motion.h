#pragma once

namespace sketch_solver {

class cluster_stepper;

/// Notes for each member whether it can move from the solution. Must be the last use of the residuals.
void note_freedoms(cluster_stepper &stepper);

/// Takes the members from a solution to another one by changing all that is free. Two solves from different
/// starts may agree on a freedom by chance, or where it turns back; afterwards they do not. Answers whether
/// there was any. `reach` is a share of how far they usually go.
bool move_along_freedoms(cluster_stepper &stepper, double reach = 1.0);

/// Takes the members of a small cluster from a solution back along their freedoms, as near as these lead to
/// where the drag began, so that they do not drift with the mouse. When all the referred geometry has moved,
/// that place has moved along.
void go_back_along_freedoms(cluster_stepper &stepper);

} // namespace sketch_solver
