#include "engine/evaluation/graph_splitter.h"

#include "engine/base/abort_check.h"
#include "engine/evaluation/level_order.h"
#include "engine/evaluation/node_graph.h"
#include "engine/evaluation/node_grouping.h"
#include "engine/evaluation/unresolved_network.h"
#include "engine/graph/computed_d_node.h"
#include "engine/nodes/groups/owner_group_node.h"
#include "engine/nodes/sets/anchor_census.h"
#include "engine/nodes/sets/member_images.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>

// Cuts are made at points, lines, circles and ellipses. Pieces that hang on a free-form curve are left to the
// clusters, which find the same solutions.

namespace sketch_solver {
namespace {

/// Of points and lines, and of circles with a known radius.
constexpr int point_freedoms = 2;

/// A computed connection beside another one to the same geometry only repeats it.
bool has_doubled_link(const g_node &geometry) {
    const link_list &links = geometry.links;
    return links.active() == 2 && links.first()->far_node() == links.first()->next_end()->far_node();
}

cut_size safe_cuts(const unresolved_network &network) {
    // Across a cut at two vertices one side dictates their distance. A side that is loose might dictate one
    // that the other cannot take, where together they would find a solution.
    if (network.inner_freedoms > 0)
        return cut_size::one_vertex;
    // All is turned to fit the piece that stays. Unless that is held, a slight turn of it throws the far end
    // of a long figure aside, which one cluster would leave where it is drawn.
    constexpr int most_floating_vertices = 200;
    return network.held_count < 2 && network.vertices.count() > most_floating_vertices
               ? cut_size::one_vertex
               : cut_size::up_to_two_vertices;
}

/// Two connections hold the same centre to the same line. One of them is too many, even if something loose
/// makes up for it in the count of the whole.
bool has_doubled_distance(const unresolved_network &network) {
    std::set<std::pair<int, const g_node *>> distances;
    for (const d_node *connection : network.connections) {
        const g_node *centre = connection->first_end_node(), *line = connection->second_end_node();
        if (centre->is_line())
            std::swap(centre, line);
        if (line->is_line() && centre->centre_label != 0 && centre->free_after_radius() == point_freedoms &&
            !distances.emplace(centre->centre_label, line).second)
            return true;
    }
    return false;
}

/// Makes every cut that a network offers, places the nodes at the cuts that can be placed then, and mends the
/// cuts at which there is none. They are all made first, because a hinge is often freed only by two together.
class network_splitter {
public:
    network_splitter(node_graph &graph, const unresolved_network &network, piece_motion motion)
        : graph_(graph), network_(network), keeps_direction_(motion == piece_motion::keeping_directions) {}

    bool run() {
        find_parts();
        // One geometry that hangs at one other and has no local solution is over-defined, whatever the count.
        if (std::ranges::any_of(
                parts_, [](const part &side) { return side.has_connection && !side.is_more_than_a_pair; }))
            return false;
        // A small cluster costs less than the pieces of it do when they have to be brought together. So does
        // a large one whose pieces all hang on the same lines.
        constexpr int few_vertices = 100;
        if ((network_.vertices.count() < few_vertices || network_.joined_lines != NO_INDEX) &&
            !is_each_part_constructible())
            return false;
        for (int index = 0; index < parts_.count(); ++index)
            cut_or_merge(index);
        for (const part &split : parts_)
            if (split.owner)
                place_at_cut(*split.owner);

        bool has_kept_one = false;
        for (part &split : parts_) {
            if (split.owner && is_relied_on(*split.owner))
                split.owner->requeue(graph_.unknown_list);
            else if (split.owner)
                std::exchange(split.owner, nullptr)->replace_group();
            has_kept_one |= split.owner != nullptr;
        }
        if (has_kept_one)
            tell_owners_their_nodes();
        return has_kept_one;
    }

private:
    struct part : graph_piece {
        /// For each vertex of the cut, the link ends on it that belong to this side.
        std::array<std::vector<link_end *>, 2> ends;
        bool has_connection = false;
        /// One of its edges, and whether it has any other that does not run beside that.
        std::optional<std::pair<int, int>> last_edge{};
        bool is_more_than_a_pair = false;
        owner_group_node *owner = nullptr;
    };

