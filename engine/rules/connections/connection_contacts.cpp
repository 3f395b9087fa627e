/*
 * Finds where connections meet their geometries in the present drawing and compares those places.
 * A key gives the two shapes and the value object; its help point is used where there is one, and
 * otherwise the closest point. The side tests work on those points directly. The stricter
 * comparisons refine both ends with a nearest-point search, keeping fixed help points, and then
 * compare points, curve parameters or parameter windows. Tests on the far side reuse the near ones
 * by swapping the key or the contact.
 */
#include "engine/rules/connections/connection_contacts.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/sides/help_points.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace sketch_solver {

namespace {

constexpr double half_turn = std::numbers::pi;

bool are_one_place(vector2 first, vector2 second) { return (first - second).length() < linear_resolution(); }

/// How far apart two parameters are, on a closed curve the short way round.
double parameter_gap(const solve_geometry &curve, double first, double second) {
    // The parameters of these kinds are angles. On an ellipse 0.1 and 6.2 differ by 6.1, but the
    // remainder modulo a full turn makes the gap about 0.18.
    if (curve.kind == GRX_ELLIPSE || curve.kind == GRX_OFFSET_OF_ELLIPSE)
        return std::abs(std::remainder(first - second, 2.0 * half_turn));
    // A bounded piece has no way round through its ends, so there the plain difference counts even
    // if the curve has a period.
    const bool is_closed = !curve.parameter_limits().bounded && curve.period() > 0.0;
    return std::abs(is_closed ? std::remainder(first - second, curve.period()) : first - second);
}

/// Where a connection meets its two geometries.
struct contact {
    // Borrowed from the key, so the shapes must outlive the contact.
    const solve_geometry *near_shape, *far_shape;
    curve_handle near, far;

    bool touches() const { return are_one_place(near.point(), far.point()); }
    contact swapped() const { return {far_shape, near_shape, far, near}; }
};

/// From the help points; one that is held stays where it is.
std::optional<contact> find_contact(const pair_move &key, decltype(&nearest_points) search = nearest_points) {
    // The help contacts serve both as starting points of the search and as the places to restore
    // afterwards.
    const contact help{key.first, key.second, near_contact(key), near_contact(key.swapped())};
    contact found = help;
    // With both ends fixed there is nothing to search, and the result may be two places that do
    // not touch.
    if (help.near.is_fixed() && help.far.is_fixed())
        return help;
    if (!search(*key.first, help.near, *key.second, help.far, found.near, found.far))
        return std::nullopt;
    // The search writes both ends, so a fixed one is put back; the free one keeps the place found.
    if (help.near.is_fixed())
        found.near = help.near;
    if (help.far.is_fixed())
        found.far = help.far;
    return found;
}

// Shapes that are not ellipse-like must agree in the contact point and be identical themselves. On
// ellipse-like curves only the parameters are compared, within a tolerance that is an angle for
// ellipses and their offsets and the curve's own for the rest.
bool near_places_agree(const contact &a, const contact &b) {
    const solve_geometry &shape = *a.near_shape;
    if (!shape.is_ellipse_like())
        return are_one_place(a.near.point(), b.near.point()) && are_identical(shape, *b.near_shape);
    const bool is_angle = shape.kind == GRX_ELLIPSE || shape.kind == GRX_OFFSET_OF_ELLIPSE;
    return parameter_gap(shape, a.near.parameter(), b.near.parameter()) <
           (is_angle ? 2.0 * half_turn * epsilon : shape.parameter_tolerance());
}

bool touch_identical_geometries(const contact &a, const contact &b) {
    return a.touches() && b.touches() && are_identical(*a.near_shape, *b.near_shape) &&
           are_identical(*a.far_shape, *b.far_shape);
}

/// The parameters of the near curve from which a search for the contact ends at this one.
std::optional<parameter_interval> near_window(const contact &touch) {
    if (!touch.near_shape->is_ellipse_like())
        return std::nullopt;
    return parameter_window(*touch.near_shape, touch.near, *touch.far_shape, touch.far);
}

/// The window of `a` in the parameters of the near curve of `b`: identical ellipses may point apart.
std::optional<parameter_interval> near_window_for(const contact &a, const contact &b) {
    const std::optional<parameter_interval> window = near_window(a);
    // Turning the direction of an ellipse round shifts the parameter of each place by half a turn.
    // A window from 0.2 to 0.4 becomes about 3.34 to 3.54; values beyond a full turn do no harm,
    // as gaps are taken modulo the turn.
    if (window && a.near_shape->kind == GRX_ELLIPSE &&
        dot(a.near_shape->direction(), b.near_shape->direction()) < 0.0)
        return parameter_interval{window->low + half_turn, window->high + half_turn};
    return window;
}

// Lacking either window counts as no overlap, which is also the answer for a near shape that is
// not ellipse-like.
bool near_windows_overlap(const contact &a, const contact &b) {
    const std::optional<parameter_interval> first = near_window_for(a, b), second = near_window(b);
    return first && second && parameter_ranges_overlap(*a.near_shape, *first, *second);
}

} // namespace

