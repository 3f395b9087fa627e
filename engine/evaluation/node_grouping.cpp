/*
 * Decides whether the size or shape of an unresolved network can be settled by one planned group,
 * and if so takes the deciding dimensions out of it. Both entry points test the vertices, then the
 * connections, and only after that plan the group and refile the dimensions with the geometry at
 * their ends. Scaling looks for one length among distances and radii; stretching lets
 * stretching_search sort the connections into distances, axes and an angle. An entry point that
 * answers false has planned no group and refiled nothing.
 */
#include "engine/evaluation/node_grouping.h"

#include "engine/evaluation/node_graph.h"
#include "engine/evaluation/unresolved_network.h"
#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/nodes/groups/split_group_node.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/placement/drivers/side_recording.h"

#include <algorithm>
#include <utility>

namespace sketch_solver {
namespace {

bool can_be_scaled(const unresolved_network::vertex &member) {
    g_node &geometry = *member.body;
    return !member.is_grounded && geometry.is_free_simple_node() && !geometry.companion_node() &&
           geometry.owned_nodes.empty();
}

/// Null unless there is exactly one.
connector *only_length(const unresolved_network &network) {
    // A radius counts as a length just as a distance does, so a network with one distance and one
    // radius has two and is not scaled. A single length whose value is computed is refused as
    // well.
    std::vector<connector *> lengths;
    for (d_node *connection : network.connections)
        if (!connection->has_no_fixed_value())
            lengths.push_back(connection);
    for (const unresolved_network::vertex &member : network.vertices)
        for (const link_end *end : member.body->radius_links.enabled())
            lengths.push_back(end->connection());
    return lengths.size() == 1 && !lengths[0]->computes_value() ? lengths[0] : nullptr;
}

bool can_be_stretched(const unresolved_network::vertex &member) {
    g_node &geometry = *member.body;
    return !member.is_grounded && geometry.is_free_point_line_node() && !geometry.is_auxiliary_node() &&
           !geometry.companion_node() && !geometry.proxy_target() && geometry.owned_nodes.empty();
}

bool are_one_place(const g_node &first, const g_node &second) {
    return &first == &second || first.same_set(second);
}

// Compares places rather than nodes: a link to another point of the same set as `point` counts
// too.
bool passes_through(const g_node &line, const g_node &point) {
    for (const link_end *end : line.links.all())
        if (end->type() == GRX_COINCIDENT && are_one_place(*end->far_node(), point))
            return true;
    return false;
}

/// The line from which the distance is measured; null between points.
const g_node *measured_line(const d_node &distance) {
    return distance.first_end_node()->is_line()    ? distance.first_end_node()
           : distance.second_end_node()->is_line() ? distance.second_end_node()
                                                   : nullptr;
}

/// Finds what a network that only has incidences and parallels otherwise is stretched to.
class stretching_search {
public:
    explicit stretching_search(const unresolved_network &network) {
        // Once a connection does not fit, the short circuit keeps note() from seeing the rest.
        // What has been found is then incomplete, so result() has to test is_fit_.
        for (d_node *connection : network.connections)
            is_fit_ = is_fit_ && (connection->is_parallel_or_coincident() || note(*connection));
    }

    std::optional<stretching_dimensions> result() {
        // Distances come as none or as a pair, and a pair leaves room for one angle at most. Two
        // distances with a right angle pass this test; one distance alone, or two with two angles,
        // do not.
        const bool has_distances = !found_.distances.empty();
        if (!is_fit_ || (has_distances && (found_.distances.size() != 2 || angles_.size() > 1)))
            return std::nullopt;
        // Brings the repeated right angle to the front, then other right angles, then general
        // angles, so that the axes are a right angle whenever one was noted. With a right angle
        // stated twice and one general angle the ranks are 0 and 2: the first gives the axes, the
        // second becomes `found_.angle`.
        std::ranges::sort(angles_, {}, [this](const d_node *angle) { return rank(*angle); });
        if (!angles_.empty()) {
            // A right angle stays one when the network is stretched along its lines.
            found_.axes = angles_[0];
            found_.keeps_axes = rank(*angles_[0]) == 0 || angles_.size() == 2;
        }
        if (angles_.size() == 2) {
            if (found_.axes->type != GRX_PERPENDICULAR)
                return std::nullopt;
            found_.angle = angles_[1];
        }
        return !found_.left_out().empty() && fit_to_axes() ? std::optional(found_) : std::nullopt;
    }

private:
    bool note(d_node &connection) {
        if (connection.value_end || connection.computes_value())
            return false;
        if (connection.type == GRX_ANGLE || connection.type == GRX_PERPENDICULAR)
            return note_angle(connection);
        if (connection.type != GRX_DISTANCE || !connection.crosses_sets() || connection.has_companion() ||
            found_.distances.size() == 2)
            return false;
        found_.distances.push_back(&connection);
        return true;
    }

