// Relations, end conditions of splines and symmetries that a pattern repeats.

#include "engine/base/solving_context.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/patterns/pattern_contacts.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/patterns/step_sum.h"
#include "engine/rules/symmetry/mirror_map.h"
#include "engine/rules/symmetry/mirrored_splines.h"

#include <numeric>

namespace sketch_solver {

namespace {

// ---- Cycles of relations ----

void prune_pattern_cycles(const pattern_map &patterns) {
    const std::unordered_set<int> radial = radial_orbits(patterns, patterns.relations());
    const auto is_back_after = [&](step_count steps, const g_node &instance, const pattern_node &ring) {
        return ring.same_step(steps, 0) ||
               (ring.same_step(2 * steps, 0) && radial.contains(patterns.place_of(instance, ring)->orbit));
    };

    // Translations commute, so a cycle may run along several linear patterns.
    step_classes<step_sum> rows;
    step_classes<step_count> rings;
    for (const pattern_relation &relation : patterns.relations()) {
        const int first = relation.first->rigid_label, second = relation.second->rigid_label;
        pattern_node &pattern = *relation.pattern;
        if (!is_ring(pattern)) {
            if (const auto cycle = rows.join({0, first}, {0, second}, {pattern, relation.steps});
                cycle && cycle->is_zero())
                relation.hub->retire_connections(PRUNED);
        } else if (const auto cycle = rings.join({pattern.rigid_label, first}, {pattern.rigid_label, second},
                                                 relation.steps)) {
            if (is_back_after(*cycle, *relation.first, pattern))
                relation.hub->retire_connections(PRUNED);
        }
    }
}

// ---- Splines ----

/// Of the end conditions that instances repeat, those of one stay.
void prune_spline_image_ends(const pattern_map &patterns) {
    std::unordered_map<int, g_node *> first_of_orbit;
    for (const pattern_relation &relation : patterns.relations())
        for (g_node *spline : {relation.first, relation.second}) {
            if (!spline->is_spline())
                continue;
            const int orbit = patterns.place_of(*spline, *relation.pattern)->orbit;
            g_node &original = *first_of_orbit.try_emplace(orbit, spline).first->second;
            if (&original != spline && have_like_control_points(original, *spline))
                original.as_spline()->retire_duplicate_deriv2_parts(*spline->as_spline());
        }
}

// ---- Symmetries ----

/// By how many steps the mirror image moves in `theirs` while a geometry makes one in `own`; 0 when the
/// mirror does not turn the one pattern into the other.
int mirrored_step(const mirror_map &mirrors, const pattern_node &own, const pattern_node &theirs,
                  const g_node &axis) {
    if (!is_ring(own) && &own == &theirs && share_direction_class(own, axis))
        return own.same_direction_label(axis) ? 1 : -1;
    const auto is_oriented = [](const pattern_node &ring) {
        return ring.shape->circular_pattern_word() != 0;
    };
    if (period_of(own) == 0 || period_of(own) != period_of(theirs) || !is_oriented(own) ||
        !is_oriented(theirs) || own.same_position_label(theirs) ||
        !mirrors.find_by_place(*own.defining_node, *theirs.defining_node, axis))
        return 0;
    return -own.shape->pattern_orientation() * theirs.shape->pattern_orientation();
}

/// Finds symmetries that a pattern repeats.
class symmetries_so_far {
public:
    symmetries_so_far(const pattern_map &patterns, const mirror_map &mirrors)
        : patterns_(patterns), mirrors_(mirrors) {}

    /// Also notes the pair.
    bool have_image_of(const symmetry &pair) {
        for (const pattern_node *own : patterns_.patterns_of(pair.first)) {
            if (have_image_with_axis(pair, *own))
                return true;
            for (const pattern_node *theirs : patterns_.patterns_of(pair.second))
                if (have_image_about_axis(pair, *own, *theirs))
                    return true;
        }
        return false;
    }

private:
    /// The pattern moves the axis along, as in a long row of slots that each have their own middle.
    bool have_image_with_axis(const symmetry &pair, const pattern_node &pattern) {
        const auto lead = patterns_.place_of(pair.first, pattern),
                   second = patterns_.place_of(pair.second, pattern),
                   axis = patterns_.place_of(pair.axis, pattern);
        // Only what is back after a full turn tells how many steps all three have made.
        if (!second || !axis || axis->is_invariant() || lead->modulus != period_of(pattern))
            return false;
        const step_key key{pattern.rigid_label,
                           lead->orbit,
                           second->orbit,
                           axis->orbit,
                           reduced(second->step - lead->step, second->modulus),
                           reduced(axis->step - lead->step, axis->modulus)};
        return first_with_axis_.try_emplace(key, &pair.hub).first->second != &pair.hub;
    }

    /// The axis stays, and turns steps of `own` into steps of `theirs`.
    bool have_image_about_axis(const symmetry &pair, const pattern_node &own, const pattern_node &theirs) {
        const int sense = mirrored_step(mirrors_, own, theirs, pair.axis);
        const orbit_place first = *patterns_.place_of(pair.first, own);
        const orbit_place second = *patterns_.place_of(pair.second, theirs);
        if (sense == 0 || first.is_invariant() || second.is_invariant())
            return false;
        const step_key key{
            pair.axis.rigid_label, first.orbit, second.orbit,
            reduced(second.step - sense * first.step, std::gcd(first.modulus, second.modulus))};
        const hub_node *earlier = first_about_axis_.try_emplace(key, &pair.hub).first->second;
        return earlier != &pair.hub && earlier->code == HUB_POSITIONS_AND_DIRECTIONS;
    }

    const pattern_map &patterns_;
    const mirror_map &mirrors_;
    step_map<const hub_node *> first_with_axis_, first_about_axis_;
};

} // namespace

void prune_pattern_duplicates(graph_contents &graph, const pattern_map &patterns,
                              const node_list &fixed_incidences) {
    if (prune_repeated_contacts(graph, fixed_incidences, patterns))
        prune_pattern_cycles(pattern_map(graph));
    else
        prune_pattern_cycles(patterns);
    if (current_solving_context().spline_count > 1)
        prune_spline_image_ends(pattern_map(graph));
}

void prune_pattern_symmetries(graph_contents &graph, const pattern_map &patterns) {
    const mirror_map mirrors(graph);
    symmetries_so_far earlier(patterns, mirrors);
    mirrors.for_each([&earlier](const symmetry &stated) {
        for (const symmetry &pair : stated.both_ways())
            if (earlier.have_image_of(pair))
                return pair.hub.retire_connections(PRUNED);
        return false;
    });
}

} // namespace sketch_solver
