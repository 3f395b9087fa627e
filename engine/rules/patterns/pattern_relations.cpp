// What one relation implies, and what two images by the same steps have in common.

#include "engine/graph/pattern_spoke_searches.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/symmetry/mirror_map.h"

namespace sketch_solver {

namespace {

bool unite(graph_contents &graph, g_node &first, g_node &second) {
    if (!first.same_kind(second) || !may_be_tied(first, second))
        return false;
    make_identical(first, second, graph);
    return true;
}

/// The relation goes once its instances are one geometry that the pattern maps onto itself. Where held
/// geometry keeps them from that, it stays to be reported.
bool retire_if_invariant(const pattern_relation &relation) {
    return relation.first->same_set(*relation.second) &&
           is_pattern_reference(*relation.first, *relation.pattern) &&
           relation.hub->retire_connections(REDUNDANT);
}

// What a pattern maps onto itself has only itself as image, so if one instance is such, the other
// must be the same geometry.
bool retire_pattern_reference_pair(graph_contents &graph, const pattern_relation &relation) {
    if (!is_pattern_reference(*relation.first, *relation.pattern) &&
        !is_pattern_reference(*relation.second, *relation.pattern))
        return false;
    const bool has_united = unite(graph, *relation.first, *relation.second);
    // Retiring comes first in the expression, since the other order would skip it whenever the two
    // were just united.
    return retire_if_invariant(relation) || has_united;
}

// A row that carries a line onto itself runs along that line.
bool linear_pattern_members(graph_contents &graph, const pattern_relation &relation) {
    return relation.first->is_line() && relation.first->same_set(*relation.second) &&
           add_implied_relation(graph, *relation.first, GRX_PARALLEL, *relation.pattern->defining_node);
}

// With a period of 6, an instance found in the same position after 2 steps must lie at the ring's
// centre, while after 6 steps nothing follows. Without a period nothing is concluded either.
bool circular_pattern_members(graph_contents &graph, const pattern_relation &relation) {
    g_node &first = *relation.first, &second = *relation.second;
    const pattern_node &ring = *relation.pattern;
    if (!relation.moves_centres())
        return false;
    // An ellipse about the ring's centre is turned by the pattern, so its image may be another
    // geometry, and only the centres are known to coincide.
    if (!first.same_position_label(second))
        return first.kind() == GRX_ELLIPSE &&
               (first.same_position_label(ring) || second.same_position_label(ring)) &&
               add_implied_relation(graph, first, GRX_CONCENTRIC, second);

    // What comes back to its place has made whole turns, or lies at the centre.
    return period_of(ring) != 0 && !ring.same_step(relation.steps, 0) &&
           add_implied_relation(graph, first, GRX_CONCENTRIC, *ring.defining_node);
}

} // namespace

void retire_self_patterned(graph_contents &graph, d_node &spoke) {
    const g_node &first = *spoke.hub_first_geometry();
    pattern_node &pattern = pattern_of(spoke);
    // A position that a non-zero number of steps along a row leaves in place makes the step itself
    // zero, so the whole pattern collapses, not just this spoke. A ring may bring an instance back
    // by whole turns, and a line may slide along itself, so neither proves this.
    if (!is_ring(pattern) && first.has_position_kind() && spoke_multiplier(spoke) != 0 &&
        first.same_set(*spoke.hub_second_geometry()))
        pattern.collapse_pattern_spokes(graph.internal_d_list);
}

void merge_duplicate_patterns(graph_contents &graph) {
    step_map<bool> stated;
    for (const pattern_relation &relation : enabled_pattern_relations(graph)) {
        const auto key_of = [&](const g_node &from, const g_node &to, step_count steps) {
            return step_key{relation.pattern->rigid_label, from.rigid_label, to.rigid_label,
                            relation.pattern->step_difference(steps, 0)};
        };
        // A relation read backwards has the opposite steps: A to B by 2 and B to A by -2 yield the
        // same two keys, and the smaller is used for both. Of equal ones, the first stated stays.
        const step_key key = std::min(key_of(*relation.first, *relation.second, relation.steps),
                                      key_of(*relation.second, *relation.first, -relation.steps));
        if (!stated.try_emplace(key).second)
            relation.hub->retire_connections(PRUNED);
    }
    for (g_node *pattern : distinct_geometries(graph, &g_node::is_pattern_node))
        if (circular_pattern_node *ring = pattern->as_circular_pattern())
            ring->solve_pattern();
}

bool rule_pattern_members(graph_contents &graph, const pattern_map &patterns) {
    bool changed = false;
    for (const pattern_relation &relation : patterns.relations()) {
        // `|=` does not short-circuit, so each relation is tried even after a change.
        changed |= is_ring(*relation.pattern) ? circular_pattern_members(graph, relation)
                                              : linear_pattern_members(graph, relation);
        changed |= retire_pattern_reference_pair(graph, relation);
    }
    return changed;
}

bool rule_pattern_chain_identity(graph_contents &graph, const pattern_map &patterns) {
    // The pattern can be left out of the key, because classes are joined within one pattern and no
    // two patterns share an orbit number.
    step_map<g_node *> first_at;
    // Pairs are collected first, as uniting may change the labels by which the map is still being
    // read.
    std::vector<std::pair<g_node *, g_node *>> alike;
    for (g_node *geometry : distinct_geometries(graph, &g_node::is_basic_kind)) {
        const int label = pattern_map::label_of(*geometry);
        for (const pattern_node *pattern : patterns.patterns_at(label)) {
            const orbit_place place = *patterns.place_at(label, *pattern);
            // If A goes to B by 2, B to C by 3 and A to D by 5, then C and D both stand 5 steps
            // from A and must be one geometry.
            if (const auto [first, is_new] = first_at.try_emplace({place.orbit, place.step}, geometry);
                !is_new)
                alike.emplace_back(first->second, geometry);
        }
    }
    bool changed = false;
    for (const auto &[first, second] : alike)
        changed |= unite(graph, *first, *second);
    return changed;
}

bool rule_pattern_perpendicular(graph_contents &graph) {
    const std::vector<pattern_relation> relations = enabled_pattern_relations(graph);
    const direction_orbits directions(relations);

    struct right_angle {
        g_node *first;
        dimension_type_code type;
        g_node *second;
    };
    std::vector<right_angle> found;
    step_map<g_node *> first_at;
    for (const pattern_relation &relation : relations) {
        if (!is_ring(*relation.pattern) || !relation.moves_directions())
            continue;
        const step_count period = period_of(*relation.pattern);
        for (g_node *instance : {relation.first, relation.second}) {
            // The constructor joined both instances from these same relations, so the place
            // exists.
            const auto [orbit, angle] = *directions.place_of(instance->direction_label, *relation.pattern);
            // With period 12, steps 0, 3 and 6 have phases 0, 12 and 0 modulo 24. So step 6 is
            // parallel to step 0, and step 3 is perpendicular to it, since a right angle adds 12
            // and reaches 0. Only an instance that matches neither key is entered, and later ones
            // are related to it rather than to each other.
            const step_key along{orbit, angle.phase(period)};
            const step_key across{orbit, (angle + turn{0, true}).phase(period)};
            if (const auto parallel = first_at.find(along); parallel != first_at.end())
                found.push_back({parallel->second, GRX_PARALLEL, instance});
            else if (const auto perpendicular = first_at.find(across); perpendicular != first_at.end())
                found.push_back({perpendicular->second, GRX_PERPENDICULAR, instance});
            else
                first_at.emplace(along, instance);
        }
    }
    bool changed = false;
    for (const auto &[first, type, second] : found)
        changed |= add_implied_relation(graph, *first, type, *second);
    return changed;
}

} // namespace sketch_solver
