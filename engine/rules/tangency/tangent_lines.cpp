// Two tangents of one circle, and curves that all touch in one point.

#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/tangency/tangency_rules.h"

#include <numbers>

namespace sketch_solver {

namespace {

// A vector shorter than the linear resolution has no usable direction and counts as apart. Callers
// act on the negated answer, so a degenerate drawing makes them refuse. At 30 degrees the cosine
// is 0.87 and the answer is false; at 60 degrees it is 0.5 and the answer is true.
bool apart_over_45_degrees(vector2 first, vector2 second) {
    return first.length() < linear_resolution() || second.length() < linear_resolution() ||
           dot(unit_vector(first), unit_vector(second)) < 1.0 / std::numbers::sqrt2;
}

/// The point lies on a tangent that the circle shares with another, at a known distance, which passes through
/// it.
bool point_on_common_tangent(g_node &point, g_node &circle) {
    // Without a centre point no distance between centres can be found. Every candidate below is
    // then passed over and the answer is false.
    g_node *centre = find_centre_point(circle);
    for (const auto [other, on_other] : few_circles_through(point)) {
        g_node *other_centre = centre ? find_centre_point(other) : nullptr;
        if (!other_centre || !find_link_into_set(*centre, *other_centre, GRX_DISTANCE))
            continue;
        // These lines already pass through the point, so one that touches both circles is the
        // common tangent sought.
        for (const auto [line, on_line] : few_lines_through(point))
            if (find_link_into_set(line, circle, GRX_TANGENT) && find_link_into_set(line, other, GRX_TANGENT))
                return true;
    }
    return false;
}

/// The point is held off the circle, so that its two tangents cannot merge.
bool point_fixes_tangent(g_node &point, g_node &circle) {
    // A point linked onto the circle is refused first, whatever distances it may also have.
    return !find_link_into_set(point, circle, GRX_COINCIDENT) &&
           (find_link_into_set(point, circle, GRX_DISTANCE) || point_on_common_tangent(point, circle));
}

/// For two tangents through `point`, seen from their circle. Were they different, the two angles would add up
/// to a half turn.
bool tangents_touch_together(const g_node &point, const link_end &first, const link_end &second) {
    // The foot of the perpendicular from the centre to a tangent is its point of contact. With
    // radius 1 and the point 2 from the centre, two different tangents make 120 degrees at the
    // centre and 60 at the point. Of two angles that add up to 180 one is at least 90, so it fails
    // the 45 degree test. For one line drawn twice both angles are near zero.
    const vector2 place = point.shape->position(), centre = first.owner_node()->shape->position();
    const vector2 one = project_point_on_line(centre, *first.far_node()->shape);
    const vector2 other = project_point_on_line(centre, *second.far_node()->shape);
    return !apart_over_45_degrees(one - centre, other - centre) &&
           !apart_over_45_degrees(one - place, other - place);
}

// If the centres of both circles lie on one line and both touch a parallel to it, their radii are
// equal. With the centres on y = 0 and the parallel at y = 5, the second outer tangent must be y =
// -5. The method looks for such a `parallel` among the tangents, then for a `second` that touches
// another circle too, and lets a figure collect the links that prove the rest.
bool parallel_common_tangents(graph_contents &graph, g_node &circle, const neighbours &tangents,
                              g_node &centres) {
    bool added = false;
    for (const auto [parallel, parallel_touch] : tangents) {
        if (!parallel.same_direction_label(centres) || parallel.same_set(centres))
            continue;
        for (const auto [second, second_touch] : tangents) {
            // A line that already shares the direction gains nothing, and a pair of which both are
            // held cannot be turned.
            if (share_direction_class(second, parallel) || !second.pair_not_both_held(parallel))
                continue;
            for (const auto [other, touches_other] : few_tangent_circles(second)) {
                // The figure starts with the two tangencies at this circle. The calls in the
                // condition below add the other circle's tangency to `parallel` and both
                // incidences of the centres, so their order is also the order in which the proof
                // grows. The side test at the end keeps out the inner tangent, which crosses
                // between the circles and is not parallel.
                figure f{&parallel_touch, &second_touch};
                // About one centre, however roughly it was drawn, a common tangent may have any direction.
                if (second.same_direction_label(parallel) ||
                    !are_drawn_apart(circle, other, radius_of(circle)) ||
                    touches_other.dimension()->is_out_of_play() || !f.tangency(&other, &parallel) ||
                    !f.through_centre(&centres, &circle) || !f.through_centre(&centres, &other) ||
                    !f.stands() ||
                    !near_contacts_same_side(get_connection_key(second_touch),
                                             get_connection_key(*touches_other.partner_end())))
                    continue;
                // The parallelism comes first, because it takes the place of the tangency that is
                // offered for pruning next: a parallel that touches one of two equal circles on
                // this side touches the other as well.
                second.add_internal_constraint(GRX_PARALLEL, parallel, graph.internal_d_list);
                f.prune(&touches_other);
                added = true;
            }
        }
    }
    return added;
}

/// Two connections at one geometry meet it on one side.
bool touch_at_one_place(const link_end &first, const link_end &second) {
    // Both ends must belong to the same curve, since only the owner of the first is looked at. On
    // an ellipse-like curve the contacts themselves are compared; on a circle their directions
    // from the centre are enough.
    const g_node &shared = *first.owner_node();
    const pair_move one = get_connection_key(first), other = get_connection_key(second);
    if (shared.is_ellipse_like())
        return contact_within_window(one, other);
    // A line meets a circle where that meets its own partner, which the circle's test settles.
    return shared.is_line() || !apart_over_45_degrees(contact_direction(one), contact_direction(other));
}

/// Three circles that touch in three points do so with one or three tangencies from outside.
bool circles_touch_in_one_point(const g_node &first, const g_node &second, const g_node &third) {
    // In one common point, circles on the same side of the tangent touch from inside and circles
    // on opposite sides from outside. All on one side gives 0 outside contacts, two against one
    // gives 2. Three coins side by side give 3, and two coins that touch within a ring give 1;
    // both have three separate contacts.
    const int outside = touch_from_outside(*first.shape, *second.shape) +
                        touch_from_outside(*second.shape, *third.shape) +
                        touch_from_outside(*third.shape, *first.shape);
    return outside % 2 == 0;
}

/// The three links go round the triangle.
bool tangency_points_coincide(const link_end &ab, const link_end &bd, const link_end &da) {
    // Each end is owned by the curve its name begins with, and the next link starts where the last
    // one led. Callers must keep this order, because the tests below take the partner ends for the
    // other side of each link.
    const g_node &a = *ab.owner_node(), &b = *bd.owner_node(), &d = *da.owner_node();
    if (a.is_circle_kind() && b.is_circle_kind() && d.is_circle_kind())
        return circles_touch_in_one_point(a, b, d);
    // Circles of radius 2 and 5 on the same side of a line, touching it in one point, have their
    // centres 3 apart and touch from inside. If they touched from outside, their contacts with the
    // line would lie about 6.3 apart. On opposite sides of the line it is the other way round,
    // hence the inequality.
    if (a.is_circle_kind() && b.is_circle_kind() && d.is_line())
        return touch_from_outside(*a.shape, *b.shape) !=
               same_side_tangencies(get_connection_key(*da.partner_end()), get_connection_key(bd));
    return touch_at_one_place(ab, *da.partner_end()) && touch_at_one_place(bd, *ab.partner_end()) &&
           touch_at_one_place(da, *bd.partner_end());
}

/// A point on all three curves, or a fourth curve that touches them in the same point.
bool has_common_partner(figure &f, const link_end &ab, g_node &third) {
    // Each attempt works on a copy of the figure, so that links gathered for a candidate that
    // fails do not remain among the reasons. Only a complete set is copied back.
    g_node *first = ab.owner_node(), *second = ab.far_node();
    for (const auto [point, on_first] : few_points_on(*first))
        if (figure g = f; g.incidence(&point, second) && g.incidence(&point, &third)) {
            f = g;
            return f.use(&on_first);
        }
    for (const auto [fourth, touches_first] : few_neighbours(*first, GRX_TANGENT)) {
        figure g = f;
        const link_end *touches_second = g.tangency(second, &fourth);
        // Only the ring of the first two curves and the fourth is tested here. The caller has
        // already tested that the third curve touches the first two in that same point.
        if (touches_second && g.tangency(&third, &fourth) &&
            tangency_points_coincide(ab, *touches_second, *touches_first.partner_end())) {
            f = g;
            return f.use(&touches_first);
        }
    }
    return false;
}

// Takes two partners of the curve that touch each other and drops the tangency between them, once
// all three contacts are one point and a common partner fixes it.
void prune_tangent_chain_at(g_node &curve) {
    const neighbours partners = few_neighbours(curve, GRX_TANGENT);
    for (const auto [second, first_touch] : partners) {
        // A line is still met as `third`, which is the place where the test for two circles and a
        // line expects it.
        if (second.is_line())
            continue;
        for (const auto [third, third_touch] : partners) {
            figure f{&first_touch, &third_touch};
            link_end *between = find_link_into_set(second, third, GRX_TANGENT);
            if (between && tangency_points_coincide(first_touch, *between, *third_touch.partner_end()) &&
                has_common_partner(f, first_touch, third) && f.prune(between))
                break;
        }
    }
}

void prune_tangency_at_corner(g_node &curve) {
    for (const auto [point, on_curve] : points_on(curve)) {
        const neighbours lines = few_lines_through(point);
        for (const auto [first, on_first] : lines) {
            for (const auto [second, on_second] : lines) {
                figure f{&on_curve, &on_first, &on_second};
                // Comparing labels takes each pair of lines once and leaves out two lines with the
                // same label.
                if (first.rigid_label >= second.rigid_label || !f.tangency(&first, &curve) ||
                    !f.tangency(&second, &curve))
                    continue;
                // A copy for each further curve keeps its links out of the proof for the next one.
                for (const auto [other, on_other] : few_neighbours(point, GRX_COINCIDENT))
                    if (figure g = f; (other.is_circle_kind() || other.kind() == GRX_ELLIPSE) &&
                                      !other.same_set(curve) && g.use(&on_other) &&
                                      g.tangency(&first, &other))
                        g.prune(find_link_into_set(second, other, GRX_TANGENT));
            }
        }
    }
}

} // namespace

bool rule_tangent_lines_identical(graph_contents &graph) {
    bool added = false;
    for (g_node *circle : distinct_geometries(graph, &g_node::is_circle_kind)) {
        const neighbours tangents = few_tangent_lines(*circle);
        for (const auto [first, first_touch] : tangents) {
            for (const auto [second, second_touch] : tangents) {
                if (first.rigid_label >= second.rigid_label || first.opposite_direction_label(second) ||
                    (first.is_held() && second.is_held()) ||
                    !same_side_tangencies(get_connection_key(first_touch), get_connection_key(second_touch)))
                    continue;
                // The point must lie on both lines; there may be none. The constraints are asked
                // before the drawing, which only decides whether the two lines stand for the same
                // one of the two possible tangents.
                g_node *point = figure().crossing(&first, &second);
                if (point && point_fixes_tangent(*point, *circle) &&
                    tangents_touch_together(*point, first_touch, second_touch)) {
                    first.add_identity_link(second, graph.internal_d_list);
                    added = true;
                }
            }
        }
    }
    return added;
}

bool rule_tangent_lines_parallel(graph_contents &graph) {
    bool added = false;
    for (g_node *circle : distinct_geometries(graph, &g_node::is_circle_kind)) {
        const neighbours tangents = few_tangent_lines(*circle);
        if (g_node *centre = tangents.size() >= 2 ? find_centre_point(*circle) : nullptr)
            for (const auto [centres, on_centres] : few_lines_through(*centre))
                added |= parallel_common_tangents(graph, *circle, tangents, centres);
    }
    return added;
}

bool rule_shared_contacts(graph_contents &graph) {
    bool added = false;
    for (g_node *circle : distinct_geometries(graph, &g_node::is_circle_kind)) {
        // In a drag all touches already. There a line can follow the circles, and these keep their sizes
        // better.
        if (circle->top_owner()->is_dragging())
            return false;
        const neighbours partners = few_neighbours(*circle, GRX_TANGENT);
        for (const auto [second, first_touch] : partners) {
            // With a single partner there is no third curve to put the point on, so the search is
            // saved.
            g_node *contact = partners.size() > 1 ? figure().crossing(circle, &second) : nullptr;
            if (!contact)
                continue;
            for (const auto [third, third_touch] : partners) {
                const link_end *between = find_link_into_set(second, third, GRX_TANGENT);
                // Former links count too. Otherwise an incidence that pruning took away would be
                // added again by the next run.
                if (between && contact->pair_not_both_held(third) &&
                    !is_or_was_linked(*contact, third, GRX_COINCIDENT) &&
                    tangency_points_coincide(first_touch, *between, *third_touch.partner_end())) {
                    contact->add_internal_constraint(GRX_COINCIDENT, third, graph.internal_d_list);
                    added = true;
                }
            }
        }
    }
    return added;
}

void prune_tangent_chains(graph_contents &graph) {
    // Lines are not visited as the middle curve; they come in as partners of circles and ellipses.
    for (g_node *curve : distinct_geometries(graph))
        if (curve->is_circle_kind() || curve->is_ellipse_like())
            prune_tangent_chain_at(*curve);
}

void prune_curve_tangencies(graph_contents &graph) {
    for (g_node *curve : distinct_geometries(graph, &g_node::is_ellipse_like))
        prune_tangency_at_corner(*curve);
}

} // namespace sketch_solver
