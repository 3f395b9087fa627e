// The parts of pattern relations that other connections state.

#include "engine/base/resolution_context.h"
#include "engine/base/solving_context.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/list_traversals.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/connections/relations_to_keep.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/patterns/step_sum.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// Direction and centre labels as the connections give them that are still enabled. Those of the geometries
/// are older than the pruning, and may by now rest on the very relation that is to give up a part.
class stated_labels {
public:
    // The classes are not touched after construction, so all pruning steps judge by the links as
    // they stood then.
    explicit stated_labels(const graph_contents &graph) {
        for_each_node(graph.unknown_list, [this](const g_node &geometry) { enter_links_of(geometry); });
    }

    // Roots count from 0, so one is added to leave the sign free for the right angle. Geometry
    // without links gets a number past those of the classes: with a size of 5, roots give at most
    // 5, and rigid label 3 becomes 8.
    int direction_of(const g_node &geometry) const {
        const auto found = directions_.find(name_of(geometry));
        if (!found)
            return directions_.size() + geometry.rigid_label;
        return found->offset.has_quarter ? -(found->root + 1) : found->root + 1;
    }

    int centre_of(const g_node &geometry) const {
        const auto found = centres_.find({0, geometry.rigid_label});
        return found ? found->root + 1 : centres_.size() + geometry.rigid_label;
    }

private:
    static step_classes<turn>::name name_of(const g_node &geometry) { return {0, geometry.rigid_label}; }

    /// What the engine has found between fixed geometry is on no list of the graph.
    void enter_links_of(const g_node &geometry) {
        if (geometry.is_auxiliary_node() ||
            !geometry.may_have_link(GRX_PARALLEL, GRX_PERPENDICULAR, GRX_CONCENTRIC))
            return;
        for (const link_end *end : geometry.links.enabled()) {
            const dimension_type_code type = end->type();
            const g_node &far = *end->far_node();
            // Right angles cancel in pairs: if a is perpendicular to b and b to c, then a and c
            // get the same sign and count as parallel.
            if (type == GRX_PARALLEL || type == GRX_PERPENDICULAR)
                directions_.join(name_of(geometry), name_of(far), {0, type == GRX_PERPENDICULAR});
            else if (type == GRX_CONCENTRIC)
                centres_.join({0, geometry.rigid_label}, {0, far.rigid_label}, 0);
        }
    }

    step_classes<turn> directions_;
    step_classes<int> centres_;
};

bool states_directions(const pattern_relation &relation) {
    return relation.moves_directions() && relation.hub->relates_directions();
}

bool states_positions(const pattern_relation &relation) {
    return relation.moves_centres() && relation.hub->relates_positions();
}

/// Relations that serve placement alike stay in the order in which they were stated, so that all orbits of a
/// ring are opened at the same place.
std::vector<pattern_relation> relations_in_order_of_staying(const pattern_map &patterns) {
    // The relation that closes a cycle is the one that gives up a part, so those with a higher
    // keep score come first and are joined first. A relation may have been disabled since the map
    // was built, hence the test.
    std::vector<std::pair<int, pattern_relation>> scored;
    for (const pattern_relation &relation : patterns.relations())
        if (relation.is_enabled() && (states_directions(relation) || states_positions(relation)))
            scored.emplace_back(static_cast<int>(relation_keep_score(*relation.hub->spokes[0]->first_end)),
                                relation);
    std::ranges::stable_sort(scored, std::greater(), [](const auto &entry) { return entry.first; });
    std::vector<pattern_relation> relations;
    for (const auto &[score, relation] : scored)
        relations.push_back(relation);
    return relations;
}

void drop_implied_angle_parts(const std::vector<pattern_relation> &relations, const stated_labels &labels) {
    direction_orbits directions;
    for (const pattern_relation &relation : relations) {
        // The list also holds relations that state positions only.
        if (!states_directions(relation))
            continue;
        const int first = labels.direction_of(*relation.first),
                  second = labels.direction_of(*relation.second);
        if (!is_ring(*relation.pattern)) {
            if (first == second)
                relation.hub->release_directions();
        } else if (const std::optional<turn> cycle = directions.join(relation, first, second);
                   cycle && cycle->phase(period_of(*relation.pattern)) == 0) {
            relation.hub->release_directions();
        }
    }
}

// Translations add up across patterns, so all rows share one family: once three sides of a
// parallelogram are joined, u + v - u - v = 0 shows the fourth to be implied. Turns about
// different centres do not, so each ring is a family of its own.
void drop_implied_position_parts(std::span<const pattern_relation> relations, const stated_labels &labels) {
    step_classes<step_sum> rows;
    step_classes<step_count> rings;
    const auto is_implied = [&](const pattern_relation &relation) {
        const int first = labels.centre_of(*relation.first), second = labels.centre_of(*relation.second);
        pattern_node &pattern = *relation.pattern;
        if (!is_ring(pattern)) {
            const std::optional<step_sum> cycle =
                rows.join({0, first}, {0, second}, {pattern, relation.steps});
            return cycle && cycle->is_zero();
        }
        const std::optional<step_count> cycle =
            rings.join({pattern.rigid_label, first}, {pattern.rigid_label, second}, relation.steps);
        // Whole turns bring an instance back, and a centre at that of the ring stays there after
        // any number of steps.
        return cycle &&
               (pattern.same_step(*cycle, 0) || (first == second && first == labels.centre_of(pattern)));
    };
    // `is_implied` also joins the relation, so one without a position part must be turned away
    // before it is asked.
    for (const pattern_relation &relation : relations)
        if (states_positions(relation) && is_implied(relation))
            relation.hub->release_by_kind();
}

