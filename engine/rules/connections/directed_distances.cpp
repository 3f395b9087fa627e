#include "engine/rules/connections/connection_rules.h"

#include "engine/base/angles.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/help_ties.h"
#include "engine/graph/p_node.h"
#include "engine/graph/replacement_distance_d_node.h"
#include "engine/nodes/auxiliary/shape_follower.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/directed_distance.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/fixed_geometry/anchored_lines.h"

#include <map>
#include <tuple>

namespace sketch_solver {
namespace {

enum distance_end { FIRST_END, SECOND_END };

/// The line across a directed distance through the point where it meets one of its ends. None when the ends
/// have no such points.
std::optional<solve_line> measuring_line(const d_node &distance, distance_end end) {
    const vector2 along = distance.distance_direction().unit();
    const std::optional<closest_pair> points = nearest_points_along(
        *distance.end_node_1->shape, *distance.end_node_2->shape, *distance.access, along);
    if (!points)
        return std::nullopt;
    return solve_line(end == FIRST_END ? points->on_first : points->on_second, along.perpendicular());
}

/// Lets a measuring line start each solve on its geometry, wherever the application has put that meanwhile.
class measuring_line_follower final : public shape_follower {
public:
    measuring_line_follower(const d_node &distance, distance_end end) : distance_(distance), end_(end) {}

    void apply(solve_geometry &shape) override {
        if (const std::optional<solve_line> line = measuring_line(distance_, end_))
            shape.take_values_from(*line);
    }

private:
    const d_node &distance_;
    distance_end end_;
};

g_node &add_line(const solve_line &place, fix_state_code fix_state, graph_contents &graph) {
    auto &line = *new g_node(std::make_unique<solve_line>(place), graph.unknown_list);
    line.fix_state = fix_state;
    line.reset_solution();
    return line;
}

/// The lines that stay where they are, from which a distance in a fixed direction takes its bearing.
class reference_lines {
public:
    explicit reference_lines(graph_contents &graph) : graph_(graph) {
        visited_set<g_node> moved;
        for (const listed_move &move : graph.moves())
            moved.insert(move.geometry);
        for (g_node *line : graph.unknown_list.members<g_node>())
            if (line->is_line() && line->is_plainly_fixed() && !line->drag && !moved.contains(line))
                by_slope_.emplace(slope_of(line->shape->line_direction()), line);
    }

    /// Makes one where there is none.
    g_node &across(vector2 direction) {
        const double slope = slope_of(direction.perpendicular());
        const auto found = by_slope_.upper_bound(slope - angular_resolution());
        if (found != by_slope_.end() && found->first < slope + angular_resolution())
            return *found->second;

        // Off every round number, so that nothing in the drawing happens to lie on it.
        constexpr vector2 out_of_the_way{101.23456, 106.5432};
        g_node &made = add_line({out_of_the_way, direction.perpendicular()}, FIX_FIXED, graph_);
        by_slope_.emplace(slope, &made);
        return made;
    }

private:
    /// The same for both senses of a direction. It wraps round at an angle that nobody draws, where the only
    /// harm is a second line.
    static double slope_of(vector2 direction) {
        return std::fmod(angle_of_vector(direction) + 1.0, half_turn);
    }

    graph_contents &graph_;
    std::map<double, g_node *> by_slope_;
};

/// How the measuring lines of one distance must lie.
struct bearing {
    g_node &reference;
    dimension_type_code relation;
};

struct tied_line {
    g_node *line;
    d_node *tie;
    /// Other connections give it the bearing already.
    bool has_bearing;
};

class distance_restater {
public:
    explicit distance_restater(graph_contents &graph) : graph_(graph), internal_(graph.internal_d_list) {}

    void restate(d_node &distance) {
        const bearing wanted = bearing_of(distance.distance_direction());
        const tied_line first = line_for(distance, FIRST_END, wanted);
        const tied_line second = line_for(distance, SECOND_END, wanted);

        auto *replacement = new replacement_distance_d_node(
            distance, {first.line, second.line}, {first.tie, second.tie}, wanted.reference, internal_);
        replacement->add_parallel_for_lines(internal_, true);
        if (!first.has_bearing && !second.has_bearing)
            wanted.reference.add_internal_d(*first.line, wanted.relation, internal_);
    }

private:
    bearing bearing_of(const measuring_direction &direction) {
        if (direction.kind != GRX_FIXED_DIRECTION)
            return {*direction.line,
                    direction.kind == GRX_PERPENDICULAR_TO_LINE ? GRX_PARALLEL : GRX_PERPENDICULAR};
        if (!references_)
            references_.emplace(graph_);
        return {references_->across(direction.unit()), GRX_PARALLEL};
    }

