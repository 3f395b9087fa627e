/*
 * Translates between a side code, the three signs it stands for and the geometry it describes.
 * Some functions read a code off the present shapes, and side_variant_match tests touch points
 * against a recorded one, writing to the handles when a flip is kept. The functions for values and
 * radii rest on one relation: value = centres * distance + first * first radius - second * second
 * radius, with the distance taken between the centres. They solve it for different unknowns, so a
 * change to the meaning of a sign must reach all of them and the code table together.
 */
#include "engine/placement/sides/side_codes.h"

#include "engine/base/angles.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/help_points.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sketch_solver {

namespace {

/// The table code for each combination of the three sign bits.
constexpr std::array<int, 8> table_code_of_signs{6, 2, 7, 5, 3, 8, 1, 4};

// Derived from the table above, so the two cannot drift apart. Entry 0 belongs to no table code,
// and decode_side_code does not read it.
constexpr std::array<int, 9> signs_of_table_code = [] {
    std::array<int, 9> inverse{};
    for (int bits = 0; bits <= ALL_SIGNS; ++bits)
        inverse[table_code_of_signs[bits]] = bits;
    return inverse;
}();

/// Where a connection meets its two ends.
struct touch_configuration {
    vector2 first_touch;
    vector2 second_touch;
    vector2 first_centre;
    vector2 second_centre;

    /// From the second touch point to the first; where these coincide, along the radii through them.
    vector2 reference_direction() const {
        for (const vector2 candidate : {first_touch - second_touch, first_centre - second_centre}) {
            if (candidate.length() > linear_resolution())
                return unit_vector(candidate);
        }
        return unit_vector(first_touch - first_centre);
    }

    // Example: circles at (0, 0) and (10, 0) touch at (2, 0) and (7, 0), so the direction is (-1,
    // 0). The first offset gives -2, the second 3 and the centres 10, which sets SECOND_SIGN and
    // CENTRES_SIGN: 64 + 2 + 4 = 70.
    int code_along(vector2 direction) const {
        const double resolution = linear_resolution();
        const auto point_side_bits = [&](vector2 offset, double threshold, int sign_bit,
                                         int coincidence_bit) {
            return (dot(offset, direction) > threshold ? sign_bit : 0) |
                   (offset.length() < resolution ? coincidence_bit : 0);
        };
        // The thresholds differ on purpose of sign: a touch point at its centre has its sign bit
        // set in either direction, while centres that coincide have theirs clear in either.
        return direct_side_code_bit |
               point_side_bits(first_touch - first_centre, -resolution, FIRST_SIGN, FIRST_AT_CENTRE) |
               point_side_bits(second_touch - second_centre, -resolution, SECOND_SIGN, SECOND_AT_CENTRE) |
               point_side_bits(first_centre - second_centre, resolution, CENTRES_SIGN, CENTRES_COINCIDE);
    }

    /// Compares the bits of `mask` only.
    touch_match match_side_code(side_code code, int mask) const {
        // The given direction is tried first, so points that agree both ways count as consistent,
        // not reversed.
        const vector2 direction = reference_direction();
        if (((code_along(direction) ^ code) & mask) == 0)
            return touch_match::consistent;
        return ((code_along(-direction) ^ code) & mask) == 0 ? touch_match::reversed : touch_match::mismatch;
    }
};

struct variant_rule {
    int needed_circles; ///< FIRST_SIGN and SECOND_SIGN stand for the two ends
    int needed_marks;
    int flipped;
    bool keeps_flip;
};

// Both recorded variants take the default, with no condition and no flip. flip_first_back needs
// two circles, since with one the earlier flips have already shown both of its sides.
variant_rule rule_of(touch_variant variant) {
    constexpr int both = FIRST_SIGN | SECOND_SIGN;
    switch (variant) {
    case touch_variant::first_if_marked:
        return {FIRST_SIGN, FIRST_AT_CENTRE, FIRST_SIGN, false};
    case touch_variant::second_if_marked:
        return {SECOND_SIGN, SECOND_AT_CENTRE, SECOND_SIGN, false};
    case touch_variant::both_if_marked:
        return {both, FIRST_AT_CENTRE | SECOND_AT_CENTRE, both, false};
    case touch_variant::flip_first:
        return {FIRST_SIGN, 0, FIRST_SIGN, true};
    case touch_variant::flip_second:
        return {SECOND_SIGN, 0, SECOND_SIGN, true};
    case touch_variant::flip_first_back:
        return {both, 0, FIRST_SIGN, true};
    default:
        return {0, 0, 0, false};
    }
}

/// The closest that two circles come whose centres are `centre_distance` apart.
double least_gap(double centre_distance, double first_radius, double second_radius) {
    // Compares the gap between circles side by side with that of one inside the other. Centres 4
    // apart with radii 5 and 2 give min(3, 1) = 1.
    return std::min(std::abs(centre_distance - first_radius - second_radius),
                    std::abs(centre_distance - std::abs(first_radius - second_radius)));
}

vector2 touch_point_on(const solve_geometry &circle, const solve_geometry &known,
                       const dimension_value_access &access) {
    if (access.has_help(circle))
        return help_point_of(circle, &access);
    // The circle is passed second, so on_second is the point on it. Without closest points the
    // centre is returned, which gives touch_points_same_side a zero vector and the answer false.
    const auto points = closest_points(known, circle);
    return points ? points->on_second : circle.circle_centre();
}

} // namespace

