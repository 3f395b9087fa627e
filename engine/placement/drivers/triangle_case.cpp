/*
 * Decides whether a circle held by three links must be refused a direct construction; the tests
 * return true for refusal. `triangle_case` wraps the links as `known_end`s and settles a few types
 * at once. `configuration_refused` then looks for the one connection that places the centre and
 * hands the other two on as a `rim_pair`, whose ordering the later tests branch on. Those tests
 * look for links among the far geometries that already imply the new connections.
 * `record_side_from_three` is asked last.
 */
#include "engine/placement/drivers/triangle_case.h"

#include "engine/graph/d_node.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <array>

namespace sketch_solver {

namespace {

/// One of the circle's connections and the known geometry at its far end.
struct known_end {
    link_end &end;
    dimension_type_code type;
    g_node &geometry;

    explicit known_end(link_end &own) : end(own), type(own.type()), geometry(*own.far_node()) {}

    bool is_line() const { return geometry.folded_kind() == GRX_LINE; }
    bool is_point_like() const { return geometry.is_point_or_circle(); }
    bool passes() const { return type == GRX_COINCIDENT; }
    bool touches() const { return type == GRX_TANGENT; }
    bool is_midpoint_spoke() const { return type == GRX_MIDPOINT_END_SPOKE || type == GRX_MIDPOINT_SPOKE; }
};

/// The two connections on the rim; the first goes to a point or circle if either does.
struct rim_pair {
    // `first` must stay declared before `second`: members are initialised in that order, and
    // `second` is chosen by comparing with the address already bound to `first`.
    const known_end &first;
    const known_end &second;

    // Only a line followed by a point or circle is swapped: (line, circle) becomes (circle, line),
    // while (circle, line) and (line, line) stay. Both members refer to the arguments, which must
    // outlive the pair.
    rim_pair(const known_end &one, const known_end &other)
        : first(one.is_line() && other.is_point_like() ? other : one), second(&first == &one ? other : one) {}

