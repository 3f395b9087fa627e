// Lines that must pass through the centre of a circle.

#include "engine/graph/duplicate_connections.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/incidence/incidence_rules.h"

#include <unordered_map>

namespace sketch_solver {

namespace {

// Circle kinds and ellipses share the search between two rails; the figures at a tangency and over
// a right angle in run take circle kinds alone.
bool is_round(const g_node &geometry) { return geometry.is_circle_kind() || geometry.kind() == GRX_ELLIPSE; }

/// Its direction is given by a fixed line, itself or a neighbour.
bool line_anchored(g_node &line) {
    if (line.group_has_fixed_member())
        return true;
    for (const dimension_type_code type : {GRX_PARALLEL, GRX_PERPENDICULAR})
        for (const auto [other, relation] : few_neighbours(line, type))
            if (other.group_has_fixed_member())
                return true;
    return false;
}

/// Whether the line touches some curve at the point. Nothing but its incidence with the line pins it there.
bool is_contact_of(g_node &point, g_node &line) {
    for (const auto [curve, on_curve] : few_neighbours(point, GRX_COINCIDENT))
        if (!curve.is_line() && find_link_into_set(curve, line, GRX_TANGENT))
            return true;
    return false;
}

/// How a round geometry lies to two parallel lines or concentric circles that it touches.
enum class lodging { none, between, round_the_inner };

// Both ends must be owned by the round geometry, so that their far nodes are the two rails. The
// answer comes from the drawn shapes, not from labels, so it tells which of several possible
// positions the sketch shows.
lodging lodging_of(const link_end &first_touch, const link_end &second_touch) {
    const solve_geometry &round = *first_touch.owner_node()->shape;
    const solve_geometry *inner = first_touch.far_node()->shape.get(),
                         *outer = second_touch.far_node()->shape.get();
    const vector2 centre = round.position();
    // The two vectors run from the centre to its foot on each line, and they point opposite ways
    // only when the centre lies between the lines. For lines y = 0 and y = 4, a centre at height 2
    // gives (0,-2) and (0,2) with product -4, while a centre at height 6 gives (0,-6) and (0,-2)
    // with product 12. A centre on one of the lines gives 0 and counts as none.
    if (inner->kind == GRX_LINE)
        return dot(project_point_on_line(centre, *inner) - centre,
                   project_point_on_line(centre, *outer) - centre) < 0.0
                   ? lodging::between
                   : lodging::none;
    if (round.kind == GRX_ELLIPSE)
        return lodging::none;
    // Sorts the two circles by size, so the order in which the caller names the rails does not
    // matter.
    if (inner->circle_radius() > outer->circle_radius())
        std::swap(inner, outer);
    // Take concentric radii 2 and 6. A circle of radius 2 between them has its centre at distance
    // 4 from the common centre; one of radius 4 that encloses the inner circle has it at distance
    // 2. The two cases lead to different middle circles and must not be mixed.
    if (touch_from_outside(round, *outer) || round.circle_radius() > outer->circle_radius())
        return lodging::none;
    if (touch_from_outside(round, *inner))
        return lodging::between;
    return round.circle_radius() > inner->circle_radius() ? lodging::round_the_inner : lodging::none;
}

class centre_search {
public:
    centre_search(graph_contents &graph, rule_mode mode) : graph_(graph), adds_(mode == rule_mode::add) {}

    // Returns whether an incidence was added; pruning alone does not show in the result. The
    // normals are pruned after the loop because two circles may share a point of contact, and the
    // choice between them needs both.
    bool run() {
        for (g_node *round : distinct_geometries(graph_)) {
            if (is_round(*round))
                centre_on_mid_parallel(*round);
            if (!round->is_circle_kind())
                continue;
            centre_on_radius_at_tangency(*round);
            if (adds_)
                centre_on_thales_diameter(*round);
        }
        prune_normals();
        return added_;
    }

private:
    /// A line across a tangent through both the point of contact and the centre: one of the two is implied.
    struct normal_figure {
        // Holds the touch together with what the crossing search used to find the point of
        // contact.
        figure tangency;
        link_end *through_contact, *through_centre;
        // Set when the contact has to stay on the normal, so that the incidence of the centre is
        // the one to go.
        bool centre_gives_way;
    };