    /// All distances of one bearing share the line through a point. At a circle each has its own, since each
    /// may change sides.
    tied_line line_for(const d_node &distance, distance_end end, const bearing &wanted) {
        g_node &geometry = end == FIRST_END ? *distance.end_node_1 : *distance.end_node_2;
        if (!geometry.is_point()) {
            g_node &line = add_measuring_line(distance, end);
            const p_node *parameter = find_p_node(geometry, distance);
            if (parameter && parameter->is_fixed())
                return {&line, &tie_at_fixed_parameter(line, geometry, distance), false};
            return {&line, &tie_through_help(geometry, line, GRX_TANGENT, distance, internal_), false};
        }
        const auto [entry, is_new] =
            through_points_.try_emplace({&geometry, &wanted.reference, wanted.relation});
        tied_line &shared = entry->second;
        if (is_new)
            shared = tie_to_point(add_measuring_line(distance, end), geometry, wanted);
        else
            shared.has_bearing = true;
        return shared;
    }

    /// The distance is from that point of the curve, whatever the tangent there.
    d_node &tie_at_fixed_parameter(g_node &line, g_node &curve, const d_node &distance) {
        auto &point = *new g_node(std::make_unique<solve_point>(distance.access->help_point(*curve.shape)),
                                  graph_.unknown_list);
        point.reset_solution();
        fix_tie_parameter(tie_through_help(curve, point, GRX_COINCIDENT, distance, internal_), curve);
        return *line.add_internal_d(point, GRX_COINCIDENT, internal_);
    }

    g_node &add_measuring_line(const d_node &distance, distance_end end) {
        g_node &line = add_line(*measuring_line(distance, end), FIX_FREE, graph_);
        line.shape_hook = std::make_unique<measuring_line_follower>(distance, end);
        return line;
    }

    /// Where the drawing has such a line already, the distance can then place that line directly.
    tied_line tie_to_point(g_node &line, g_node &point, const bearing &wanted) {
        g_node *drawn =
            find_touching_line_parallel_to(point, wanted.reference, point.shape->position(), wanted.relation);
        if (!drawn)
            return {&line, line.add_internal_d(point, GRX_COINCIDENT, internal_), false};
        d_node *identity = line.add_internal_d(*drawn, GRX_COINCIDENT, internal_, nullptr, false);
        identity->add_parallel_for_lines(internal_, true);
        return {&line, identity, true};
    }

    graph_contents &graph_;
    node_list &internal_;
    std::optional<reference_lines> references_;
    std::map<std::tuple<const g_node *, const g_node *, dimension_type_code>, tied_line> through_points_;
};

/// The incidence of the point with a line along `measuring_line` that fixed geometry holds; null when none.
link_end *parallel_anchor_found(line_anchors &anchors, g_node &point, const g_node &measuring_line) {
    const std::optional<vector2> along = anchors.direction_of(measuring_line);
    if (!along || !point.is_point())
        return nullptr;
    for (const auto [line, on_line] : few_lines_through(point)) {
        const anchored_line *place =
            anchors.fixed_twin(line) ? anchors.in_any_way(line) : anchors.through_fixed_points(line);
        if (place && std::abs(cross(place->direction, *along)) <= angular_resolution())
            return &on_line;
    }
    return nullptr;
}

} // namespace

void refuse_held_directed_distances(graph_contents &graph) {
    std::optional<line_anchors> anchors;
    for (d_node *distance : graph.application_d_list.members<d_node>()) {
        if (!distance->replaced_by || !distance->distance_direction().is_directed())
            continue;
        if (!anchors)
            anchors.emplace(graph);
        const d_node &replacement = *distance->replaced_by;
        link_end *first = parallel_anchor_found(*anchors, *distance->end_node_1, *replacement.end_node_1);
        link_end *second =
            first ? parallel_anchor_found(*anchors, *distance->end_node_2, *replacement.end_node_2) : nullptr;
        if (!second)
            continue;
        distance->set_state(NOT_RESOLVABLE);
        for (const link_end *incidence : {first, second}) {
            incidence->connection()->set_state(NOT_RESOLVABLE);
            for (g_node *geometry : {incidence->owner_node(), incidence->far_node()})
                if (!geometry->is_held())
                    set_solve_state(*geometry, NOT_RESOLVABLE);
        }
    }
}

void prepare_directed_distances(graph_contents &graph) {
    distance_restater restater(graph);
    // Two offsets of one curve have the same distance in every direction.
    for (d_node *distance : graph.application_d_list.members<d_node>())
        if (distance->distance_direction().is_directed() && !distance->has_flag(D_OFFSET_FAMILY) &&
            distance->first_end->is_enabled() && measuring_line(*distance, FIRST_END))
            restater.restate(*distance);
}

} // namespace sketch_solver
