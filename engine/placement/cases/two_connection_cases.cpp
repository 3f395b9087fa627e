#include "engine/placement/cases/two_connection_cases.h"

#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/curve_placement.h"
#include "engine/placement/cases/ellipse_placement.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/help_points.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The folded kinds of the moving geometry and of the two known ones.
constexpr int kind_triple(geometry_type_code moving, geometry_type_code first, geometry_type_code second) {
    return kind_pair(moving, first) * (GRX_AUXILIARY + 1) + second;
}

/// Negative for a body of unlike geometries, which no case places.
int kinds_of(const pair_move &first, const pair_move &second) {
    if (first.first->folded_kind() != second.first->folded_kind())
        return -1;
    return kind_triple(first.first->folded_kind(), first.second->folded_kind(), second.second->folded_kind());
}

// ---- A point from two points ----

/// The two choices that an orientation holds, as the bits of one less than it.
enum two_point_choice : int {
    /// Seen from the known points, the second distance lies clockwise of the first.
    RAYS_CLOCKWISE = 1,
    /// The middle of the body lies to the left of the way from the second known point to the first.
    BODY_ON_THE_LEFT = 2,
};

/// A distance as the circle on which a moving point must end.
struct circular_locus {
    explicit circular_locus(const pair_move &move)
        : point(move.first->position()), centre(move.position()), radius(std::abs(move.value)) {}

    vector2 ray_after(vector2 shift) const { return point + shift - centre; }
    double error_after(vector2 shift) const { return ray_after(shift).length() - radius; }
    bool reached_by(vector2 shift) const { return std::abs(error_after(shift)) <= linear_resolution(); }

    vector2 point;
    vector2 centre;
    double radius;
};

bool rays_run_clockwise(vector2 first, vector2 second) {
    return cross(unit_vector(first), unit_vector(second)) < -angular_resolution();
}

bool body_lies_left(const circular_locus &first, const circular_locus &second, vector2 shift) {
    return cross(0.5 * (first.point + second.point) + shift - first.centre, first.centre - second.centre) <
           0.0;
}

/// The loci touch within the resolution, but the foot of their chord can miss both by more than that.
placement_level settle_on_touching_loci(const circular_locus &first, const circular_locus &second,
                                        vector2 shift, transform &motion) {
    for (const circular_locus *locus : {&first, &second})
        if (!locus->reached_by(shift))
            shift -= locus->error_after(shift) * unit_vector(locus->ray_after(shift));
    if (!first.reached_by(shift) || !second.reached_by(shift))
        return LEVEL_NOT_PLACED;
    motion.translate(shift);
    return LEVEL_APPROXIMATE;
}

placement_level pair_point_from_two_points(const pair_move &first_move, const pair_move &second_move,
                                           int orientation, transform &motion) {
    const double resolution = linear_resolution();
    const circular_locus first(first_move);
    const circular_locus second(second_move);

    // Both loci for the second moving point.
    const vector2 body_offset = first.point - second.point;
    const vector2 between = first.centre - body_offset - second.centre;
    const double distance = between.length();
    const double sum = first.radius + second.radius;
    const double difference = first.radius - second.radius;

    if (distance < resolution) {
        if (std::abs(difference) > resolution)
            return LEVEL_NOT_PLACED;
        const vector2 inwards = second.centre - second.point;
        motion.translate(inwards - second.radius * unit_vector(inwards));
        return LEVEL_APPROXIMATE;
    }
    if (sum < distance - resolution || std::abs(difference) > distance + resolution)
        return LEVEL_NOT_PLACED;

    const double squared = distance * distance;
    const vector2 to_chord =
        second.centre + 0.5 * (1.0 - sum * difference / squared) * between - second.point;
    if (sum < distance + resolution || std::abs(difference) > distance - resolution)
        return settle_on_touching_loci(first, second, to_chord, motion);

    // Heron's formula, in factors that stay accurate for a flat triangle.
    const double product =
        (sum - distance) * (sum + distance) * (distance - difference) * (distance + difference);
    const vector2 half_chord = (std::sqrt(product) / (2.0 * squared)) * between.perpendicular();
    const vector2 candidate = to_chord + half_chord;

    const int choices = orientation - 1;
    bool is_wanted;
    if (std::abs(cross(first.centre - second.centre, body_offset)) < angular_resolution() &&
        body_offset.length() > resolution) {
        is_wanted = body_lies_left(first, second, candidate) == ((choices & BODY_ON_THE_LEFT) != 0);
    } else {
        // A negative distance has turned its ray round since the recording.
        const bool reversed = (first_move.value < 0.0) != (second_move.value < 0.0);
        const bool clockwise = ((choices & RAYS_CLOCKWISE) != 0) != reversed;
        is_wanted = rays_run_clockwise(first.ray_after(candidate), second.ray_after(candidate)) == clockwise;
    }
    motion.translate(is_wanted ? candidate : to_chord - half_chord);
    return LEVEL_EXACT;
}

