#include "engine/interface/journal/sketch_census.h"

#include "engine/evaluation/node_graph.h"
#include "engine/graph/r_node.h"
#include "engine/interface/dimension_system_impl.h"

namespace sketch_solver {

namespace {

template <class Member>
void append_members(const node_list &list, std::vector<Member *> &found) {
    for (Member *member : list.members<Member>())
        found.push_back(member);
}

} // namespace

template <class Members>
void sketch_census::number_in_order(const Members &members) {
    int last = 0;
    for (const node *member : members)
        numbers_[member] = ++last;
}

sketch_census::sketch_census(const dimension_system_impl &instance) {
    number_in_order(instance.partitions.members());
    for (node_graph *partition : instance.partitions.members<node_graph>()) {
        for (const node_list *list :
             {&partition->resolved_list, &partition->unresolved_list, &partition->unknown_list})
            for_each_node(*list, [this](g_node &geometry) { count_geometry(geometry); });
        append_members(partition->application_d_list, dimensions);
        append_members(partition->application_r_list, radii);
        append_members(partition->application_e_list, equations);
    }
    number_in_order(dimensions);
    number_in_order(radii);
    number_in_order(equations);
}

void sketch_census::count_geometry(g_node &geometry) {
    numbers_[&geometry] = ++geometry_nodes_;
    number_in_order(geometry.links.all());
    number_in_order(geometry.radius_links.all());
    if (geometry.is_temporary() || geometry.representative() != &geometry)
        return;
    if (geometry.is_variable())
        variables.push_back(&geometry);
    else if (!geometry.is_auxiliary_node())
        geometries.push_back(&geometry);
}

int sketch_census::number_of(const node *member) const {
    const auto found = numbers_.find(member);
    return found == numbers_.end() ? 0 : found->second;
}

} // namespace sketch_solver
