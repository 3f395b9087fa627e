#include "engine/evaluation/drag_focus.h"

#include "engine/evaluation/node_graph.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/groups/owner_group_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/sets/set_node.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// A scan marks all values and all geometry of the engine's own, whether or not the drag reaches them.
bool is_marked_as_a_precaution(const g_node &geometry) {
    return geometry.is_any_value_node() || (geometry.is_temporary() && !geometry.is_auxiliary_node());
}

bool is_moved(const g_node &geometry) {
    return geometry.drag || !geometry.shape->transform_at(TRIAL_MOTION).is_full_identity() ||
           (geometry.is_scale_dependent() && !is_marked_as_a_precaution(geometry)) ||
           (geometry.group && geometry.group->is_scale_dependent());
}

/// The scan sees no motion of such a pattern, but the application has to hear of its step.
bool takes_its_step_from_another(g_node &geometry) {
    const pattern_node *pattern = geometry.as_pattern();
    return pattern && pattern->pattern_shape().has_reference_geometry();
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

/// The geometry that the drag moves with all that goes along, and the connections on it.
class moving_part {
public:
    explicit moving_part(const node_list &planned) : planned_(planned) {
        for (g_node *geometry : planned.members<g_node>()) {
            if (is_moved(*geometry) || takes_its_step_from_another(*geometry))
                geometry_.insert(geometry);
            if (geometry->drag && moves_by_transform(geometry->drag_type()))
                add_glued_geometry(*geometry);
        }
        spread();
        add_owner_groups();
        spread();
    }

    const visit_mark &geometry() const { return geometry_.mark(); }
    const visit_mark &connections() const { return connections_.mark(); }

private:
    /// Where the sketch takes the pull back, it moves what is glued to the dragged geometry as well.
    void add_glued_geometry(g_node &dragged) {
        visited_set<g_node> glued;
        glued.insert(&dragged);
        for (int next = 0; next < glued.size(); ++next) {
            geometry_.insert(glued[next]);
            for (const link_end *end : glued[next]->links.all())
                if (end->partner_end() && end->dimension()->simple_identity_or_concentric())
                    glued.insert(end->far_node());
        }
    }

    void spread() {
        for (; next_ < geometry_.size(); ++next_) {
            add_connections(*geometry_[next_], connections_);
            add_marked_neighbours(*geometry_[next_], geometry_);
            add_companions(*geometry_[next_]);
        }
    }

    void add_companions(g_node &geometry) {
        geometry_.insert(geometry.offset_parent());
        for (g_node *offset : geometry.offsets)
            geometry_.insert(offset);
        // A group tells its members that they are solved, even when it has nothing to do.
        if (geometry.group)
            geometry_.insert(geometry.group);
        if (const node_list *members = geometry.member_list())
            for (g_node *member : members->members<g_node>())
                geometry_.insert(member);
        // An anchor that was not solved has no part in the plan, and goes along all the same.
        if (const set_node *set = as_set(&geometry))
            for (g_node *anchor : set->joined())
                geometry_.insert(anchor);
    }

    /// Every stage makes the images that it restarts idle, and only their owner group makes them busy again.
    /// That moves along what hangs on their sources, unless it is known to be solved later.
    void add_owner_groups() {
        const auto is_moving = [this](const g_node *image) { return geometry_.contains(image); };
        for (g_node *geometry : planned_.members<g_node>()) {
            if (!geometry->is_owner_group() ||
                std::ranges::none_of(static_cast<owner_group_node *>(geometry)->images(), is_moving))
                continue;
            geometry_.insert(geometry);
            for (g_node *image : static_cast<owner_group_node *>(geometry)->images())
                for (const link_end *end : image->companion_node()->links.all())
                    if (end->partner_end() && end->far_node()->owner() == &planned_)
                        geometry_.insert(end->far_node());
        }
    }

    const node_list &planned_;
    visited_set<g_node> geometry_;
    visited_set<connector> connections_;
    int next_ = 0; ///< the first that has not been spread from
};

} // namespace

drag_focus::drag_focus(const node_graph &partition) {
    const moving_part moving(partition.resolved_list);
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
        choose(*list, moving.geometry());
    for (const node_list *list : partition.connection_lists())
        choose(*list, moving.connections());
}

node *const *drag_focus::members_of(const node_list &list) const {
    static constexpr node *none = nullptr;
    const auto found = members_.find(&list);
    return found == members_.end() ? &none : found->second.data();
}

} // namespace sketch_solver
