/*
 * Runs the pruning of equal distances as one fixed sequence of passes that share a single view of
 * the equal lengths, built on contact facts taken beforehand.
 */
#include "engine/rules/shared_distances/shared_distance_figures.h"
#include "engine/rules/shared_distances/shared_distance_rules.h"

namespace sketch_solver {

void shared_distance_rules(graph_contents &graph, const pattern_map &patterns) {
    const contact_facts facts(graph, shared_distance_value_pass_a(graph));
    equal_lengths lengths(graph, facts, equal_lengths::ALL_FIGURES);
    // Both helpers are bound to the lengths before the first pruning, though the sums are not used
    // until the pair rule.
    distance_sums sums(lengths);
    centre_distances reaches(lengths);
    name_distances_in_patterns(lengths, patterns);
    lengths.prune_implied_distances();

    shared_distance_rhombi(lengths);
    reaches.shared_distance_circle_points_tangent();
    reaches.shared_distance_line_chain();
    shared_distance_right_triangles(lengths);
    shared_distance_point_lines(lengths);
    sums.shared_distance_pair_rule();
    shared_distance_group_rule(lengths);
    // Last, since it retires one of the facts.
    shared_distance_four_circle_points(lengths);
}

} // namespace sketch_solver
