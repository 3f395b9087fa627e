/*
 * Finds relations that the drawn shapes already satisfy within tolerances, without moving
 * anything. A pair is first filtered by its kinds. Relations that hold at a place then give one
 * candidate for each contact or crossing, while the others give a single candidate if a test of
 * the whole shapes succeeds. Relations with three or four ends are tested directly through
 * `is_drawn_so`, with all ends supplied by the caller.
 */
#include "engine/autodim/drawn_relations.h"

#include "engine/autodim/class_report.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {

namespace {

bool has_centre(const g_node &geometry) {
    return geometry.is_circle_kind() || geometry.is_kind(GRX_POINT, GRX_ELLIPSE);
}

// Two different circle kinds count as alike, although `same_kind` alone may tell them apart.
bool are_like(const g_node &a, const g_node &b) {
    return a.same_kind(b) || (a.is_circle_kind() && b.is_circle_kind());
}

bool is_straight(const g_node &geometry) { return geometry.is_kind(GRX_POINT, GRX_LINE); }

/// The one place at which a point or a line comes nearest to a circle or an ellipse, if it is near enough.
point_pair_list nearest_contact(const g_node &a, const g_node &b, double tolerance) {
    point_pair_list places = touching_points(a, b, tolerance);
    // Both sides of a tiny circle can be within tolerance. With gaps of 0.002 and 0.005 at a
    // tolerance of 0.01, only the place with 0.002 stays. An empty list passes through unchanged.
    if (places.size() > 1)
        places = {*std::ranges::min_element(places, {}, &point_pair::gap)};
    return places;
}

point_pair_list contact_places(const g_node &a, const g_node &b, double tolerance) {
    const bool is_conic_and_straight = (is_straight(a) && has_centre(b)) || (has_centre(a) && is_straight(b));
    return is_conic_and_straight ? nearest_contact(a, b, tolerance) : touching_points(a, b, tolerance);
}

} // namespace

bool deduction_pair_allowed(dimension_type_code type, const g_node &a, const g_node &b) {
    if (&a == &b || !a.is_simple_kind() || !b.is_simple_kind())
        return false;
    switch (type) {
    case GRX_CONCENTRIC:
        return has_centre(a) && has_centre(b);
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return a.has_direction_kind() && b.has_direction_kind();
    case GRX_COINCIDENT:
        // Exactly one of them is a point. Two points are left to GRX_CONCENTRIC and GRX_IDENTICAL.
        return a.is_point() != b.is_point();
    case GRX_TANGENT:
    case GRX_NORMAL:
        // Two lines are left to GRX_PARALLEL and GRX_PERPENDICULAR. Offsets of one base keep a
        // constant distance, so they have no single place of contact.
        return !a.is_point() && !b.is_point() && !(a.is_line() && b.is_line()) &&
               !same_offset_base(*a.shape, *b.shape);
    case GRX_IDENTICAL:
        return are_like(a, b) && !a.is_parametric_or_spline();
    case GRX_SYMMETRIC:
        return are_like(a, b) && (a.is_line() || has_centre(a));
    case GRX_EQUAL_RADIUS:
        return a.is_circle_kind() && b.is_circle_kind();
    case GRX_EQUAL_DISTANCE:
        return is_straight(a) && is_straight(b);
    case GRX_MIDPOINT:
        return is_straight(a) && a.same_kind(b);
    default:
        return false;
    }
}

// The ends are dereferenced unchecked: SYMMETRIC and MIDPOINT read three, EQUAL_DISTANCE four, the
// others two. GRX_TANGENT and GRX_NORMAL need a place and therefore answer false here.
bool is_drawn_so(dimension_type_code type, const candidate_ends &ends, drawing_tolerances tolerances) {
    const auto [linear, angular] = tolerances;
    const solve_geometry &a = *ends[0]->shape, &b = *ends[1]->shape;
    switch (type) {
    case GRX_CONCENTRIC:
        return same_position(a, b, linear);
    case GRX_PARALLEL:
        return are_parallel(a, b, angular);
    case GRX_PERPENDICULAR:
        return are_perpendicular(a, b, angular);
    case GRX_IDENTICAL:
        return are_identical(a, b, linear, angular);
    case GRX_COINCIDENT:
        return are_incident(a, b, linear, angular);
    case GRX_EQUAL_RADIUS:
        return same_size(a, b, linear);
    case GRX_SYMMETRIC:
        return are_symmetric(a, b, *ends[2]->shape, linear, angular);
    case GRX_MIDPOINT:
        return equidistant_from(a, b, *ends[2]->shape, linear);
    case GRX_EQUAL_DISTANCE:
        return equal_pair_distances(a, b, *ends[2]->shape, *ends[3]->shape, linear, angular);
    default:
        return false;
    }
}

std::vector<candidate> deduce_pair(dimension_type_code type, g_node &a, g_node &b,
                                   drawing_tolerances tolerances) {
    std::vector<candidate> found;
    if (!deduction_pair_allowed(type, a, b))
        return found;
    const dimension_item item(deduced_type(type));
    // A point on a line is tested as a whole, whereas a point on any other curve gets the place of
    // contact.
    const bool has_place = type == GRX_NORMAL || type == GRX_TANGENT ||
                           (type == GRX_COINCIDENT && !(is_straight(a) && is_straight(b)));
    if (has_place) {
        // Crossings are judged by a cosine, hence the angular tolerance: at 0.001, tangents 89.95
        // degrees apart pass with about 0.00087. Contacts are judged by a length.
        for (const point_pair &places : type == GRX_NORMAL ? right_angle_crossings(a, b, tolerances.angular)
                                                           : contact_places(a, b, tolerances.linear))
            found.push_back(candidate_at(item, a, b, places));
    } else if (is_drawn_so(type, {&a, &b}, tolerances)) {
        // Only two ends are filled in, so types that read a third must not be passed to this
        // function.
        found.push_back({item, {&a, &b}});
    }
    return found;
}

} // namespace sketch_solver