    /// Two further vertices stand for the ground. As both touch all that is grounded, no cut without them
    /// has any of it inside. They come first, and so lie in the piece that stays.
    void find_parts() {
        index_table<graph_edge> edges;
        if (std::ranges::any_of(network_.vertices, &unresolved_network::vertex::is_grounded)) {
            ground_count_ = 2;
            edges.push_back({0, 1});
            for (int index = 0; index < network_.vertices.count(); ++index)
                if (network_.vertices[index].is_grounded)
                    edges.insert(edges.end(), {{0, index + ground_count_}, {1, index + ground_count_}});
        }
        const int first_connection = edges.count();
        for (const auto &[first, second] : network_.edges)
            edges.push_back({first + ground_count_, second + ground_count_});

        const piece_tree tree =
            find_pieces(network_.vertices.count() + ground_count_, edges, safe_cuts(network_));
        for (const graph_piece &piece : tree.pieces)
            parts_.push_back({piece, {}});
        for (part &side : parts_) {
            side.is_more_than_a_pair |= side.parent == NO_INDEX || side.cut[1] != NO_INDEX;
            if (side.parent != NO_INDEX)
                parts_[side.parent].is_more_than_a_pair = true;
        }
        part_of_connection_.assign(tree.piece_of_edge.begin() + first_connection, tree.piece_of_edge.end());
        for (int index = 0; index < network_.connections.count(); ++index) {
            const d_node &connection = *network_.connections[index];
            const graph_edge &edge = edges[first_connection + index];
            part &holder = parts_[part_of_connection_[index]];
            holder.has_connection = true;
            const std::pair<int, int> ends = std::minmax(edge[0], edge[1]);
            holder.is_more_than_a_pair |= std::exchange(holder.last_edge, ends).value_or(ends) != ends;
            hand_over(holder, edge[0], connection.first_end);
            hand_over(holder, edge[1], connection.second_end());
        }
    }

    /// Whether every part has a geometry that no more connections hold there than a construction can use.
    bool is_each_part_constructible() const {
        for (int index = 0; index < parts_.count(); ++index)
            if (parts_[index].has_connection && !is_constructible(index))
                return false;
        return true;
    }

    bool is_constructible(int index) const {
        index_table<int> taken(network_.vertices.size() + static_cast<std::size_t>(ground_count_), 0);
        int slack = 0;
        for (int number = 0; number < network_.connections.count(); ++number) {
            if (part_of_connection_[number] != index)
                continue;
            const int freedoms = network_.connections[number]->freedoms_taken;
            slack -= freedoms;
            for (const int end : network_.edges[number]) {
                slack += taken[end + ground_count_] == 0 ? point_freedoms : 0;
                taken[end + ground_count_] += freedoms;
            }
        }
        // A part that is not rigid takes the distance across a cut from the other side.
        constexpr int plane_motions = 3;
        for (int cut_off = 0; cut_off < parts_.count() && slack > plane_motions; ++cut_off)
            if (const part &side = parts_[cut_off];
                side.cut[1] != NO_INDEX && (cut_off == index || side.parent == index))
                for (const int end : side.cut)
                    ++taken[end];

        for (int vertex = ground_count_; vertex < taken.count(); ++vertex)
            if (const g_node &geometry = body(vertex);
                taken[vertex] > 0 && !geometry.is_held() &&
                (geometry.is_set_node() || taken[vertex] <= point_freedoms))
                return true;
        return false;
    }

    static std::vector<link_end *> *ends_at(part &side, int vertex) {
        return vertex == side.cut[0] ? &side.ends[0] : vertex == side.cut[1] ? &side.ends[1] : nullptr;
    }

    static void hand_over(part &side, int vertex, link_end *end) {
        if (std::vector<link_end *> *ends = ends_at(side, vertex))
            ends->push_back(end);
    }

    const unresolved_network::vertex &vertex_at(int vertex) const {
        return network_.vertices[vertex - ground_count_];
    }
    g_node &body(int vertex) const { return *vertex_at(vertex).body; }

    /// A line whose direction is kept stays whole, and the piece slides along it.
    bool is_shared(int vertex) const { return keeps_direction_ && body(vertex).is_line(); }