/// The direction into which to turn the body, from its second point to its first, so that the loci meet.
vector2 direction_for_meeting_loci(const circular_locus &first, const circular_locus &second) {
    const vector2 known = first.centre - second.centre;
    const vector2 body = first.point - second.point;
    const double known_length = known.length();
    const double body_length = body.length();
    const double sum = first.radius + second.radius;
    const double difference = std::abs(first.radius - second.radius);

    // Lined up with the known points, the body brings the loci nearest together or farthest apart.
    const vector2 along = unit_vector(known);
    const double nearest = std::abs(known_length - body_length);
    const double farthest = known_length + body_length;
    if (known_length > sum ? nearest >= difference : farthest <= sum)
        return known_length > sum ? along : -along;
    if (known_length < linear_resolution())
        return along;

    // That would overshoot: aim at the middle of the distances at which they meet.
    const double aim = 0.5 * (std::max(nearest, difference) + std::min(farthest, sum));
    const double cosine = std::clamp((known.length_squared() + body.length_squared() - aim * aim) /
                                         (2.0 * known_length * body_length),
                                     -1.0, 1.0);
    const double sine = std::copysign(std::sqrt(1.0 - cosine * cosine), cross(body, along));
    return cosine * along + sine * along.perpendicular();
}

/// The body has a freedom to spare, so it turns only when no translation will do.
placement_level pair_point_from_two_points_turning(const pair_move &first, const pair_move &second,
                                                   int orientation, transform &motion) {
    if (const placement_level level = pair_point_from_two_points(first, second, orientation, motion))
        return level;
    const vector2 body = first.first->position() - second.first->position();
    if (body.length() <= zero_tolerance())
        return LEVEL_NOT_PLACED;

    transform turned;
    turn_onto(unit_vector(body), direction_for_meeting_loci(circular_locus(first), circular_locus(second)),
              {}, turned);
    const solve_geometry_copy first_copy = moved_copy(*first.first, turned);
    const solve_geometry_copy second_copy = moved_copy(*second.first, turned);
    const placement_level level = pair_point_from_two_points(
        first.with_first(first_copy), second.with_first(second_copy), orientation, turned);
    if (level)
        turned.compose(motion);
    return level;
}

// ---- A line from two points ----

placement_level pair_line_from_two_points(const pair_move &first, const pair_move &second,
                                          transform &motion) {
    // Where the second known point would have to lie for each distance to hold: two lines.
    const vector2 first_direction = first.first->line_direction();
    const vector2 second_direction = second.first->line_direction();
    const vector2 known = second.position();
    const vector2 on_first = first.first->line_point() +
                             first.signed_value() * first_direction.perpendicular() +
                             (known - first.position());
    const vector2 on_second =
        second.first->line_point() + second.signed_value() * second_direction.perpendicular();

    // Where both are one line as far as can be told, they would cross anywhere.
    const double sine = cross(second_direction, first_direction);
    const double gap = cross(second_direction, on_second - on_first);
    const bool are_one_line =
        std::abs(gap) < linear_resolution() && std::abs(sine) < derived_direction_error();
    if (std::abs(sine) > angular_resolution() && !are_one_line) {
        motion.translate(known - (on_first + (gap / sine) * first_direction));
        return LEVEL_EXACT;
    }
    if (std::abs(gap) >= linear_resolution())
        return LEVEL_NOT_PLACED;
    motion.translate(known - (on_first + dot(known - on_first, first_direction) * first_direction));
    return std::abs(gap) > zero_tolerance() ? LEVEL_APPROXIMATE : LEVEL_EXACT;
}