side_signs decode_side_code(side_code code) {
    // Any other code, zero included, gives (0, 0, 1), so the radii drop out of the formulas that
    // use the signs.
    if (!is_direct_side_code(code) && !is_table_side_code(code))
        return {};
    const int bits = is_direct_side_code(code) ? code : signs_of_table_code[code];
    const auto sign = [bits](int bit) { return (bits & bit) != 0 ? 1 : -1; };
    return {sign(FIRST_SIGN), sign(SECOND_SIGN), sign(CENTRES_SIGN)};
}

// A sign of zero is coded as minus. The coincidence bits are not among the signs, so a direct code
// that is decoded and encoded again loses them.
int encode_side_code(bool direct, side_signs signs) {
    const int bits = (signs.first > 0 ? FIRST_SIGN : 0) | (signs.second > 0 ? SECOND_SIGN : 0) |
                     (signs.centres > 0 ? CENTRES_SIGN : 0);
    return direct ? bits | direct_side_code_bit : table_code_of_signs[bits];
}

// Flipping all three signs has the same effect on the centre distance as negating the value: table
// code 1 (apart) becomes 2 (overlapping), and d + r1 + r2 becomes r1 + r2 - d.
side_code flip_side_code(side_code code, side_sign which) {
    const side_signs signs = decode_side_code(code);
    const auto flipped = [which](int sign, side_sign name) {
        return which == name || which == side_sign::all ? -sign : sign;
    };
    return encode_side_code(is_direct_side_code(code),
                            {flipped(signs.first, side_sign::first), flipped(signs.second, side_sign::second),
                             flipped(signs.centres, side_sign::third)});
}

direction_pair direction_pair_code(const solve_geometry &first, const solve_geometry &second) {
    const vector2 from = first.direction();
    const vector2 to = second.direction();
    // Perpendicular directions count as the same sense, and a cross product of exactly zero counts
    // as left.
    const bool opposed = dot(from, to) < 0.0;
    if (cross(from, to) < 0.0)
        return opposed ? OPPOSED_RIGHT : SAME_RIGHT;
    return opposed ? OPPOSED_LEFT : SAME_LEFT;
}

direction_relation_code direction_relation(const solve_geometry &first, const solve_geometry &second) {
    const vector2 from = first.direction();
    const vector2 to = second.direction();
    // The tolerance works as an angle only if both directions have unit length.
    if (std::abs(cross(from, to)) < angular_resolution())
        return dot(from, to) >= 0.0 ? RELATION_SAME : RELATION_OPPOSITE;
    if (std::abs(dot(from, to)) < angular_resolution())
        return cross(from, to) >= 0.0 ? RELATION_PERPENDICULAR_LEFT : RELATION_PERPENDICULAR_RIGHT;
    return RELATION_NONE;
}