// The shape pointers are borrowed from the nodes, so a key is for immediate use and not for
// keeping across a change of shape.
pair_move get_connection_key(const link_end &end) {
    const d_node &connection = *end.dimension();
    return {.first = end.owner_node()->shape.get(),
            .second = end.far_node()->shape.get(),
            .value_object = connection.value_access(),
            .a_is_first = connection.first_end == &end,
            .code = connection.chirality()};
}

// When no help point resolves, the handle is placed at the point that near_contact_point finds.
curve_handle near_contact(const pair_move &key) {
    curve_handle place(*key.first);
    if (!resolve_help_point(*key.first, *key.value_object, place))
        place.set_point(near_contact_point(key));
    return place;
}

vector2 near_contact_point(const pair_move &key) {
    if (key.value_object->has_help(*key.first))
        return help_point_of(*key.first, key.value_object);
    // The far shape is passed first, so the point on the second shape is the one on the near
    // geometry. If no closest pair is found, the position of the near geometry stands in.
    const std::optional<closest_pair> closest = closest_points(*key.second, *key.first);
    return closest ? closest->on_second : key.first->position();
}

vector2 far_contact_point(const pair_move &key) { return near_contact_point(key.swapped()); }

vector2 contact_direction(const pair_move &key) {
    return unit_vector(near_contact_point(key) - key.first->position());
}

bool contacts_opposite_at_centre(const pair_move &a, const pair_move &c) {
    // Only the sign matters, so the second vector need not have unit length. Around a centre at
    // the origin, contacts at (1, 0) and (-1, 0) give -1, hence opposite; a right angle gives 0
    // and does not count.
    return dot(contact_direction(a), near_contact_point(c) - a.first->position()) < 0.0;
}

bool same_side_tangencies(const pair_move &a, const pair_move &b) {
    // Each direction starts from its own centre, so the two near geometries may differ. A right
    // angle still counts as the same side.
    return dot(contact_direction(a), contact_direction(b)) >= 0.0;
}

bool near_contacts_same_side(const pair_move &a, const pair_move &b) {
    const vector2 first = a.first->position(), second = b.first->position();
    if (are_one_place(first, second))
        return false;
    const vector2 along = unit_vector(first - second);
    // The cross products are signed distances from the line of centres. Distances 2 and 3 give 6,
    // one side; 2 and -3 give -6, two sides. A contact on the line itself gives 0 and fails the
    // lower bound.
    return cross(near_contact_point(a) - first, along) * cross(near_contact_point(b) - second, along) >=
           linear_resolution() * linear_resolution();
}

bool touch_from_outside(const solve_geometry &first, const solve_geometry &second) {
    // For tangent circles of radii 5 and 3 the centres are 8 apart from outside and 2 apart from
    // inside, so comparing with the larger radius 5 tells the cases apart.
    return (first.position() - second.position()).length() >
           std::max(first.circle_radius(), second.circle_radius());
}