    // An incidence that was there before is refused like one that is there now, so a repeated run
    // does not put back what pruning took away.
    bool may_put_centre_on(g_node &round, g_node &curve) const {
        if (!adds_ || (round.is_held() && curve.is_held()))
            return false;
        g_node *centre = find_centre_point(round);
        return !centre || !is_or_was_linked(*centre, curve, GRX_COINCIDENT);
    }

    // Hands back an end of the new connection, so that a figure can take it up as a premise at
    // once.
    link_end *put_centre_on(g_node &round, g_node &curve) {
        added_ = true;
        return round.centre_point_node(graph_)
            ->add_internal_d(curve, GRX_COINCIDENT, graph_.internal_d_list)
            ->first_end;
    }

    /// All that is lodged alike between two rails has its centre on one middle rail.
    void centre_on_mid_parallel(g_node &round) {
        const neighbours rails = few_neighbours(round, GRX_TANGENT);
        for (const auto [first, first_touch] : rails) {
            for (const auto [second, second_touch] : rails) {
                // Comparing labels takes each pair of rails in one order only. The class test
                // keeps parallel lines or concentric circles.
                if (first.rigid_label >= second.rigid_label || !first.same_class_for_kind(second))
                    continue;
                g_node *centre = find_centre_point(round);
                if (!centre)
                    return;
                // This geometry serves as the model: its centre already lies on a curve of the
                // same class as the rails. The pair is entered in rails_done_ as the last test, so
                // it is marked only once a model has been found.
                for (const auto [middle, on_middle] : few_neighbours(*centre, GRX_COINCIDENT))
                    if (middle.same_class_for_kind(first) &&
                        lodging_of(first_touch, second_touch) != lodging::none &&
                        rails_done_.insert(first, second))
                        follow_rails(first_touch, second_touch, on_middle);
            }
        }
    }

    void follow_rails(link_end &first_touch, link_end &second_touch, link_end &on_middle) {
        g_node &second = *second_touch.far_node(), &middle = *on_middle.far_node();
        const lodging model = lodging_of(first_touch, second_touch);
        // Goes through what touches the first rail and looks for a second tangency that the middle
        // rail makes superfluous.
        for (const auto [other, touch] : neighbours(*first_touch.far_node(), GRX_TANGENT)) {
            if (!is_round(other) || other.same_set(*first_touch.owner_node()))
                continue;
            link_end *implied = find_link_into_set(other, second, GRX_TANGENT);
            figure f{&first_touch, &second_touch, &on_middle, &touch};
            // Here touch starts at the rail, so its partner end is passed to lodging_of, which
            // needs the end at the round geometry; implied already starts there. Equal lodging
            // matters because a circle elsewhere has its centre on another curve.
            if (!implied || implied->dimension()->is_out_of_play() || !f.stands() ||
                lodging_of(*touch.partner_end(), *implied) != model)
                continue;
            // The tangency to the second rail goes only when the centre is on the middle rail or
            // has just been put there. With rails y = 0 and y = 4, a centre on y = 2 and a touch
            // at y = 0 give radius 2, and that reaches y = 4 by itself.
            if (f.through_centre(&middle, &other) ||
                (may_put_centre_on(other, middle) && f.use(put_centre_on(other, middle))))
                f.prune(implied);
        }
    }

