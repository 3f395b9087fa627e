/*
 * Merges two circles that pass through three common points, or two common points that the drawing
 * puts on one side of the line of centres. Each diamond of two circles and two points is tried
 * first for a third shared point, then for the points themselves. Drawn positions decide which of
 * the two is closer to being true. A merge retires the contacts that it turns into repetitions,
 * then ties the pair.
 */
#include "engine/rules/identity/circles_through_shared_points.h"

#include "engine/base/resolution_context.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/identity/line_diamond_evidence.h"

#include <algorithm>

namespace sketch_solver {

namespace {

double gap_between(const g_node &first, const g_node &second) {
    return (place_of(first) - place_of(second)).length();
}

double difference_of_circles(const diamond &circles) {
    return gap_between(circles.x(), circles.y()) + std::abs(radius_of(circles.x()) - radius_of(circles.y()));
}

/// It takes less to make one circle of the two than one point of two of the three.
bool three_shared_points_agree(const diamond &circles, const g_node &third) {
    // With points drawn 5, 8 and 0.3 apart the spacing is 0.3; circles that differ by 0.2 are then
    // the nearer pair and are merged.
    const double spacing = std::min({gap_between(circles.p(), circles.q()), gap_between(circles.p(), third),
                                     gap_between(circles.q(), third)});
    return spacing - difference_of_circles(circles) > -linear_resolution();
}

bool retire_all(std::initializer_list<link_end *> links) {
    // Every link is tested before the first is retired, so a refusal changes nothing and the
    // caller can still try the other set.
    if (std::ranges::any_of(links, [](const link_end *link) { return link_between_fixed_or_in_set(*link); }))
        return false;
    for (link_end *link : links)
        link->dimension()->retire(PRUNED);
    return true;
}

bool merge_circles_through_three_points(const diamond &circles, graph_contents &graph) {
    if (!may_be_tied(circles.x(), circles.y()))
        return false;
    for (const auto [third, on_x, on_y] :
         common_neighbours({circles.x(), GRX_COINCIDENT}, {circles.y(), GRX_COINCIDENT}, &g_node::is_point)) {
        // The search for common points also comes upon P and Q, or members of their sets, which
        // are no third point.
        if (third->same_set(circles.p()) || third->same_set(circles.q()) ||
            !three_shared_points_agree(circles, *third))
            continue;
        if (retire_all({circles.p_y, circles.q_y, on_y}) || retire_all({circles.p_x, circles.q_x, on_x})) {
            make_identical(circles.x(), circles.y(), graph);
            return true;
        }
    }
    return false;
}

/// Between circles that are drawn nearly alike the line of centres points anywhere, and shows no side.
bool shared_points_same_side(const diamond &circles) {
    const vector2 centre = place_of(circles.x()), along = place_of(circles.y()) - centre;
    // The two cross products have one sign when both points lie on the same side of the line of
    // centres.
    return along.length() >= linear_resolution() &&
           gap_between(circles.p(), circles.q()) < difference_of_circles(circles) &&
           cross(place_of(circles.p()) - centre, along) * cross(place_of(circles.q()) - centre, along) > 0.0;
}

bool merge_shared_points(const diamond &circles, diamond_evidence &evidence, graph_contents &graph) {
    if (!shared_points_same_side(circles) || !may_be_tied(circles.p(), circles.q()) ||
        evidence.points_held_apart(circles.p(), circles.q()))
        return false;
    if (!retire_all({circles.q_x, circles.q_y}) && !retire_all({circles.p_x, circles.p_y}))
        return false;
    make_identical(circles.p(), circles.q(), graph);
    return true;
}

} // namespace

bool circles_through_shared_points(graph_contents &graph, diamond_evidence &evidence) {
    bool has_merged = false;
    // The diamonds are all found before the first merge, so each is asked again whether it is
    // still open.
    for (const diamond &circles :
         find_diamonds(graph, {&g_node::is_circle_kind, GRX_COINCIDENT, &g_node::is_point}))
        if (circles.is_open())
            has_merged |= merge_circles_through_three_points(circles, graph) ||
                          merge_shared_points(circles, evidence, graph);
    return has_merged;
}

} // namespace sketch_solver
