#pragma once

#include "engine/base/transform.h"
#include "engine/numeric/iteration/saved_values.h"

#include <vector>

namespace sketch_solver {

class g_node;
class numeric_cluster;
class solve_geometry;

/// All that a step of a cluster can change, as it stood at one moment, to go back there exactly. Valid while
/// the evaluation mode stays the same.
class start_values {
public:
    /// Replaces what was saved, and reuses its storage.
    void save(numeric_cluster &cluster);
    /// Passes over the unknowns of equations that have been deleted since.
    void restore(numeric_cluster &cluster) const;

private:
    void save_geometry(g_node &geometry);

    struct shape_place {
        solve_geometry *shape;
        transform motion;
    };

    std::vector<shape_place> shape_places;
    saved_values of_nodes;
    saved_values of_equations;
    int generation = 0;
};

/// What all the referred geometry has moved since the stage began, on average; none when some of it has
/// stayed.
transform motion_of_referred_geometry(const numeric_cluster &cluster);

/// When all the referred geometry has moved, carries the members along by its average motion: they then start
/// from the shape that they had, and do not have to be pulled into it.
void follow_referred_geometry(numeric_cluster &cluster);

} // namespace sketch_solver
