#include "engine/rules/symmetry/mirror_tests.h"

#include "engine/base/drawn_difference.h"
#include "engine/base/small_array.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/rules/connections/connection_contacts.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

bool is_line_shape(const solve_geometry &shape) { return shape.kind == GRX_LINE; }
bool is_point_shape(const solve_geometry &shape) { return shape.kind == GRX_POINT; }
bool keys_have_type(const mirrored_keys &keys, dimension_type_code type) {
    return keys.key.value_object && keys.key.value_object->type == type;
}

vector2 towards_far(const pair_move &key) { return key.second->position() - key.first->position(); }

vector2 towards_foot(vector2 point, const solve_geometry &shape) {
    return closest_point(point, shape).value_or(point) - point;
}

/// Whether the image of one place misses the other by less than half of `size`.
bool places_nearly_mirrored(vector2 one, vector2 other, const solve_geometry &axis, double size) {
    return (mirror_point_in_line(one, axis) - other).length() < 0.5 * size;
}

/// A general curve offers more than two places, which no test of sides tells apart.
bool contacts_nearly_mirrored(const mirrored_keys &keys, const solve_geometry &axis) {
    const auto contact = closest_points(*keys.key.second, *keys.key.first);
    const auto image = closest_points(*keys.image.second, *keys.image.first);
    if (!contact || !image)
        return false;
    const solve_geometry &curve = keys.far().underlying_geometry();
    const double size = curve.kind == GRX_ELLIPSE ? curve.ellipse_minor_radius()
                                                  : 0.2 * (contact->on_first - curve.position()).length();
    return places_nearly_mirrored(contact->on_first, image->on_first, axis, size);
}

bool circles_nearly_mirrored(const mirrored_keys &keys, const solve_geometry &axis) {
    const solve_geometry &circle = *keys.key.first, &image = *keys.image.first;
    const double radius = std::max(circle.circle_radius(), image.circle_radius());
    return std::abs(circle.circle_radius() - image.circle_radius()) < 0.25 * radius &&
           places_nearly_mirrored(circle.position(), image.position(), axis, radius);
}

/// 0 when the circles touch from outside, else 1 when the near one is the larger and -1 when the far one is.
int nesting_of(const pair_move &key) {
    if (touch_from_outside(*key.first, *key.second))
        return 0;
    return key.first->circle_radius() > key.second->circle_radius() ? 1 : -1;
}

/// Seen from the near geometry, the way from one far geometry to the other turns round in the mirror.
/// Where the two places that this leaves are drawn nearly as one, the drawing cannot be asked.
bool turns_mirrored(const mirrored_keys &a, const mirrored_keys &b) {
    const auto turn = [](const pair_move &first, const pair_move &second) {
        return cross(unit_vector(towards_far(first)),
                     unit_vector(second.second->position() - first.first->position()));
    };
    const double original = turn(a.key, b.key), image = turn(a.image, b.image);
    return std::min(std::abs(original), std::abs(image)) > least_meant_difference && original * image < 0.0;
}

/// Of the two places along the line, the near geometries have mirrored ones.
bool line_circle_crossings_mirrored(const mirrored_keys &round, const mirrored_keys &line,
                                    const solve_geometry &axis) {
    // On which side of its line a point is drawn that belongs on it is chance.
    if (!keys_have_type(line, GRX_COINCIDENT) && !near_sides_mirrored(line, axis))
        return false;
    const vector2 along = line.far().direction();
    const double original = dot(towards_far(round.key), along);
    const double image = dot(towards_far(round.image), mirror_in_line(along, axis));
    const double least_offset =
        least_meant_difference * std::max(towards_far(round.key).length(), towards_far(round.image).length());
    return std::min(std::abs(original), std::abs(image)) > least_offset && original * image > 0.0;
}

/// A line touches `round` on the mirrored side of the way to the far geometry of `other`.
bool nearest_point_sides_mirrored(const mirrored_keys &round, const mirrored_keys &other,
                                  const solve_geometry &axis, far_relation fars) {
    if (is_point_shape(round.far()))
        return keys_have_type(round, GRX_COINCIDENT);
    const auto side = [](const pair_move &contact, const pair_move &second) {
        const vector2 centre = contact.second->position();
        return cross(unit_vector(towards_foot(centre, *contact.first)), centre - second.second->position());
    };
    return swapped_sides_mirrored(round, axis) &&
           (fars.touch || side(round.key, other.key) * side(round.image, other.image) <= linear_resolution());
}

// In these the far geometry of `b` is a line if either is.

