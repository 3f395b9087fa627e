// Incidences and tangencies that follow from others by a theorem about circles: the pass, and its figures
// around a point.

#include "engine/base/solving_context.h"
#include "engine/rules/curves/curve_rules.h"
#include "engine/rules/incidence/circles_with_shared_tangents.h"
#include "engine/rules/incidence/incidence_rules.h"

namespace sketch_solver {

namespace {

/// The figures around one point of one circle.
class point_on_circle {
public:
    // The link's owner is taken as the point and its far node as the circle, so the caller must
    // pass it in that direction. centre_ is looked up through circle_, which therefore has to stay
    // declared before it. It can be null, and each figure that needs a centre tests for that.
    point_on_circle(link_end &incidence, const concentric_classes &centres, just_pruned &pruned)
        : incidence_(incidence), point_(*incidence.owner_node()), circle_(*incidence.far_node()),
          centre_(centres.centre_of(circle_)), centres_(centres), pruned_(pruned) {}

    // The figure of two touching circles needs no line, so it runs once; the other two are tried
    // for each line that passes through the point and is tangent to the circle.
    void prune_point_configurations() {
        prune_tangent_circles_through_point();
        for (const common_neighbour &tangent :
             common_neighbours({point_, GRX_COINCIDENT}, {circle_, GRX_TANGENT}, &g_node::is_line)) {
            prune_tangency_at_common_point(tangent);
            prune_circle_centre_line_incidence(tangent);
        }
    }

    /// The angle in a semicircle is right: the perpendicular to a chord from this point, at the chord's other
    /// end, passes through the opposite point.
    void prune_thales_incidence() {
        // The line from the point through the centre serves as the diameter, so there is nothing
        // to find when no centre is known or when the point is that centre.
        const auto diameter =
            centre_ && !centre_->same_set(point_) ? common_line_of(point_, *centre_) : std::nullopt;
        if (!diameter || is_crowded(point_))
            return;
        // With radius 5 about (0, 0), the point (-5, 0), its opposite (5, 0) and the corner (3,
        // 4), the chord runs along (8, 4) and the side along (2, -4). Their product 16 - 16 is
        // zero, so the corner is square.
        for (const common_neighbour &opposite : other_ends_of(*diameter->node))
            for (const auto [chord, on_chord] : lines_through(point_))
                if (!chord.same_set(*diameter->node))
                    for (const common_neighbour &corner : other_ends_of(chord)) {
                        const auto side = corner.node->same_set(*opposite.node)
                                              ? std::nullopt
                                              : common_line_of(*corner.node, *opposite.node);
                        // The right angle must already be known from the direction labels; only
                        // then does the opposite point's link to the side follow from the listed
                        // ones. This calls prune_given directly, so pruned_ gets no entry for it.
                        if (side && side->node->opposite_direction_label(chord))
                            prune_given(side->second, {&incidence_, diameter->first, diameter->second,
                                                       opposite.first, opposite.second, &on_chord,
                                                       corner.first, corner.second, side->first});
                    }
    }

private:
    common_neighbour_list circles_touching_here() const {
        return common_neighbours({point_, GRX_COINCIDENT}, {circle_, GRX_TANGENT}, &g_node::is_circle_kind);
    }

    /// Where else a line through the point meets the circle.
    common_neighbour_list other_ends_of(g_node &line) const {
        common_neighbour_list ends;
        for (const common_neighbour &end :
             common_neighbours({line, GRX_COINCIDENT}, {circle_, GRX_COINCIDENT}, &g_node::is_point))
            if (!end.node->same_set(point_) && are_drawn_apart(*end.node, point_, radius_of(circle_)))
                ends.push_back(end);
        return ends;
    }

    // Records the dimension only when prune_given reports success, so pruned_ lists what was
    // really taken out.
    void prune(link_end *implied, std::initializer_list<const link_end *> reasons) {
        if (prune_given(implied, reasons))
            pruned_.insert(implied->dimension());
    }

    /// Two circles touch on the line of their centres.
    void prune_tangent_circles_through_point() {
        if (!centre_)
            return;
        for (const auto [other, on_other, touch] : circles_touching_here()) {
            g_node *other_centre = centres_.centre_of(*other);
            if (!other_centre || other_centre == centre_ ||
                !are_drawn_apart(*other, circle_, radius_of(circle_)))
                continue;
            // Circles of radius 3 about (0, 0) and radius 2 about (5, 0) touch at (3, 0), which
            // lies on y = 0 with both centres. The point's own link to that line is the one given
            // up.
            if (const auto line = common_line_of(*centre_, *other_centre))
                prune_given(incidence_of(point_, *line->node),
                            {&incidence_, on_other, touch, line->first, line->second});
        }
    }

