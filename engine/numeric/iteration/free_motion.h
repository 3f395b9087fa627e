#pragma once

#include "engine/numeric/iteration/start_values.h"

#include <optional>

namespace sketch_solver {

class cluster_stepper;

/// A way that leads from a solution along all that seems to be free.
struct excursion {
    start_values solution;
    /// The end of the way, before anything has led back to a solution.
    start_values farthest;
};

/// Notes for each member whether it can move from the solution. Must be the last use of the residuals.
void note_freedoms(cluster_stepper &stepper);

/// Takes the members from a solution to another one by changing all that is free. Two solves from different
/// starts may agree on a freedom by chance, or where it turns back; afterwards they do not. Answers the way
/// that has led there where part of it may have led nowhere.
std::optional<excursion> move_along_freedoms(cluster_stepper &stepper);

} // namespace sketch_solver
