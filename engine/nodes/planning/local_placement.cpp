// Taking a node out of the graph: the side on which the drawing shows it is recorded, its connections are
// hidden from its neighbours, and those are asked again.

#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Whether the link takes part in finding the position and direction of its node.
bool is_placing_link(const link_end &end) {
    const d_node &connection = *end.dimension();
    return !connection.is_out_of_play() && !connection.is_equal_radius_like() &&
           connection.type != GRX_PARAMETER_LINK && connection.type != GRX_DEPENDENCE;
}

// Places the node from the links it still has. A negative orientation ends the attempt before the
// status, the list or the neighbours' links are touched. After that the order matters: shared
// values first, then the node's own status, then its links, and the neighbours last, because they
// are classified again from the links that are still enabled on their side.
bool place_directly(g_node &geometry, const link_stack &links, node_list &resolved, node_list &candidates) {
    bool keeps_help = true;
    const int orientation = geometry.record_local_sides(&keeps_help);
    if (orientation < 0)
        return false;
    geometry.orientation = orientation;
    // Recording may clear `keeps_help`, which starts as true. The shape and the links then give up
    // their help together.
    if (!keeps_help) {
        geometry.set_shape_flag(false);
        for (const link_end *end : links)
            end->connection()->access->set_help_mode(false);
    }

    // Done while the links are untouched, because the test inside counts them against the active
    // links of the value.
    complete_shared_values(links, resolved, candidates);
    geometry.mark_resolved_into(resolved);
    geometry.settle_local_links(RESOLVED);
    for (const link_end *end : geometry.radius_links.enabled())
        end->connection()->as_r_node()->settle_value_resolved();
    geometry.offer_neighbours(candidates);
    return true;
}

/// The relation between `heir` and `far` that stands in for `connection`; none when they are in no such one.
std::optional<dimension_type_code> inherited_relation(const d_node &connection, const g_node &heir,
                                                      const g_node &far) {
    // The relation is read from the geometries as they lie, not copied from the connection. A
    // parallel link from the fixed node to `far` thus becomes a perpendicular one if `heir` stands
    // at right angles to `far`. When neither direction test holds, the position and size tests are
    // still tried.
    const solve_geometry &own = *heir.shape;
    const solve_geometry &other = *far.shape;
    if (connection.has_aspect(ASPECT_DIRECTION) && heir.has_direction_kind()) {
        if (are_parallel(own, other))
            return GRX_PARALLEL;
        if (are_perpendicular(own, other))
            return GRX_PERPENDICULAR;
    }
    if (connection.type == GRX_CONCENTRIC && heir.has_position_kind() && same_position(own, other))
        return GRX_CONCENTRIC;
    if (connection.type == GRX_EQUAL_RADIUS && same_size(own, other))
        return GRX_EQUAL_RADIUS;
    return std::nullopt;
}

void hand_links_to_twin(const g_node &fixed, g_node &twin) {
    for (link_end *end : fixed.links.enabled()) {
        // The link between the two stays where it is, since moving it would join the twin to
        // itself.
        if (end->far_node() == &twin)
            continue;
        end->move_to_node(twin);
        // Recorded again because one of the two geometries has changed, and only after the move,
        // when the twin is already the end.
        end->dimension()->record_chirality();
    }
}

void hand_relations_to(const g_node &fixed, g_node &heir) {
    node_list &connections = heir.top_owner()->internal_d_list;
    for (const link_end *end : fixed.links.enabled()) {
        g_node &far = *end->far_node();
        if (&far == &heir || !far.is_plainly_fixed())
            continue;
        d_node &connection = *end->dimension();
        if (const auto relation = inherited_relation(connection, heir, far))
            heir.add_internal_d(far, *relation, connections, nullptr, false)->flags |= D_OUT_OF_PLAY;
        // The old connection is closed even if no relation was inherited, because both of its
        // geometries are fixed. With its ends disabled, `settle_local_links` does not retire it
        // once more.
        connection.set_state(BETWEEN_FIXED);
        connection.disable_ends();
    }
}

