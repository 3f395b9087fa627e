/*
 * Lists a partition's geometry, from the note taken when its planning began if there is one, else
 * from its three lists.
 */
#include "engine/evaluation/geometry_roster.h"

#include "engine/evaluation/node_graph.h"

#include <utility>

namespace sketch_solver {

std::vector<g_node *> geometry_roster::geometry_of(const node_graph &partition) {
    for (const geometry_roster *planned = innermost_; planned; planned = planned->outer_)
        if (planned->partition_ == &partition)
            return planned->geometry_;
    std::vector<g_node *> found;
    for (const node_list *list :
         {&partition.resolved_list, &partition.unresolved_list, &partition.unknown_list})
        for_each_node(*list, [&found](g_node &geometry) {
            if (!geometry.is_temporary() && geometry.representative() == &geometry)
                found.push_back(&geometry);
        });
    return found;
}

// The geometry is gathered before this roster becomes the innermost, so the search cannot meet it
// half built. Rosters must end in reverse order.
geometry_roster::geometry_roster(const node_graph &partition)
    : partition_(&partition), geometry_(geometry_of(partition)), outer_(std::exchange(innermost_, this)) {}

} // namespace sketch_solver
