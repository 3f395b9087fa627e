// Contacts, symmetries and relations that a pattern repeats.

#include "engine/base/solving_context.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/rules/connections/connection_order.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/patterns/step_sum.h"
#include "engine/rules/symmetry/mirror_map.h"
#include "engine/rules/symmetry/mirrored_splines.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace sketch_solver {

namespace {

// ---- Contacts ----

/// Those near the dimensions first. Where that leaves a choice, all that stay should lie on one copy, so that
/// it can be constructed before its images: the one that was drawn first.
std::vector<d_node *> contacts_in_order_of_staying(graph_contents &graph) {
    std::vector<connection_level> levels = seed_connection_levels(graph, [](const d_node &connection) {
        return is_contact(connection) && help_sides_settled(connection);
    });
    std::ranges::stable_sort(levels, {}, [](const connection_level &entry) {
        const d_node &contact = *entry.connection;
        const int first = contact.first_end_node()->sort_key(),
                  second = contact.second_end_node()->sort_key();
        return std::tuple(!contact.is_out_of_play(), !contact.has_flag(D_PARAMETER_NODES),
                          !help_side_pending(contact), entry.level == 0, entry.level, std::max(first, second),
                          std::min(first, second));
    });
    std::vector<d_node *> contacts;
    for (const connection_level &entry : levels)
        contacts.push_back(entry.connection);
    return contacts;
}

/// In a grid a contact is the image of others under each pattern, so the classes are closed over all of them.
void prune_duplicates_by_level(graph_contents &graph, const node_list &fixed_incidences) {
    const pattern_map patterns(graph);
    std::vector<d_node *> contacts;
    for (d_node *given : fixed_incidences.members<d_node>())
        if (is_contact(*given) && given->first_end->is_enabled())
            contacts.push_back(given);
    std::ranges::copy(contacts_in_order_of_staying(graph), std::back_inserter(contacts));

    const int count = static_cast<int>(contacts.size());
    step_classes<int> images;
    step_map<int> first_with;
    for (int index = 0; index < count; ++index)
        for (const pattern_node *pattern : patterns.patterns_of(*contacts[index]))
            if (const std::optional<step_key> key = patterns.image_key(*contacts[index], *pattern))
                images.join({0, first_with.try_emplace(*key, index).first->second}, {0, index}, 0);

    std::vector<bool> has_one_that_stays(static_cast<std::size_t>(images.size()));
    for (int index = 0; index < count; ++index) {
        const auto place = images.find({0, index});
        if (!place)
            continue;
        if (has_one_that_stays[place->root] && !contacts[index]->has_flag(D_PARAMETER_NODES))
            contacts[index]->retire(PRUNED);
        has_one_that_stays[place->root] = true;
    }
}

// ---- Cycles of relations ----

void prune_pattern_cycles(graph_contents &graph) {
    const pattern_map patterns(graph);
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

} // namespace

void prune_pattern_family(graph_contents &graph, const node_list &fixed_incidences) {
    prune_duplicates_by_level(graph, fixed_incidences);
    prune_pattern_cycles(graph);
    if (current_solving_context().spline_count > 1)
        prune_spline_image_ends(pattern_map(graph));
}

void prune_pattern_symmetries(graph_contents &graph) {
    const pattern_map patterns(graph);
    const mirror_map mirrors(graph);
    step_map<const hub_node *> first_with;
    const auto repeats = [&](const symmetry &pair, const pattern_node &own, const pattern_node &theirs) {
        const int sense = mirrored_step(mirrors, own, theirs, pair.axis);
        const orbit_place first = *patterns.place_of(pair.first, own);
        const orbit_place second = *patterns.place_of(pair.second, theirs);
        if (sense == 0 || first.is_invariant() || second.is_invariant())
            return false;
        const step_key key{
            pair.axis.rigid_label, first.orbit, second.orbit,
            reduced(second.step - sense * first.step, std::gcd(first.modulus, second.modulus))};
        const hub_node *earlier = first_with.try_emplace(key, &pair.hub).first->second;
        return earlier != &pair.hub && earlier->code == HUB_POSITIONS_AND_DIRECTIONS;
    };
    mirrors.for_each([&](const symmetry &stated) {
        for (const symmetry &pair : stated.both_ways())
            for (const pattern_node *own : patterns.patterns_of(pair.first))
                for (const pattern_node *theirs : patterns.patterns_of(pair.second))
                    if (repeats(pair, *own, *theirs))
                        return pair.hub.retire_connections(PRUNED);
        return false;
    });
}

} // namespace sketch_solver
