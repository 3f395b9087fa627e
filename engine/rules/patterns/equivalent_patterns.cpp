// Two patterns that describe one motion. The solver then has one step to find, and the relations of both are
// those of one family.

#include "engine/base/angles.h"
#include "engine/base/drawn_difference.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/patterns/step_sum.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>
#include <cstdlib>

namespace sketch_solver {

namespace {

enum class step_sense { same, opposite };

/// Gathers what is found, since a merge changes the relations that the search is reading.
class pattern_merges {
public:
    explicit pattern_merges(graph_contents &graph) : graph_(graph) {}

    void note(pattern_node &one, pattern_node &other, step_sense sense = step_sense::same) {
        if (&one != &other)
            found_.push_back({&one, &other, sense});
    }

    /// Whether the graph has changed.
    bool apply() {
        bool changed = false;
        // Entries are copied, so the swap below leaves found_ alone. A finding that names a
        // pattern already merged away is skipped, because that pattern's spokes have gone to
        // another heir.
        for (auto [heir, merged, sense] : found_) {
            if (gone_.contains(heir) || gone_.contains(merged))
                continue;
            // The pattern with more active links becomes the heir. The sense reads the same from
            // either side, so it survives the swap.
            if (heir->links.active() < merged->links.active())
                std::swap(heir, merged);
            const dimension_type_code tie = is_ring(*heir) ? GRX_CONCENTRIC : GRX_PARALLEL;
            changed |= add_implied_relation(graph_, *heir->defining_node, tie, *merged->defining_node);
            // Merging waits until the tie between the defining nodes is implied. A tie that was
            // merely added still counts as a change.
            if (heir->defining_node->relation_implied(*merged->defining_node, tie)) {
                merge(*heir, *merged, sense);
                changed = true;
            }
        }
        return changed;
    }

private:
    struct equivalence {
        pattern_node *one;
        pattern_node *other;
        step_sense sense;
    };

    // For opposite steps, restate_backwards reads the spokes of merged, so it must run before
    // transfer_spokes hands them to the heir.
    void merge(pattern_node &heir, pattern_node &merged, step_sense sense) {
        gone_.insert(&merged);
        if (sense == step_sense::opposite)
            restate_backwards(heir, merged);
        merged.transfer_spokes(heir);
        if (sense == step_sense::opposite)
            merged.pattern_shape().reverse_reference();
        if (period_of(merged) != 0)
            heir.as_circular_pattern()->merge_multiplier(period_of(merged));
    }

    // If B is 3 steps from A in merged and the heir steps the other way, then A is 3 steps from B
    // in the heir; swapping the two geometries lets the multiplier stay as it is. The old spoke is
    // retired only after its replacement has been made from it.
    void restate_backwards(pattern_node &heir, const pattern_node &merged) {
        for (d_node *spoke : merged.spokes()) {
            d_node *restated =
                add_pattern_instance(*spoke->hub_second_geometry(), *spoke->hub_first_geometry(), heir,
                                     spoke_multiplier(*spoke), graph_.internal_d_list);
            state_parallel_instances(*restated, graph_.internal_d_list);
            spoke->retire(PRUNED);
        }
    }