/// Takes `line` onto the line through `target_point` along `target_direction`: as a hinge where they cross.
void move_line_onto(const solve_geometry &line, vector2 target_point, vector2 target_direction,
                    transform &motion) {
    const vector2 anchor = line.line_point();
    const vector2 direction = line.line_direction();
    const double gap = cross(target_point - anchor, target_direction);
    const double sine = cross(direction, target_direction);
    if (std::abs(sine) > angular_resolution()) {
        const vector2 crossing = anchor + (gap / sine) * direction;
        if (is_usable_pivot(crossing)) {
            turn_onto(direction, target_direction, crossing, motion);
            return;
        }
    }
    turn_onto(direction, target_direction, anchor, motion);
    motion.translate(gap * target_direction.perpendicular());
}

placement_level pair_line_from_two_points_turning(const pair_move &first, const pair_move &second,
                                                  int orientation, transform &motion) {
    const solve_geometry &line = *first.first;
    const vector2 direction = line.line_direction();
    const vector2 second_direction = second.first->line_direction();
    // Two crossing lines of one body can meet any two distances without a turn.
    if (std::abs(cross(direction, second_direction)) > angular_resolution())
        return pair_line_from_two_points(first, second, motion);

    // Both distances as signed distances from the first line.
    const double first_offset = first.signed_value();
    const double second_offset =
        offset_from_line(second.first->line_point(), line) +
        (dot(direction, second_direction) < 0.0 ? -second.signed_value() : second.signed_value());
    const double rise = first_offset - second_offset;
    const vector2 between = first.position() - second.position();
    const double length = between.length();

    const double resolution = linear_resolution();
    if (length < resolution) {
        if (std::abs(rise) > resolution)
            return LEVEL_NOT_PLACED;
        return limited_to(place_case_line_point(first, motion), LEVEL_APPROXIMATE);
    }
    if (std::abs(rise) > length + resolution)
        return LEVEL_NOT_PLACED;

    // Where the way between the points is the rise, the run would be the root of a rounding error.
    const bool is_upright = std::abs(length - std::abs(rise)) <= zero_tolerance();
    const bool double_root = std::abs(rise) >= length - resolution;
    const double run = is_upright ? 0.0 : std::sqrt(std::max((length - rise) * (length + rise), 0.0));
    const vector2 along = between / length;
    const auto direction_for = [&](double signed_run) {
        return unit_vector(signed_run * along - rise * along.perpendicular());
    };
    vector2 target_direction = direction_for(orientation > SIDE_POSITIVE ? -run : run);
    // Within the resolution all between the two solutions will do, but over a long way only the one that is
    // drawn agrees with other lines.
    if (double_root)
        target_direction = std::ranges::max({direction_for(0.0), direction_for(run), direction_for(-run)}, {},
                                            [&](vector2 target) { return dot(target, direction); });
    const vector2 middle = 0.5 * (first.position() + second.position());
    move_line_onto(line, middle - 0.5 * (first_offset + second_offset) * target_direction.perpendicular(),
                   target_direction, motion);
    return double_root && !is_upright ? LEVEL_APPROXIMATE : LEVEL_EXACT;
}

// ---- A point from two lines: the inverse of what would bring the lines to the point ----

placement_level pair_point_from_two_lines(const pair_move &first, const pair_move &second,
                                          transform &motion) {
    transform of_lines;
    if (!pair_line_from_two_points(first.swapped(), second.swapped(), of_lines))
        return LEVEL_NOT_PLACED;
    motion.translate(-of_lines.translation);
    return LEVEL_EXACT;
}