    bool both_pass() const { return first.passes() && second.passes(); }
    bool both_touch() const { return first.touches() && second.touches(); }
    bool both_circles() const { return first.geometry.is_circle_kind() && second.geometry.is_circle_kind(); }
    bool one_passes_one_touches() const {
        return (first.passes() && second.touches()) || (first.touches() && second.passes());
    }
    g_node &passed() const { return first.passes() ? first.geometry : second.geometry; }
    g_node &touched() const { return first.passes() ? second.geometry : first.geometry; }
};

ptr_stack<link_end> links_of(g_node &geometry, dimension_type_code type) {
    ptr_stack<link_end> found;
    collect_active_links_of_type(geometry, type, found);
    return found;
}

bool any_reaches(const ptr_stack<link_end> &links, const g_node &target) {
    return std::ranges::any_of(links, [&](const link_end *end) { return end->far_node()->same_set(target); });
}

bool has_fewer_links(const g_node *one, const g_node *other) {
    return one->links.total() < other->links.total();
}

/// Looks from the end that has fewer links: thousands of circles may share the other.
bool is_linked(g_node &one, dimension_type_code type, g_node &other) {
    // The list form of `minmax` returns the pointers by value. On equal counts it takes the
    // leftmost as least and the rightmost as greatest, so the two ends stay distinct.
    const auto [searched, sought] = std::minmax({&one, &other}, has_fewer_links);
    return any_reaches(links_of(*searched, type), *sought);
}

/// With its centre at a distance from a point, a circle is constructed only through points and on lines.
bool rim_types_refused(const rim_pair &rims) {
    if (!rims.first.is_point_like())
        return false;
    // A point with GRX_COINCIDENT beside a line with GRX_TANGENT is accepted, but a first circle
    // with GRX_TANGENT is refused, whatever the second connection is.
    return !rims.first.passes() || (rims.second.is_line() ? !rims.second.touches() : !rims.second.passes());
}

// The centre lies on a line. Each of the following finds known geometry that makes this follow from the two
// rim conditions, or nearly so: the three connections would not determine the circle.

bool fixed_lines_meet_in_one_point(const g_node &first, const g_node &second, const g_node &centre_line) {
    if (!first.is_plainly_fixed() || !second.is_plainly_fixed() || !centre_line.is_plainly_fixed())
        return false;
    const auto on_centre_line = line_intersection(*centre_line.shape, *first.shape);
    const auto corner = line_intersection(*first.shape, *second.shape);
    // Both intersections must exist before they are compared. For the lines y = 0 and y = x with
    // centre line x = 0, both are the origin, so the length is 0 and the answer is true.
    return on_centre_line && corner && (*on_centre_line - *corner).length() < linear_resolution();
}

/// Another circle touches both lines and has its centre on the third, or one point lies on all three.
bool lines_share_a_witness(const g_node &circle, g_node &first, g_node &second, g_node &centre_line) {
    const auto is_witness = [&](g_node &candidate) {
        // The circle under test touches both lines itself and must not count as its own witness.
        if (candidate.same_set(circle) || !candidate.has_position_kind())
            return false;
        const dimension_type_code contact = candidate.is_point() ? GRX_COINCIDENT : GRX_TANGENT;
        g_node *centre = candidate.is_point() ? &candidate : find_centre_point(candidate);
        return centre && is_linked(candidate, contact, first) && is_linked(candidate, contact, second) &&
               is_linked(*centre, GRX_COINCIDENT, centre_line);
    };
    // A witness has a link to each line, itself or through its centre, so the least crowded line will do.
    g_node &searched = *std::min({&first, &second, &centre_line}, has_fewer_links);
    ptr_stack<link_end> contacts;
    collect_active_links_of_two_types(searched, GRX_COINCIDENT, GRX_TANGENT, contacts);
    return std::ranges::any_of(contacts, [&](const link_end *contact) {
        g_node &far = *contact->far_node();
        // A point met here may be just the centre of a witness, as can happen when the centre line
        // is searched. Its concentric links then lead to the circle, which is put to the same
        // test.
        return is_witness(far) ||
               (far.is_point() &&
                std::ranges::any_of(links_of(far, GRX_CONCENTRIC),
                                    [&](const link_end *end) { return is_witness(*end->far_node()); }));
    });
}

bool triangle_lines_refused(const g_node &circle, const rim_pair &rims, g_node &centre_line) {
    g_node &first = rims.first.geometry;
    g_node &second = rims.second.geometry;
    return rims.both_touch() && (fixed_lines_meet_in_one_point(first, second, centre_line) ||
                                 lines_share_a_witness(circle, first, second, centre_line));
}

/// Two circles touch each other, and the centre line from opposite sides: it is their common tangent there.
bool circles_touch_across(g_node &first, g_node &second, g_node &centre_line) {
    if (!is_linked(first, GRX_TANGENT, second) || !is_linked(first, GRX_TANGENT, centre_line) ||
        !is_linked(second, GRX_TANGENT, centre_line))
        return false;
    const auto first_links = links_of(first, GRX_TANGENT);
    const auto second_links = links_of(second, GRX_TANGENT);
    // The other circle, the centre line and the circle being placed account for three tangent
    // links at each of the two.
    if (first_links.size() < 3 || second_links.size() < 3)
        return false;

    const auto on_opposite_sides = [](const link_end &one, const link_end &other) {
        // The two far lines may run in opposite senses, which reverses the meaning of a side. With
        // equal senses the sides must differ (true == true); with opposed senses equal sides lie
        // across (false == false).
        const direction_pair senses = direction_pair_code(*one.far_node()->shape, *other.far_node()->shape);
        const bool same_sense = senses == SAME_LEFT || senses == SAME_RIGHT;
        return same_sense ==
               (one.connection()->access->offset_side != other.connection()->access->offset_side);
    };
    for (const link_end *one : first_links) {
        if (!one->far_node()->same_set(centre_line))
            continue;
        for (const link_end *other : second_links) {
            if (other->far_node()->same_set(centre_line) && on_opposite_sides(*one, *other))
                return true;
        }
    }
    return false;
}

bool triangle_point_rims_refused(const rim_pair &rims, g_node &centre_line) {
    if (rims.both_pass()) {
        const auto [searched, sought] =
            std::minmax({&rims.first.geometry, &rims.second.geometry}, has_fewer_links);
        return internal_link_joins(*searched, *sought, centre_line);
    }
    if (rims.both_touch())
        return !rims.both_circles() ||
               circles_touch_across(rims.first.geometry, rims.second.geometry, centre_line);
    if (!rims.one_passes_one_touches())
        return false;

    g_node &point = rims.passed();
    // A circle through a point of the touched circle can touch it nowhere but there. The second
    // test takes a point that shares the circle's position label and is linked to the centre line.
    return is_linked(point, GRX_COINCIDENT, rims.touched()) ||
           (point.same_position_label(rims.touched()) && is_linked(point, GRX_COINCIDENT, centre_line));
}

/// The circle passes through or touches the first geometry, and touches the line.
bool are_contacts(const rim_pair &rims) {
    return (rims.first.passes() || rims.first.touches()) && rims.second.touches();
}

bool triangle_mixed_rims_refused(const rim_pair &rims, g_node &centre_line) {
    g_node &known = rims.first.geometry;
    g_node &line = rims.second.geometry;
    if (!are_contacts(rims) || !line.opposite_direction_label(centre_line))
        return false;
    if (known.is_circle_kind())
        return is_linked(known, GRX_TANGENT, line);
    // A point is refused when links put it on both the touched line and the centre line; one of
    // the two links is not enough.
    return is_linked(known, GRX_COINCIDENT, line) && is_linked(known, GRX_COINCIDENT, centre_line);
}

bool centre_on_line_refused(const g_node &circle, const rim_pair &rims, g_node &centre_line) {
    // `rim_pair` has put a point or circle first, so a line in first place means two lines, and a
    // line in second place alone means a mixed pair.
    if (rims.first.is_line())
        return triangle_lines_refused(circle, rims, centre_line);
    return rims.second.is_line() ? triangle_mixed_rims_refused(rims, centre_line)
                                 : triangle_point_rims_refused(rims, centre_line);
}

// The centre is the middle of a midpoint relation, and so lies on the bisector of its ends.

bool rims_are_the_ends(const rim_pair &rims, const d_node &spoke) {
    const g_node &one = *spoke.hub_first_geometry();
    const g_node &other = *spoke.hub_second_geometry();
    return (rims.first.geometry.same_set(one) && rims.second.geometry.same_set(other)) ||
           (rims.first.geometry.same_set(other) && rims.second.geometry.same_set(one));
}

bool middle_spoke_points_refused(const rim_pair &rims, const d_node &spoke) {
    // The middle is equally far from both ends: for points (0, 0) and (4, 0) it is (2, 0), at
    // distance 2 from each. Passing through the second then adds nothing to passing through the
    // first.
    if (rims.both_pass())
        return rims_are_the_ends(rims, spoke);
    if (rims.both_touch())
        return !rims.both_circles();
    return rims.one_passes_one_touches() && is_linked(rims.passed(), GRX_COINCIDENT, rims.touched());
}

bool middle_spoke_mixed_refused(const rim_pair &rims, const d_node &spoke) {
    if (!are_contacts(rims))
        return false;
    g_node &known = rims.first.geometry;
    g_node &line = rims.second.geometry;
    // The cast relies on the spoke belonging to a midpoint hub; `configuration_refused` sends only
    // a GRX_MIDPOINT_SPOKE this way. Without a joining line nothing is refused.
    const g_node *joining_line = static_cast<const midpoint_hub_node *>(spoke.hub_of())->coincident_search();
    if (!joining_line || !joining_line->same_set(line))
        return false;
    if (known.is_circle_kind())
        return is_linked(known, GRX_TANGENT, line);
    return find_coincident_link(known, line) &&
           is_hub_third_of(known, *spoke.hub_first_geometry(), *spoke.hub_second_geometry());
}

bool middle_spoke_refused(const rim_pair &rims, const d_node &spoke) {
    if (rims.first.is_line())
        return rims.both_touch() && rims_are_the_ends(rims, spoke);
    return rims.second.is_line() ? middle_spoke_mixed_refused(rims, spoke)
                                 : middle_spoke_points_refused(rims, spoke);
}

using known_ends = std::array<known_end, 3>;

// Elements are recognised by address, so `centre` must be an element of `ends`, not a copy.
// Leaving out 0, 1 or 2 gives (1, 2), (0, 2) or (0, 1), which `rim_pair` may then swap.
rim_pair others_than(const known_end &centre, const known_ends &ends) {
    return {&centre == &ends[0] ? ends[1] : ends[0], &centre == &ends[2] ? ends[1] : ends[2]};
}

bool any_concentric_pair(const known_ends &ends) {
    return std::ranges::any_of(ends, [&](const known_end &left_out) {
        const rim_pair pair = others_than(left_out, ends);
        // Testing `second` is enough: `rim_pair` leaves no line in front of a point or circle.
        return pair.second.is_point_like() && pair.first.geometry.same_position_label(pair.second.geometry);
    });
}

bool configuration_refused(const g_node &circle, const known_ends &ends) {
    // A midpoint spoke places the centre by itself, so it is taken before the search for a centre
    // connection. The caller has ruled out more than one.
    if (const auto spoke = std::ranges::find_if(ends, &known_end::is_midpoint_spoke); spoke != ends.end()) {
        const rim_pair rims = others_than(*spoke, ends);
        return spoke->type == GRX_MIDPOINT_END_SPOKE ? rim_types_refused(rims)
                                                     : middle_spoke_refused(rims, *spoke->end.dimension());
    }

    const auto holds_centre = [&](const known_end &known) {
        return known.end.point_like_toward_circle(circle);
    };
    const auto on_centre = std::ranges::count_if(ends, holds_centre);
    // With no connection on the centre, two concentric known geometries are refused. With two or
    // three on it, none of the tests below applies and the answer is false.
    if (on_centre != 1)
        return on_centre == 0 && any_concentric_pair(ends);

    const known_end &centre = *std::ranges::find_if(ends, holds_centre);
    const rim_pair rims = others_than(centre, ends);
    if (centre.is_point_like())
        return rim_types_refused(rims);
    return centre.passes() && centre_on_line_refused(circle, rims, centre.geometry);
}

} // namespace

bool triangle_case(g_node &circle, link_end &first, link_end &second, link_end &third) {
    const known_ends ends{known_end(first), known_end(second), known_end(third)};
    // This comes before the equal-radius exit, so an ellipse-like far end is refused even when
    // another link is an equal radius.
    if (std::ranges::count_if(ends, &known_end::is_midpoint_spoke) > 1 ||
        std::ranges::any_of(ends, [](const known_end &known) { return known.geometry.is_ellipse_like(); }))
        return true;
    // An equal radius leaves two connections for the centre, which is no construction from three.
    if (std::ranges::find(ends, GRX_EQUAL_RADIUS, &known_end::type) != ends.end())
        return false;
    // The order matters: a refused configuration returns before the side recording is tried.
    return configuration_refused(circle, ends) ||
           record_side_from_three(circle, first, second, third, {}) == NOT_RECORDABLE;
}

} // namespace sketch_solver
