/*
 * Adds up turns and offsets between lines in two weighted union-find structures, so that the
 * difference between two lines joined by a chain can be read off. The constructor gathers the
 * labelled lines, then states angles from direction labels, fixed lines, angle dimensions and
 * symmetries, in that order, and after them signed offsets. The statement that joins two groups
 * stands; a later one within a group is dropped without being compared. Angles are in radians.
 */
#include "engine/rules/identity/line_measures.h"

#include "engine/base/resolution_context.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/connections/figure_searches.h"

#include <cmath>
#include <numbers>

namespace sketch_solver {

namespace {

constexpr double half_turn = std::numbers::pi;

double drawn_angle(const g_node &from, const g_node &to) {
    const vector2 first = from.shape->line_direction(), second = to.shape->line_direction();
    return std::atan2(cross(first, second), dot(first, second));
}

} // namespace

line_measures::differences::entry line_measures::differences::root_of(const g_node &line) {
    // A line met for the first time becomes its own root with the next free index, even when it is
    // only being asked about.
    const auto [found, is_new] = index_.try_emplace(&line, static_cast<int>(entries_.size()));
    if (is_new)
        entries_.push_back({found->second, 0.0});
    entry result{found->second, 0.0};
    while (entries_[result.parent].parent != result.parent) {
        // Halves the path on the way.
        entry &step = entries_[result.parent];
        // Both entries are read before this one is overwritten. A root is its own parent at 0.0,
        // so an entry right below the root keeps its values.
        step = {entries_[step.parent].parent, step.over_parent + entries_[step.parent].over_parent};
        result = {step.parent, result.over_parent + step.over_parent};
    }
    return result;
}

bool line_measures::differences::state(const g_node &from, const g_node &to, double difference) {
    const entry first = root_of(from), second = root_of(to);
    if (first.parent == second.parent)
        return false;
    // Only roots are linked, so the difference has to be restated between them. If `from` is 2
    // over its root, `to` is 1 over its own and the difference is 5, the second root lies 2 + 5 -
    // 1 = 6 over the first.
    entries_[second.parent] = {first.parent, first.over_parent + difference - second.over_parent};
    return true;
}

std::optional<double> line_measures::differences::between(const g_node &from, const g_node &to) {
    const entry first = root_of(from), second = root_of(to);
    return first.parent == second.parent ? std::optional(second.over_parent - first.over_parent)
                                         : std::nullopt;
}

line_measures::line_measures(const graph_contents &graph) {
    std::vector<g_node *> lines;
    for_each_node(graph.unknown_list, [&lines](g_node &geometry) {
        if (geometry.is_line() && geometry.direction_label != 0)
            lines.push_back(&geometry);
    });
    add_up_angles(graph, lines);
    add_up_offsets(lines);
}

void line_measures::add_up_angles(const graph_contents &graph, const std::vector<g_node *> &lines) {
    std::unordered_map<int, const g_node *> first_of_class;
    const g_node *first_fixed = nullptr;
    for (const g_node *line : lines) {
        // Labels of opposite sign stand for directions at right angles, so one class holds both.
        // The sense of the quarter turn does not matter, as angles count only up to half turns.
        const g_node &first =
            *first_of_class.try_emplace(std::abs(line->direction_label), line).first->second;
        angles_.state(first, *line, first.same_direction_label(*line) ? 0.0 : 0.5 * half_turn);
        if (!line->is_plainly_fixed())
            continue;
        first_fixed = first_fixed ? first_fixed : line;
        // Fixed lines cannot turn, so the drawing itself gives the angle between them, and this
        // joins their classes.
        angles_.state(*first_fixed, *line, drawn_angle(*first_fixed, *line));
    }
    for (const d_node *angle : enabled_connections(graph, GRX_ANGLE))
        if (const auto target = angle->placement_value();
            target && !angle->value_end && !angle->computes_value())
            angles_.state(*angle->first_end_node(), *angle->second_end_node(), target->value);

    // One symmetry may settle what the next one needs. Longer chains are left to the drawing.
    constexpr int most_rounds = 3;
    const std::vector<d_node *> symmetries = enabled_connections(graph, GRX_SYMMETRY_AXIS_SPOKE);
    bool has_learnt = true;
    // A round that adds nothing ends the loop early. The |= does not short-circuit, so each
    // symmetry is tried in every round.
    for (int round = 0; round < most_rounds && std::exchange(has_learnt, false); ++round)
        for (const d_node *axis_spoke : symmetries)
            has_learnt |= carry_through(*axis_spoke);
}

/// The axis halves the turn from a line to its image.
bool line_measures::carry_through(const d_node &axis_spoke) {
    const g_node &line = *axis_spoke.hub_first_geometry(), &image = *axis_spoke.hub_second_geometry();
    const g_node &axis = *axis_spoke.hub_third_geometry();
    if (!line.is_line())
        return false;
    // Line to axis and axis to image are the same turn, so either one gives the other.
    if (const std::optional<double> to_axis = angles_.between(line, axis))
        return angles_.state(axis, image, *to_axis);
    if (const std::optional<double> from_axis = angles_.between(axis, image))
        return angles_.state(line, axis, *from_axis);
    const std::optional<double> whole = angles_.between(line, image);
    if (!whole)
        return false;
    // Of the two bisectors, the one that is drawn.
    const double drawn = drawn_angle(line, axis);
    // The whole turn is known up to half turns, so its half is known only up to quarter turns. The
    // remainder picks the candidate nearest to the drawing: in degrees, a whole of 60 and a drawn
    // 118 give 30 - 118 = -88, remainder 2, and so 120.
    return angles_.state(line, axis, drawn + std::remainder(0.5 * *whole - drawn, 0.5 * half_turn));
}

void line_measures::add_up_offsets(const std::vector<g_node *> &lines) {
    std::unordered_map<int, const g_node *> first_parallel, first_fixed;
    for (const g_node *line : lines) {
        // Offsets count to the right of one line of each direction.
        const g_node &reference = *first_parallel.try_emplace(line->direction_label, line).first->second;
        // Lines of one label may be drawn in opposite directions; without this factor their
        // offsets would add up with mixed signs.
        const double sense =
            dot(line->shape->line_direction(), reference.shape->line_direction()) < 0.0 ? -1 : 1;
        const auto drawn_offset = [&](const g_node &to) {
            return sense * offset_from_line(place_of(to), *line->shape);
        };

        if (line->is_plainly_fixed()) {
            const g_node &fixed = *first_fixed.try_emplace(line->direction_label, line).first->second;
            offsets_.state(*line, fixed, drawn_offset(fixed));
        }
        // A distance has only a size, so the drawing supplies its side: a value of 8 with a drawn
        // offset of -7.6 is stated as -8.
        for (const link_end *end : line->links.enabled())
            if (const d_node &link = *end->dimension(); link.is_known_line_distance())
                offsets_.state(*line, *end->far_node(),
                               link.type == GRX_DISTANCE
                                   ? std::copysign(link.value(), drawn_offset(*end->far_node()))
                                   : 0.0);
    }
}

std::optional<double> line_measures::angle_between(const g_node &first, const g_node &second) {
    return angles_.between(first, second);
}

bool line_measures::are_offset(const g_node &first, const g_node &second) {
    // False also covers lines with no settled offset, so it does not prove that they coincide.
    const std::optional<double> offset = offsets_.between(first, second);
    return offset && std::abs(*offset) > linear_resolution();
}

} // namespace sketch_solver
