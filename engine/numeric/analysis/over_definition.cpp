/*
 * Turns the flags of dependent rows into over-defined marks, then spreads these along connections
 * that have no rows of their own. The spreading walks the graph twice, for positions and then for
 * directions, and marks the ways that join geometries whose representatives are over-defined. The
 * two walks share nothing but the states in the graph, so the second one sees what the first has
 * marked. A walk starts only at a member that is over-defined already; where there is none,
 * spreading changes nothing.
 */
#include "engine/numeric/analysis/over_definition.h"

#include "engine/graph/d_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <cassert>
#include <map>
#include <span>
#include <utility>

namespace sketch_solver {
namespace {

/// Walks the connections of one aspect depth first from each over-defined member, and marks the way to every
/// other over-defined geometry that it meets.
class over_definition_walk {
public:
    over_definition_walk(numeric_cluster &walked_cluster, connection_aspect walked_aspect)
        : cluster(walked_cluster), aspect(walked_aspect) {
        // An alias is the code of the original, so a copy finds its original by itself. This map
        // serves the other direction, from an original to its copies.
        for (const member_record &record : cluster.members)
            if (record.alias != 0)
                copies.emplace(record.alias, record.node);
    }

    void run() {
        for (const member_record &record : cluster.members) {
            g_node &member = *record.node;
            const int label = aspect == ASPECT_POSITION ? member.centre_label : member.direction_label;
            if (label != 0 && is_over_defined(member) && !done.contains(&member))
                walk_from(member);
        }
    }

private:
    /// A geometry still to be entered, by `connection` (null between copies of one geometry), from the one at
    /// which the way had `depth` connections.
    struct arrival {
        g_node *geometry;
        d_node *connection;
        int depth;
    };

    bool is_over_defined(g_node &geometry) const {
        return cluster.representative(&geometry)->status == OVER_DEF;
    }

    void walk_from(g_node &start) {
        visited_set<g_node> entered;
        std::vector<d_node *> way;
        int marked = 0; // so much of the way has been
        waiting.push_back({&start, nullptr, 0});
        while (!waiting.empty()) {
            const arrival next = waiting.back();
            waiting.pop_back();
            // A geometry may wait several times, once for each neighbour that offered it. Testing
            // here rather than at the push lets the arrival taken first decide the way.
            if (!entered.insert(next.geometry))
                continue;
            done.insert(next.geometry);
            // This only ever shortens the way: whatever was pushed after this arrival, and so
            // taken before it, had at least its depth.
            way.resize(next.depth);
            // Keeps shared beginnings from being marked twice. After a marked way of two
            // connections `marked` is 2; a branch taken up at depth 1 lowers it to 1, and if that
            // ends at an over-defined geometry, only its new connection is marked.
            marked = std::min(marked, next.depth);
            if (next.connection) {
                way.push_back(next.connection);
                if (is_over_defined(*next.geometry))
                    mark(std::span(way).subspan(std::exchange(marked, next.depth + 1)));
            }
            // The stack gives back the last entry first, so the new ones are reversed to be
            // entered in the order in which they were offered.
            const auto first_new = std::ssize(waiting);
            offer_neighbours(*next.geometry, static_cast<int>(way.size()));
            std::reverse(waiting.begin() + first_new, waiting.end());
        }
    }

    void offer_neighbours(g_node &geometry, int depth) {
        // The ends at fixed geometry are disabled as soon as something is solved against it.
        const bool is_fixed = geometry.is_plainly_fixed();
        for (const link_end *end : geometry.links.all()) {
            d_node *connection = end->dimension();
            if ((is_fixed ? end->partner_end() : end)->is_enabled() && connection->has_aspect(aspect) &&
                connection->cluster_record())
                waiting.push_back({end->far_node(), connection, depth});
        }

        const member_record *record = geometry.cluster_record;
        if (is_fixed || !record)
            return;
        // Copies stand for one geometry, so passing between them adds no connection and keeps the
        // depth.
        if (record->alias != 0)
            waiting.push_back({cluster.record_by_code(record->alias)->node, nullptr, depth});
        for (auto [copy, last] = copies.equal_range(record->own_code); copy != last; ++copy)
            waiting.push_back({copy->second, nullptr, depth});
    }

    void mark(std::span<d_node *const> way) {
        for (d_node *connection : way) {
            connection->set_state(OVER_DEF);
            for (g_node *end : {connection->first_end_node(), connection->second_end_node()}) {
                set_solve_state(*end, OVER_DEF);
                // `is_over_defined` asks the representative only, so marking just the end would go
                // unnoticed by the walks.
                set_solve_state(*cluster.representative(end), OVER_DEF);
            }
        }
    }

    numeric_cluster &cluster;
    const connection_aspect aspect;
    std::multimap<int, g_node *> copies; ///< by the code of their original
    visited_set<g_node> done;
    std::vector<arrival> waiting;
};

} // namespace

void mark_dependent_rows(numeric_cluster &cluster, const std::vector<bool> &row_flags) {
    for (equation_list *list : {&cluster.equations, &cluster.inequalities}) {
        for (equation *member : list->members<equation>()) {
            if (!member->has_rows())
                continue;
            assert(member->first_row + member->row_count <= std::ssize(row_flags));
            const auto first = row_flags.begin() + member->first_row;
            const auto last = first + member->row_count;
            // One dependent row is enough: with first row 4 and two rows, a false flag at 4 or at
            // 5 marks the equation.
            if (std::find(first, last, false) != last)
                member->mark_over_defined();
        }
    }
}

void spread_over_defined(numeric_cluster &cluster) {
    over_definition_walk(cluster, ASPECT_POSITION).run();
    over_definition_walk(cluster, ASPECT_DIRECTION).run();
}

} // namespace sketch_solver
