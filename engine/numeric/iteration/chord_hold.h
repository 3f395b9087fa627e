#pragma once

#include "engine/numeric/iteration/start_values.h"

#include <vector>

namespace sketch_solver {

class equation;
class numeric_cluster;

/// Whether the cluster has a parabola or a hyperbola that only points tie, as a bowed roof. It can turn
/// between the two outermost as it slides.
bool has_curve_between_points(const numeric_cluster &cluster);

/// Gives each such curve a row that keeps its angle to the chord between these points: a roof turns with its
/// house, and does not lean when that is widened. Does nothing where the cluster has no room for these rows.
class chord_hold {
public:
    explicit chord_hold(numeric_cluster &cluster);
    chord_hold(const chord_hold &) = delete;
    chord_hold &operator=(const chord_hold &) = delete;
    ~chord_hold() { let_go(); }

    void let_go();
    /// Lets go, and takes the members back to where they were at first. False if there is nothing to let go.
    bool start_without();

private:
    numeric_cluster &cluster_;
    const int rows_;
    std::vector<equation *> held_;
    start_values start_;
};

} // namespace sketch_solver
