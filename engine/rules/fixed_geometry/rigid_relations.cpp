// The relations that fixed geometry and sets already decide.

#include "engine/base/solving_context.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/fixed_geometry/anchored_lines.h"
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"
#include "engine/rules/fixed_geometry/rigid_placement.h"

namespace sketch_solver {

namespace {

/// A circle that touches a fixed line at a fixed point has its centre on the normal there.
class centre_locus {
public:
    /// False when the locus of the centre says so already.
    bool narrow(const solve_line &normal) {
        // The first normal leaves a line for the centre and the second, if it crosses the first,
        // leaves a point. From then on a normal through that point adds nothing.
        if (centre_)
            return !point_on_line(normal, *centre_);
        if (!normal_) {
            normal_.emplace(normal);
            return true;
        }
        centre_ = line_intersection(*normal_, normal);
        // The same normal again, as from a second contact at the same place, does not narrow the
        // locus.
        return !are_identical(*normal_, normal);
    }

    const std::optional<vector2> &centre() const { return centre_; }

private:
    std::optional<solve_line> normal_;
    std::optional<vector2> centre_;
};

/// Where a fixed line touches the circle, as a fixed point on both tells.
struct known_contact {
    vector2 place;
    vector2 normal;
    const link_end *on_circle;
    const link_end *touch;
};

// The contacts are gathered before any link is retired, so the caller has to check again that both
// links of a contact are still enabled.
std::vector<known_contact> known_contacts_of(g_node &circle, const line_anchors &anchors) {
    std::vector<known_contact> contacts;
    for (const auto [tangent, touch] : tangent_lines(circle))
        if (const g_node *line = anchors.fixed_twin(tangent))
            for (const auto [point, on_circle] : few_points_on(circle))
                if (const g_node *fixed = anchors.fixed_twin(point);
                    fixed && are_incident(*fixed->shape, *line->shape))
                    contacts.push_back({fixed->shape->position(), line->shape->direction().perpendicular(),
                                        &on_circle, &touch});
    return contacts;
}

void prune_circle_tangent_points(const graph_contents &graph, const line_anchors &anchors) {
    std::unordered_map<int, centre_locus> loci;
    for (g_node *circle : distinct_geometries(graph, &g_node::is_circle_kind)) {
        // A circle that is itself identical to a fixed one does not need its centre worked out.
        if (anchors.fixed_twin(*circle))
            continue;
        std::optional<vector2> first_place;
        for (const auto &[place, normal, on_circle, touch] : known_contacts_of(*circle, anchors)) {
            if (on_circle->is_disabled() || touch->is_disabled())
                continue;
            // Circles with the same centre label share one locus, so contacts of one circle narrow
            // the centre of the others. The first place is kept for each circle, as their radii
            // may differ.
            centre_locus &locus = loci[circle->centre_label];
            // Copied before narrow() runs, so that the radius is compared only with a centre that
            // earlier contacts gave.
            const std::optional<vector2> centre = locus.centre();
            // Contacts at (0, 0) on the x axis and at (5, 5) on the line x = 5 put the centre at
            // (0, 5). A third at (-5, 5) on x = -5 has its normal through that centre, so the
            // point's link goes. Its distance of 5 equals that of the first contact, so the
            // tangency goes too.
            if (!locus.narrow({place, normal})) {
                on_circle->dimension()->retire(PRUNED);
                if (centre && first_place &&
                    std::abs((place - *centre).length() - (*first_place - *centre).length()) <
                        linear_resolution())
                    touch->dimension()->retire(PRUNED);
            }
            // Set after the check, so the first contact of a circle keeps its tangency, which
            // still has to give the radius.
            first_place = first_place.value_or(place);
        }
    }
}

/// A line and its image meet the axis in one point.
void prune_mirror_incidences(const graph_contents &graph, const line_anchors &anchors) {
    for (const hub_node *hub : whole_symmetries_of(graph, &g_node::is_line)) {
        for (g_node *line : {hub->end_1_geometry(), hub->end_2_geometry()}) {
            const g_node *fixed_line = anchors.fixed_twin(*line);
            g_node &image = *hub->other_end_geometry(line);
            // The point lies on the image and on the axis. If it is also known to lie on the fixed
            // line, mirroring leaves it in place, and its incidence with the image follows from
            // the symmetry.
            g_node *point = fixed_line ? figure().crossing(&image, hub->third_geometry()) : nullptr;
            if (const g_node *fixed = point ? anchors.fixed_twin(*point) : nullptr;
                fixed && are_incident(*fixed->shape, *fixed_line->shape))
                find_link_into_set(*point, image, GRX_COINCIDENT)->dimension()->retire(PRUNED);
        }
    }
}

bool has_frozen_member(g_node &set) {
    for (const g_node *member : set.member_list()->members<g_node>())
        if (member->is_plainly_frozen())
            return true;
    return false;
}

void place_from_frames(const graph_contents &graph, bool has_fixed_geometry) {
    std::vector<g_node *> loose_sets;
    {
        // This placement ends with the block, before the loose sets are tried. They are collected
        // inside it, while what it has found about the sets can still be read.
        rigid_placement from_fixed;
        if (has_fixed_geometry)
            from_fixed.place_from_fixed(graph.unknown_list);
        for (g_node *set : graph.unknown_list.members<g_node>())
            if (set->is_set_node() && set->member_list() && !is_fully_known(*set))
                loose_sets.push_back(set);
    }
    // Each loose set gets a placement of its own, so that nothing assumed for one frame is carried
    // to the next. A set with a frozen member is not taken as a free frame.
    for (g_node *set : loose_sets)
        if (!has_frozen_member(*set))
            rigid_placement().place_from_set(*set);
}

} // namespace

void prune_rigid_relations(graph_contents &graph) {
    const bool has_fixed_geometry = current_solving_context().fixed_count > 0;
    // Without fixed geometry no line or point can have a fixed twin, so only the frames of sets
    // are left to try.
    if (!has_fixed_geometry)
        return place_from_frames(graph, false);
    const line_anchors anchors(graph);
    prune_circle_tangent_points(graph, anchors);
    place_from_frames(graph, true);
    prune_mirror_incidences(graph, anchors);
}

void prune_set_concentric_circles(graph_contents &graph) {
    for (g_node *circle : distinct_geometries(graph, &g_node::is_circle_kind)) {
        if (!circle->in_rigid_set())
            continue;
        for (const auto [centre, concentric] : few_neighbours(*circle, GRX_CONCENTRIC, &g_node::is_point)) {
            ptr_stack<g_node> at_centre;
            // The centre may belong to the other set only through a point identical to it, so the
            // whole identity group is searched.
            collect_identity_group(centre, at_centre);
            for (const g_node *member : at_centre) {
                const g_node *set = member->containing_set(true);
                if (!set || set == circle->containing_set())
                    continue;
                for (const auto [point, on_circle] : few_points_on(*circle))
                    if (point.containing_set() == set &&
                        radius_matches_distance(*circle->shape, *member->shape, *point.shape))
                        figure{&concentric}.prune(&on_circle);
            }
        }
    }
}

} // namespace sketch_solver
