/*
 * Supplies the searches for mirrored figures with places to start from, and retires connections
 * that others imply. The chord tables are built once, from the whole symmetries known at that
 * moment, and are only read afterwards. A search gathers its grounds in a `reasons` object, which
 * flattens symmetries, chords and common points into single connections. Pruning is tried only
 * after those grounds have been checked.
 */
#include "engine/rules/symmetry/mirror_searches.h"

#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/connections/connection_pruning.h"
#include "engine/rules/identity/turns_of_lines.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

std::optional<common_neighbour> uncrowded_common_point(g_node &first, g_node &second) {
    if (is_crowded(first) && is_crowded(second))
        return std::nullopt;
    return common_point_of(first, second);
}

ptr_stack<link_end> outside_links(g_node &geometry) {
    ptr_stack<link_end> links;
    collect_outside_links(geometry, links);
    return links;
}

bool are_nearer_perpendicular(const g_node &first, const g_node &second) {
    const vector2 one = first.shape->direction(), other = second.shape->direction();
    // The lengths cancel, and the absolute values make the sense of either line irrelevant. At 60
    // degrees 0.5 is less than 0.87, so the answer is true; at exactly 45 it is meant to be false.
    return std::abs(dot(one, other)) < std::abs(cross(one, other));
}

bool are_one_across(const symmetry &lines, vector2 place, fixed_directions &fixed) {
    const vector2 on_axis = project_point_on_line(place, *lines.axis.shape);
    // Turns of 1 and 2 against a distance of 4 make the lines one, since 3 < 4; against a distance
    // of 2 they stay two.
    return way_of_turn_across(lines.first, lines.axis, on_axis, fixed) +
               way_of_turn_across(lines.second, lines.axis, on_axis, fixed) <
           (place - on_axis).length();
}

fixed_members::fixed_members(const graph_contents &graph) {
    for_each_node(graph.unknown_list, [this](g_node &geometry) {
        // The insertion comes last, so that a geometry failing the other tests cannot take the
        // label from one that passes.
        if (geometry.is_plainly_fixed() && geometry.record_code() == DRAG_RECORD_NONE &&
            by_label_.try_emplace(geometry.rigid_label, &geometry).second)
            members_.push_back(&geometry);
    });
}

g_node *fixed_members::of(const g_node &geometry) const {
    const auto found = by_label_.find(geometry.rigid_label);
    return found != by_label_.end() ? found->second : nullptr;
}

// ---- Chords ----

bisected_chords::bisected_chords(const mirror_map &mirrors) {
    // Thousands of pairs may lie on one line.
    label_map<std::optional<common_neighbour>> crossings;
    const auto find_chord = [&](const symmetry &ends) {
        for (const auto [line, end_on_line] : few_lines_through(ends.first)) {
            if (!line.opposite_direction_label(ends.axis))
                continue;
            // A failed search is stored as well, so an empty entry that is not new means that
            // there is no crossing to use.
            const auto [crossing, is_new] = crossings.try_emplace({line.rigid_label, ends.axis.rigid_label});
            if (is_new)
                crossing->second = common_point_of(line, ends.axis);
            const std::optional<common_neighbour> &middle = crossing->second;
            // An end that lies on the axis would be its own middle, and the chord would have no
            // length.
            if (middle && !middle->node->same_set(ends.first) && !middle->node->same_set(ends.second)) {
                chords_.push_back({ends, line, end_on_line, *middle});
                return true;
            }
        }
        return false;
    };
    mirrors.for_each([&](const symmetry &ends) {
        // Lines are sought through the first end only, hence the second try from the other end. A
        // symmetry yields one chord at most.
        return ends.first.is_point() && (find_chord(ends) || find_chord(ends.reversed()));
    });

    for (const bisected_chord &chord : chords_) {
        by_end_[chord.ends.first.rigid_label].push_back(chord);
        // Reversing swaps the ends alone: `end_on_line` still belongs to the end at which the line
        // was found.
        by_end_[chord.ends.second.rigid_label].push_back(chord.reversed());
        by_middle_[chord.middle.node->rigid_label].push_back(chord);
    }
}

std::span<const bisected_chord> bisected_chords::select(const chords_by_label &chords, const g_node &point) {
    const auto found = chords.find(point.rigid_label);
    if (found == chords.end() || std::ssize(found->second) > mirror_map::most_mirrors)
        return {};
    return found->second;
}

// ---- Retiring ----

void reasons::add(d_node *connection) {
    // An image that needs no reason brings null, which must not reach the checks below.
    if (connection)
        connections_.push_back(connection);
}

void reasons::add(const common_neighbour &common) {
    add(*common.first);
    add(*common.second);
}

void reasons::add(const bisected_chord &chord) {
    add(chord.ends);
    add(chord.end_on_line);
    add(chord.middle);
}

void reasons::add(const reasons &more) {
    for (d_node *connection : more.connections_)
        add(connection);
}

bool reasons::stand_without(const d_node &implied) const {
    // With no reasons at all this is true.
    return std::ranges::all_of(connections_, [&](const d_node *reason) {
        const hub_node *hub = reason->hub_of();
        return reason != &implied && reason->first_end->is_enabled() &&
               (!hub || hub->code == HUB_POSITIONS_AND_DIRECTIONS);
    });
}

bool retire_if_implied(link_end &implied, const reasons &because) {
    return because.stand_without(*implied.dimension()) &&
           prune_with_duplicates(*implied.dimension(), because.connections());
}

bool retire_one_of(std::initializer_list<link_end *> links, const reasons &because) {
    for (link_end *const &implied : links) {
        reasons all = because;
        // Of links A, B and C, A is tried on the strength of B and C, then B on that of A and C.
        for (link_end *const &other : links)
            if (&other != &implied)
                all = reasons(all, *other);
        if (retire_if_implied(*implied, all))
            return true;
    }
    return false;
}

} // namespace sketch_solver
