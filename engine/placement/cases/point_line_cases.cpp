/*
 * Places, records and measures one connection between points, circle centres and lines. Side cases
 * store the present side in the value object; place cases later read it through signed_value and
 * compose a shift or turn onto the motion, and measures read it to give their result a sign. The
 * three agree only while they take offsets from the same line in the same direction. Pairs with a
 * curve are passed on to the curve cases.
 */
#include "engine/placement/cases/point_line_cases.h"

#include "engine/base/angles.h"
#include "engine/base/evaluation_mode.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/cases/curve_cases.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/help_points.h"

namespace sketch_solver {

namespace {

double sign_of_side(int side) { return side == SIDE_NEGATIVE ? -1.0 : 1.0; }

/// The direction from the known position to the moving one. Where the two coincide, the help points of a
/// circle still tell which way the dimension was meant.
vector2 ray_from_known(const pair_move &move, vector2 apart) {
    // Even a tiny separation keeps its direction, so the geometry stays on the side where it is
    // drawn.
    if (apart.length() > epsilon)
        return unit_vector(apart);
    // With a value near zero the ray hardly matters, since place_case_point_point multiplies it by
    // the value.
    if (std::abs(move.value) > linear_resolution() &&
        (is_circular_kind(*move.first) || is_circular_kind(*move.second))) {
        const vector2 between_help =
            help_point_of(*move.second, move.value_object) - help_point_of(*move.first, move.value_object);
        if (between_help.length() > epsilon)
            return unit_vector(between_help);
    }
    // An arbitrary but fixed direction, so coinciding positions still get a placement.
    return {1.0, 0.0};
}

/// Far outside the drawing nobody sees a hinge, and a slight turn about it would throw the geometry.
bool is_in_sight(vector2 pivot) {
    constexpr double most_sizes = 3.0;
    const bounding_box &drawn = current_mode_record().box;
    // A box whose largest side is 100 admits pivots up to 300 from its centre; a box without
    // enough content to judge by admits every pivot.
    return !drawn.count_above_one() ||
           (pivot - drawn.centre()).length() <= most_sizes * drawn.largest_side() + linear_resolution();
}

/// Turning about the crossing of the axes looks like opening a hinge. Lines that are to become parallel have
/// no hinge to keep.
vector2 natural_pivot(const pair_move &move, double angle_sine) {
    const bool is_angle = !move.value_object || move.value_object->type == GRX_ANGLE;
    if (is_angle || std::abs(angle_sine) > angular_resolution()) {
        const std::optional<vector2> crossing = line_intersection(*move.first, *move.second);
        if (crossing && is_usable_pivot(*crossing) && is_in_sight(*crossing))
            return *crossing;
    }
    // Turning about its own position leaves the geometry where it is and changes only its
    // direction.
    return move.first->position();
}

void record_side_of_point(const solve_geometry &point, const solve_geometry &line,
                          dimension_value_access &access) {
    const vector2 direction = line.line_direction();
    const vector2 position = point.position();
    vector2 anchor = line.line_point();
    // The side is judged by an angle, which needs some distance from the anchor.
    constexpr double share_of_model_size = 0.01;
    // Sliding the anchor along the line leaves the line itself unchanged.
    if ((position - anchor).length() < linear_resolution())
        anchor += share_of_model_size * model_size() * direction;

    double sine = cross(unit_vector(position - anchor), direction);
    // A centre on the line belongs on the side away from where the circle is to touch.
    if (std::abs(sine) < angular_resolution() && is_circular_kind(point))
        sine = cross(anchor - help_point_of(point, &access), direction);
    access.offset_side = side_of(sine);
}

/// A distance between lines is that of the connection's second end from its first.
double offset_between_lines(const pair_move &move) {
    // The direction of the connection's first end is used whichever line moves, so a swapped move
    // gives the same sign even when the lines run in opposite directions.
    return move.a_is_first ? offset_from_line(move.line_point(), *move.first)
                           : offset_from_line(move.first->line_point(), *move.second);
}

bool lines_cross(const pair_move &move) {
    return std::abs(cross(move.first->line_direction(), move.direction())) > angular_resolution();
}

} // namespace

placement_level place_case_point_point(const pair_move &move, transform &motion) {
    const vector2 apart = move.first->position() - move.position();
    // From (3, 4) with the known point at the origin and a value of 10, the ray is (0.6, 0.8) and
    // the shift (3, 4), ending at (6, 8).
    motion.translate(move.value * ray_from_known(move, apart) - apart);
    return LEVEL_EXACT;
}

placement_level place_case_point_line(const pair_move &move, transform &motion) {
    // The offset grows along the line's perpendicular, so an offset of 2 with 5 wanted needs a
    // shift of 3 that way.
    const double shortfall = move.signed_value() - offset_from_line(move.first->position(), *move.second);
    motion.translate(shortfall * move.direction().perpendicular());
    return LEVEL_EXACT;
}

placement_level place_case_line_point(const pair_move &move, transform &motion) {
    // Here the line moves, and following its own normal lowers the point's offset, hence the
    // reversed subtraction: an offset of 7 with 5 wanted shifts the line by 2.
    const double excess = offset_from_line(move.position(), *move.first) - move.signed_value();
    motion.translate(excess * move.first->line_direction().perpendicular());
    return LEVEL_EXACT;
}

placement_level place_case_line_line(const pair_move &move, transform &motion) {
    if (lines_cross(move))
        return LEVEL_NOT_PLACED;
    const vector2 normal = move.direction().perpendicular();
    // The signed value leads from the connection's first end to its second. When the moving line
    // is the first end, its target lies the opposite way from the known line, hence the minus.
    const vector2 towards_target = move.a_is_first ? -move.first->line_direction().perpendicular() : normal;
    const vector2 on_target = move.line_point() + move.signed_value() * towards_target;
    // Only the part across the lines is applied, so the moving line does not slide along itself.
    motion.translate(dot(on_target - move.first->line_point(), normal) * normal);
    return LEVEL_EXACT;
}

placement_level place_case_distance(const pair_move &move, transform &motion) {
    switch (move.folded_kinds()) {
    case kind_pair(GRX_POINT, GRX_POINT):
        return place_case_point_point(move, motion);
    case kind_pair(GRX_POINT, GRX_LINE):
        return place_case_point_line(move, motion);
    case kind_pair(GRX_LINE, GRX_POINT):
        return place_case_line_point(move, motion);
    case kind_pair(GRX_LINE, GRX_LINE):
        return place_case_line_line(move, motion);
    default:
        // Forbidding the turn keeps this function to pure shifts for curves as well.
        return move.involves_curve() ? place_case_with_curve(move, motion, turning::forbidden)
                                     : LEVEL_NOT_PLACED;
    }
}

placement_level place_case_position_offset(const pair_move &move, vector2 offset, transform &motion) {
    motion.translate(move.position() + offset - move.first->position());
    return LEVEL_EXACT;
}

placement_level move_to_angle(const pair_move &move, transform &motion, std::optional<vector2> pivot) {
    // The target is the known direction turned back by this angle, as perpendicular() is a
    // clockwise quarter turn. With a value of 90 degrees and a known direction of (1, 0), a moving
    // first end goes to (0, -1); a moving second end has the angle negated and goes to (0, 1).
    const double angle = reduce_to_full_turn(move.a_is_first ? move.value : -move.value);
    const double sine = std::sin(angle);
    const double cosine = std::cos(angle);
    const vector2 known = move.axis_direction();
    const vector2 target = cosine * known + sine * known.perpendicular();
    turn_onto(move.first->direction(), target, pivot ? *pivot : natural_pivot(move, sine), motion);
    return LEVEL_EXACT;
}

void side_case_point_line(const pair_move &move) {
    // Like the other side cases, this needs a value object.
    record_side_of_point(*move.first, *move.second, *move.value_object);
}

void side_case_line_point(const pair_move &move) {
    // The point is passed first although the line moves; place_case_line_point takes its offset
    // from the same line, so the signs match.
    record_side_of_point(*move.second, *move.first, *move.value_object);
}

void side_case_line_line(const pair_move &move) {
    move.value_object->offset_side = side_of(offset_between_lines(move));
}

double measure_case_angle(const pair_move &move) {
    const vector2 from = move.first->direction();
    const vector2 to = move.axis_direction();
    // Counted from `first` whatever `a_is_first` says, unlike move_to_angle: a 90 degree
    // connection seen from its second end reads 270.
    return angle_of(cross(from, to), dot(from, to));
}

std::optional<double> measure_by_kind_pair(const pair_move &move) {
    // With the negative side recorded, an offset of -5 reads as 5, and one of 2, across the line,
    // as -2. Two points have no side and ignore the sign.
    const double sign = sign_of_side(move.side());
    switch (move.folded_kinds()) {
    case kind_pair(GRX_POINT, GRX_POINT):
        return (move.first->position() - move.position()).length();
    case kind_pair(GRX_POINT, GRX_LINE):
        return sign * offset_from_line(move.first->position(), *move.second);
    case kind_pair(GRX_LINE, GRX_POINT):
        return sign * offset_from_line(move.position(), *move.first);
    case kind_pair(GRX_LINE, GRX_LINE):
        // Crossing lines have no single distance.
        if (lines_cross(move))
            return std::nullopt;
        return sign * offset_between_lines(move);
    default:
        return move.involves_curve() ? signed_value_with_curve(move) : std::nullopt;
    }
}

} // namespace sketch_solver