    /// Right angles between the same two directions are one.
    bool note_angle(d_node &angle) {
        // The sign of a label is dropped, so lines labelled 4 and -4 count as one direction. Right
        // angles with label 0 are not compared, and each is stored. The first repeat sets
        // repeated_label_; a repeat in a second direction makes the network unfit.
        const int label = std::abs(angle.first_end_node()->direction_label);
        const auto is_same = [label](const d_node *other) {
            return other->type == GRX_PERPENDICULAR &&
                   std::abs(other->first_end_node()->direction_label) == label;
        };
        if (angle.type == GRX_PERPENDICULAR && label != 0 && std::ranges::any_of(angles_, is_same)) {
            const int known = std::exchange(repeated_label_, label);
            return known == 0 || known == label;
        }
        angles_.push_back(&angle);
        return angles_.size() <= 2;
    }

    int rank(const d_node &angle) const {
        if (angle.type != GRX_PERPENDICULAR)
            return 2;
        return repeated_label_ != 0 && std::abs(angle.first_end_node()->direction_label) == repeated_label_
                   ? 0
                   : 1;
    }

    /// A line from which a distance is measured has to keep its direction, or to turn with the two points of
    /// the other one.
    bool fit_to_axes() {
        if (!found_.axes || found_.distances.empty())
            return true;
        const g_node &first_axis = *found_.axes->first_end_node();
        const g_node &second_axis = *found_.axes->second_end_node();
        for (const int which : {0, 1}) {
            const g_node *line = measured_line(*found_.distances[which]);
            if (!line || line == &first_axis || line == &second_axis ||
                line->same_direction_label(first_axis) || line->same_direction_label(second_axis))
                continue;
            // At most one of the two distances can pass this way, since the other must then be
            // measured between points, for which measured_line() is null and the loop moves on.
            const d_node &other = *found_.distances[1 - which];
            if (measured_line(other) || !passes_through(*line, *other.first_end_node()) ||
                !passes_through(*line, *other.second_end_node()))
                return false;
            found_.line = construction_line::through_the_points;
        }
        return true;
    }

    stretching_dimensions found_;
    // A third angle is stored before note_angle() refuses it, so up to three entries occur.
    small_array<d_node *, 3> angles_;
    int repeated_label_ = 0; ///< of the right angle that is stated more than once
    bool is_fit_ = true;
};

} // namespace

bool group_for_scaling(node_graph &graph, const unresolved_network &network) {
    connector *length = std::ranges::all_of(network.vertices, can_be_scaled) ? only_length(network) : nullptr;
    if (!length)
        return false;

    g_node &start = *length->first_end->owner_node();
    if (r_node *radius = length->as_r_node()) {
        new radius_group_node(graph.resolved_list, *radius, start);
        radius->settle_resolved();
    } else {
        d_node &distance = *length->as_d_node();
        // A length of about zero would shrink the whole network to a point. These checks stand
        // before the first change to the graph, so a refusal here leaves the lists as they were.
        if (std::abs(distance.value()) < linear_resolution() || !distance.crosses_sets() ||
            distance.has_companion())
            return false;
        new connection_group_node(graph.resolved_list, distance, start);
        distance.prune_and_refile(graph.unknown_list);
        refile_node(distance.second_end_node(), graph.unknown_list);
    }
    refile_node(&start, graph.unknown_list);
    return true;
}

bool group_for_stretching(node_graph &graph, const unresolved_network &network) {
    if (!std::ranges::all_of(network.vertices, can_be_stretched))
        return false;
    const std::optional<stretching_dimensions> dimensions = stretching_search(network).result();
    if (!dimensions)
        return false;
    for (const d_node *distance : dimensions->distances)
        record_connection_side(*distance->first_end);
    if (!dimensions->are_independent())
        return false;

    std::vector<g_node *> members;
    for (const unresolved_network::vertex &member : network.vertices)
        members.push_back(member.body);
    // `members` is moved, but `dimensions` is not, because the loop below still reads it to refile
    // what is left out.
    new split_group_node(graph.resolved_list, *dimensions, std::move(members));
    for (d_node *dimension : dimensions->left_out()) {
        dimension->prune_and_refile(graph.unknown_list);
        refile_node(dimension->first_end_node(), graph.unknown_list);
        refile_node(dimension->second_end_node(), graph.unknown_list);
    }
    return true;
}

} // namespace sketch_solver
