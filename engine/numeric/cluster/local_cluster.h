#pragma once

#include "engine/base/ptr_stack.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <optional>

namespace sketch_solver {

class d_node;
enum group_variant : int;

/// Whether one geometry can be solved numerically on its own, once its neighbours are known.
enum class local_cluster_class {
    unsolvable = 0,
    solvable_with_first_angle = 15, ///< a line, when all its angular constraints but the first are left out
    solvable = 16
};

/// A cluster of one geometry and what is tied to it so closely that they must move together. Everything
/// beyond counts as known. The walk gives up, and leaves the cluster empty, where that would over-define it.
class local_cluster final : public numeric_cluster {
public:
    using connection_filter = bool (*)(const d_node *connection);

    /// Follows the distances to parallel lines from a line, the identity links from any other geometry.
    explicit local_cluster(g_node *start);
    /// Follows the connections that glue groups of `variant`, and with `follow_spokes` also those to mirror
    /// images.
    local_cluster(g_node *start, group_variant variant, bool follow_spokes);
    /// Follows the connections that `filter` accepts; they must form a tree.
    local_cluster(g_node *start, connection_filter filter);

    void gather() override { gather(nullptr); }
    /// Gathers at most once. `links_out`, when given, receives the link ends that a walk by variant took.
    void gather(ptr_stack<link_end> *links_out);
    bool is_local() const override { return true; }

    /// The analysis; `ratio` as for `numeric_cluster::solve`.
    analysis_result solve(double *ratio, bool keep_first_angular);
    local_cluster_class classify();

    /// The freedoms of the members less those that the constraints take.
    struct balance {
        int angular = 0;
        int linear = 0;
        int size = 0;
        int geometries = 0; ///< the members that are no mere values
    };
    /// Gathers and counts; nothing when the cluster is empty or holds a constraint that cannot be counted.
    std::optional<balance> count_balance();

private:
    group_variant followed_variant{};
    connection_filter followed_filter = nullptr;
    bool follows_spokes = false;
    bool keeps_first_angular = false;
    bool gathered = false;
};

} // namespace sketch_solver
