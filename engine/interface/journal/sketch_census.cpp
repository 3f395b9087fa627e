/*
 * Collects the nodes of an instance partition by partition and numbers them for the transmit file.
 * All the work is done in the constructor; afterwards number_of is a plain lookup.
 */
#include "engine/interface/journal/sketch_census.h"

#include "engine/evaluation/node_graph.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/interface/dimension_system_impl.h"

namespace sketch_solver {

// Starts again at 1 on each call, so link ends are numbered within their own geometry.
template <class Members>
void sketch_census::number_in_order(const Members &members) {
    int last = 0;
    for (const node *member : members)
        numbers_[member] = ++last;
}

sketch_census::sketch_census(const dimension_system_impl &instance) {
    number_in_order(instance.partitions.members());
    for (node_graph *partition : instance.partitions.members<node_graph>()) {
        // Geometry numbers run on across partitions, in the order resolved, unresolved, unknown.
        for (const node_list *list :
             {&partition->resolved_list, &partition->unresolved_list, &partition->unknown_list})
            for_each_node(*list, [this](g_node &geometry) { number_geometry(geometry); });
        partition->list_geometries(geometries);
        partition->list_variables(variables);
        partition->list_dimensions(dimensions);
        partition->list_radii(radii);
        partition->list_equations(equations);
    }
    // Done after the loop, so numbers span all partitions: with 2 and 3 dimensions they run from 1
    // to 5.
    number_in_order(dimensions);
    number_in_order(radii);
    number_in_order(equations);
}

void sketch_census::number_geometry(const g_node &geometry) {
    numbers_[&geometry] = ++geometry_nodes_;
    number_in_order(geometry.links.all());
    number_in_order(geometry.radius_links.all());
}

int sketch_census::number_of(const node *member) const {
    const auto found = numbers_.find(member);
    return found == numbers_.end() ? 0 : found->second;
}

} // namespace sketch_solver
