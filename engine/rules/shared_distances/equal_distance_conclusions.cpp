// The constraints that equal distances imply.

#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/rules/shared_distances/shared_distance_figures.h"
#include "engine/rules/shared_distances/shared_distance_rules.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// A shared distance between two points of a line, seen from one of them.
struct segment {
    const stated_distance *distance;
    g_node *start, *end, *line;

    vector2 run() const { return place_of(*end) - place_of(*start); }
};

class conclusions {
public:
    explicit conclusions(graph_contents &graph)
        : graph_(graph), facts_(graph), lengths_(graph, facts_, equal_lengths::PARALLELS_ONLY) {
        for (const stated_distance &distance : lengths_.distances())
            if (g_node *line = distance.line) {
                segments_.push_back({&distance, distance.first, distance.second, line});
                segments_.push_back({&distance, distance.second, distance.first, line});
            }
    }

    bool run() {
        equal_segment_parallels();
        for (const segment &next : segments_) {
            equal_distance_perpendiculars(next);
            parallel_gap_perpendiculars(next);
        }
        merge_implied_classes();
        kite_rhombus_rule();
        for (const stated_distance &distance : lengths_.distances()) {
            concentric_gap_distances(distance);
            equal_radius_from_shared_distances(distance);
            shared_distance_tangent_points(distance);
        }
        // Last: after a new identity the facts speak of groups that are no more.
        same_side_equal_distances();
        return has_changed_;
    }

private:
    // What the sub-rules have in common

    /// The class as it is now; 0 when the distance is missing or has been retired.
    static int class_of(const stated_distance *distance) {
        return distance && distance->connection->is_fully_enabled()
                   ? distance->connection->value_node_serial()
                   : 0;
    }

    static bool share_class(const stated_distance *one, const stated_distance *other) {
        return one != other && class_of(one) != 0 && class_of(one) == class_of(other);
    }

    bool relate_directions(g_node &first, dimension_type_code type, g_node &second) {
        if (share_direction_class(first, second) || !may_be_tied(first, second))
            return false;
        first.add_internal_constraint(type, second, graph_.internal_d_list);
        return has_changed_ = true;
    }

    void merge_classes(const stated_distance &one, const stated_distance &other) {
        if (class_of(&one) == 0 || class_of(&other) == 0 || class_of(&one) == class_of(&other))
            return;
        merge_value_nodes(*one.connection->value_node(), *other.connection->value_node());
        has_changed_ = true;
    }

    /// The figure makes the distance of the two equal to `known`.
    void extend_class(const stated_distance &known, g_node &first, g_node &second) {
        if (const stated_distance *stated = lengths_.distance_between(first, second))
            return merge_classes(known, *stated);
        if (class_of(&known) == 0 || !may_be_tied(first, second) ||
            find_link_between_groups(first, second, link_scope::all,
                                     [](const d_node &link) { return link.is_shared_distance(); }))
            return;
        make_shared_distance(first, second, *known.connection->value_node(), graph_.internal_d_list);
        has_changed_ = true;
    }

    // The sub-rules

    /// Equal segments between two lines: if one pair of opposite sides is parallel, so is the other.
    void equal_segment_parallels() {
        struct rung {
            const segment *side;
            g_node *start_rail, *end_rail;
        };
        findings_by_key<3, rung> rungs;
        for (const segment &side : segments_) {
            const contact_facts::geometry_list end_rails = facts_.meeting(*side.end, &g_node::is_line);
            for (g_node *start_rail : facts_.meeting(*side.start, &g_node::is_line))
                for (g_node *end_rail : end_rails)
                    if (start_rail != side.line && end_rail != side.line &&
                        start_rail->rigid_label < end_rail->rigid_label)
                        rungs.add({class_of(side.distance), start_rail->rigid_label, end_rail->rigid_label},
                                  {&side, start_rail, end_rail});
        }
        rungs.for_each_repetition([this](const rung &one, const rung &other) {
            const segment &first = *one.side, &second = *other.side;
            const double size = first.run().length();
            if (first.line == second.line || !are_drawn_apart(*first.start, *second.start, size) ||
                !are_drawn_apart(*first.end, *second.end, size) || !lines_cross(*first.line, *one.start_rail))
                return false;
            const vector2 a = place_of(*first.start), b = place_of(*first.end);
            const vector2 c = place_of(*second.start), d = place_of(*second.end);
            // Between parallel rails they are parallel, or lean apart like the legs of a trapezoid.
            if (one.start_rail->same_direction_label(*one.end_rail))
                return lean_to_one_side(one.start_rail->shape->line_direction(), b - a, d - c) &&
                       relate_directions(*first.line, GRX_PARALLEL, *second.line);
            return first.line->same_direction_label(*second.line) && dot(b - a, d - c) > 0.0 &&
                   relate_directions(*one.start_rail, GRX_PARALLEL, *one.end_rail);
        });
    }