circle_pair circle_pair_side_code(vector2 first_centre, vector2 second_centre, double first_radius,
                                  double second_radius) {
    // The order of the tests matters, as each relies on the earlier ones having failed. Radii 5
    // and 2 give apart at distance 8, overlapping at 6, second centre inside at 4 and second
    // circle inside at 1. The tolerances put touching circles in the outer class: 7 is apart, and
    // 3 is second centre inside. Equal radii never reach the last line.
    const double distance = (first_centre - second_centre).length();
    if (distance > first_radius + second_radius - linear_resolution())
        return CIRCLES_APART;
    if (distance > first_radius && distance > second_radius)
        return CIRCLES_OVERLAPPING;
    const bool first_is_larger = first_radius > second_radius;
    if (distance > std::abs(first_radius - second_radius) - linear_resolution())
        return first_is_larger ? SECOND_CENTRE_INSIDE : FIRST_CENTRE_INSIDE;
    return first_is_larger ? SECOND_CIRCLE_INSIDE : FIRST_CIRCLE_INSIDE;
}

int direct_side_code(vector2 first_touch, vector2 second_touch, vector2 first_centre, vector2 second_centre) {
    const touch_configuration touch{first_touch, second_touch, first_centre, second_centre};
    return touch.code_along(touch.reference_direction());
}

touch_match side_variant_match(const solve_geometry &first, const solve_geometry &second, side_code code,
                               curve_handle &on_first, curve_handle &on_second, touch_variant variant) {
    const int circles =
        (is_circular_kind(first) ? FIRST_SIGN : 0) | (is_circular_kind(second) ? SECOND_SIGN : 0);
    // With no circle there is no side to compare, so every variant and every code agree.
    if (circles == 0)
        return touch_match::consistent;
    const variant_rule rule = rule_of(variant);
    if ((circles & rule.needed_circles) != rule.needed_circles ||
        (code & rule.needed_marks) != rule.needed_marks)
        return touch_match::mismatch;

    // An end that is no circle serves as its own centre. A flip mirrors the point through the
    // centre: with centre (0, 0), (2, 0) becomes (-2, 0).
    touch_configuration touch{on_first.point(), on_second.point(), {}, {}};
    touch.first_centre = is_circular_kind(first) ? first.circle_centre() : touch.first_touch;
    touch.second_centre = is_circular_kind(second) ? second.circle_centre() : touch.second_touch;
    if (rule.flipped & FIRST_SIGN)
        touch.first_touch = 2.0 * touch.first_centre - touch.first_touch;
    if (rule.flipped & SECOND_SIGN)
        touch.second_touch = 2.0 * touch.second_centre - touch.second_touch;

    // Only the sign bits of ends that are circles are compared, since the other end's bit says
    // nothing about a side.
    const touch_match match =
        touch.match_side_code(code, variant == touch_variant::recorded ? circles | CENTRES_SIGN : circles);
    // Lasting flips are written even on a mismatch, because the next variant builds on them. A
    // marked flip is written only if it matches, directly or reversed.
    if (rule.keeps_flip || match != touch_match::mismatch) {
        if (rule.flipped & FIRST_SIGN)
            on_first.set_point(touch.first_touch);
        if (rule.flipped & SECOND_SIGN)
            on_second.set_point(touch.second_touch);
    }
    return match;
}

target_value dimension_target_value(side_code code, const solve_geometry &first, const solve_geometry &second,
                                    const dimension_value_access &access) {
    switch (access.type) {
    case GRX_CONCENTRIC:
    case GRX_EQUAL_RADIUS:
    case GRX_DISPLACEMENT:
        return {0.0};
    case GRX_PARALLEL:
        return {says_opposed(code) ? half_turn : 0.0};
    // Codes 3 and 4 turn right and give the negative angle.
    case GRX_PERPENDICULAR:
        return {code <= OPPOSED_LEFT ? quarter_turn : -quarter_turn};
    default:
        break;
    }

    const double value = access.value(),
                 mirrored = access.chirality_bits & CHIRALITY_NEGATED_VALUE ? -1.0 : 1.0;
    // The radii play no part in these cases, so the value is used as it is, apart from its sign.
    if (code == 0 || access.type == GRX_ANGLE || (first.kind <= GRX_LINE && second.kind <= GRX_LINE))
        return {mirrored * value};

    const double first_radius = radius_or_zero(first);
    const double second_radius = radius_or_zero(second);
    const side_signs signs = decode_side_code(code);
    // Solves the relation for the centre distance. Code 1 with value 3 and radii 5 and 2 gives 3 +
    // 5 + 2 = 10. Code 5 with value 4 gives -(4 - 5 + 2) = -1; at distance 1 the least gap is 2,
    // not 4, so the value is not attainable.
    const double distance =
        mirrored * signs.centres * (value - signs.first * first_radius + signs.second * second_radius);
    // Without help points the dimension means the closest points, so it must be the least gap there.
    return {distance, !is_table_side_code(code) ||
                          std::abs(least_gap(std::abs(distance), first_radius, second_radius) - value) <=
                              linear_resolution()};
}

