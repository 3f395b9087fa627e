/*
 * Builds proxies from a copy of the subject's shape and sets up their labels. The base constructor
 * gives each a fresh rigid label, and the derived one then takes over the labels of the aspect it
 * shares. A rigid proxy also trades places with its subject and needs tie_to_subject to connect
 * the two.
 */
#include "engine/nodes/auxiliary/proxy_nodes.h"

#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/sets/member_images.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/geometry/geometry_tests.h"

namespace sketch_solver {

proxy_node::proxy_node(g_node &geometry, node_list &list)
    : g_node(std::make_unique<solve_geometry_copy>(*geometry.shape), list), subject(geometry) {
    // The copied shape is kept, but the proxy starts unsolved whatever the state of its subject.
    g_node::reset_solution();
    rigid_label = top_owner()->new_rigid_label();
}

void proxy_node::take_rank_of_subject() {
    drag_level = subject.drag_level;
    measure = subject.measure;
}

symmetry_proxy_node::symmetry_proxy_node(g_node &geometry, node_list &list) : proxy_node(geometry, list) {
    direction_label = subject.direction_label;
    take_rank_of_subject();
}

bool symmetry_proxy_node::is_parallel_by_link(g_node &line) const {
    // Source nodes are compared because either line may itself be a proxy of the same geometry.
    for (const link_end *end : links.all())
        if (end->type() == GRX_PARALLEL && end->far_node()->source_node() == line.source_node())
            return true;
    return false;
}

void symmetry_proxy_node::set_status(node_status new_status) {
    if (!first_link || !first_link->far_node()->is_line())
        return;
    g_node &line = *first_link->far_node();
    connector &distance = *first_link->connection();
    // The status passes on only if the line has it too or is linked as parallel, the distance has
    // no value_end, and the solved directions differ. From here on parallel_link must be set.
    if ((line.status != new_status && !is_parallel_by_link(line)) || distance.value_end ||
        are_parallel(*shape, *line.shape))
        return;

    subject.set_status(new_status);
    distance.cap_state(new_status);
    parallel_link->cap_state(NOT_CHANGED);
}

radius_proxy_node::radius_proxy_node(g_node &geometry, node_list &list) : proxy_node(geometry, list) {
    radius_label = subject.radius_label;
    // A new centre label keeps the proxy from counting as concentric with its subject.
    centre_label = top_owner()->new_class_label();
    take_rank_of_subject();
}

centre_proxy_node::centre_proxy_node(g_node &geometry, node_list &list) : proxy_node(geometry, list) {
    centre_label = subject.centre_label;
    radius_label = top_owner()->new_radius_label();
}

rigid_proxy_node::rigid_proxy_node(g_node &member, node_list &list)
    : proxy_node(member, *member.containing_set()->member_list()) {
    rigid_label = subject.rigid_label;
    direction_label = subject.direction_label;
    centre_label = subject.centre_label;
    take_rank_of_subject();
    hand_over_inner_links(subject, *this);
    subject.move_to_list(&list);
    as_set(containing_set())->note_changed_members();
}

void rigid_proxy_node::tie_to_subject(node_list &connections) {
    // A point gets one connection, a line two, and a circle one, or two in a scalable set, where
    // its radius must be tied as well.
    subject.add_internal_d(*this, is_circle_kind() ? GRX_CONCENTRIC : GRX_COINCIDENT, connections);
    if (is_line())
        subject.add_internal_d(*this, GRX_PARALLEL, connections);
    if (is_circle_kind() && in_scalable_set())
        subject.add_internal_d(*this, GRX_EQUAL_RADIUS, connections);
}

} // namespace sketch_solver
