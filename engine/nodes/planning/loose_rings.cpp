/*
 * Walks the plan once and records, for each geometry placed from a single link, its leader and the
 * source its motion comes from, copied from the leader's own entry. That copy is why leaders have
 * to be traced before their followers. Where a geometry has leaders with different sources, the
 * tails behind them are flagged back to their starts.
 */
#include "engine/nodes/planning/loose_rings.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>
#include <unordered_map>

namespace sketch_solver {
namespace {

/// What a geometry is placed from.
struct leaders {
    explicit leaders(const g_node &geometry) {
        if (geometry.group || geometry.is_held())
            return;
        for (const link_end *end : geometry.links.enabled()) {
            const d_node &connection = *end->dimension();
            if (connection.is_angular_type())
                give_a_direction = true;
            else if (!connection.is_out_of_play() && !connection.is_equal_radius_like())
                nodes.push(end->far_node());
        }
    }

    ptr_stack<g_node> nodes;
    // An angular connection adds no leader, but its geometry then counts as no follower, even with
    // one leader.
    bool give_a_direction = false;
};

class ring_search {
public:
    /// Expects the nodes in the order of solving.
    void trace(g_node &geometry) {
        const leaders leading(geometry);
        if (leading.nodes.size() == 1 && !leading.give_a_direction) {
            followers_.emplace(&geometry, follower{leading.nodes[0], source_of(*leading.nodes[0])});
            return;
        }
        const auto moves_otherwise = [&](const g_node *leader) {
            return source_of(*leader) != source_of(*leading.nodes[0]);
        };
        // If B follows A, C follows B, and D is placed from C and a held E, the sources are A and
        // null, so C and B are flagged, but not A. With no leaders the test is false and
        // `nodes[0]` is never read.
        if (std::ranges::any_of(leading.nodes, moves_otherwise))
            for (g_node *leader : leading.nodes)
                mark_tail_up_to(leader);
    }

private:
    struct follower {
        g_node *leader;
        const g_node *source;
    };

    /// The geometry or group whose turn reaches this one; null where there is none.
    const g_node *source_of(const g_node &geometry) const {
        if (const auto found = followers_.find(&geometry); found != followers_.end())
            return found->second.source;
        if (geometry.group)
            return geometry.group;
        // Two null sources compare equal, so tails that both start at such geometries are not
        // flagged where they meet.
        return geometry.is_held() || geometry.links.active() == 0 ? nullptr : &geometry;
    }

    void mark_tail_up_to(g_node *member) {
        // A flagged member ends the walk, since the rest of its tail was flagged with it.
        while (followers_.contains(member) && !(member->state_flags & G_IN_LOOSE_RING)) {
            member->state_flags |= G_IN_LOOSE_RING;
            member = followers_.at(member).leader;
        }
    }

    /// The nodes that are placed from one link.
    std::unordered_map<const g_node *, follower> followers_;
};

} // namespace

void mark_loose_rings(const node_list &plan) {
    ring_search search;
    for (g_node *geometry : plan.members<g_node>())
        search.trace(*geometry);
}

} // namespace sketch_solver
