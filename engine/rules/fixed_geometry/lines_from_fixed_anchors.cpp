// Free lines that fixed geometry determines, and the points on them.

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/fixed_geometry/anchored_lines.h"
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

namespace sketch_solver {

namespace {

/// One point of each place where points stay put.
class fixed_point_index {
public:
    fixed_point_index(const graph_contents &graph, const line_anchors &anchors)
        : tree_(gather(graph, anchors)) {}

    std::vector<g_node *> points_near(const anchored_line &line) const {
        std::vector<int> found;
        // The places have radius zero, so touching means lying on the line. The doubled resolution
        // makes these mere candidates, which the caller has to check with `lies_exactly_on`.
        tree_.find_touching(line.point, line.direction, 2.0 * linear_resolution(), found);
        std::vector<g_node *> points;
        for (const int index : found)
            points.push_back(points_[static_cast<std::size_t>(index)]);
        return points;
    }

private:
    std::vector<disc> gather(const graph_contents &graph, const line_anchors &anchors) {
        std::vector<disc> places;
        for (g_node *point : graph.unknown_list.members<g_node>()) {
            // Being its own twin singles out one point of each place, so that coincident points
            // are not offered one by one.
            if (point->is_point() && anchors.fixed_twin(*point) == point) {
                points_.push_back(point);
                places.push_back({point->shape->position(), 0.0});
            }
        }
        return places;
    }