bool crossings_mirrored(const mirrored_keys &a, const mirrored_keys &b, const solve_geometry &axis,
                        far_relation fars) {
    const bool has_distance = keys_have_type(a, GRX_DISTANCE) || keys_have_type(b, GRX_DISTANCE);
    if (fars.touch && !has_distance && !a.far().is_ellipse_like() && !b.far().is_ellipse_like())
        return true;
    return is_line_shape(b.far()) ? line_circle_crossings_mirrored(a, b, axis) : turns_mirrored(a, b);
}

bool points_consistent(const mirrored_keys &a, const mirrored_keys &b, const solve_geometry &axis,
                       far_relation fars) {
    if (is_line_shape(a.far()))
        return !keys_have_type(a, GRX_DISTANCE) && !keys_have_type(b, GRX_DISTANCE);
    return crossings_mirrored(a, b, axis, fars);
}

bool lines_consistent(const mirrored_keys &a, const mirrored_keys &b, const solve_geometry &axis,
                      far_relation fars) {
    // No connection that is carried over to images ties two lines.
    return nearest_point_sides_mirrored(a, b, axis, fars) && nearest_point_sides_mirrored(b, a, axis, fars);
}

/// A rim, or a centre at a distance, lies on the mirrored side of its line. Of a centre that belongs on it
/// the side is chance.
bool side_of_line_mirrored(const mirrored_keys &keys, const solve_geometry &axis) {
    const bool has_side = is_circular_kind(keys.near()) || keys_have_type(keys, GRX_DISTANCE);
    return !has_side || !is_line_shape(keys.far()) || near_sides_mirrored(keys, axis);
}

/// Of circles of one radius, or about centres that are images; either connection may be that of the centre.
bool circles_consistent(const mirrored_keys &a, const mirrored_keys &b, const solve_geometry &axis,
                        far_relation fars) {
    if (!side_of_line_mirrored(a, axis) || !side_of_line_mirrored(b, axis))
        return false;
    if (keys_have_type(a, GRX_CONCENTRIC) || keys_have_type(b, GRX_CONCENTRIC))
        return !a.far().is_ellipse_like() && !b.far().is_ellipse_like();
    const bool both_at_rim = a.near().kind == b.near().kind;
    const bool is_contact = is_point_shape(a.far()) || is_point_shape(b.far());
    return is_line_shape(a.far()) ||
           crossings_mirrored(a, b, axis, {.touch = fars.touch && both_at_rim && is_contact});
}

bool contact_is_alike(const mirrored_keys &keys, const solve_geometry &axis) {
    return keys.far().is_ellipse_like() && !keys_have_type(keys, GRX_CONCENTRIC)
               ? contacts_nearly_mirrored(keys, axis)
               : keys_have_type(keys, GRX_CONCENTRIC) || circles_touch_alike(keys);
}

/// The centre lies in the angle of the two lines that the axis halves.
bool lies_in_bisected_angle(vector2 centre, const solve_geometry &first, const solve_geometry &second,
                            const solve_geometry &axis) {
    // In the other angle the way to one foot mirrors onto the opposite of the way to the other.
    return dot(mirror_in_line(towards_foot(centre, first), axis), towards_foot(centre, second)) > 0.0;
}

} // namespace

bool pair_sides_admissible(const solve_geometry &first, const solve_geometry &second,
                           const solve_geometry &tied, const solve_geometry &axis) {
    if (is_point_shape(tied)) {
        // Lines across the axis are one line, and a point may lie anywhere on it.
        constexpr double least_slope = 0.03;
        const auto is_slanted = [&](const solve_geometry &line) {
            return std::abs(dot(line.direction(), axis.direction())) > least_slope;
        };
        return is_circular_kind(first) || (is_line_shape(first) && is_slanted(first) && is_slanted(second));
    }
    if (is_line_shape(tied)) {
        if (is_point_shape(first))
            return true;
        if (!is_circular_kind(first) && first.kind != GRX_ELLIPSE)
            return false;
        const mirrored_keys contacts{incidence(tied, first), incidence(tied, second)};
        return dot(towards_foot(first.position(), tied), towards_foot(second.position(), tied)) > 0.0 &&
               (is_circular_kind(first) || contacts_nearly_mirrored(contacts, axis));
    }
    if (!is_circular_kind(tied) && tied.kind != GRX_ELLIPSE)
        return false;
    if (is_line_shape(first))
        return lies_in_bisected_angle(tied.position(), first, second, axis);
    return tied.kind == GRX_ELLIPSE && is_point_shape(first);
}