    /// Two circles that touch a line at one point touch each other.
    void prune_tangency_at_common_point(const common_neighbour &tangent) {
        for (const auto [other, on_other, touch] : circles_touching_here())
            prune(touch,
                  {&incidence_, tangent.first, tangent.second, on_other, tangency_of(*other, *tangent.node)});
    }

    /// The circles that touch a line at this point have their centres on one perpendicular.
    void prune_circle_centre_line_incidence(const common_neighbour &tangent) {
        if (!centre_ || is_crowded(point_))
            return;
        for (const auto [other, on_other] : circles_through(point_)) {
            g_node *other_centre = centres_.centre_of(other);
            const auto normal = other_centre && other_centre != centre_
                                    ? common_line_of(*centre_, *other_centre)
                                    : std::nullopt;
            if (!normal || !normal->node->opposite_direction_label(*tangent.node))
                continue;
            // The other circle must share the tangent at this point. Its own tangency to the line
            // shows that, and failing it a tangency to this circle does as well.
            const link_end *touch = tangency_of(other, *tangent.node);
            // Either centre's link to the normal follows from the other's. The other centre gives
            // up its link unless its group has a fixed member, in which case this circle's centre
            // does.
            const bool other_stays = other_centre->group_has_fixed_member();
            prune(other_stays ? normal->first : normal->second,
                  {other_stays ? normal->second : normal->first, &incidence_, tangent.first, tangent.second,
                   &on_other, touch ? touch : tangency_of(other, circle_)});
        }
    }

    link_end &incidence_;
    g_node &point_, &circle_, *centre_;
    const concentric_classes &centres_;
    just_pruned &pruned_;
};

void prune_circle_figures(graph_contents &graph) {
    const partition_census &census = current_solving_context();
    const concentric_classes centres(graph);
    const std::vector<g_node *> circles = distinct_geometries(graph, &g_node::is_circle_kind);

    just_pruned at_points;
    for (g_node *point : distinct_geometries(graph, &g_node::is_point)) {
        const neighbours through = circles_through(*point);
        // Of the figures around a point, only the semicircle can arise without a tangency, so it
        // is searched for regardless of this count.
        if (census.tangent_count > 0)
            for (const auto [circle, link] : through)
                point_on_circle(link, centres, at_points).prune_point_configurations();
        for (const auto [circle, link] : through)
            point_on_circle(link, centres, at_points).prune_thales_incidence();
    }
    if (census.tangent_count == 0)
        return;

    // A copy, so at_points keeps just what the point figures removed, whatever is added to so_far
    // later.
    just_pruned so_far = at_points;
    for (g_node *circle : circles)
        prune_common_tangent_circles(*circle, centres, at_points, so_far);
    if (census.equal_radius_count > 0) {
        for (g_node *circle : circles)
            prune_equal_circles_about_circle(*circle, centres, so_far);
        for (g_node *line : distinct_geometries(graph, &g_node::is_line))
            prune_equal_circles_along_line(*line, centres, so_far);
    }

    for (g_node *circle : circles)
        prune_circle_through_centre(*circle, centres);
    // A ring is looked for only when the census counts at least two equal radii, four circles and
    // four tangencies.
    if (census.equal_radius_count > 1 && census.circle_count > 3 && census.tangent_count > 3)
        for (g_node *circle : circles)
            prune_tangent_circle_ring(*circle, centres);
    if (census.symmetric_count > 0)
        for (g_node *circle : circles)
            prune_mirrored_tangency(*circle, centres);
}

} // namespace

void prune_circle_line_redundancies(graph_contents &graph) {
    rule_coincidences_on_circles(graph, rule_mode::prune_only);
    if (current_solving_context().circle_count > 0)
        prune_circle_figures(graph);
    if (current_solving_context().ellipse_count > 0)
        for (g_node *curve : distinct_geometries(graph, &g_node::is_ellipse_like))
            if (curve->kind() == GRX_ELLIPSE)
                prune_ellipse_redundancies(*curve);
}

} // namespace sketch_solver