    void centre_on_radius_at_tangency(g_node &circle) {
        for (const auto [tangent, touch] : tangent_lines(circle)) {
            figure tangency{&touch};
            g_node *contact = tangency.crossing(&circle, &tangent);
            if (!contact)
                continue;
            for (const auto [normal, through_contact] : few_lines_through(*contact)) {
                if (!normal.opposite_direction_label(tangent))
                    continue;
                link_end *through_centre = find_link_to_centre(normal, circle);
                // Tangent and normal cross at right angles, where tangent and circle make a double root that
                // an iteration finds to half the digits only. So it is the circle that the contact leaves.
                link_end *on_circle = incidence_of(*contact, circle),
                         *on_tangent = incidence_of(*contact, tangent);
                // Once the contact has left the circle, the figure at this contact no longer
                // stands, so the other normals through it are not tried.
                if (through_centre && !adds_ &&
                    prune_given(on_circle, {&touch, on_tangent, &through_contact, through_centre}))
                    break;
                // The centre gives way in three cases: the contact's incidence with the normal is
                // already out of play, the normal itself touches a curve at that point, or both
                // the contact and the direction of the tangent are fixed.
                if (through_centre && !adds_)
                    normals_.push_back({tangency, &through_contact, through_centre,
                                        through_contact.dimension()->is_out_of_play() ||
                                            is_contact_of(*contact, normal) ||
                                            (contact->group_has_fixed_member() && line_anchored(tangent))});
                else if (!through_centre && may_put_centre_on(circle, normal))
                    put_centre_on(circle, normal);
            }
        }
    }

    void prune_normals() {
        // For each contact that has left its normal, the figure that keeps it there.
        std::unordered_map<const d_node *, figure> kept_by;
        for (const normal_figure &normal : normals_) {
            figure f = normal.tangency;
            const d_node *contact = normal.through_contact->dimension();
            // This has to be asked before centre_gives_way, which was set before the loop pruned
            // anything. Say circles A and B touch one line at P, with both centres on the normal.
            // A takes P off the normal because A's centre is on it; B's centre may then go because
            // P is still known to be there. If that reason rested on B's own incidence, the two
            // would support each other and nothing would hold the normal.
            if (const auto keeper = kept_by.find(contact); keeper != kept_by.end()) {
                // A second circle at that contact. One that shares the centre would take the keeper's reason.
                if (!keeper->second.rests_on(*normal.through_centre)) {
                    f.use(keeper->second);
                    f.prune(normal.through_centre);
                }
            } else if (normal.centre_gives_way) {
                f.use(normal.through_contact);
                f.prune(normal.through_centre);
            } else {
                f.use(normal.through_centre);
                // Only a successful prune is recorded; otherwise a later circle at this contact
                // makes its own attempt.
                if (f.prune(normal.through_contact))
                    kept_by.emplace(contact, f);
            }
        }
    }

    /// The hypotenuse of a right angle in a circle is a diameter.
    void centre_on_thales_diameter(g_node &circle) {
        const neighbours corners = points_on(circle);
        // The corner and the two ends of the hypotenuse are three different points of the circle.
        if (corners.size() < 3)
            return;
        for (const auto [corner, on_circle] : corners) {
            for (const auto [leg, on_leg] : few_lines_through(corner)) {
                figure f;
                g_node *other_leg =
                    leg.direction_label > 0 ? f.perpendicular_through(&corner, &leg) : nullptr;
                // The corner is passed along because both legs meet the circle there too, and what
                // is wanted is their other end. With the corner at (0,0) and ends at (4,0) and
                // (0,3), the hypotenuse passes through the centre (2,1.5).
                g_node *from = f.crossing(other_leg, &circle, &corner);
                g_node *hypotenuse =
                    from ? f.line_through(from, f.crossing(&leg, &circle, &corner)) : nullptr;
                // The distinctness test must stay first, since hypotenuse and other_leg can be
                // null here and the tests after it dereference hypotenuse.
                if (are_distinct({hypotenuse, &leg, other_leg}) &&
                    !find_link_to_centre(*hypotenuse, circle) && may_put_centre_on(circle, *hypotenuse))
                    put_centre_on(circle, *hypotenuse);
            }
        }
    }

    graph_contents &graph_;
    bool adds_;
    bool added_ = false;
    visited_pairs rails_done_;
    // Filled only when the search does not add, so prune_normals has nothing to do in an adding
    // run.
    std::vector<normal_figure> normals_;
};

} // namespace

bool rule_coincidences_on_circles(graph_contents &graph, rule_mode mode) {
    return centre_search(graph, mode).run();
}

} // namespace sketch_solver
