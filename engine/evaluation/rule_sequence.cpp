/*
 * Applies rules to one graph in a fixed order, most of them gated by counts of the kinds of
 * geometry they need. The reduce methods go through attempt(), which lets nothing run after the
 * first rule that changes the graph, and report that change to the caller. The prune methods run
 * one pass after another and report nothing. Both share a map of the patterns that lasts until
 * reduce_before_labels() drops it, so a new round over a changed graph has to begin with that
 * method.
 */
#include "engine/evaluation/rule_sequence.h"

#include "engine/base/abort_check.h"
#include "engine/base/solving_context.h"
#include "engine/nodes/sets/scalable_set_node.h"
#include "engine/rules/connections/connection_rules.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/curves/curve_rules.h"
#include "engine/rules/curves/dependence_connections.h"
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"
#include "engine/rules/identity/identity_rules.h"
#include "engine/rules/incidence/incidence_rules.h"
#include "engine/rules/midpoints/midpoint_rules.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/shared_distances/shared_distance_rules.h"
#include "engine/rules/symmetry/symmetry_rules.h"
#include "engine/rules/tangency/tangency_rules.h"

#include <utility>

namespace sketch_solver {

namespace {

// Stands as the gate of rules that depend on no particular kind of geometry.
constexpr bool always = true;

} // namespace

rule_sequence::rule_sequence(graph_contents &graph, node_list &fixed_incidences)
    : graph_(graph), fixed_incidences_(fixed_incidences), census_(current_solving_context()) {
    // Without patterned geometry the walk over all unknowns is spared and no row or ring is
    // counted. The counts are taken once here, not after each change.
    if (census_.patterned_count == 0)
        return;
    for (const g_node *geometry : graph.unknown_list.members<g_node>()) {
        row_count_ += geometry->kind() == GRX_LINEAR_PATTERN;
        ring_count_ += geometry->kind() == GRX_CIRCULAR_PATTERN;
    }
}

template <class Rule, class... Arguments>
void rule_sequence::attempt(bool has_its_kinds, Rule rule, Arguments &&...arguments) {
    // The flag acts as a latch: if the third rule of a method returns true, the fourth and later
    // ones are skipped until the method hands the flag to its caller and clears it. An abort also
    // skips rules, so a method can then return false without having tried them all.
    if (has_its_kinds && !has_changed_ && !check_abort())
        has_changed_ = rule(graph_, std::forward<Arguments>(arguments)...);
}

template <class Rule>
void rule_sequence::attempt_on_patterns(bool has_its_kinds, Rule rule) {
    // The map is asked for inside the lambda, so it is built only when the rule really runs.
    attempt(has_its_kinds, [&](graph_contents &graph) { return rule(graph, patterns()); });
}

template <class Pass, class... Arguments>
void rule_sequence::prune(bool has_its_kinds, Pass pass, Arguments &&...arguments) {
    // Neither reads nor sets has_changed_, and drops whatever the pass returns. That lets a
    // function such as rule_ellipse_configurations serve as a rule in one mode and as a pass in
    // another.
    if (has_its_kinds && !check_abort())
        pass(graph_, std::forward<Arguments>(arguments)...);
}

template <class Pass, class... Arguments>
void rule_sequence::prune_on_patterns(bool has_its_kinds, Pass pass, Arguments &&...arguments) {
    prune(has_its_kinds,
          [&](graph_contents &graph) { pass(graph, patterns(), std::forward<Arguments>(arguments)...); });
}

const pattern_map &rule_sequence::patterns() { return patterns_ ? *patterns_ : patterns_.emplace(graph_); }

bool rule_sequence::reduce_before_labels() {
    // Rules change the graph, so a map from an earlier round may no longer describe it.
    patterns_.reset();
    attempt(census_.midpoint_spoke_count > 0, rule_midpoint_degenerate);
    return std::exchange(has_changed_, false);
}

bool rule_sequence::reduce_moved_geometry() {
    // Merging through prune() is not reported as a change. It comes before the first use of the
    // pattern map in this method, so that a map built here is built from what is left.
    prune(census_.patterned_count > 1, merge_duplicate_patterns);
    attempt(census_.tangent_count > 1, rule_tangent_lines_identical);
    attempt(census_.fixed_count > 1, rule_line_dimension_transfer);

    attempt(census_.symmetric_count > 0, rule_symmetry_axis_degenerate);

    attempt(census_.circle_count > 0, rule_concentric_pattern);
    attempt_on_patterns(census_.patterned_count > 0, rule_pattern_members);
    attempt(always, rule_concentric_points);

    attempt(census_.symmetric_count > 0, rule_symmetric_spoke_identity);

    // The condition is evaluated even when attempt() is going to skip the rule. Testing
    // has_changed_ before the exchange keeps the once-only flag from being spent on a pass in
    // which an earlier rule has already made a change.
    attempt(ring_count_ > 0 && !has_changed_ && !std::exchange(has_resolved_rings_, true),
            rule_circular_pattern_once);
    attempt(ring_count_ > 0, detect_circular_periods);
    attempt_on_patterns(census_.patterned_count > 0, rule_pattern_chain_identity);
    attempt(ring_count_ > 0, rule_pattern_perpendicular);

    attempt(census_.fixed_count > 1 && census_.symmetric_count > 0, rule_coincident_lines_at_point,
            rule_mode::add);
    attempt(census_.midpoint_spoke_count > 0 && census_.fixed_count > 2, rule_midpoint_on_line);
    return std::exchange(has_changed_, false);
}

bool rule_sequence::reduce_drawn_geometry() {
    attempt(always, rule_connection_identities);

    attempt(census_.circle_count + census_.ellipse_count > 0, rule_implied_perpendicular);
    attempt(census_.ellipse_count > 0, rule_ellipse_configurations, rule_mode::add);
    attempt(census_.equal_parameter_count > 0, rule_equal_parameters);
    attempt(census_.midpoint_spoke_count > 0, rule_midpoint_parallel);

    attempt(census_.symmetric_count > 0 || census_.circle_count > 0, rule_symmetry_combinations);

    attempt_on_patterns(census_.patterned_count > 0, rule_pattern_hubs);
    attempt(census_.tangent_count > 3, rule_tangent_lines_parallel);
    attempt(census_.tangent_count > 2 && census_.circle_count > 1, rule_shared_contacts);

    attempt(always, rule_line_diamonds);

    attempt(census_.symmetric_count > 0, rule_symmetric_circles);

    attempt_on_patterns(census_.patterned_count > 0, rule_pattern_connection_images);
    // One linear and one circular pattern make 2, enough for this rule, while the two rules for
    // linear patterns further down need two rows and stay out.
    attempt_on_patterns(row_count_ + ring_count_ > 1, rule_pattern_pairs);
    attempt(census_.circle_count + census_.ellipse_count > 0, rule_coincidences_on_circles, rule_mode::add);
    attempt(census_.midpoint_spoke_count > 0, rule_midpoint_as_symmetry);

    attempt_on_patterns(row_count_ > 1, rule_linear_pattern_lines);
    attempt_on_patterns(row_count_ > 1, rule_linear_patterns);

    attempt(census_.equal_distance_count > 0, rule_equal_distance_configurations);

    attempt(census_.spline_count > 0, rule_spline_dependences, rule_mode::add);
    return std::exchange(has_changed_, false);
}

void rule_sequence::prune_moved_geometry() {
    prune(census_.fixed_count > 0, refuse_held_directed_distances);
    prune(census_.ellipse_count > 0, rule_ellipse_configurations, rule_mode::prune_only);
    prune(census_.ellipse_count + census_.parametric_count + census_.spline_count > 0,
          prune_contacts_at_held_parameters);

    prune(census_.circle_count + census_.ellipse_count > 0, prune_circle_line_redundancies);
    prune_on_patterns(census_.equal_distance_count > 0, shared_distance_rules);
    prune(census_.circle_count > 1, prune_tangent_circles);

    prune(census_.tangent_count > 2, prune_tangent_chains);
    prune(census_.tangent_count > 3, prune_curve_tangencies);
    prune(always, prune_coincidence_chains);
    prune(census_.tangent_count > 3, prune_parallel_tangent_rings);

    prune_on_patterns(census_.patterned_count > 1 && census_.symmetric_count > 1, prune_pattern_symmetries);

    prune(census_.symmetric_count > 0, prune_mirrored_figures);
    prune_on_patterns(census_.patterned_count > 0, prune_pattern_duplicates, fixed_incidences_);
    prune(census_.symmetric_count > 0, prune_mirror_images, fixed_incidences_);
    prune(census_.symmetric_count > 0, prune_symmetry_rings);
    prune(census_.symmetric_count > 0, prune_lattice_symmetries);

    prune(census_.symmetric_count > 0, prune_symmetry_parts);
    prune(census_.symmetric_count > 0, prune_lattice_angles);

    prune_on_patterns(census_.patterned_count > 0, prune_pattern_centres);
    // The gate needs a row and a ring at once: with two rows and no ring it stays closed, however
    // many patterned nodes there are.
    prune(row_count_ > 0 && ring_count_ > 0 && census_.patterned_count > 4, prune_linear_pattern_spokes);

    prune(census_.fixed_count > 0 && census_.symmetric_count > 0, prune_fixed_coincidences);
    prune(census_.circle_count > 0, prune_set_concentric_circles);
    prune(always, prune_rigid_relations);
}

void rule_sequence::prune_drawn_geometry() {
    prune(census_.spline_count > 0, rule_spline_dependences, rule_mode::prune_only);
    if (const solving_context &census = current_solving_context();
        census.parametric_count + census.spline_count > 0) {
        settle_dependence_connections(graph_.application_d_list);
        settle_dependence_connections(graph_.internal_d_list);
    }

    prune(census_.equal_parameter_count > 0, settle_equal_parameters);
    prune(census_.ellipse_count + census_.parametric_count + census_.spline_count > 0,
          prune_identities_at_held_tangencies);

    // These passes take the bare list rather than the graph, so they are called directly; an abort
    // that skips the passes above does not skip them.
    prune_set_member_connections(graph_.unknown_list);
    if (census_.scalable_set_count > 0) {
        scalable_sets_tangent_twice(graph_.unknown_list);
        scalable_sets_coincident_twice(graph_.unknown_list);
    }
}

} // namespace sketch_solver
