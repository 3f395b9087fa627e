// Points and lines that the same ties hang on different instances are instances of each other.

#include "engine/base/abort_check.h"
#include "engine/base/drawn_difference.h"
#include "engine/base/solving_context.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"

#include <cmath>
#include <cstdlib>
#include <limits>

namespace sketch_solver {

namespace {

/// The ties that a geometry is looked up by, in pairs.
constexpr int most_ties = 6;

/// The tips of equal triangles along a row of feet hang at shared distances.
enum hanging : int { ON_TWO_GEOMETRIES, ON_POINT_AND_DIRECTION, AT_SHARED_DISTANCES };

class tied_instance_search {
public:
    tied_instance_search(graph_contents &graph, const pattern_map &patterns)
        : graph_(graph), patterns_(patterns), directions_(patterns_.relations()) {}

    bool run() {
        std::vector<g_node *> geometries = distinct_geometries(graph_);
        std::erase_if(geometries, [](g_node *geometry) {
            return !(geometry->is_point() || geometry->is_line()) || geometry->containing_set() ||
                   anchors_of(*geometry).empty();
        });
        std::ranges::stable_sort(geometries, {}, &g_node::sort_key);
        for (g_node *geometry : geometries)
            if (!check_abort())
                look_at(*geometry);
        return has_added_;
    }

private:
    struct tie {
        const g_node *anchor;
        orbit_place place;
        /// Of the shared distance to the anchor; 0 when it is incident.
        int value_class;
    };
    struct first_of_its_kind {
        g_node *geometry;
        step_count step;
    };

    /// Whether relations of any patterns lead from one to the other; from now on they do.
    bool are_joined(int first, int second) {
        // Most patterns have nothing that hangs on them, and so are never asked.
        if (families_.size() == 0)
            gather_families();
        return join_families(first, second);
    }

    void gather_families() {
        for (const pattern_relation &relation : patterns_.relations()) {
            join_families(pattern_map::label_of(*relation.first), pattern_map::label_of(*relation.second));
            if (relation.moves_centres())
                join_families(pattern_map::label_of_centre(*relation.first),
                              pattern_map::label_of_centre(*relation.second));
        }
    }

    /// Answers whether they were one already.
    bool join_families(int first, int second) {
        return families_.join({0, first}, {0, second}, 0).has_value();
    }

    struct anchor {
        g_node *geometry;
        int value_class;
    };

    static std::vector<anchor> anchors_of(g_node &geometry) {
        std::vector<anchor> anchors;
        for (const auto [near, link] : geometry.is_point() ? lines_through(geometry) : points_on(geometry))
            anchors.push_back({&near, 0});
        if (geometry.is_point() && current_solving_context().equal_distance_count > 0)
            for (const auto [far, link] : neighbours(geometry, GRX_DISTANCE, &g_node::is_point))
                if (link.dimension()->is_shared_distance())
                    anchors.push_back({&far, link.dimension()->value_node_serial()});
        return anchors;
    }

    void look_at(g_node &geometry) {
        const std::vector<anchor> anchors = anchors_of(geometry);
        small_array<pattern_node *, 4> patterns;
        for (const anchor &each : anchors)
            for (pattern_node *pattern : patterns_.patterns_of(*each.geometry))
                if (patterns.size() < pattern_map::most_patterns && !patterns.contains(pattern))
                    patterns.push_back(pattern);

        for (pattern_node *pattern : patterns) {
            if (is_pattern_reference(geometry, *pattern))
                continue;
            small_array<tie, most_ties> ties;
            for (const anchor &each : anchors)
                if (const auto place = patterns_.place_of(*each.geometry, *pattern);
                    place && ties.size() < most_ties)
                    ties.push_back({each.geometry, *place, each.value_class});
            for (const tie &lead : ties)
                if (lead.place.modulus == period_of(*pattern))
                    hang_on(geometry, *pattern, lead, ties);
        }
    }

