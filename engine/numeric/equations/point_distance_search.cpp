#include "engine/numeric/equations/point_distance_search.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/numeric/analysis/image_relations.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/signed_distance_equations.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The line of the cluster that a coincidence leads to, if it leads to one. Where the coincidence places the
/// line or the point only afterwards, the two may still lie anywhere: at a cut also if the line that it leads
/// to is an image of one that is known.
g_node *cluster_line_at(const numeric_cluster &cluster, const link_end &end) {
    g_node *line = end.far_node()->is_line() ? member_node_for(cluster, *end.far_node()) : nullptr;
    const connector *coincidence = end.connection();
    const bool is_for_later = line && (cluster.has_member(line) || cluster.has_member(end.owner_node())) &&
                              coincidence->state == RESOLVED && !cluster.has_constraint(coincidence);
    return is_for_later ? nullptr : line;
}

g_node *find_common_line(const numeric_cluster &cluster, g_node &first, g_node &second) {
    ptr_stack<link_end> at_first;
    ptr_stack<link_end> at_second;
    collect_position_coincidences(cluster, first, at_first);
    collect_position_coincidences(cluster, second, at_second);

    for (const link_end *end : at_first.top_down()) {
        g_node *line = cluster_line_at(cluster, *end);
        const auto leads_to_line = [&cluster, line](const link_end *other) {
            return other->far_node()->source_node()->same_set(*line->source_node()) &&
                   cluster_line_at(cluster, *other);
        };
        if (line && (std::any_of(at_second.begin(), at_second.end(), leads_to_line) ||
                     related_through_images(second, *line, GRX_COINCIDENT)))
            return line;
    }
    for (const link_end *end : at_second.top_down()) {
        g_node *line = cluster_line_at(cluster, *end);
        if (line && related_through_images(first, *line, GRX_COINCIDENT))
            return line;
    }
    return nullptr;
}

/// The direction of `line` from the second point to the first, as 1 or -1, where the application has them
/// now. Where this stage began, what a drag holds may still be where the drag began.
double drawn_order(const d_node &distance, const g_node &line) {
    solve_geometry_copy first(*distance.first_end_node()->shape);
    solve_geometry_copy second(*distance.second_end_node()->shape);
    solve_geometry_copy carrier(*line.shape);
    for (solve_geometry_copy *copy : {&first, &second, &carrier})
        copy->reset_current_transform(true);
    const double ahead = dot(first.position() - second.position(), carrier.line_direction());
    return ahead < -linear_resolution() ? -1.0 : 1.0;
}

} // namespace

equation *make_point_distance_equation(d_node &distance, int first_row, equation_list &list) {
    const numeric_cluster &cluster = list.cluster;
    g_node &first = *distance.first_end_node();
    g_node &second = *distance.second_end_node();
    g_node *line = find_common_line(cluster, first, second);
    if (!line && (first.source_node() != &first || second.source_node() != &second))
        line = find_common_line(cluster, *first.source_node(), *second.source_node());
    if (!line)
        return nullptr;

    // Each time anew: once a coincidence has been dropped, the line may be another copy, which runs the other
    // way.
    return new point_distance_equation(first_row, distance, *line, drawn_order(distance, *line), list);
}

} // namespace sketch_solver