    bool can_cut_at(const std::array<int, 2> &cut) const {
        const auto is_fit = [this](int vertex) {
            return vertex >= ground_count_ && vertex_at(vertex).can_be_imaged;
        };
        // A held line may have thousands of links, so only those into the network are asked.
        const auto has_bounded_value = [this](int vertex) { return vertex_at(vertex).has_bounded_value; };
        // Where parallel lines are joined, all other cuts have been tried.
        const int lines = network_.joined_lines;
        if (!is_fit(cut[0]) || (lines != NO_INDEX && std::ranges::count(cut, lines + ground_count_) == 0))
            return false;
        if (cut[1] == NO_INDEX)
            return !keeps_direction_ || body(cut[0]).is_point() || body(cut[0]).is_circle_kind();
        if (!is_fit(cut[1]))
            return false;
        const g_node &first = body(cut[0]), &second = body(cut[1]);
        // Two that lie alike do not say how the piece is turned.
        return !same_frame_feature(*first.shape, *second.shape) && !(first.is_held() && second.is_held()) &&
               is_anchor_pair(first, second, keeps_direction_) &&
               std::ranges::none_of(cut, has_bounded_value);
    }

    void cut_or_merge(int index) {
        part &side = parts_[index];
        if (side.parent == NO_INDEX)
            return;
        part &rest = parts_[side.parent];
        if (side.has_connection && can_cut_at(side.cut)) {
            if (side.cut[1] == NO_INDEX)
                side.owner =
                    new image_owner_group_node(make_image(side, 0), graph_.resolved_list, keeps_direction_);
            else
                cut_at_pair(side, rest);
            return;
        }
        rest.has_connection |= side.has_connection;
        for (std::size_t which : {0u, 1u}) {
            std::vector<link_end *> &own = side.ends[which];
            if (std::vector<link_end *> *ends = own.empty() ? nullptr : ends_at(rest, side.cut[which])) {
                if (ends->size() < own.size())
                    ends->swap(own);
                ends->insert(ends->end(), own.begin(), own.end());
            }
        }
    }

    g_node &make_image(const part &side, std::size_t which) {
        g_node &source = body(side.cut[which]);
        if (is_shared(side.cut[which]))
            return source;
        g_node &image = *new set_member_image(source, graph_.unresolved_list);
        for (const link_end *size : source.radius_links.enabled())
            new image_r_node(image, *size->connection()->as_r_node(), graph_.internal_r_list);
        for (link_end *end : side.ends[which])
            end->move_to_node(image);
        return image;
    }

    void cut_at_pair(part &side, part &rest) {
        g_node &first = body(side.cut[0]), &second = body(side.cut[1]);
        const dimension_type_code type = joining_type(first, second);
        g_node &first_image = make_image(side, 0), &second_image = make_image(side, 1);
        computed_d_node &outside = add_computed_d(first, second, graph_.internal_d_list, type);
        computed_d_node &inside = add_computed_d(first_image, second_image, graph_.internal_d_list, type);
        outside.join_ring(inside);
        hand_over(rest, side.cut[0], outside.first_end);
        hand_over(rest, side.cut[1], outside.second_end());
        side.owner = new anchor_owner_group_node(inside, &first_image != &first, &second_image != &second,
                                                 graph_.resolved_list, keeps_direction_);
    }

    dimension_type_code joining_type(const g_node &first, const g_node &second) const {
        if (first.is_line() && second.is_line())
            return first.opposite_direction_label(second) ? GRX_PERPENDICULAR : GRX_ANGLE;
        if (first.is_line() || second.is_line())
            return GRX_DISTANCE;
        return keeps_direction_ ? GRX_DISPLACEMENT : GRX_DISTANCE;
    }

    void place_at_cut(const owner_group_node &owner) {
        for (g_node *geometry : owner.nodes_at_cut()) {
            // A shared line has the connections of both sides.
            if (is_planned(*geometry) || geometry->is_held() || (keeps_direction_ && geometry->is_line()) ||
                has_doubled_link(*geometry))
                continue;
            // Any other local solution would only hang further nodes on one that may be merged again.
            const bool is_ready = geometry->local_solve(nullptr, false) != READINESS_NOT_LOCAL;
            const local_solve_code code = geometry->local_code;
            // No group may be glued by a displacement that could still become the one that is measured. And
            // what is placed where nearly equal lines cross would take the whole piece far away.
            if (is_ready && (code == LOCAL_DIRECT || (code == LOCAL_GROUP && !keeps_direction_)) &&
                !is_ready_but_loosely_held(*geometry) &&
                geometry->place_locally(graph_.resolved_list, graph_.unknown_list, graph_.internal_d_list)) {
                if (code == LOCAL_GROUP)
                    placing_groups_.insert(geometry->group);
                return;
            }
        }
    }

    /// The members of a group stay unresolved until they have been planned among themselves.
    bool is_planned(const g_node &geometry) const {
        return geometry.status == RESOLVED || (geometry.group && placing_groups_.contains(geometry.group));
    }