// This is the factor of the centre distance when the relation is solved for the circle's radius;
// the two ends enter with opposite signs, hence the minus for the first.
int rim_sense(side_code code, bool circle_is_first) {
    const side_signs signs = decode_side_code(code);
    return signs.centres * (circle_is_first ? -signs.first : signs.second);
}

// Example: code 1, the circle first, a known radius of 2 and a value of 3 give k = 5. A circle of
// radius 4 then has its centre 9 away, which is 4 + 3 + 2.
double signed_rim_offset(const solve_geometry &known, double value, bool circle_is_first, side_code code) {
    const side_signs signs = decode_side_code(code);
    const double radius = radius_or_zero(known);
    return circle_is_first ? -signs.first * (signs.second * radius + value)
                           : signs.second * (value - signs.first * radius);
}

// Comparable with signed_rim_offset for the same code and order of ends: a centre 9 away and a
// radius of 4 under code 1 give 5 again.
double signed_circle_gap(const solve_geometry &circle, const solve_geometry &known, side_code code,
                         bool circle_is_first) {
    const vector2 centre = circle.circle_centre();
    const double distance = known.is_point_or_circle() ? (centre - known.position()).length()
                                                       : distance_to_geometry(centre, known);
    return rim_sense(code, circle_is_first) * distance - circle.circle_radius();
}

// Solves the relation for the circle's radius. Code 1 with the circle first, distance 9, known
// radius 2 and value 3 gives 9 - 3 - 2 = 4. The result can be negative: distance 4 gives -1.
double signed_offset_of(side_code code, bool circle_is_first, double centre_distance, double known_radius,
                        double value) {
    const side_signs signs = decode_side_code(code);
    const double radii = signs.centres * centre_distance - value;
    return circle_is_first ? -signs.first * (radii - signs.second * known_radius)
                           : signs.second * (radii + signs.first * known_radius);
}

// The relation itself, with the radii put back in the dimension's order: under code 1, distance 9
// with radii 4 and 2 measures 3.
double signed_circle_offset(const solve_geometry &circle, side_code code, bool circle_is_first,
                            double centre_distance, double known_radius) {
    const side_signs signs = decode_side_code(code);
    const double first_radius = circle_is_first ? circle.circle_radius() : known_radius;
    const double second_radius = circle_is_first ? known_radius : circle.circle_radius();
    return signs.centres * centre_distance + signs.first * first_radius - signs.second * second_radius;
}

bool touch_points_same_side(const solve_geometry &circle, const solve_geometry &first_known,
                            const solve_geometry &second_known, const dimension_value_access &first_access,
                            const dimension_value_access &second_access) {
    // The dot product is positive only below a quarter turn, so exactly a quarter turn answers
    // false.
    const vector2 centre = circle.circle_centre();
    return dot(touch_point_on(circle, first_known, first_access) - centre,
               touch_point_on(circle, second_known, second_access) - centre) > 0.0;
}

// The help points are read only once both ends are known to have one.
bool help_points_opposite(const solve_geometry &first, const solve_geometry &second,
                          const dimension_value_access &access) {
    return access.has_help(first) && access.has_help(second) &&
           dot(access.help_point(first) - first.circle_centre(),
               access.help_point(second) - second.circle_centre()) < 0.0;
}

} // namespace sketch_solver
