#pragma once

#include "tests/support/sketch.h"

#include <vector>

namespace sketch_solver::test {

/// How the frameworks of `draw_many_clusters` hang together.
enum class cluster_ties {
    none,
    common_ground, ///< each is held by three distances to two fixed points
    free_hub,      ///< each has one distance to a point that is free itself
    chain,         ///< each is held by three distances to the one before it; the whole floats
    fixed_chain,   ///< the same, and the first is held by fixed points
};

/// `count` rigid frameworks of six points in a row, none of which ruler and compass can solve, drawn about
/// one percent of their size off. Answers the solution from which the values are taken, in the order of
/// drawing.
std::vector<vector2> draw_many_clusters(sketch &drawing, int count, cluster_ties ties);

} // namespace sketch_solver::test
