// Points, lines and circles that share so much that they are one.

#include "engine/base/resolution_context.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/identity/identity_rules.h"
#include "engine/rules/symmetry/symmetric_pairs.h"

#include <algorithm>
#include <array>
#include <utility>

namespace sketch_solver {

namespace {

/// A geometry with what it has to share with another to be identical to it.
struct candidate {
    // Two geometries are alike when both numbers are equal; a rule that needs one number leaves
    // the other 0.
    std::array<int, 2> traits;
    g_node *geometry;
    /// The contact that the identity makes a repetition; may be null.
    link_end *contact;

    bool is_given() const { return contact && contact->dimension()->is_out_of_play(); }
};

using candidate_list = small_array<candidate, 8>;

/// Where the application says that two lines differ, its contradiction is left as it was stated.
bool are_stated_apart(g_node &first, g_node &second) {
    // Points and circles pass at once, as this test concerns lines.
    return first.is_line() &&
           find_link_between_groups(first, second, link_scope::enabled, [](const d_node &link) {
               return link.type == GRX_PERPENDICULAR ||
                      (link.type == GRX_DISTANCE && !link.is_shared_distance());
           });
}

/// Ties each candidate to the first with the same traits. A contact between fixed geometry is the one to
/// stay.
bool unite_alike(candidate_list &candidates, graph_contents &graph) {
    // A single candidate has nothing to be tied to.
    if (candidates.size() < 2)
        return false;
    // Equal traits come to stand side by side, and within them the given contacts first, since
    // false sorts before true. Of {3, 1} not given and {3, 1} given, the second leads and is kept.
    // The stable sort leaves the rest in the order in which they were found.
    std::ranges::stable_sort(candidates, {},
                             [](const candidate &c) { return std::pair(c.traits, !c.is_given()); });
    bool has_united = false;
    const candidate *kept = nullptr;
    for (const candidate &next : candidates) {
        // A change of traits starts a new run. A candidate that may not be tied is passed over,
        // and the run goes on with the same first one.
        if (!kept || kept->traits != next.traits) {
            kept = &next;
        } else if (may_be_tied(*kept->geometry, *next.geometry) &&
                   !are_stated_apart(*kept->geometry, *next.geometry)) {
            make_identical(*kept->geometry, *next.geometry, graph);
            // The contact of the later candidate goes, never that of the kept one, so the united
            // geometry still has a contact to hold it.
            if (next.contact)
                next.contact->dimension()->retire(PRUNED);
            has_united = true;
        }
    }
    return has_united;
}

/// The curves through a point that share a label.
bool unite_curves_through(const neighbours &curves, int g_node::*label, graph_contents &graph) {
    // Label 0 is left out, or all curves without a label would count as alike. The link to the
    // point goes along as the contact to retire.
    candidate_list candidates;
    for (const auto [curve, link] : curves)
        if (curve.*label != 0)
            candidates.push_back({{curve.*label, 0}, &curve, &link});
    return unite_alike(candidates, graph);
}

// Parallel tangents can touch a circle on two opposite sides, so the direction label alone does
// not make them one. The side is read from the drawing, as the sign of the product with the first
// contact of that direction. Contacts towards (0, 1), (0, 1) and (0, -1) give 1, 1 and -1: the
// first two lines are united, the third stays apart.
bool tangent_line_identity(g_node &circle, graph_contents &graph) {
    const neighbours tangents = tangent_lines(circle);
    if (tangents.size() < 2)
        return false;
    std::unordered_map<int, vector2> first_contact_by_direction;
    candidate_list candidates;
    for (const auto [line, link] : tangents) {
        if (line.direction_label == 0)
            continue;
        const vector2 contact = contact_direction(link);
        // An entry that is already there is left as it is, so each line is compared with the first
        // contact of its direction, and that first one with itself.
        const vector2 first =
            first_contact_by_direction.try_emplace(line.direction_label, contact).first->second;
        // Lines that are drawn far from parallel show no side.
        if (const double cosine = dot(first, contact); std::abs(cosine) > angular_resolution())
            candidates.push_back({{line.direction_label, cosine > 0.0}, &line, &link});
    }
    return unite_alike(candidates, graph);
}

// Circles with one centre can touch only if their radii are equal, so the tangency says no more
// than the identity that replaces it.
bool unite_touching_concentric_circles(g_node &circle, graph_contents &graph) {
    bool has_united = false;
    for (const auto [other, link] : tangent_circles(circle))
        if (circle.same_position_label(other) && may_be_tied(circle, other)) {
            link.dimension()->retire(PRUNED);
            make_identical(circle, other, graph);
            has_united = true;
        }
    return has_united;
}

} // namespace

bool rule_concentric_points(graph_contents &graph) {
    candidate_list points;
    // No contact goes with a point, so uniting points here retires nothing.
    for (g_node *point : distinct_geometries(graph, &g_node::is_point))
        if (point->centre_label != 0)
            points.push_back({{point->centre_label, 0}, point, nullptr});
    return unite_alike(points, graph);
}

bool rule_concentric_pattern(graph_contents &graph) {
    const std::vector<g_node *> circles = distinct_geometries(graph, &g_node::is_circle_kind);
    candidate_list labelled;
    // Both labels have to be set: a shared centre without a known radius leaves the circles free
    // to differ.
    for (g_node *circle : circles)
        if (circle->centre_label != 0 && circle->radius_label != 0)
            labelled.push_back({{circle->centre_label, circle->radius_label}, circle, nullptr});
    bool has_united = unite_alike(labelled, graph);

    for (g_node *circle : circles)
        has_united |= unite_touching_concentric_circles(*circle, graph);
    // Circles with one centre that pass through one point have the same radius, the distance from
    // centre to point, so the centre label is enough.
    for (g_node *point : distinct_geometries(graph, &g_node::is_point))
        has_united |= unite_curves_through(circles_through(*point), &g_node::centre_label, graph);
    return has_united;
}

// Points unite the lines of one direction that pass through them, circles the tangents of one
// direction and side. The symmetries come after that.
bool rule_connection_identities(graph_contents &graph) {
    bool has_united = false;
    for (g_node *geometry : distinct_geometries(graph)) {
        if (geometry->is_point())
            has_united |= unite_curves_through(lines_through(*geometry), &g_node::direction_label, graph);
        else if (geometry->is_circle_kind())
            has_united |= tangent_line_identity(*geometry, graph);
    }
    // The first spoke of the hub stands for the whole symmetry. Both rules run on it, whatever the
    // first one answers, because |= does not stop early.
    for (const d_node *axis_spoke : enabled_connections(graph, GRX_SYMMETRY_AXIS_SPOKE)) {
        link_end &spoke = *axis_spoke->hub_of()->spokes[0]->first_end;
        has_united |= merge_invariant_symmetry(graph, spoke);
        has_united |= identify_perpendicular_images(graph, spoke);
    }
    return has_united;
}

} // namespace sketch_solver