bool pair_inside_circle_alike(const mirrored_keys &ties, const solve_geometry &third) {
    if (!is_circular_kind(ties.near()) || is_line_shape(ties.far()) || !circles_touch_alike(ties))
        return false;
    if (!is_line_shape(third))
        return is_point_shape(third) || is_curved_kind(third);
    const auto side = [&](const solve_geometry &shape) { return offset_from_line(shape.position(), third); };
    return side(ties.near()) * side(*ties.key.second) > 0.0 &&
           side(ties.near()) * side(*ties.image.second) > 0.0;
}

bool pairs_inside_alike(const mirrored_keys &one, const mirrored_keys &other) {
    if (is_point_shape(one.far()) || is_point_shape(other.far()))
        return true;
    const auto lies_inside = [&](const pair_move &key) {
        const vector2 place = key.second->position();
        return dot(towards_foot(place, one.near()), place - one.near().position()) > 0.0;
    };
    const auto is_alike = [&](const mirrored_keys &keys) {
        if (is_circular_kind(keys.near()) && is_circular_kind(keys.far()))
            return circles_touch_alike(keys);
        return !is_line_shape(keys.far()) && lies_inside(keys.key) == lies_inside(keys.image);
    };
    return is_alike(one) && is_alike(other);
}

bool mirrored_pair_consistent(const mirrored_keys &a, const mirrored_keys &b, const solve_geometry &axis,
                              far_relation fars) {
    if (is_line_shape(a.far()) && !is_line_shape(b.far()))
        return mirrored_pair_consistent(b, a, axis, fars);
    // Along parallel or concentric geometries it can slide.
    if (fars.are_alike || !contact_is_alike(a, axis) || !contact_is_alike(b, axis))
        return false;
    if (a.near().kind == GRX_CIRCLE || b.near().kind == GRX_CIRCLE)
        return circles_consistent(a, b, axis, fars);
    if (is_point_shape(a.near()))
        return points_consistent(a, b, axis, fars);
    return is_line_shape(a.near()) && lines_consistent(a, b, axis, fars);
}

bool mirrored_triple_consistent(const mirrored_keys &a, const mirrored_keys &b, const mirrored_keys &c,
                                const solve_geometry &axis, far_relation a_b, far_relation a_c,
                                far_relation b_c) {
    small_array<const mirrored_keys *, 3> at_rim;
    for (const mirrored_keys *keys : {&a, &b, &c}) {
        if (keys->near().kind != GRX_CIRCLE)
            continue;
        if (keys->far().is_ellipse_like() || !circles_touch_alike(*keys) ||
            !side_of_line_mirrored(*keys, axis))
            return false;
        at_rim.push_back(keys);
    }
    // The small and the large circle through a point and touching two lines pass every test of sides.
    if (at_rim.empty() || !circles_nearly_mirrored(*at_rim[0], axis) || (a_b.are_alike && a_c.are_alike))
        return false;
    if (at_rim.size() == 3)
        return true;
    if (at_rim.size() == 2 && is_line_shape(a.far()) && is_line_shape(b.far()) && is_line_shape(c.far()))
        return false;

    // The two connections of one sort must agree as a pair.
    if (a.near().kind == b.near().kind)
        return mirrored_pair_consistent(a, b, axis, a_b);
    return a.near().kind == c.near().kind ? mirrored_pair_consistent(a, c, axis, a_c)
                                          : mirrored_pair_consistent(b, c, axis, b_c);
}

bool near_sides_mirrored(const mirrored_keys &keys, const solve_geometry &axis) {
    const auto to_line = [](const pair_move &key) {
        return towards_foot(key.first->position(), *key.second);
    };
    return dot(mirror_in_line(to_line(keys.key), axis), to_line(keys.image)) >= 0.0;
}

bool swapped_sides_mirrored(const mirrored_keys &keys, const solve_geometry &axis) {
    if (keys.far().is_ellipse_like())
        return contacts_nearly_mirrored(keys, axis);
    const bool has_sides = is_circular_kind(keys.far()) || keys_have_type(keys, GRX_DISTANCE);
    return !has_sides || near_sides_mirrored(keys.swapped(), axis);
}

bool circles_touch_alike(const mirrored_keys &keys) {
    return !is_circular_kind(keys.near()) || !is_circular_kind(keys.far()) ||
           nesting_of(keys.key) == nesting_of(keys.image);
}

bool circle_sides_mirrored(const mirrored_keys &keys, const solve_geometry &axis) {
    return is_point_shape(keys.near()) || (is_circular_kind(keys.near()) && near_sides_mirrored(keys, axis));
}

bool contact_beyond_centres(const solve_geometry &first, const solve_geometry &second) {
    const auto contact = closest_points(first, second);
    return contact && dot(contact->on_first - first.position(), contact->on_first - second.position()) > 0.0;
}

} // namespace sketch_solver
