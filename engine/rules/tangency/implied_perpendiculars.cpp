// Right angles that circles and ellipses make. A right angle is stated in place of an incidence or a tangency
// that it then implies, since the labels can pass it on and a construction can use it.

#include "engine/base/solving_context.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/tangency/tangency_rules.h"

namespace sketch_solver {

namespace {

// Visits circles with their tangent lines, then ellipses. Each rule gathers in a `figure` the
// links that its proof rests on; the right angle is stated only while these stand, and the link
// that it makes surplus is offered to `prune`. The two rules that only add a right angle leave the
// surplus to other passes. `changed_` collects both kinds of change for the result of `run`.
class right_angle_search {
public:
    explicit right_angle_search(graph_contents &graph) : graph_(graph) {}

    bool run() {
        for (g_node *circle : distinct_geometries(graph_, &g_node::is_circle_kind)) {
            for (const auto [tangent, touch] : tangent_lines(*circle))
                try_tangent(*circle, tangent, touch);
            perpendicular_in_inscribed_rectangle(*circle);
        }
        if (current_solving_context().ellipse_count > 0)
            for (g_node *curve : distinct_geometries(graph_, &g_node::is_ellipse_like))
                if (curve->kind() == GRX_ELLIPSE)
                    perpendicular_at_ellipse_vertex(*curve);
        return changed_;
    }

private:
    static bool can_relate(const g_node &first, const g_node &second) {
        return !share_direction_class(first, second) && !first.same_set(second) &&
               !(first.is_held() && second.is_held());
    }

    // Lines that are already known to be perpendicular pass as well: there is no right angle left
    // to add, but the contact that it implies can still be retired.
    static bool is_or_can_be_perpendicular(const g_node &first, const g_node &second) {
        return first.opposite_direction_label(second) || can_relate(first, second);
    }

    // A pair that `can_relate` refuses is passed over silently and does not count as a change, so
    // callers need not test first.
    void relate(g_node &first, dimension_type_code type, g_node &second) {
        if (!can_relate(first, second))
            return;
        first.add_internal_constraint(type, second, graph_.internal_d_list);
        changed_ = true;
    }

    void make_perpendicular(g_node &first, g_node &second) { relate(first, GRX_PERPENDICULAR, second); }

    /// States the relation, if `implied` can give way for it.
    bool relate_instead(const figure &f, g_node &first, dimension_type_code type, g_node &second,
                        link_end &implied) {
        // A link that is out of play cannot be given in exchange, and a proof with a missing
        // premise proves nothing. In both cases nothing is stated.
        if (!f.stands() || implied.dimension()->is_out_of_play())
            return false;
        relate(first, type, second);
        changed_ |= f.prune(&implied);
        // True means that the exchange was tried, even if the relation was there before or `prune`
        // kept the link. `perpendicular_at_tangency` then goes on to the next line instead of
        // trying another link.
        return true;
    }

    bool make_perpendicular_instead(const figure &f, g_node &first, g_node &second, link_end &implied) {
        return relate_instead(f, first, GRX_PERPENDICULAR, second, implied);
    }

    void try_tangent(g_node &circle, g_node &tangent, link_end &touch) {
        perpendicular_at_common_contact(circle, tangent, touch);
        perpendicular_between_parallel_tangents(circle, tangent, touch);
        // Holds the tangency and what `crossing` needs to find the point of contact. Both rules
        // below start from a copy, so the premises of one do not leak into the other.
        figure f{&touch};
        if (g_node *contact = f.crossing(&circle, &tangent); contact) {
            perpendicular_at_tangency(f, circle, tangent, *contact, touch);
            perpendicular_by_congruent_circle(f, circle, tangent, *contact, touch);
        }
    }

    /// The line from a point of contact to the centre, or to the contact of a concentric circle with a
    /// parallel.
    void perpendicular_at_tangency(const figure &tangency, g_node &circle, g_node &tangent, g_node &contact,
                                   link_end &touch) {
        for (const auto [normal, on_normal] : few_lines_through(contact)) {
            if (!can_relate(tangent, normal))
                continue;
            // A fresh copy for each line, or the links of one candidate would count as premises of
            // the next.
            figure f = tangency;
            link_end *second_point = second_point_of_normal(f, circle, tangent, contact, normal);
            if (!second_point)
                continue;
            // Tangent and circle make a double root, which is too inexact to run a chord between the contacts
            // of a slot through. So it is the circle that the contact leaves if it may. Where it is fixed
            // there, the tangency gives way.
            link_end *on_circle = incidence_of(contact, circle), *on_tangent = incidence_of(contact, tangent);
            // Built anew without `on_circle`, because the link that gives way must not support its
            // own proof. The call below is made only to add the links of the second point.
            figure crossing{&touch, on_tangent, &on_normal};
            second_point_of_normal(crossing, circle, tangent, contact, normal);
            if (!on_circle || make_perpendicular_instead(crossing, tangent, normal, *on_circle))
                continue;
            // If the second point is the centre, the right angle at a contact on the circle
            // implies the tangency, which goes. Otherwise the line leads to the contact on a
            // parallel, and it is the incidence of this contact with the line that follows.
            if (second_point->far_node()->same_position_label(circle))
                make_perpendicular_instead({on_circle, on_tangent, &on_normal, second_point}, tangent, normal,
                                           touch);
            else
                make_perpendicular_instead(f, tangent, normal, on_normal);
        }
    }