bool radius_matches_distance(const solve_geometry &circle, const solve_geometry &from,
                             const solve_geometry &to) {
    return std::abs(circle.circle_radius() - (from.position() - to.position()).length()) <
           linear_resolution();
}

// Connections to points never pass. Otherwise both ends must match, or the shapes must be
// identical in pairs and the near contacts coincide.
bool connections_touch_alike(const pair_move &a, const pair_move &b) {
    if (a.first->kind == GRX_POINT || a.second->kind == GRX_POINT)
        return false;
    const std::optional<contact> one = find_contact(a, nearest_points_alt);
    const std::optional<contact> other = find_contact(b, nearest_points_alt);
    if (!one || !other)
        return false;
    const auto matches = [](const contact &x, const contact &y) {
        // A contact may lie anywhere along a line, so a line as near shape matches without a test.
        return x.near_shape->kind == GRX_LINE || near_places_agree(x, y);
    };
    return (matches(*one, *other) && matches(one->swapped(), other->swapped())) ||
           (touch_identical_geometries(*one, *other) &&
            are_one_place(one->near.point(), other->near.point()));
}

bool contact_within_window(const pair_move &a, const pair_move &b) {
    const std::optional<contact> one = find_contact(a), other = find_contact(b);
    if (!one || !other)
        return false;
    if (are_one_place(one->near.point(), other->near.point()))
        return true;
    const std::optional<parameter_interval> window = near_window_for(*one, *other);
    // The gap is measured from the middle so that it also works across the seam of a closed curve.
    // For a window from 1.0 to 1.4, 1.35 lies 0.15 from the middle and is inside, while 1.45 lies
    // 0.25 away and is outside.
    return window &&
           parameter_gap(*a.first, window->middle(), other->near.parameter()) < 0.5 * window->width();
}

// The tests go from exact to tolerant. For identical shapes that really touch, the near points
// settle the matter and windows are not asked. Otherwise the windows must overlap on each
// ellipse-like side; a side of another kind sets no condition.
bool same_tangency_place(const pair_move &a, const pair_move &b) {
    const std::optional<contact> one = find_contact(a), other = find_contact(b);
    if (!one || !other)
        return false;
    if (near_places_agree(*one, *other) && near_places_agree(one->swapped(), other->swapped()))
        return true;
    if (touch_identical_geometries(*one, *other))
        return are_one_place(one->near.point(), other->near.point());
    return (!a.first->is_ellipse_like() || near_windows_overlap(*one, *other)) &&
           (!a.second->is_ellipse_like() || near_windows_overlap(one->swapped(), other->swapped()));
}

bool same_incidence_place(const pair_move &a, const pair_move &b) {
    const solve_geometry &curve = *a.second;
    curve_handle first_help(curve), second_help(*b.second);
    resolve_help_point(curve, *a.value_object, first_help);
    resolve_help_point(*b.second, *b.value_object, second_help);
    // Two fixed parameters cannot slide together, so they must be equal within the stricter of the
    // two tolerances.
    if (first_help.is_fixed() && second_help.is_fixed())
        return std::abs(first_help.parameter() - second_help.parameter()) <
               std::min(curve.parameter_tolerance(), b.second->parameter_tolerance());
    // An ellipse passes through no point twice.
    if (curve.kind == GRX_ELLIPSE)
        return true;
    // Windows belong to the near curve, so the keys are turned to put the curve there instead of
    // the point.
    const std::optional<contact> one = find_contact(a.swapped()), other = find_contact(b.swapped());
    return one && other && near_windows_overlap(*one, *other);
}

bool parameter_ranges_overlap(const solve_geometry &curve, parameter_interval a, parameter_interval b) {
    // Two ranges overlap when their middles are closer than half their summed widths: 1.0 to 1.4
    // and 1.3 to 1.7 have middles 0.3 apart, less than 0.4.
    return a.width() >= epsilon && b.width() >= epsilon &&
           parameter_gap(curve, a.middle(), b.middle()) < 0.5 * (a.width() + b.width());
}

} // namespace sketch_solver