    graph_contents &graph_;
    std::vector<equivalence> found_;
    std::unordered_set<const pattern_node *> gone_;
};

bool has_two_patterns(const graph_contents &graph) {
    return distinct_geometries(graph, &g_node::is_pattern_node).size() > 1;
}

// A line parallel to the row slides along itself, so its copies tell nothing about the length of
// the step. The drawing is asked too, since lines without a shared label can still be drawn
// parallel.
bool crosses_row(const g_node &line, const pattern_node &row) {
    return !line.same_direction_label(row) &&
           std::abs(cross(line.shape->direction(), row.shape->direction())) > least_meant_difference;
}

/// Several steps that agree, or a line, leave it open whether single steps do.
bool are_drawn_turning_alike(const pattern_node &one, const pattern_node &other, int steps) {
    // With 3 steps, turns of 10 and 130 degrees end alike, at 30 and 390. They are 120 degrees
    // apart and the limit is 45 / 3 = 15, so they are told apart. The remainder makes a difference
    // of nearly a full turn count as small.
    const double apart = turn_of_steps(*one.shape, 1) - turn_of_steps(*other.shape, 1);
    return std::abs(std::remainder(apart, full_turn)) < 0.5 * quarter_turn / std::abs(steps);
}

/// Whether `other` leads from the first instance to the second in as many steps as the relation's pattern.
bool leads_alike(const pattern_map &patterns, const pattern_relation &relation, const pattern_node &other) {
    const auto from = patterns.place_of(*relation.first, other),
               to = patterns.place_of(*relation.second, other);
    // A place that the pattern leaves invariant says nothing about its step. With a modulus of 6,
    // places 1 and 5 match a relation of -2 steps, since 5 - 1 + 2 = 6 reduces to 0.
    return from && to && from->orbit == to->orbit && !from->is_invariant() &&
           reduced(to->step - from->step - relation.steps, from->modulus) == 0;
}

/// Of two terms that cancel.
void note_if_equally_long(pattern_merges &merges, const step_sum::term &one, const step_sum::term &other) {
    // The terms add up to zero: 2p + 2q = 0 makes the steps opposite, 2p - 2q = 0 makes them the
    // same. With 2p - 3q = 0 the steps differ in length and nothing is noted.
    if (std::abs(one.steps) == std::abs(other.steps))
        merges.note(*one.pattern, *other.pattern,
                    one.steps == other.steps ? step_sense::opposite : step_sense::same);
}

/// Four sides in two directions cancel in pairs.
void note_parallelogram(pattern_merges &merges, std::span<const step_sum::term> sides) {
    const auto are_parallel = [&](int one, int other) {
        return sides[one].pattern->same_direction_label(*sides[other].pattern);
    };
    // Side 0 is tried with each possible partner. The two pairs must cross, because only then does
    // a sum of zero mean that each pair cancels on its own.
    for (const auto [partner, third, fourth] : {std::array{1, 2, 3}, {2, 1, 3}, {3, 1, 2}})
        if (are_parallel(0, partner) && are_parallel(third, fourth) &&
            crosses_row(*sides[0].pattern, *sides[third].pattern)) {
            note_if_equally_long(merges, sides[0], sides[partner]);
            note_if_equally_long(merges, sides[third], sides[fourth]);
        }
}

} // namespace

bool rule_pattern_pairs(graph_contents &graph, const pattern_map &patterns) {
    if (!has_two_patterns(graph))
        return false;
    pattern_merges merges(graph);
    // The first start for a key is compared with itself and proves nothing; a later start drawn
    // elsewhere, turned alike by both rings, does.
    step_map<const g_node *> first_turned; ///< by both rings and the steps

    const auto are_one_motion = [&](const pattern_relation &relation, const pattern_node &other) {
        const pattern_node &own = *relation.pattern;
        const g_node &start = *relation.first;
        if (!is_ring(own))
            return start.is_line() ? own.same_direction_label(other) && crosses_row(start, own)
                                   : relation.moves_centres();
        const bool is_one_step = relation.moves_centres() && std::abs(relation.steps) == 1;
        if (start.same_position_label(*relation.second) ||
            (!is_one_step && !are_drawn_turning_alike(own, other, relation.steps)))
            return false;
        if (own.same_position_label(other))
            return true;
        // Rotations that agree at two places are one.
        return relation.moves_centres() &&
               !first_turned.try_emplace({own.rigid_label, other.rigid_label, relation.steps}, &start)
                    .first->second->shape->position()
                    .equals(place_of(start));
    };
    // leads_alike has to be asked before are_one_motion, which may record the start in
    // first_turned and takes the equal number of steps for granted.
    for (const pattern_relation &relation : patterns.relations())
        for (pattern_node *other : patterns.patterns_of(*relation.first))
            if (other != relation.pattern && other->same_kind(*relation.pattern) &&
                leads_alike(patterns, relation, *other) && are_one_motion(relation, *other))
                merges.note(*relation.pattern, *other);
    return merges.apply();
}

bool rule_linear_pattern_lines(graph_contents &graph, const pattern_map &patterns) {
    if (!has_two_patterns(graph))
        return false;
    pattern_merges merges(graph);
    step_map<pattern_node *> first_across;
    for (const pattern_relation &relation : patterns.relations()) {
        pattern_node &row = *relation.pattern;
        if (is_ring(row) || !relation.first->is_point())
            continue;
        const neighbours starts(*relation.first, GRX_COINCIDENT, &g_node::is_line, CROWDED_LINK_COUNT);
        const neighbours ends(*relation.second, GRX_COINCIDENT, &g_node::is_line, CROWDED_LINK_COUNT);
        for (const auto [start, on_start] : starts)
            for (const auto [end, on_end] : ends)
                if (start.same_direction_label(end) && crosses_row(start, row)) {
                    // Rows of one direction that lead between the same two lines in equally many
                    // steps share a step: from y = 0 to y = 6 in 3 steps, each climbs 2. The first
                    // row for a key is paired with itself, which note ignores.
                    const step_key key{start.rigid_label, end.rigid_label, row.direction_label,
                                       relation.steps};
                    merges.note(*first_across.try_emplace(key, &row).first->second, row);
                }
    }
    return merges.apply();
}

bool rule_linear_patterns(graph_contents &graph, const pattern_map &patterns) {
    if (!has_two_patterns(graph))
        return false;
    pattern_merges merges(graph);
    step_classes<step_sum> places;
    for (const pattern_relation &relation : patterns.relations()) {
        // Translations add up along a path wherever they start, which rotations about different
        // centres do not, so rings are left out.
        if (is_ring(*relation.pattern) || !relation.moves_centres())
            continue;
        const std::optional<step_sum> cycle =
            places.join({0, relation.first->centre_label}, {0, relation.second->centre_label},
                        {*relation.pattern, relation.steps});
        const std::span<const step_sum::term> sides =
            cycle ? cycle->terms() : std::span<const step_sum::term>();
        if (sides.size() == 2)
            note_if_equally_long(merges, sides[0], sides[1]);
        else if (sides.size() == 4)
            note_parallelogram(merges, sides);
    }
    return merges.apply();
}

} // namespace sketch_solver