/// The relations among fixed geometry take no freedoms, but they tell which directions and positions are the
/// same. Before a fixed node leaves the graph, a fixed neighbour takes over the ones that pass through it.
void hand_over_fixed_links(const g_node &fixed) {
    // An identity link has precedence, for the twin can take over the links themselves. Otherwise
    // the first plainly fixed neighbour of the same folded kind gets derived relations. At most
    // one neighbour inherits, and without a suitable one nothing is handed over.
    for (const link_end *end : fixed.links.enabled())
        if (end->dimension()->is_identity_link())
            return hand_links_to_twin(fixed, *end->far_node());
    for (const link_end *end : fixed.links.enabled()) {
        g_node &far = *end->far_node();
        if (far.is_plainly_fixed() && far.folded_kind() == fixed.folded_kind())
            return hand_relations_to(fixed, far);
    }
}

} // namespace

// A snapshot for callers that move or disable links while they walk, as these steps change the
// list of enabled links.
link_stack copy_of_links(const g_node &geometry) {
    link_stack links;
    for (link_end *end : geometry.links.enabled())
        links.push(end);
    return links;
}

bool g_node::place_locally(node_list &resolved, node_list &candidates, node_list &internal_connections) {
    // Neighbours may have left since the node was filed.
    link_stack links_out;
    local_code = classify_local_solve(nullptr, &links_out, true);
    // A code for a group, pair, chain or cluster hands the work to a new node and returns whether
    // that succeeded. A split code only moves part of the links to a proxy, after which this node
    // is placed from the rest.
    switch (local_code) {
    case LOCAL_NONE:
        return false;
    case LOCAL_GROUP:
        return place_as_group(*this, links_out, resolved, candidates);
    case LOCAL_SYMMETRIC_PAIR:
        return bundle_pair(*this, resolved, candidates);
    case LOCAL_SPOKE_CHAIN:
    case LOCAL_SPOKE_CHAIN_NO_CIRCLE:
        return cluster_chain(*this, resolved, candidates);
    case LOCAL_LINE_CLUSTER:
        // The proxy must come first: it takes the angular links and leaves one parallel link
        // instead, and the cluster is built from what remains.
        make_symmetry_proxy(*this, candidates, internal_connections);
        return cluster_locally(*this, resolved, candidates);
    case LOCAL_CLUSTER:
        return cluster_locally(*this, resolved, candidates);
    case LOCAL_SPLIT_PROXY:
        if (is_circle_kind())
            make_radius_proxy(*this, candidates, internal_connections);
        else
            make_symmetry_proxy(*this, candidates, internal_connections);
        break;
    case LOCAL_SPLIT_CENTRE:
        make_centre_proxy(*this, candidates, internal_connections);
        break;
    case LOCAL_SPLIT_ELLIPSE_RADII:
        make_ellipse_radius_proxy(*this, candidates, internal_connections);
        break;
    default:
        break;
    }
    // The links are copied only now, so that those a proxy has taken are not among them.
    return place_directly(*this, copy_of_links(*this), resolved, candidates);
}

int g_node::record_local_sides(bool *keeps_help) {
    // In list order, as `place_from_connections` will take them.
    four_links placing{};
    std::size_t count = 0;
    for (link_end *end : links.enabled()) {
        if (!is_placing_link(*end))
            continue;
        // The test stands before the write and keeps the index within the four places. A point
        // with four placing links and a parameter link still counts 4; a fifth placing link is
        // refused.
        if (count == placing.size())
            return NOT_RECORDABLE;
        placing[count++] = end;
    }

    switch (count) {
    case 0:
        return NO_ORIENTATION;
    case 1:
        return record_connection_side(*placing[0], keeps_help);
    case 2:
        return record_two_connection_sides(*placing[0], *placing[1], !is_free_circle(), keeps_help);
    case 3:
        return record_three_connection_sides(*placing[0], *placing[1], *placing[2], keeps_help);
    default:
        return is_point() ? record_four_connection_sides(placing) : NOT_RECORDABLE;
    }
}