    /// A segment to a line that is as long as the height over it is that height.
    void equal_distance_perpendiculars(const segment &side) {
        for (g_node *base : facts_.meeting(*side.end, &g_node::is_line))
            if (const stated_distance *height = lengths_.distance_between(*side.start, *base);
                share_class(side.distance, height) && relate_directions(*side.line, GRX_PERPENDICULAR, *base))
                height->connection->retire(PRUNED);
    }

    /// A segment between parallels that is as long as their gap is perpendicular to them.
    void parallel_gap_perpendiculars(const segment &side) {
        for (g_node *rail : facts_.meeting(*side.start, &g_node::is_line))
            if (const g_node *other = facts_.line_through(*side.end, rail->direction_label);
                other && share_class(side.distance, lengths_.distance_between(*rail, *other)))
                relate_directions(*rail, GRX_PERPENDICULAR, *side.line);
    }

    /// Classes with members that parallels make equal have one value.
    void merge_implied_classes() {
        findings_by_key<1, const stated_distance *> groups;
        for (const stated_distance &distance : lengths_.distances())
            groups.add({lengths_.group_of(distance.measure.id)}, &distance);
        groups.for_each_repetition([this](const stated_distance *one, const stated_distance *other) {
            merge_classes(*one, *other);
            return class_of(one) != 0;
        });
    }

    /// A kite with one pair of parallel sides is a rhombus.
    void kite_rhombus_rule() {
        findings_by_key<2, const segment *> from_one_corner;
        for (const segment &side : segments_)
            if (class_of(side.distance) != 0)
                from_one_corner.add({side.start->rigid_label, class_of(side.distance)}, &side);
        using corner = std::pair<const segment *, const segment *>;
        findings_by_key<2, corner> corners;
        from_one_corner.for_each_repetition([&corners](const segment *one, const segment *other) {
            if (one->end->rigid_label > other->end->rigid_label)
                std::swap(one, other);
            if (lines_cross(*one->line, *other->line))
                corners.add({one->end->rigid_label, other->end->rigid_label}, {one, other});
            return false;
        });
        corners.for_each_repetition([this](corner top, corner bottom) {
            // The two corners lie on different sides of the diagonal between them.
            if (cross(top.first->run(), top.second->run()) *
                        cross(bottom.first->run(), bottom.second->run()) >=
                    0.0 ||
                class_of(top.first->distance) == class_of(bottom.first->distance))
                return false;
            for (const auto &[known, other] : {std::pair(top, bottom), {bottom, top}})
                if (known.first->line->same_direction_label(*other.second->line) &&
                    relate_directions(*known.second->line, GRX_PARALLEL, *other.first->line))
                    merge_classes(*top.first->distance, *bottom.first->distance);
            return false;
        });
    }

    /// Concentric circles that touch two parallels on one side are as far apart as those.
    void concentric_gap_distances(const stated_distance &gap) {
        if (!gap.first->is_line() || !gap.second->is_line())
            return;
        const bool from_second = is_more_crowded(*gap.first, *gap.second);
        g_node &near = from_second ? *gap.second : *gap.first, &far = from_second ? *gap.first : *gap.second;
        for (const auto [circle, touch] : tangent_circles(near)) {
            const auto concentric = facts_.centres().circles_about(circle);
            if (concentric.size() > CROWDED_LINK_COUNT || is_crowded(circle))
                continue;
            for (g_node *other : concentric)
                if (const link_end *other_touch =
                        other->same_set(circle) ? nullptr : tangency_of(*other, far);
                    other_touch && !is_crowded(*other) &&
                    offsets_keep_tangency(*touch.partner_end(), *other_touch) &&
                    (place_of(circle) - place_of(*other)).length() <
                        std::abs(radius_of(circle) - radius_of(*other)))
                    extend_class(gap, circle, *other);
        }
    }

    /// Two circles have one radius when a segment between them repeats their line of centres, or when radii
    /// to the ends of a parallel of that line are equal.
    void equal_radius_from_shared_distances(const stated_distance &distance) {
        if (!distance.joins_points())
            return;
        const concentric_classes &centres = facts_.centres();
        for (const auto [one, other] : circles_shifted_along(facts_, *distance.first, *distance.second))
            if (share_class(&distance,
                            lengths_.distance_between(*centres.centre_of(*one), *centres.centre_of(*other))))
                equalise_radii(*one, *other);

        for (const auto &[centre, end] :
             {std::pair(distance.first, distance.second), {distance.second, distance.first}})
            if (g_node *circle = facts_.circle_through(*end, *centre))
                equalise_along_parallel(distance, *circle, *centre, *end);
    }