    // Must be declared before `tree_`: `gather` fills it while `tree_` is being initialised, and
    // members are initialised in the order of their declaration.
    std::vector<g_node *> points_;
    disc_tree tree_;
};

/// Also in its direction from the anchor, since the two points may come to give the line its direction.
bool lies_exactly_on(const g_node &point, const anchored_line &line) {
    const vector2 from_anchor = point.shape->position() - line.point;
    const double offset = std::abs(cross(from_anchor, line.direction));
    // Close to the anchor the angle is the stricter limit. With resolutions of 0.01 and 0.001 a
    // point 5 away may be off by 0.005, and one 20 away by less than 0.01. Within the resolution
    // of the anchor no angle can be measured, so the offset alone counts.
    return offset < linear_resolution() && (from_anchor.length() < linear_resolution() ||
                                            offset <= angular_resolution() * from_anchor.length());
}

/// `image` is on a line of its own that is the same as the line `first` of its partner.
link_end *find_incidence_on_twin(line_anchors &anchors, g_node &image, g_node &first, premises &given) {
    const anchored_line *place = anchors.fixed_twin(first) ? nullptr : anchors.through_fixed_points(first);
    if (!place || anchors.fixed_twin(image))
        return nullptr;
    for (const auto [second, on_second] : few_lines_through(image)) {
        const anchored_line *other = second.same_set(first) || anchors.fixed_twin(second)
                                         ? nullptr
                                         : anchors.through_fixed_points(second);
        if (other && are_identical(place->shape(), other->shape())) {
            // Two premises for each line, since it takes the places of both to show that they are
            // the same. On failure `given` is left as it was.
            given = {place->given[0], place->given[1], other->given[0], other->given[1]};
            return &on_second;
        }
    }
    return nullptr;
}

void prune_mirrored_incidence(line_anchors &anchors, g_node &point, g_node &image, const solve_line &axis) {
    for (const auto [line, on_line] : few_lines_through(point)) {
        const anchored_line *place = anchors.in_any_way(line);
        if (!place)
            continue;
        // The image's incidence goes and the point's stays, since the symmetry carries one to the
        // other. With x = 0 as axis, (2, 1) on y = x - 1 puts (-2, 1) on y = -x - 1. The link that
        // gives the reason must not itself be retired.
        for (const auto [other, on_other] : few_lines_through(image))
            if (const anchored_line *mirrored = anchors.in_any_way(other);
                mirrored && &on_other != &on_line && are_symmetric(place->shape(), mirrored->shape(), axis))
                on_other.dimension()->retire(PRUNED);
    }
}

/// The pair lies on a line across the axis, and `middle` is the fixed point in which the two cross.
void prune_mirrored_point_incidence(const line_anchors &anchors, g_node &point, g_node &image,
                                    const g_node &across, vector2 middle) {
    for (const auto [line, on_line] : few_lines_through(point)) {
        const g_node *first = line.same_direction_label(across) ? nullptr : anchors.fixed_twin(line);
        if (!first)
            continue;
        // Across the axis the image is the point turned by half a circle about `middle`, so its
        // line is the first one turned likewise. About (1, 1) a line through (4, 3) becomes the
        // parallel through (-2, -1).
        const solve_line turned(2.0 * middle - first->shape->position(), first->shape->direction());
        for (const auto [other, on_other] : few_lines_through(image))
            if (const g_node *second = anchors.fixed_twin(other);
                second && !second->same_set(line) && are_identical(turned, *second->shape))
                on_other.dimension()->retire(PRUNED);
    }
}

} // namespace

bool rule_line_dimension_transfer(graph_contents &graph) {
    line_anchors anchors(graph);
    std::optional<fixed_point_index> fixed_points;
    bool added = false;
    for (g_node *line : distinct_geometries(graph, &g_node::is_line)) {
        const bool is_free = !anchors.fixed_twin(*line) && !line->is_held() && !line->containing_set();
        const anchored_line *place = is_free ? anchors.place_from_anchors(*line) : nullptr;
        if (!place)
            continue;
        // Gathered only when the first line with a place turns up, so a graph without one is
        // spared the work.
        if (!fixed_points)
            fixed_points.emplace(graph, anchors);
        for (g_node *point : fixed_points->points_near(*place)) {
            // A connection that was there once also counts; otherwise the rule could put back what
            // pruning has taken away.
            if (!lies_exactly_on(*point, *place) || is_or_was_linked(*point, *line, GRX_COINCIDENT) ||
                !coincident_fixed_lines_agree(*point, *line, place->shape()))
                continue;
            add_incidence_given(graph, *point, *line, {place->given[0], place->given[1], point});
            added = true;
        }
    }
    return added;
}

bool rule_coincident_lines_at_point(graph_contents &graph, rule_mode mode) {
    line_anchors anchors(graph);
    bool changed = false;
    for (const hub_node *hub : whole_symmetries_of(graph, &g_node::is_point)) {
        g_node &image = *hub->end_2_geometry();
        for (const auto [line, on_line] : few_lines_through(*hub->end_1_geometry())) {
            premises given;
            link_end *on_twin = find_incidence_on_twin(anchors, image, line, given);
            if (!on_twin)
                continue;
            // Adding comes before retiring, so that the image is held on `line` before it loses
            // its place on the twin. In the other mode nothing is added, and the twin's incidence
            // goes only if the image is already on `line`.
            if (mode == rule_mode::add && !is_or_was_linked(image, line, GRX_COINCIDENT))
                add_incidence_given(graph, image, line, given);
            if (find_link_into_set(image, line, GRX_COINCIDENT))
                changed |= on_twin->dimension()->retire(PRUNED);
        }
    }
    return changed;
}

void prune_fixed_coincidences(graph_contents &graph) {
    line_anchors anchors(graph);
    for (const hub_node *hub : whole_symmetries_of(graph, &g_node::is_point)) {
        g_node &point = *hub->end_1_geometry(), &image = *hub->end_2_geometry();
        // A point at a fixed place may itself be what anchors its line.
        if (anchors.has_fixed_place(point) || anchors.has_fixed_place(image))
            continue;
        if (const anchored_line *axis = anchors.in_any_way(*hub->third_geometry()))
            prune_mirrored_incidence(anchors, point, image, axis->shape());
    }
    rule_coincident_lines_at_point(graph, rule_mode::prune_only);
}

void prune_symmetric_points_on_parallels(graph_contents &graph) {
    const line_anchors anchors(graph);
    for (const hub_node *hub : whole_symmetries_of(graph, &g_node::is_point)) {
        g_node &point = *hub->end_1_geometry(), &image = *hub->end_2_geometry(),
               &axis = *hub->third_geometry();
        figure f;
        // The pair's line is perpendicular to the axis and passes through both points, so it may
        // be found from either of them.
        g_node *across = f.perpendicular_through(&point, &axis);
        if (!across)
            across = f.perpendicular_through(&image, &axis);
        const g_node *middle = f.crossing(across, &axis);
        // Without a fixed point at the crossing there is no known centre for the half turn, and
        // the pair is left alone.
        if (const g_node *fixed = middle ? anchors.fixed_twin(*middle) : nullptr)
            prune_mirrored_point_incidence(anchors, point, image, *across, fixed->shape->position());
    }
}

} // namespace sketch_solver