    /// `lead` is back only after a full turn, so it tells how many steps the geometry has made.
    void hang_on(g_node &geometry, pattern_node &pattern, const tie &lead, std::span<const tie> ties) {
        const auto enter_with = [&](hanging how, step_count other, step_count relative) {
            enter(geometry, pattern, {how, lead.place.orbit, other, relative}, lead.place.step);
        };
        for (const tie &other : ties) {
            const step_count relative = reduced(other.place.step - lead.place.step, other.place.modulus);
            if (lead.value_class == 0 && other.value_class == 0) {
                if (determine_together(*lead.anchor, *other.anchor, geometry))
                    enter_with(ON_TWO_GEOMETRIES, other.place.orbit, relative);
            } else if (const step_count values = values_and_side(geometry, lead, other)) {
                enter(geometry, pattern,
                      {AT_SHARED_DISTANCES, lead.place.orbit, other.place.orbit, relative, values},
                      lead.place.step);
            }
        }
        if (!geometry.is_line() || geometry.direction_label == 0)
            return;
        if (!is_ring(pattern))
            enter_with(ON_POINT_AND_DIRECTION, geometry.direction_label, 0);
        else if (const auto direction = directions_.place_of(geometry.direction_label, pattern))
            enter_with(ON_POINT_AND_DIRECTION, direction->root,
                       (direction->offset - turn{lead.place.step}).phase(period_of(pattern)));
    }

    static bool determine_together(const g_node &one, const g_node &other, const g_node &tied) {
        if (one.is_line())
            return lines_cross(one, other);
        // Ends that are drawn on one another in a joint do not tell how a bar through them runs.
        constexpr double largest_turn = 1.0 / 8.0;
        const vector2 way = place_of(other) - place_of(one);
        return !one.same_position_label(other) &&
               std::abs(cross(way, tied.shape->line_direction())) < largest_turn * way.length();
    }

    /// A distance leaves a point two places, on different sides of the way from one anchor to the other, or
    /// from an anchor to the line on which the point lies. The sign says which is drawn; 0 when neither is
    /// clear.
    static step_count values_and_side(const g_node &point, const tie &one, const tie &other) {
        // Seen from an anchor that is a point: what lies where the way meets the line is on neither side of
        // it.
        const auto [from, to] = one.anchor->is_line() ? std::pair(&other, &one) : std::pair(&one, &other);
        const vector2 start = place_of(*from->anchor), to_point = place_of(point) - start;
        const vector2 end =
            to->anchor->is_line() ? project_point_on_line(start, *to->anchor->shape) : place_of(*to->anchor);
        // When the way is short, as from an anchor to a line that all but passes through it, an accident of
        // the drawing decides on which side of it the point lies.
        const vector2 way = end - start;
        const double area = cross(way, to_point);
        if (!(std::abs(area) > least_meant_difference * way.length() * to_point.length()) ||
            way.length() < least_meant_difference * to_point.length())
            return 0;
        const step_count values = (static_cast<step_count>(one.value_class) << 31) + other.value_class;
        return area > 0.0 ? values : -values;
    }

    void enter(g_node &geometry, pattern_node &pattern, const step_key &ties, step_count step) {
        const first_of_its_kind first =
            first_.try_emplace(ties, first_of_its_kind{&geometry, step}).first->second;
        const step_count steps = pattern.step_difference(step, first.step);
        if (steps == 0 || std::abs(steps) > std::numeric_limits<int>::max() ||
            !may_be_tied(*first.geometry, geometry) ||
            are_joined(pattern_map::label_of(*first.geometry), pattern_map::label_of(geometry)))
            return;
        d_node *spoke = add_pattern_instance(*first.geometry, geometry, pattern, static_cast<int>(steps),
                                             graph_.internal_d_list);
        state_parallel_instances(*spoke, graph_.internal_d_list);
        has_added_ = true;
    }

    graph_contents &graph_;
    const pattern_map &patterns_;
    const direction_orbits directions_;
    /// A second way between two geometries would be surplus that no contact makes up for.
    step_classes<int> families_;
    step_map<first_of_its_kind> first_;
    bool has_added_ = false;
};

} // namespace

bool rule_pattern_connection_images(graph_contents &graph, const pattern_map &patterns) {
    return tied_instance_search(graph, patterns).run();
}

} // namespace sketch_solver
