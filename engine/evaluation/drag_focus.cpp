#include "engine/evaluation/drag_focus.h"

#include "engine/evaluation/node_graph.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/groups/owner_group_node.h"
#include "engine/nodes/sets/set_node.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// A scan marks all values and all geometry of the engine's own, whether or not the drag reaches them.
bool is_marked_as_a_precaution(const g_node &geometry) {
    return geometry.is_any_value_node() || (geometry.is_temporary() && !geometry.is_auxiliary_node());
}

bool is_moved(const g_node &geometry) {
    return geometry.drag || !geometry.shape->transform_at(THIRD_TRANSFORM).is_full_identity() ||
           (geometry.is_scale_dependent() && !is_marked_as_a_precaution(geometry)) ||
           (geometry.group && geometry.group->is_scale_dependent());
}

void add_connections(const g_node &geometry, visited_set<connector> &connections) {
    for (const link_list *links : {&geometry.links, &geometry.radius_links, &geometry.term_links})
        for (const link_end *end : links->all())
            connections.insert(end->connection());
    for (connector *connection : geometry.references.connections.entries())
        connections.insert(connection);
}

void add_marked_neighbours(const g_node &geometry, visited_set<g_node> &moving) {
    for (const link_end *end : geometry.links.all()) {
        if (end->partner_end() && end->far_node()->is_scale_dependent())
            moving.insert(end->far_node());
        if (const link_end *value_link = end->dimension()->value_node_link())
            moving.insert(value_link->owner_node());
    }
}

} // namespace

drag_focus::drag_focus(const node_graph &partition) {
    visited_set<g_node> moving;
    for (g_node *geometry : partition.resolved_list.members<g_node>())
        if (is_moved(*geometry))
            moving.insert(geometry);

    visited_set<connector> connections;
    int next = 0;
    const auto spread = [&] {
        for (; next < moving.size(); ++next) {
            add_connections(*moving[next], connections);
            add_marked_neighbours(*moving[next], moving);
            moving.insert(moving[next]->offset_parent());
            for (g_node *offset : moving[next]->offsets)
                moving.insert(offset);
            // A group tells its members that they are solved, even when it has nothing to do.
            if (g_node *group = moving[next]->group)
                moving.insert(group);
            if (const node_list *members = moving[next]->member_list())
                for (g_node *member : members->members<g_node>())
                    moving.insert(member);
            // An anchor that was not solved has no part in the plan, and goes along all the same.
            if (const set_node *set = as_set(moving[next]))
                for (g_node *anchor : set->joined())
                    moving.insert(anchor);
        }
    };
    spread();

    // Every stage makes the images that it restarts idle, and only their owner group makes them busy again.
    // That moves along what hangs on their sources, unless it is known to be solved later.
    const auto is_moving = [&moving](const g_node *image) { return moving.contains(image); };
    for (g_node *geometry : partition.resolved_list.members<g_node>()) {
        if (!geometry->is_owner_group() ||
            std::ranges::none_of(static_cast<owner_group_node *>(geometry)->images(), is_moving))
            continue;
        moving.insert(geometry);
        for (g_node *image : static_cast<owner_group_node *>(geometry)->images())
            for (const link_end *end : image->companion_node()->links.all())
                if (end->partner_end() && end->far_node()->owner() == &partition.resolved_list)
                    moving.insert(end->far_node());
    }
    spread();

    const auto choose = [this](const node_list &list, const visit_mark &in_focus) {
        std::vector<node *> &chosen = members_[&list];
        for (node *member : list.members())
            if (in_focus.is_on(*member))
                chosen.push_back(member);
        chosen.push_back(nullptr);
    };
    // The base of an offset that changes may be held, and has no part in the plan.
    for (const node_list *list :
         {&partition.resolved_list, &partition.unresolved_list, &partition.unknown_list})
        choose(*list, moving.mark());
    for (const node_list *list :
         {&partition.application_d_list, &partition.internal_d_list, &partition.application_r_list,
          &partition.internal_r_list, &partition.application_e_list, &partition.internal_e_list})
        choose(*list, connections.mark());
}

node *const *drag_focus::members_of(const node_list &list) const {
    static constexpr node *none = nullptr;
    const auto found = members_.find(&list);
    return found == members_.end() ? &none : found->second.data();
}

} // namespace sketch_solver