    // Looks for the centre first, then for a contact on a parallel. Whichever is found, its links
    // are added to `f` and its incidence with the line is returned; null means that the line is
    // not known to be a normal.
    static link_end *second_point_of_normal(figure &f, g_node &circle, const g_node &tangent,
                                            const g_node &contact, g_node &normal) {
        link_end *centre = f.through_centre(&normal, &circle);
        return centre ? centre : parallel_tangency_on_line(f, circle, tangent, contact, normal);
    }

    // Circles of radius 3 and 5 about the origin may touch the parallels y = 3 and y = -5. The
    // contacts (0, 3) and (0, -5) then span the line x = 0 through the centre, though no centre
    // point needs to lie on it.
    static link_end *parallel_tangency_on_line(figure &f, const g_node &circle, const g_node &tangent,
                                               const g_node &contact, g_node &normal) {
        for (const auto [point, on_normal] : few_points_on(normal)) {
            // The contact itself lies on the line too, and one place gives no direction.
            if (!lie_apart(point, contact))
                continue;
            for (const auto [other, on_other] : few_circles_through(point))
                if (other.same_position_label(circle) &&
                    f.tangency(&other, f.parallel_through(&point, &tangent))) {
                    f.use(&on_other);
                    return f.use(&on_normal);
                }
        }
        return nullptr;
    }

    /// Two tangent circles with a common tangent touch it in one point, unless they stand side by side on it.
    void perpendicular_at_common_contact(g_node &circle, g_node &tangent, link_end &touch) {
        for (const auto [other, between] : few_tangent_circles(circle)) {
            figure f{&touch, &between};
            link_end *other_touch = f.tangency(&other, &tangent);
            if (!other_touch)
                continue;
            g_node *centres = f.line_through(find_centre_point(circle), find_centre_point(other));
            // Take a circle of radius 2 centred at (0, 2) on the line y = 0. One of radius 1 at
            // (0, -1) touches it from outside on the other side of the line, one at (0, 1) from
            // inside on the same side; both share the contact (0, 0). On the same side and from
            // outside they stand side by side, which the comparison below rejects.
            const bool on_one_side =
                same_side_tangencies(get_connection_key(touch), get_connection_key(*other_touch));
            if (centres && can_relate(tangent, *centres) &&
                on_one_side != touch_from_outside(*circle.shape, *other.shape))
                make_perpendicular_instead(f, tangent, *centres, *other_touch);
        }
    }

    /// A second tangent that also touches an equal circle about the point of contact is parallel to the
    /// radius.
    void perpendicular_by_congruent_circle(const figure &tangency, g_node &circle, g_node &tangent,
                                           g_node &contact, link_end &touch) {
        // With radius 2, contact (0, 0) and centre (0, 2), the equal circles are 2 apart and
        // overlap. So they have no tangent that crosses between them, and the common ones, x = 2
        // and x = -2, both run along the radius.
        for (const auto [equal, about_contact] :
             few_neighbours(contact, GRX_CONCENTRIC, &g_node::is_circle_kind)) {
            if (!equal.same_radius_label(circle))
                continue;
            for (const auto [second, touches_equal] : few_tangent_lines(equal)) {
                figure f = tangency;
                f.use(&touches_equal);
                if (is_or_can_be_perpendicular(tangent, second) && f.tangency(&circle, &second))
                    make_perpendicular_instead(f, tangent, second, touch);
            }
        }
    }