placement_level pair_point_from_two_lines_turning(const pair_move &first, const pair_move &second,
                                                  int orientation, transform &motion) {
    transform of_lines;
    const placement_level level =
        pair_line_from_two_points_turning(first.swapped(), second.swapped(), orientation, of_lines);
    if (level)
        of_lines.inverse()->compose(motion);
    return level;
}

// ---- A point from a point and a line ----

placement_level pair_point_from_point_and_line(const pair_move &to_point, const pair_move &to_line,
                                               int orientation, transform &motion) {
    const circular_locus circle(to_point);
    const vector2 direction = to_line.direction();
    // How far to the right of the known point the moving one must end.
    const vector2 body_offset = circle.point - to_line.first->position();
    const double across =
        to_line.signed_value() - offset_from_line(circle.centre - body_offset, *to_line.second);

    const double slack = circle.radius - std::abs(across);
    if (slack < -linear_resolution())
        return LEVEL_NOT_PLACED;
    // The foot of the centre on a line that touches the circle is as exact as both.
    const bool touches = std::abs(slack) <= zero_tolerance();
    const bool double_root = slack <= linear_resolution();
    const double along = double_root ? 0.0 : std::sqrt(slack * (circle.radius + std::abs(across)));
    // A negative distance has turned its ray round since the recording.
    const bool behind = (orientation > SIDE_POSITIVE) != (to_point.value < 0.0);
    motion.translate(circle.centre + (behind ? -along : along) * direction +
                     across * direction.perpendicular() - circle.point);
    return double_root && !touches ? LEVEL_APPROXIMATE : LEVEL_EXACT;
}

// ---- Recording ----

/// From the known position to the moving one; for concentric circles as their help points tell it.
vector2 present_ray(const pair_move &move) {
    const vector2 ray = move.first->position() - move.position();
    if (ray.length() < linear_resolution() &&
        (is_circular_kind(*move.first) || is_circular_kind(*move.second)))
        return help_point_of(*move.second, move.value_object) - help_point_of(*move.first, move.value_object);
    return ray;
}

int side_pair_point_two_points(const pair_move &first, const pair_move &second) {
    return 1 + (rays_run_clockwise(present_ray(first), present_ray(second)) ? RAYS_CLOCKWISE : 0) +
           (body_lies_left(circular_locus(first), circular_locus(second), {}) ? BODY_ON_THE_LEFT : 0);
}

int side_pair_point_point_line(const pair_move &to_point, const pair_move &to_line) {
    return side_of(dot(present_ray(to_point), to_line.direction()));
}

int side_pair_line_two_points(const pair_move &first, const pair_move &second) {
    return side_of(dot(first.position() - second.position(), first.first->line_direction()));
}

// ---- With a curve ----

placement_level place_pair_with_curve(const pair_move &other, const pair_move &to_curve, int orientation,
                                      transform &motion, bool translate_only) {
    switch (kinds_of(other, to_curve)) {
    case kind_triple(GRX_POINT, GRX_POINT, GRX_ELLIPSE):
        return to_curve.second->kind == GRX_ELLIPSE
                   ? place_point_by_point_and_ellipse(other, to_curve, orientation, motion)
                   : place_point_by_point_and_curve(other, to_curve, motion);
    case kind_triple(GRX_POINT, GRX_LINE, GRX_ELLIPSE):
        return place_point_by_line_and_curve(other, to_curve, motion);
    case kind_triple(GRX_POINT, GRX_ELLIPSE, GRX_ELLIPSE):
        return place_point_by_two_curves(other, to_curve, motion);
    case kind_triple(GRX_LINE, GRX_POINT, GRX_ELLIPSE):
        return translate_only ? LEVEL_NOT_PLACED
                              : place_line_by_point_and_curve(other, to_curve, orientation, motion);
    case kind_triple(GRX_LINE, GRX_ELLIPSE, GRX_ELLIPSE):
        return translate_only ? LEVEL_NOT_PLACED : place_line_by_two_curves(other, to_curve, motion);
    default:
        return LEVEL_NOT_PLACED;
    }
}

