#pragma once

// A connection has several closed-form solutions; a small integer, its side code, names the one in force.
// Three families share the integer, and the kinds of the ends say which applies:
//   - `direction_pair` for two directed geometries;
//   - table codes 1 to 8 (`circle_pair` and their flips) for a distance that ends on a circle;
//   - direct codes, which have `direct_side_code_bit`, for such a distance with help points.
// The last two both stand for three signs, see `side_signs`. Zero is "no code".

#include "engine/base/evaluation_state.h"
#include "engine/base/vector2.h"

namespace sketch_solver {

class curve_handle;
class dimension_value_access;
class solve_geometry;

/// What a case with two branches keeps in the value access object.
enum recorded_side : int { SIDE_NONE = 0, SIDE_POSITIVE = 1, SIDE_NEGATIVE = 2 };

/// The sense of the second direction against the first, and the side to which it turns.
enum direction_pair : int { SAME_LEFT = 1, OPPOSED_LEFT = 2, SAME_RIGHT = 3, OPPOSED_RIGHT = 4 };

enum direction_relation_code : int {
    RELATION_PERPENDICULAR_RIGHT = -2,
    RELATION_PERPENDICULAR_LEFT = -1,
    RELATION_NONE = 0,
    RELATION_SAME = 1,
    RELATION_OPPOSITE = 2,
};

enum circle_pair : int {
    CIRCLES_APART = 1,
    CIRCLES_OVERLAPPING = 2,
    SECOND_CENTRE_INSIDE = 3,
    FIRST_CENTRE_INSIDE = 4,
    SECOND_CIRCLE_INSIDE = 5,
    FIRST_CIRCLE_INSIDE = 6,
};

inline constexpr int direct_side_code_bit = 64;

/// The bits of a direct code. A sign bit is set for +1.
enum direct_code_bit : int {
    FIRST_SIGN = 1,
    SECOND_SIGN = 2,
    CENTRES_SIGN = 4,
    ALL_SIGNS = 7,
    FIRST_AT_CENTRE = 8,
    SECOND_AT_CENTRE = 16,
    CENTRES_COINCIDE = 32,
};

/// Along the direction from the second touch point to the first: whether each touch point lies ahead of
/// its centre, and the first centre ahead of the second. With the required value d, the centres are
/// `centres * (d - first * first_radius + second * second_radius)` apart. No code gives (0, 0, 1).
struct side_signs {
    int first = 0;
    int second = 0;
    int centres = 1;

    bool operator==(const side_signs &) const = default;
};

enum class side_sign { all, first, second, third };

/// What `side_variant_match` does before it compares. All but `recorded` ignore the sign of the centres.
enum class touch_variant {
    recorded,
    recorded_ends,
    // Flip the touch points that the code marks as having been at their centres; undone on a mismatch.
    first_if_marked,
    second_if_marked,
    both_if_marked,
    // Flip for good. Called in this order they visit every combination.
    flip_first,
    flip_second,
    flip_first_back,
};

/// How touch points stand to a recorded side code.
enum class touch_match { not_found, mismatch, reversed, consistent };

// Coding

side_signs decode_side_code(side_code code);
int encode_side_code(bool direct, side_signs signs);
side_code flip_side_code(side_code code, side_sign which);
constexpr bool is_direct_side_code(side_code code) { return (code & direct_side_code_bit) != 0; }
constexpr bool is_table_side_code(side_code code) { return code >= 1 && code <= 8; }

// A `direction_pair`, less one, holds two bits.
constexpr bool says_opposed(side_code code) { return ((code - 1) & 1) != 0; }
constexpr bool says_right_turn(side_code code) { return ((code - 1) & 2) != 0; }

// Codes of the present geometry

direction_pair direction_pair_code(const solve_geometry &first, const solve_geometry &second);

/// Parallel or perpendicular within the angular resolution, or neither. Nothing here calls it.
direction_relation_code direction_relation(const solve_geometry &first, const solve_geometry &second);

/// A radius of zero makes the same classification one of a circle and a position.
circle_pair circle_pair_side_code(vector2 first_centre, vector2 second_centre, double first_radius,
                                  double second_radius);

/// The direct code of two touch points. An end that is no circle gives its touch point as its centre.
int direct_side_code(vector2 first_touch, vector2 second_touch, vector2 first_centre, vector2 second_centre);

/// Compares the touch points in the handles with `code`, after flipping those that `variant` names to the
/// other side of their circles. A variant that does not apply answers `mismatch` and flips nothing.
touch_match side_variant_match(const solve_geometry &first, const solve_geometry &second, side_code code,
                               curve_handle &on_first, curve_handle &on_second, touch_variant variant);

// Values corrected by a code

struct target_value {
    double value = 0.0;
    /// False when, with the present radii, the required value cannot be met in the way the code names.
    bool attainable = true;
};

/// What placement must reach: the signed distance between positions (centres, for circles), or the angle.
target_value dimension_target_value(side_code code, const solve_geometry &first, const solve_geometry &second,
                                    const dimension_value_access &access);

/// The sign of r + k below: -1 when the circle's centre comes nearer to the known end as its radius grows, as
/// inside a larger circle. Zero without a code.
int rim_sense(side_code code, bool circle_is_first);

/// The offset k for which a circle of radius r meets a rim connection to `known` of the required `value`
/// when its centre is |r + k| from `known` (from its centre, if that is a circle too).
double signed_rim_offset(const solve_geometry &known, double value, bool circle_is_first, side_code code);

/// The same offset as the circle has it now.
double signed_circle_gap(const solve_geometry &circle, const solve_geometry &known, side_code code,
                         bool circle_is_first);

/// The radius with which a circle whose centre is `centre_distance` from the known end meets `value`.
double signed_offset_of(side_code code, bool circle_is_first, double centre_distance, double known_radius,
                        double value);

/// The value that a connection measures on `circle` whose centre is `centre_distance` from the known end.
double signed_circle_offset(const solve_geometry &circle, side_code code, bool circle_is_first,
                            double centre_distance, double known_radius); ///< Nothing here calls it.

// Sides of help points

/// Two connections touch `circle` less than a quarter turn apart.
bool touch_points_same_side(const solve_geometry &circle, const solve_geometry &first_known,
                            const solve_geometry &second_known, const dimension_value_access &first_access,
                            const dimension_value_access &second_access);

/// Both circles have help points, and these face opposite ways from their centres.
bool help_points_opposite(const solve_geometry &first, const solve_geometry &second,
                          const dimension_value_access &access);

} // namespace sketch_solver
