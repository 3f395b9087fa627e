#pragma once

#include "engine/base/placement_level.h"
#include "engine/numeric/cluster/numeric_cluster.h"

namespace sketch_solver {

/// A set as the only unknown, against geometry that stands. Planning has counted its connections, so there is
/// no analysis.
class set_cluster final : public numeric_cluster {
public:
    /// `placing` are the link ends on the members, those of radii included.
    set_cluster(g_node &set, std::span<link_end *const> placing);

    /// It has been gathered when it was made.
    void gather() override {}

    /// Leaves the set where it was when that fails. With `follow` it starts from the motion of its
    /// neighbours.
    placement_level solve(bool follow);
};

} // namespace sketch_solver