    /// An equal circle that reaches both of two parallel tangents does so at the ends of a diameter.
    void perpendicular_between_parallel_tangents(g_node &circle, g_node &tangent, link_end &touch) {
        // The comparison of rigid labels takes each pair of parallels once: labels 4 and 7 are
        // handled from 4 only. The contacts must lie on opposite sides of the centre, so that the
        // lines are one diameter apart.
        for (const auto [opposite, opposite_touch] : few_tangent_lines(circle)) {
            if (!opposite.same_direction_label(tangent) || opposite.rigid_label <= tangent.rigid_label ||
                !contacts_opposite_at_centre(get_connection_key(touch), get_connection_key(opposite_touch)))
                continue;
            for (const auto [point, on_tangent] : few_points_on(tangent))
                for (const auto [equal, on_equal] : few_circles_through(point))
                    if (!equal.same_set(circle) && equal.same_radius_label(circle))
                        restate_diameter({&touch, &opposite_touch, &on_tangent}, circle, opposite, on_equal);
        }
    }

    // With radius 3 and tangents y = 0 and y = 6, the equal circle spans the gap only with a
    // diameter across it, so both centres lie at y = 3. Conversely, the right angles between
    // tangent, diameter and line of centres put both ends back on the equal circle.
    void restate_diameter(figure f, g_node &circle, g_node &opposite, link_end &first_on_equal) {
        g_node &equal = *first_on_equal.far_node();
        // Found with a throwaway figure, since its incidence with the equal circle is to be
        // retired and must not become a premise. Its incidence with the tangent is added to `f`
        // further down.
        g_node *second = figure().crossing(&equal, &opposite);
        g_node *diameter = f.line_through(first_on_equal.owner_node(), second);
        g_node *centres = f.line_through(find_centre_point(circle), find_centre_point(equal));
        if (!centres || !f.through_centre(diameter, &equal) || !f.incidence(second, &opposite) ||
            !f.stands() || !is_or_can_be_perpendicular(opposite, *diameter) ||
            !is_or_can_be_perpendicular(*diameter, *centres) || centres->opposite_direction_label(opposite))
            return;
        link_end *second_on_equal = find_link_into_set(*second, equal, GRX_COINCIDENT);
        make_perpendicular(opposite, *diameter);
        make_perpendicular(*diameter, *centres);
        changed_ |= f.prune(&first_on_equal);
        changed_ |= f.prune(second_on_equal);
    }

    /// A parallelogram in a circle is a rectangle. `prune_coincidence_chains` takes the surplus away.
    void perpendicular_in_inscribed_rectangle(g_node &circle) {
        const neighbours corners = points_on(circle);
        // The corner, the far ends of two sides and the opposite corner are four different points
        // on the circle.
        if (corners.size() < 4)
            return;
        for (const auto [corner, on_circle] : corners) {
            const neighbours sides = few_lines_through(corner);
            for (const auto [first, on_first] : sides)
                for (const auto [second, on_second] : sides)
                    if (first.rigid_label < second.rigid_label && can_relate(first, second) &&
                        span_inscribed_parallelogram(circle, corner, first, second))
                        make_perpendicular(first, second);
        }
    }

    // Follows both sides from the corner to their far ends and closes the figure with parallels.
    // On a circle of radius 5, the corner (-4, -3) leads to (4, -3) and (-4, 3), and the parallels
    // meet in (4, 3), which must be known to lie on the circle too. Corners that coincide would
    // span no parallelogram.
    static bool span_inscribed_parallelogram(g_node &circle, const g_node &corner, g_node &first,
                                             g_node &second) {
        figure f;
        g_node *first_end = f.crossing(&first, &circle, &corner),
               *second_end = f.crossing(&second, &circle, &corner);
        g_node *opposite =
            f.crossing(f.parallel_through(first_end, &second), f.parallel_through(second_end, &first));
        return are_distinct({&corner, first_end, second_end, opposite}) && f.incidence(opposite, &circle);
    }

    /// The tangent at a vertex lies across the axis. `prune_ellipse_redundancies` takes the surplus away.
    void perpendicular_at_ellipse_vertex(g_node &ellipse) {
        g_node *centre = find_centre_point(ellipse);
        for (const auto [tangent, touch] : tangent_lines(ellipse)) {
            figure f;
            // A line from the centre to the contact is not enough. With half axes 5 and 3, the
            // tangent at (4, 1.8) has slope -0.8 and the line to the centre 0.45, which is no
            // right angle; at (5, 0) it is one. Hence the test for the direction label of the
            // ellipse.
            g_node *axis = f.line_through(f.crossing(&ellipse, &tangent), centre);
            if (axis && axis->same_direction_label(ellipse))
                make_perpendicular(*axis, tangent);
        }
    }

    graph_contents &graph_;
    bool changed_ = false;
};

} // namespace

bool rule_implied_perpendicular(graph_contents &graph) { return right_angle_search(graph).run(); }

} // namespace sketch_solver