void g_node::settle_local_links(node_status state) {
    // An anchor overrides `state`: its links become BETWEEN_FIXED whatever the caller asks for. A
    // node that merely lies in a fixed set hands its links over too, but those left are given
    // `state`.
    const bool is_anchor = is_plainly_fixed_or_frozen();
    const g_node *set = containing_set();
    // From a crowded node the relations would be handed on again and again, each time all of them.
    if ((is_anchor || (set && set->is_plainly_fixed())) && links.active() > 1 && !is_crowded(*this))
        hand_over_fixed_links(*this);

    // Copied after the hand-over, so that links given to a twin or closed there are not retired
    // here.
    for (link_end *end : copy_of_links(*this))
        retire_placing_link(*end, is_anchor ? BETWEEN_FIXED : state);
}

void g_node::offer_neighbours(node_list &candidates) {
    for (const link_end *end : radius_links.enabled())
        end->connection()->refile_value_node(candidates);

    for (const link_end *end : copy_of_links(*this)) {
        d_node &connection = *end->dimension();
        if (connection.is_out_of_play())
            continue;
        connection.refile_value_node(candidates);
        if (connection.type != GRX_PARAMETER_LINK)
            refile_node(far_body(*end), candidates);
        if (is_in_offset_family(*end->far_node()))
            refile_with_offsets(end->far_node()->offset_base(), candidates);
    }
    if (is_parametric_or_spline() && !curve_has_dependence())
        propagate_to_rigid_body(*source_node(), candidates);
}

void g_node::mark_resolved_into(node_list &resolved) {
    set_solve_state(*this, RESOLVED);
    move_to_list(&resolved);
    placement_stamp = top_owner()->new_cluster_number();
}

void complete_shared_values(const link_stack &links, node_list &resolved, node_list &candidates) {
    for (const link_end *end : links) {
        if (!end->dimension()->is_shared_distance())
            continue;
        value_node &shared = *end->dimension()->value_node();
        // The link itself is counted. With two links here on a value that has three active ones, 2
        // is not 3 and the value waits; with two of two it depends on these links alone and is
        // placed. The status test passes over a value that is already resolved when the loop
        // reaches its next link.
        const auto sharing = std::ranges::count_if(
            links, [&](const link_end *other) { return other->dimension()->value_node() == &shared; });
        if (shared.status != RESOLVED && sharing > 1 && sharing == shared.value_links.active())
            shared.place_locally(resolved, candidates, shared.top_owner()->internal_d_list);
    }
}

void retire_placing_link(link_end &end, node_status state) {
    end.connection()->set_state(state);
    // Only the neighbour's end is disabled. The link stays in the node's own list, where
    // `offer_neighbours` still has to find it.
    end.partner_end()->disable_link();
    end.connection()->settle_value_link();
}

void return_to_candidates(g_node &geometry, node_list &candidates) {
    if (geometry.owner() != &geometry.top_owner()->resolved_list)
        geometry.move_to_graph_list(candidates);
}

g_node *refile_node(g_node *geometry, node_list &candidates) {
    // Classification may name another node to be placed instead, and that one is filed and
    // returned. The start value covers the case that none is named. Without a local solution
    // nothing is moved and the result is null.
    g_node *out_node = geometry;
    if (geometry->classify_local_solve(&out_node, nullptr, true) == LOCAL_NONE)
        return nullptr;
    return_to_candidates(*out_node, candidates);
    return out_node;
}

void refile_with_offsets(g_node *geometry, node_list &candidates) {
    const ptr_stack<g_node> family = collect_with_offsets(*geometry);
    for (g_node *member : family.top_down())
        if (member->status != RESOLVED && member->owner() != &candidates)
            refile_node(member, candidates);
}

} // namespace sketch_solver
