/*
 * Walks the graph outwards from one node and records what it meets as vertices and edges, each
 * named by its index. The vertex table doubles as the queue of the walk: following the links of
 * one body appends those not met before, and held bodies are entered but not followed further.
 * Freedoms taken by connections are subtracted on the way, those of the bodies added at the end. A
 * second step can merge parallel lines in a copy, which leaves the first network as it was.
 */
#include "engine/evaluation/unresolved_network.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <cassert>

namespace sketch_solver {
namespace {

constexpr int plane_motions = 3;

/// Nothing but its connections says where it has to lie.
bool moves_freely(const g_node &geometry) {
    for (const link_end *end : geometry.radius_links.enabled())
        if (end->connection()->value_end)
            return false;
    return (geometry.is_basic_kind() || geometry.is_kind(GRX_CIRCLE_IN_SET, GRX_SET, GRX_HUB)) &&
           geometry.p_nodes.empty() && geometry.offsets.empty() && geometry.term_links.active() == 0 &&
           geometry.status != NOT_RESOLVABLE;
}

bool has_given_radii(const g_node &geometry) {
    for (const link_end *end : geometry.radius_links.enabled())
        if (end->connection()->computes_value())
            return false;
    return geometry.free_after_radius() == kind_rigid_freedoms(geometry.kind());
}

bool has_bounded_radius(const g_node &geometry) {
    for (const link_end *end : geometry.radius_links.enabled())
        if (end->connection()->needs_numeric_solving)
            return true;
    return false;
}

/// It holds wherever its two ends are moved together.
bool moves_with_its_ends(const d_node &connection) {
    // A directed distance changes when both ends are turned together, and a value tied to a
    // variable depends on more than the ends.
    return connection.type != GRX_DISPLACEMENT && connection.type != GRX_DEPENDENCE &&
           !connection.value_end && !connection.value_node_link() &&
           !connection.distance_direction().is_directed();
}

} // namespace

unresolved_network::unresolved_network(g_node &start, piece_motion motion, visited_set<g_node> &seen) {
    index_of(start);
    // The table grows inside the loop, so the count is read anew each time and `body` refers to
    // the node, not to its entry in the table.
    for (int index = 0; index < vertices.count(); ++index) {
        g_node &body = *vertices[index].body;
        // Not entered in `seen` either, so that a walk from another free node can still end at the
        // same held geometry.
        if (body.is_held())
            continue;
        seen.insert(&body);
        follow_links(index, body, motion);
        // Connections of the members count as those of the set, whose index is passed on for them.
        if (const set_node *set = as_set(&body))
            for (const g_node *member : set->members.members<g_node>())
                follow_links(index, *member, motion);
    }
    for (const vertex &member : vertices) {
        member.body->number = 0;
        if (member.body->is_held())
            ++held_count;
        else
            inner_freedoms += member.body->is_set_node() ? plane_motions : member.body->free_after_radius();
    }
    // Motions of the whole piece are not inner ones: three without held geometry, one with a
    // single held body, such as turning about a point, and none with more. Two free points with a
    // distance give 2 + 2 - 1 - 3 = 0.
    inner_freedoms -= held_count == 0 ? plane_motions : held_count == 1 ? 1 : 0;
}

// Indices stay valid, since the other lines keep their vertices and only lose their edges.
// `inner_freedoms` and `held_count` are copied and still describe the lines as separate.
unresolved_network unresolved_network::with_joined_lines(int direction_label) const {
    unresolved_network joined = *this;
    const auto is_joined = [&](int index) {
        return vertices[index].body->is_line() && vertices[index].body->direction_label == direction_label;
    };
    for (int index = 0; index < vertices.count(); ++index) {
        if (!is_joined(index))
            continue;
        if (joined.joined_lines == NO_INDEX)
            joined.joined_lines = index;
        vertex &all = joined.vertices[joined.joined_lines];
        const vertex &line = vertices[index];
        all.is_grounded |= line.is_grounded;
        all.can_be_imaged &= line.can_be_imaged;
        all.has_bounded_value |= line.has_bounded_value;
        if (line.body->is_held())
            all.body = line.body;
    }

    joined.edges.clear();
    joined.connections.clear();
    for (int index = 0; index < edges.count(); ++index) {
        graph_edge ends = edges[index];
        for (int &end : ends)
            end = is_joined(end) ? joined.joined_lines : end;
        if (ends[0] != ends[1]) {
            joined.edges.push_back(ends);
            joined.connections.push_back(connections[index]);
        }
    }
    return joined;
}

int unresolved_network::index_of(g_node &body) {
    if (body.number == 0) {
        vertices.push_back({&body, body.is_held(),
                            body.is_basic_kind() && has_given_radii(body) && !body.proxy_target(),
                            has_bounded_radius(body)});
        // The number is the index plus one, as 0 means not met yet.
        body.number = vertices.count();
    }
    assert(vertices[body.number - 1].body == &body && "an earlier walk has left its numbers behind");
    return body.number - 1;
}

void unresolved_network::follow_links(int index, const g_node &geometry, piece_motion motion) {
    vertices[index].is_grounded |= !moves_freely(geometry);
    for (const link_end *end : geometry.links.enabled()) {
        d_node *connection = end->dimension();
        if (!connection || !end->partner_end()) {
            vertices[index].is_grounded = true;
            continue;
        }
        if (!connection->is_fully_enabled())
            continue;
        vertices[index].has_bounded_value |= connection->needs_numeric_solving;
        g_node &far = *end->partner_end()->node_or_set();
        // A connection between two free bodies is met from both sides and counts from its first
        // end only. Held bodies are not followed, so a connection to one is met just once and
        // counts from whichever end that is.
        const bool is_turn_of_this_end = end == connection->first_end || far.is_held();
        if (is_turn_of_this_end)
            inner_freedoms -= connection->freedoms_taken;
        if (connection->is_angular_type()) {
            has_angular_connections = true;
            if (motion == piece_motion::keeping_directions)
                continue;
        }

        const int far_index = index_of(far);
        const bool is_carried = moves_with_its_ends(*connection);
        vertices[index].is_grounded |= !is_carried;
        // The line that gives the direction is tied to this distance without an edge that shows
        // it, so its vertex, or that of its set, is grounded too.
        if (g_node *line = connection->distance_direction().line)
            vertices[index_of(line->containing_set() ? *line->containing_set() : *line)].is_grounded = true;
        if (!is_carried || connection->hub_of() || connection->has_flag(D_PARAMETER_NODES))
            vertices[index].can_be_imaged = vertices[far_index].can_be_imaged = false;
        vertices[far_index].has_bounded_value |= connection->needs_numeric_solving;
        if (is_turn_of_this_end && far_index != index) {
            edges.push_back(end == connection->first_end ? graph_edge{index, far_index}
                                                         : graph_edge{far_index, index});
            connections.push_back(connection);
        }
    }
}

} // namespace sketch_solver
