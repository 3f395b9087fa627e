/*
 * Finds the corners of a figure, reads from the drawing how its circles and lines touch, and
 * carries out the result by pruning or by making two geometries identical. Searches and ties weigh
 * the two sides with `is_more_crowded` and start from the smaller, which keeps their cost down.
 * Centre labels are gathered once into `concentric_classes`, which does not follow later changes
 * of label.
 */
#include "engine/rules/connections/figure_searches.h"

#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/connection_pruning.h"

#include <algorithm>

namespace sketch_solver {

// The walk may start at either side, but the links are put back in the order of the arguments: the
// first belongs to `first`, the second to `second`. Candidates are skipped where both ends of the
// second lookup are too crowded.
common_neighbour_list common_neighbours(linked_by first, linked_by second, kind_test is_wanted) {
    const bool from_second = is_more_crowded(first.geometry, second.geometry);
    const linked_by &start = from_second ? second : first, &other = from_second ? first : second;
    common_neighbour_list found;
    for (const auto [common, link] : neighbours(start.geometry, start.type, is_wanted)) {
        if (are_both_too_crowded(common, other.geometry))
            continue;
        if (link_end *match = find_link_into_set(other.geometry, common, other.type))
            found.push_back({&common, from_second ? match : &link, from_second ? &link : match});
    }
    return found;
}

// Label 0 is left out, so geometries without a known centre are not lumped together as concentric,
// and looking one up later finds nothing.
concentric_classes::concentric_classes(const graph_contents &graph) {
    for (g_node *geometry : distinct_geometries(graph)) {
        if (geometry->centre_label == 0)
            continue;
        if (geometry->is_point())
            by_label_[geometry->centre_label].point = geometry;
        else if (geometry->is_circle_kind())
            by_label_[geometry->centre_label].circles.push_back(geometry);
    }
}

g_node *concentric_classes::centre_of(const g_node &geometry) const {
    const auto found = by_label_.find(geometry.centre_label);
    return found == by_label_.end() ? nullptr : found->second.point;
}

// The span points into this object's own storage and must not outlive it.
std::span<g_node *const> concentric_classes::circles_about(const g_node &geometry) const {
    const auto found = by_label_.find(geometry.centre_label);
    if (found == by_label_.end())
        return {};
    return {found->second.circles.begin(), found->second.circles.end()};
}

// Compares the distance of the centres with the larger radius. With radii 5 and 2, outer contact
// puts them 7 apart, which exceeds 5; inner contact puts them 3 apart, and then the smaller circle
// touches inside and the larger encloses.
touching_way way_of_touching(const g_node &circle, const g_node &other) {
    if ((place_of(circle) - place_of(other)).length() > std::max(radius_of(circle), radius_of(other)))
        return TOUCHES_OUTSIDE;
    return radius_of(circle) < radius_of(other) ? TOUCHES_INSIDE : ENCLOSES;
}

vector2 contact_direction(const link_end &end) {
    const g_node &circle = *end.owner_node(), &far = *end.far_node();
    if (!far.is_line() || end.dimension()->value_access()->help_handle(*circle.shape))
        return contact_direction(get_connection_key(end));
    // Only the side of the centre counts, not its distance: an offset of 3 goes against the
    // perpendicular, one of -3 along it. `copysign` gives a direction even for an offset of 0.
    return std::copysign(1.0, -offset_from_line(place_of(circle), *far.shape)) *
           far.shape->line_direction().perpendicular();
}

// All reasons are checked before anything is retired, so a refusal here changes nothing.
bool prune_given(link_end *implied, std::span<const link_end *const> reasons) {
    if (!implied)
        return false;
    small_array<d_node *, 16> connections;
    for (const link_end *reason : reasons) {
        if (!reason || reason->is_disabled() || reason->connection() == implied->connection())
            return false;
        connections.push_back(reason->dimension());
    }
    return prune_with_duplicates(*implied->dimension(), std::span(connections.begin(), connections.end()));
}

// Two geometries that are in no set at all do not count as sharing one.
bool share_containing_set(const g_node &first, const g_node &second) {
    return first.containing_set() && first.containing_set() == second.containing_set();
}

// One group without a fixed member is enough. The smaller group is asked first, so the larger is
// searched only when the smaller turns out to hold something fixed.
bool may_be_tied(g_node &first, g_node &second) {
    if (first.same_set(second) || !first.pair_not_both_held(second) || share_containing_set(first, second))
        return false;
    // What holds between fixed geometry has been found before the rules.
    const bool second_is_smaller = is_more_crowded(first, second);
    return !(second_is_smaller ? second : first).group_has_fixed_member() ||
           !(second_is_smaller ? first : second).group_has_fixed_member();
}

void make_identical(g_node &first, g_node &second, graph_contents &graph) {
    // The group that makes the link takes the label of the other, so it should be the small one.
    const bool second_is_smaller = is_more_crowded(first, second);
    g_node &joining = second_is_smaller ? second : first, &staying = second_is_smaller ? first : second;
    // Testing `first` alone is enough since the two are of one kind. Lines already under one
    // direction label get no further PARALLEL.
    const bool needs_parallel = first.is_line() && !first.same_direction_label(second);
    d_node *identity = joining.add_internal_constraint(GRX_IDENTICAL, staying, graph.internal_d_list);
    if (needs_parallel)
        identity->add_parallel_for_lines(graph.internal_d_list, true);
}

} // namespace sketch_solver
