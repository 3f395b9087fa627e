/*
 * A constraint on three geometries is carried through an evaluation by three connections to a
 * shared hub. The constraint's own start_spokes wires them up, begins them and then steps aside.
 * From then on a spoke finds its siblings, the geometries and the constraint's value through its
 * hub, so a call on one spoke to retire, settle or refile acts for all three. Placement values are
 * computed from the present shapes of the other geometries rather than read from a record.
 */
#include "engine/graph/three_end_d_node.h"

#include "engine/base/callback_dispatch.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/cases/mirror_spoke_cases.h"
#include "engine/placement/geometry/closest_points.h"

#include <cassert>
#include <utility>

namespace sketch_solver {

// ---- Spokes ----

three_end_d_node::three_end_d_node(dimension_type_code spoke_type, g_node &geometry, hub_node &hub,
                                   node_list &owner)
    : d_node(geometry, hub, &owner, spoke_type) {}

hub_node *three_end_d_node::hub_of() const {
    // No link end ever leaves a hub.
    assert(second_end_node() == end_node_2);
    // The cast holds because the constructor takes a hub_node as second end and the assert checks
    // that this end was not replaced.
    return static_cast<hub_node *>(end_node_2);
}

// A spoke is constructed without a record of its own, so the value is reached through the
// constraint that owns the hub.
dimension_value_access *three_end_d_node::relation_access() const {
    return hub_of()->owner_d_node()->value_access();
}

bool three_end_d_node::is_angular_type() const {
    return hub_of()->code == HUB_DIRECTIONS && first_end_node()->has_direction_kind(true);
}

// The test for a null set comes first: three geometries outside any set would otherwise compare
// equal and count as joined.
bool three_end_d_node::both_in_one_set() const {
    const g_node *set = hub_first_geometry()->containing_set();
    return set && hub_second_geometry()->containing_set() == set &&
           hub_third_geometry()->containing_set() == set && hub_of()->fully_active();
}

fixedness three_end_d_node::fixedness_class() const {
    return fixedness_of({hub_first_geometry(), hub_second_geometry(), hub_third_geometry()});
}

void three_end_d_node::begin_evaluation() {
    d_node::begin_evaluation();
    // What the constraint takes depends on what is mirrored, and not on the kind of the axis.
    const auto &spokes = hub_of()->spokes;
    // start_spokes begins the spokes from front to back, so when the last one gets here the front
    // one already has its count to copy.
    if (this == spokes.back())
        freedoms_taken = spokes.front()->freedoms_taken;
}

bool three_end_d_node::retire(node_status final_state) {
    hub_of()->retire_connections(final_state);
    return true;
}

// Sets the state only, on this spoke and its siblings alike; link ends stay as they are.
void three_end_d_node::settle(node_status final_state) {
    for (d_node *spoke : hub_of()->spokes)
        spoke->set_state(final_state);
}

void three_end_d_node::settle_value_link() { hub_of()->settle(); }

void three_end_d_node::refile_value_node(node_list &waiting) { hub_of()->refile(waiting); }

// Cuts the geometry side only for geometries outside the cluster, then the hub side of every link
// still enabled. With two of the three geometries in the cluster, one geometry end is disabled
// here and the two members keep theirs.
void three_end_d_node::detach_outside(const numeric_cluster &cluster) {
    for (link_end *at_hub : hub_of()->links.all())
        if (link_end *at_geometry = at_hub->partner_end(); !cluster.has_member(at_geometry->node_or_set()))
            at_geometry->disable_link();
    for (link_end *at_hub : hub_of()->links.enabled())
        at_hub->disable_link();
}

void three_end_d_node::refile_outside(const numeric_cluster &cluster, node_list &waiting) {
    hub_of()->refile_outside(cluster, waiting);
}

std::optional<placement_target> symmetric_spoke_d_node::placement_value() const {
    if (type == GRX_SYMMETRY_AXIS_SPOKE)
        return placement_target{type, 0.0};
    // The spoke from the first geometry looks at the second and the other way round; the value
    // follows from where that partner is now, measured against the axis.
    const g_node *partner = other_node_of(first_end_node());
    return placement_target{type, mirror_value(*partner->shape, *hub_third_geometry()->shape)};
}

std::optional<placement_target> midpoint_spoke_d_node::placement_value() const {
    if (type == GRX_MIDPOINT_SPOKE)
        return placement_target{type, 0.0};
    // With the middle at (0, 0) and a point at (3, 4) as the opposite end, this end gets the value
    // 5.
    const g_node *opposite = other_node_of(first_end_node());
    return placement_target{type,
                            distance_to_geometry(hub_third_geometry()->shape->position(), *opposite->shape)};
}

// ---- The constraints that they serve ----

three_geometry_d_node::three_geometry_d_node(std::unique_ptr<dimension_item> record, g_node &first,
                                             g_node &second, g_node &third, node_list *owner,
                                             dimension_type_code dimension_type, void *application)
    : d_node(std::move(record), first, second, owner, dimension_type, application), third_(&third) {}

fixedness three_geometry_d_node::fixedness_class() const {
    return fixedness_of({first_end_node(), second_end_node(), third_});
}

// The base class is not told of the third geometry, so its pointer is exchanged here; otherwise it
// would go on naming the replaced node.
void three_geometry_d_node::refresh_after_change(const g_node *old_node, g_node *new_node) {
    if (third_ == old_node)
        third_ = new_node;
    d_node::refresh_after_change(old_node, new_node);
}

void three_geometry_d_node::start_spokes(hub_node &hub, d_node &from_first, d_node &from_second,
                                         d_node &from_third) {
    // The order matters: begin_evaluation on a spoke reads the hub's list of spokes, so the
    // connections must be set before the loop.
    hub.reset_solution();
    hub.set_connections(&from_first, &from_second, &from_third);
    for (d_node *spoke : hub.spokes)
        spoke->begin_evaluation();
    step_aside();
}

} // namespace sketch_solver