    bool is_relied_on(const owner_group_node &owner) const {
        return std::ranges::any_of(owner.nodes_at_cut(),
                                   [this](const g_node *geometry) { return is_planned(*geometry); });
    }

    void tell_owners_their_nodes() {
        index_table<owner_group_node *> carrier(parts_.size(), nullptr);
        for (int index = parts_.count() - 2; index >= 0; --index) {
            const part &side = parts_[index];
            owner_group_node *outer = carrier[side.parent];
            carrier[index] = side.owner ? side.owner : outer;
            if (outer && side.owner && side.owner->link())
                outer->carry_ends_of(*side.owner->link()->ring_next());
        }
        for (int index = 0; index < network_.connections.count(); ++index)
            if (owner_group_node *owner = carrier[part_of_connection_[index]])
                owner->carry_ends_of(*network_.connections[index]);
    }

    node_graph &graph_;
    const unresolved_network &network_;
    const bool keeps_direction_;
    int ground_count_ = 0;
    index_table<part> parts_;
    index_table<int> part_of_connection_;
    std::unordered_set<const g_node *> placing_groups_;
};

bool has_line(const node_list &list) {
    for (const g_node *geometry : list.members<g_node>())
        if (geometry->is_line())
            return true;
    return false;
}

/// Of which the network has more than one line.
std::vector<int> shared_line_directions(const unresolved_network &network) {
    std::map<int, int> lines;
    for (const unresolved_network::vertex &member : network.vertices)
        if (member.body->is_line() && member.body->direction_label != 0)
            ++lines[member.body->direction_label];
    std::vector<int> directions;
    for (const auto &[direction, count] : lines)
        if (count > 1)
            directions.push_back(direction);
    return directions;
}

/// Cuts off pieces that hang on a point and on several parallel lines.
bool split_along_lines(node_graph &graph, const unresolved_network &network) {
    if (network.inner_freedoms < 0 || safe_cuts(network) == cut_size::one_vertex)
        return false;
    return std::ranges::any_of(shared_line_directions(network), [&](int direction) {
        return network_splitter(graph, network.with_joined_lines(direction), piece_motion::keeping_directions)
            .run();
    });
}

std::vector<unresolved_network> find_networks(const node_graph &graph, piece_motion motion) {
    std::vector<unresolved_network> networks;
    visited_set<g_node> seen;
    for (g_node *start : graph.unresolved_list.members<g_node>())
        if (!start->is_held() && !start->is_auxiliary_node() && !seen.contains(start))
            networks.emplace_back(*start, motion, seen);
    return networks;
}

/// Answers whether `pass` has done something to any of the networks.
template <class Pass>
bool for_each_of(const std::vector<unresolved_network> &networks, Pass pass) {
    bool has_acted = false;
    for (const unresolved_network &network : networks)
        if (!check_abort())
            has_acted |= pass(network);
    return has_acted;
}

} // namespace

bool take_networks_apart(node_graph &graph) {
    const auto scale = [&](const unresolved_network &network) { return group_for_scaling(graph, network); };
    const auto stretch = [&](const unresolved_network &network) {
        return network.inner_freedoms >= 0 && group_for_stretching(graph, network);
    };
    const auto split_for = [&](piece_motion motion) {
        return [&graph, motion](const unresolved_network &network) {
            // Only a cluster of the whole can tell which connections are too many.
            return network.inner_freedoms >= 0 && !has_doubled_distance(network) &&
                   network_splitter(graph, network, motion).run();
        };
    };

    const auto split_along = [&](const unresolved_network &network) {
        return split_along_lines(graph, network);
    };

    // A pass that does not act leaves the graph as it was.
    const std::vector<unresolved_network> whole = find_networks(graph, piece_motion::rigid);
    const bool is_tied_by_angles = std::ranges::any_of(whole, &unresolved_network::has_angular_connections);
    const std::vector<unresolved_network> without_angles =
        is_tied_by_angles ? find_networks(graph, piece_motion::keeping_directions)
                          : std::vector<unresolved_network>();
    const std::vector<unresolved_network> &parted = is_tied_by_angles ? without_angles : whole;
    return for_each_of(parted, scale) || for_each_of(whole, stretch) ||
           for_each_of(whole, split_for(piece_motion::rigid)) ||
           (has_line(graph.unresolved_list) &&
            (for_each_of(parted, split_for(piece_motion::keeping_directions)) ||
             for_each_of(parted, split_along)));
}

} // namespace sketch_solver