/// Most of these cases need no side: the parameters at which the dimensions act choose the solution.
int side_pair_with_curve(const pair_move &other, const pair_move &to_curve, bool translate_only) {
    switch (kinds_of(other, to_curve)) {
    case kind_triple(GRX_POINT, GRX_POINT, GRX_ELLIPSE):
        return to_curve.second->kind == GRX_ELLIPSE ? ellipse_window_code(other, to_curve) : NO_ORIENTATION;
    case kind_triple(GRX_POINT, GRX_LINE, GRX_ELLIPSE):
        return NO_ORIENTATION;
    case kind_triple(GRX_POINT, GRX_ELLIPSE, GRX_ELLIPSE):
        return same_point_on_curve(other, to_curve) ? NOT_RECORDABLE : NO_ORIENTATION;
    case kind_triple(GRX_LINE, GRX_POINT, GRX_ELLIPSE):
        return translate_only ? NOT_RECORDABLE : curve_direction_code(other, to_curve);
    case kind_triple(GRX_LINE, GRX_ELLIPSE, GRX_ELLIPSE):
        return translate_only ? NOT_RECORDABLE : NO_ORIENTATION;
    default:
        return NOT_RECORDABLE;
    }
}

} // namespace

placement_level place_pair_case(const pair_move &first, const pair_move &second, int orientation,
                                transform &motion, bool translate_only) {
    switch (kinds_of(first, second)) {
    case kind_triple(GRX_POINT, GRX_POINT, GRX_POINT):
        return translate_only ? pair_point_from_two_points(first, second, orientation, motion)
                              : pair_point_from_two_points_turning(first, second, orientation, motion);
    case kind_triple(GRX_POINT, GRX_POINT, GRX_LINE):
        return pair_point_from_point_and_line(first, second, orientation, motion);
    case kind_triple(GRX_POINT, GRX_LINE, GRX_POINT):
        return pair_point_from_point_and_line(second, first, orientation, motion);
    case kind_triple(GRX_POINT, GRX_LINE, GRX_LINE):
        return translate_only ? pair_point_from_two_lines(first, second, motion)
                              : pair_point_from_two_lines_turning(first, second, orientation, motion);
    case kind_triple(GRX_LINE, GRX_POINT, GRX_POINT):
        return translate_only ? pair_line_from_two_points(first, second, motion)
                              : pair_line_from_two_points_turning(first, second, orientation, motion);
    default:
        return second.second->is_ellipse_like()
                   ? place_pair_with_curve(first, second, orientation, motion, translate_only)
                   : place_pair_with_curve(second, first, orientation, motion, translate_only);
    }
}

int side_case_two_distances(const pair_move &first, const pair_move &second,
                            const recording_request &request) {
    switch (kinds_of(first, second)) {
    case kind_triple(GRX_POINT, GRX_POINT, GRX_POINT):
        return side_pair_point_two_points(first, second);
    case kind_triple(GRX_POINT, GRX_POINT, GRX_LINE):
        return side_pair_point_point_line(first, second);
    case kind_triple(GRX_POINT, GRX_LINE, GRX_POINT):
        return side_pair_point_point_line(second, first);
    case kind_triple(GRX_POINT, GRX_LINE, GRX_LINE):
        return request.translate_only ? NO_ORIENTATION
                                      : side_pair_line_two_points(first.swapped(), second.swapped());
    case kind_triple(GRX_LINE, GRX_POINT, GRX_POINT):
        return request.translate_only ? NO_ORIENTATION : side_pair_line_two_points(first, second);
    default:
        if (first.involves_curve() || second.involves_curve())
            request.note_curve();
        return second.second->is_ellipse_like() ? side_pair_with_curve(first, second, request.translate_only)
                                                : side_pair_with_curve(second, first, request.translate_only);
    }
}

} // namespace sketch_solver
