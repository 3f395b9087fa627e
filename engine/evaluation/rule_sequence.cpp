#include "engine/evaluation/rule_sequence.h"

#include "engine/base/abort_check.h"
#include "engine/rules/connections/connection_rules.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"
#include "engine/rules/identity/identity_rules.h"
#include "engine/rules/incidence/incidence_rules.h"
#include "engine/rules/symmetry/symmetry_rules.h"
#include "engine/rules/tangency/tangency_rules.h"

#include <utility>

namespace sketch_solver {

namespace {

[[maybe_unused]] constexpr bool always = true;

} // namespace

rule_sequence::rule_sequence(graph_contents &graph, node_list &fixed_incidences)
    : graph_(graph), fixed_incidences_(fixed_incidences), census_(current_solving_context()) {}

template <class Rule, class... Arguments>
void rule_sequence::attempt(bool has_its_kinds, Rule rule, Arguments &&...arguments) {
    if (has_its_kinds && !has_changed_ && !check_abort())
        has_changed_ = rule(graph_, std::forward<Arguments>(arguments)...);
}

template <class Pass, class... Arguments>
void rule_sequence::prune(bool has_its_kinds, Pass pass, Arguments &&...arguments) {
    if (has_its_kinds && !check_abort())
        pass(graph_, std::forward<Arguments>(arguments)...);
}

bool rule_sequence::reduce_before_labels() {
    // not handled yet: rule_midpoint_degenerate
    return std::exchange(has_changed_, false);
}

bool rule_sequence::reduce_moved_geometry() {
    // not handled yet: merge_duplicate_patterns, whose answer does not count
    // not handled yet: rule_tangent_lines_identical
    // not handled yet: rule_line_dimension_transfer

    attempt(census_.symmetric_count > 0, rule_symmetry_axis_degenerate);

    attempt(census_.circle_count > 0, rule_concentric_pattern);
    // not handled yet: rule_pattern_members
    attempt(always, rule_concentric_points);

    // not handled yet: rule_symmetric_spoke_identity

    // not handled yet: rule_circular_pattern_once, in the first cycle that gets here
    // not handled yet: rule_pattern_chain_identity
    // not handled yet: rule_pattern_perpendicular

    // not handled yet: rule_coincident_lines_at_point
    // not handled yet: rule_midpoint_on_line
    return std::exchange(has_changed_, false);
}

bool rule_sequence::reduce_drawn_geometry() {
    attempt(always, rule_connection_identities);

    // not handled yet: rule_implied_perpendicular
    // not handled yet: rule_ellipse_configurations
    // not handled yet: rule_equal_parameter_links
    // not handled yet: rule_midpoint_parallel

    // not handled yet: rule_symmetry_family
    attempt(census_.symmetric_count > 0, rule_derived_images);

    // not handled yet: rule_pattern_hubs
    // not handled yet: rule_tangent_lines_parallel

    attempt(always, rule_line_angles_and_circles);

    // not handled yet: rule_symmetric_circles

    // not handled yet: rule_pattern_connection_images
    // not handled yet: rule_pattern_pairs
    // not handled yet: rule_coincidences_on_circles
    // not handled yet: rule_midpoint_hub_recheck

    // not handled yet: rule_circular_pattern_members
    // not handled yet: rule_linear_pattern_lines
    // not handled yet: rule_linear_patterns

    // not handled yet: rule_equal_distance_configurations

    // not handled yet: rule_spline_dependences
    return std::exchange(has_changed_, false);
}

void rule_sequence::prune_moved_geometry() {
    // not handled yet: refresh_listed_connections
    // not handled yet: rule_ellipse_configurations, pruning only
    // not handled yet: prune_curve_parameter_links

    prune(census_.circle_count + census_.ellipse_count > 0, prune_circle_line_redundancies);
    // not handled yet: shared_distance_rules
    prune(census_.circle_count > 1, prune_tangent_circles);

    // not handled yet: prune_tangent_chains
    // not handled yet: prune_curve_tangencies
    // not handled yet: prune_coincidence_chains
    // not handled yet: prune_by_node_array

    // not handled yet: prune_circular_pattern_symmetry

    // not handled yet: prune_symmetry_family
    // not handled yet: prune_pattern_family, with the fixed incidences
    // not handled yet: prune_symmetry_family_b, with the fixed incidences
    prune(census_.symmetric_count > 0, prune_mirrored_relations);
    // not handled yet: prune_symmetric_lines
    // not handled yet: prune_axis_spoke_duplicates

    // not handled yet: prune_symmetry
    prune(census_.symmetric_count > 0, prune_repeated_symmetries);
    // not handled yet: prune_axis_perpendicular_spokes

    // not handled yet: prune_pattern_centres
    // not handled yet: prune_linear_pattern_spokes

    // not handled yet: prune_fixed_coincidences
    // not handled yet: prune_set_concentric_circles
    // not handled yet: prune_rigid_relations
}

void rule_sequence::prune_drawn_geometry() {
    // not handled yet: rule_spline_dependences, pruning only
    // not handled yet: settle_dependence_connections

    // not handled yet: equal_parameter_rule::prune_derived
    // not handled yet: parameter_tangency_pass, with new rigid labels after a change
    // not handled yet: prune_parameter_link_symmetry, with new rigid labels after a change

    // not handled yet: rule_circular_pattern_members, pruning only
    // not handled yet: prune_circular_pattern_radii

    // not handled yet: prune_set_member_connections
    // not handled yet: scalable_sets_tangent_twice
}

} // namespace sketch_solver