    void equalise_along_parallel(const stated_distance &radius, g_node &circle, g_node &centre, g_node &end) {
        for (const g_node *line : facts_.meeting(end, &g_node::is_line)) {
            const g_node *centre_line = facts_.line_through(centre, line->direction_label);
            if (!centre_line)
                continue;
            for (const g_node *other_end : facts_.meeting(*line, &g_node::is_point))
                for (g_node *other : facts_.meeting(*other_end, &g_node::is_circle_kind))
                    if (const g_node *other_centre = facts_.centres().centre_of(*other);
                        other_centre && facts_.meet(*other_centre, *centre_line) &&
                        share_class(&radius, lengths_.distance_between(*other_centre, *other_end)))
                        equalise_radii(circle, *other);
        }
    }

    void equalise_radii(g_node &first, g_node &second) {
        if (first.same_radius_label(second) || !may_be_tied(first, second))
            return;
        first.add_internal_constraint(GRX_EQUAL_RADIUS, second, graph_.internal_d_list);
        has_changed_ = true;
    }

    /// Equal circles on one side of a tangent touch it as far apart as their centres are. The centres are the
    /// better ones to place by that distance.
    void shared_distance_tangent_points(const stated_distance &distance) {
        if (!distance.joins_points())
            return;
        for (const tangent_segment &tangent : tangent_segments(facts_, *distance.first, *distance.second)) {
            g_node *first = facts_.centres().centre_of(*tangent.first);
            g_node *second = facts_.centres().centre_of(*tangent.second);
            if (first && second && tangent.has_circles_on_one_side() &&
                tangent.first->same_radius_label(*tangent.second))
                extend_class(distance, *first, *second);
        }
    }

    /// Two points of a line, equally far from a third one and on one side of it, are one point: if they lie
    /// on one circle or ellipse as well, or on perpendiculars, which then are one line.
    void same_side_equal_distances() {
        findings_by_key<4, const segment *> alike;
        for (const segment &side : segments_)
            if (class_of(side.distance) != 0)
                alike.add({side.start->rigid_label, side.line->rigid_label, class_of(side.distance),
                           dot(side.run(), side.line->shape->line_direction()) > 0.0},
                          &side);
        std::vector<std::pair<g_node *, g_node *>> identical;
        alike.for_each_repetition([&](const segment *one, const segment *other) {
            g_node *first = facts_.line_through(*one->end, -one->line->direction_label);
            g_node *second = facts_.line_through(*other->end, -one->line->direction_label);
            if (first && second)
                identical.emplace_back(first, second);
            else if (std::ranges::any_of(
                         facts_.meeting_both(*one->end, *other->end, &g_node::has_position_kind),
                         [&](const g_node *curve) { return facts_.meet(*curve, *one->start); }))
                identical.emplace_back(one->end, other->end);
            return true;
        });
        for (const auto &[first, second] : identical)
            if (may_be_tied(*first, *second)) {
                make_identical(*first, *second, graph_);
                has_changed_ = true;
            }
    }

    graph_contents &graph_;
    contact_facts facts_;
    equal_lengths lengths_;
    std::vector<segment> segments_;
    bool has_changed_ = false;
};

// A class with the value zero

bool ends_meet(const d_node &distance) {
    g_node &first = *distance.first_end_node(), &second = *distance.second_end_node();
    return first.same_set(second) || (!first.same_kind(second) && incidence_of(first, second));
}

void join_ends(const d_node &distance, graph_contents &graph) {
    g_node &first = *distance.first_end_node(), &second = *distance.second_end_node();
    if (ends_meet(distance))
        return;
    const bool are_circles = first.is_circle_kind() && second.is_circle_kind();
    if (are_circles ? first.same_position_label(second) : first.same_kind(second))
        make_identical(first, second, graph);
    else
        first.add_internal_constraint(are_circles ? GRX_TANGENT : GRX_COINCIDENT, second,
                                      graph.internal_d_list);
}

/// When the ends of one member meet, those of all do.
bool zero_distance_classes(graph_contents &graph) {
    bool has_changed = false;
    for (g_node *geometry : graph.unknown_list.members<g_node>()) {
        if (!geometry->is_d4_value_node())
            continue;
        small_array<d_node *, 8> members;
        for (const link_end *link : geometry->as_value_node()->value_links.enabled())
            members.push_back(link->dimension());
        const auto can_meet = [](const d_node *member) {
            return ends_meet(*member) || may_be_tied(*member->first_end_node(), *member->second_end_node());
        };
        if (std::ranges::none_of(members, [](const d_node *member) { return ends_meet(*member); }) ||
            !std::ranges::all_of(members, can_meet))
            continue;
        for (d_node *member : members) {
            join_ends(*member, graph);
            member->retire(PRUNED);
        }
        has_changed = true;
    }
    return has_changed;
}

} // namespace

bool rule_equal_distance_configurations(graph_contents &graph) {
    return zero_distance_classes(graph) || conclusions(graph).run();
}

} // namespace sketch_solver