/// Two instances of a row that runs across an axis lie across it, whatever their symmetry says.
void drop_angle_parts_of_mirrored_instances(const graph_contents &graph, const stated_labels &labels) {
    const pattern_map patterns(graph);
    for (const symmetry &pair : enabled_symmetries(graph)) {
        if (!pair.is_whole() || !pair.first.is_point_or_circle())
            continue;
        const int first = pattern_map::label_of_centre(pair.first);
        // Two instances in one orbit of a row are connected by a line in the row's direction. When
        // that direction has the negated label of the axis, the two are at right angles, and the
        // symmetry need not say so.
        for (const pattern_node *row : patterns.patterns_at(first))
            if (const auto second = patterns.place_at(pattern_map::label_of_centre(pair.second), *row);
                !is_ring(*row) && second && second->orbit == patterns.place_at(first, *row)->orbit &&
                labels.direction_of(*row) == -labels.direction_of(pair.axis))
                pair.hub.release_directions();
    }
}

/// Instances of one line are equally far from the centre of their ring. So their symmetry in a line through
/// it need not say where they lie: the middle of each side of a square may be given as halfway between its
/// neighbours.
void drop_position_parts_of_mirrored_instances(const graph_contents &graph) {
    const pattern_map patterns(graph);
    const std::unordered_set<int> radial = radial_orbits(patterns, patterns.relations());
    if (radial.empty())
        return;
    for (const symmetry &pair : enabled_symmetries(graph)) {
        const auto is_implied_by = [&](const pattern_node *ring) {
            // All three are judged under the same ring: both lines must be in one orbit, and the
            // axis in an orbit that passes through the centre.
            const auto first = patterns.place_of(pair.first, *ring),
                       second = patterns.place_of(pair.second, *ring),
                       axis = patterns.place_of(pair.axis, *ring);
            return is_ring(*ring) && first && second && axis && first->orbit == second->orbit &&
                   radial.contains(axis->orbit);
        };
        // Only the position part goes. Equal distances from the centre do not tell which way the
        // two lines face, so the direction part is still needed.
        if (pair.first.is_line() && pair.hub.relates_positions() &&
            std::ranges::any_of(patterns.patterns_of(pair.first), is_implied_by))
            pair.hub.release_positions();
    }
}

} // namespace

// The labels and the order of the relations are taken before anything is released. The symmetry
// steps come first, so the maps they build see the pattern relations before those give up parts
// below.
void prune_pattern_centres(graph_contents &graph, const pattern_map &patterns) {
    const stated_labels labels(graph);
    const std::vector<pattern_relation> relations = relations_in_order_of_staying(patterns);
    if (current_solving_context().symmetric_count > 0) {
        drop_angle_parts_of_mirrored_instances(graph, labels);
        drop_position_parts_of_mirrored_instances(graph);
    }
    drop_implied_angle_parts(relations, labels);
    drop_implied_position_parts(relations, labels);
}

void prune_linear_pattern_spokes(graph_contents &graph) {
    const pattern_map patterns(graph);
    // By ring, turn, both rows and the shift between them: the steps of the row instances whose
    // turning stays. Two fix where a row goes, and its even spacing places the rest. With
    // instances 0 to 3 turned onto 0 to 3, the shift is 0 throughout, 0 and 1 stay, and 2 and 3
    // are implied.
    step_map<small_array<step_count, 2>> turned_at;
    const auto is_implied = [&](const pattern_relation &turning, const pattern_node &row,
                                const pattern_node &turned_row) {
        // Both rows were found through `patterns_at` with these same labels, so the places exist
        // and are read unchecked.
        const orbit_place from = *patterns.place_at(pattern_map::label_of_centre(*turning.first), row);
        const orbit_place to = *patterns.place_at(pattern_map::label_of_centre(*turning.second), turned_row);
        auto &steps = turned_at[{turning.pattern->rigid_label, turning.steps, from.orbit, to.orbit,
                                 to.step - from.step}];
        if (steps.size() == 2)
            return true;
        // The same instance stated again does not count as a second point.
        if (!steps.contains(from.step))
            steps.push_back(from.step);
        return false;
    };
    // Null for an instance that no row moves; its relation is then kept.
    const auto first_row_of = [&](const g_node &instance) -> const pattern_node * {
        const auto moving = patterns.patterns_at(pattern_map::label_of_centre(instance));
        const auto row = std::ranges::find_if(moving, [](const g_node *each) { return !is_ring(*each); });
        return row == moving.end() ? nullptr : *row;
    };
    for (const pattern_relation &relation : patterns.relations()) {
        if (!is_ring(*relation.pattern) || !relation.moves_centres() || !relation.hub->relates_positions())
            continue;
        const pattern_node *row = first_row_of(*relation.first), *turned_row = first_row_of(*relation.second);
        if (row && turned_row && is_implied(relation, *row, *turned_row))
            relation.hub->release_by_kind();
    }
}

} // namespace sketch_solver
