// Points and lines that the same ties hang on different instances are instances of each other.

#include "engine/base/abort_check.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"

#include <cstdlib>
#include <limits>

namespace sketch_solver {

namespace {

/// The ties that a geometry is looked up by, in pairs.
constexpr int most_ties = 6;

enum hanging : int { ON_TWO_GEOMETRIES, ON_POINT_AND_DIRECTION };

class tied_instance_search {
public:
    explicit tied_instance_search(graph_contents &graph)
        : graph_(graph), patterns_(graph), directions_(patterns_.relations()) {
        for (const pattern_relation &relation : patterns_.relations()) {
            are_joined(pattern_map::label_of(*relation.first), pattern_map::label_of(*relation.second));
            if (relation.moves_centres())
                are_joined(pattern_map::label_of_centre(*relation.first),
                           pattern_map::label_of_centre(*relation.second));
        }
    }

    bool run() {
        std::vector<g_node *> geometries = distinct_geometries(graph_);
        std::ranges::stable_sort(geometries, {}, &g_node::sort_key);
        for (g_node *geometry : geometries)
            if ((geometry->is_point() || geometry->is_line()) && !geometry->containing_set() &&
                !check_abort())
                look_at(*geometry);
        return has_added_;
    }

private:
    struct tie {
        const g_node *anchor;
        orbit_place place;
    };
    struct first_of_its_kind {
        g_node *geometry;
        step_count step;
    };

    /// Whether relations of any patterns lead from one to the other; from now on they do.
    bool are_joined(int first, int second) { return families_.join({0, first}, {0, second}, 0).has_value(); }

    // not handled yet: ties by shared distances, whose sides have to be compared
    void look_at(g_node &geometry) {
        const neighbours anchors = geometry.is_point() ? lines_through(geometry) : points_on(geometry);
        small_array<pattern_node *, 4> patterns;
        for (const auto [anchor, link] : anchors)
            for (pattern_node *pattern : patterns_.patterns_of(anchor))
                if (patterns.size() < pattern_map::most_patterns && !patterns.contains(pattern))
                    patterns.push_back(pattern);

        for (pattern_node *pattern : patterns) {
            if (is_pattern_reference(geometry, *pattern))
                continue;
            small_array<tie, most_ties> ties;
            for (const auto [anchor, link] : anchors)
                if (const auto place = patterns_.place_of(anchor, *pattern); place && ties.size() < most_ties)
                    ties.push_back({&anchor, *place});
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
        for (const tie &other : ties)
            if (determine_together(*lead.anchor, *other.anchor))
                enter_with(ON_TWO_GEOMETRIES, other.place.orbit,
                           reduced(other.place.step - lead.place.step, other.place.modulus));
        if (!geometry.is_line() || geometry.direction_label == 0)
            return;
        if (!is_ring(pattern))
            enter_with(ON_POINT_AND_DIRECTION, geometry.direction_label, 0);
        else if (const auto direction = directions_.place_of(geometry.direction_label, pattern))
            enter_with(ON_POINT_AND_DIRECTION, direction->root,
                       (direction->offset - turn{lead.place.step}).phase(period_of(pattern)));
    }

    static bool determine_together(const g_node &one, const g_node &other) {
        if (one.is_line())
            return lines_cross(one, other);
        return !one.same_position_label(other) && !place_of(one).equals(place_of(other));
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
    const pattern_map patterns_;
    const direction_orbits directions_;
    /// A second way between two geometries would be surplus that no contact makes up for.
    step_classes<int> families_;
    step_map<first_of_its_kind> first_;
    bool has_added_ = false;
};

} // namespace

bool rule_pattern_connection_images(graph_contents &graph) { return tied_instance_search(graph).run(); }

} // namespace sketch_solver
