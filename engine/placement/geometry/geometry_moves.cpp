/*
 * Moves and resizes single geometries in three ways: by small irregular nudges, by given
 * increments along a shape's freedoms, and by computed motions that bring one shape into a
 * relation with another. The `make_*` functions let a `move_to_*` operation work out a transform
 * and then apply it. `move_set_to_identical` only composes a transform, for the caller to use, and
 * checks whether a second pair of shapes fits too. Its helpers turn about a place that must stay
 * put and translate afterwards, so the order of the two steps matters.
 */
#include "engine/placement/geometry/geometry_moves.h"

#include "engine/base/angles.h"
#include "engine/base/evaluation_mode.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/move_to_transforms.h"
#include "engine/placement/sides/side_codes.h"

#include <cassert>
#include <cmath>

namespace sketch_solver {

namespace {

// The proportions of a nudge. They only have to be unrelated to each other and to anything a user draws.
constexpr double nudge_radians = 1.0 / 21959.04834;
constexpr double nudge_turn_share = 1.192837465;
constexpr double nudge_x_share = 1.23456789;
constexpr double nudge_y_share = 1.87654321;
constexpr double nudge_radius_share = 1.92837465;
constexpr double nudge_minor_radius_share = 1.564378219;
constexpr double nudge_period_share = 0.42379533;

/// Lets one of the `move_to_*` operations compute a motion, and applies it.
template <class Move, class... Arguments>
void apply_move(Move move, solve_geometry &shape, const Arguments &...arguments) {
    transform motion;
    move(shape, arguments..., motion);
    apply_current_transform(motion, shape);
}

void change_ellipse_radii(solve_geometry &ellipse, double major_change, double minor_change) {
    ellipse.set_ellipse_major_radius(ellipse.ellipse_major_radius() + major_change);
    ellipse.set_ellipse_minor_radius(ellipse.ellipse_minor_radius() + minor_change);
}

/// A geometry and where it is to go.
struct shape_pair {
    const solve_geometry &from;
    const solve_geometry &to;
};

// Compares positions only; directions and sizes play no part.
bool arrives(const transform &motion, shape_pair places) {
    return (motion.apply_to_point(places.from.position()) - places.to.position()).length() <
           linear_resolution();
}

bool fit_point_and_other(transform &motion, shape_pair point, shape_pair other, bool rotate) {
    const vector2 start = point.from.position();
    const vector2 end = point.to.position();
    const bool other_is_point = other.from.is_point_or_circle();
    // The turn goes about `start`, which therefore stays where it is, so the plain shift by `end -
    // start` below still brings the first point exactly onto its target.
    if (rotate && other_is_point)
        turn_onto(other.from.position() - start, other.to.position() - end, start, motion);
    else if (rotate)
        turn_onto(other.from.direction(), other.to.direction(), start, motion);
    motion.translate(end - start);

    if (other_is_point)
        return arrives(motion, other);
    return distance_to_geometry(motion.apply_to_point(other.from.position()), other.to) < linear_resolution();
}

/// Turns about `pivot`, if at all, and then shifts straight across onto the target line.
void fit_line(transform &motion, shape_pair line, vector2 pivot, bool rotate) {
    if (rotate)
        turn_onto(line.from.line_direction(), line.to.line_direction(), pivot, motion);
    const vector2 place = motion.apply_to_point(line.from.line_point());
    // The shift is measured from where the turn has left the line, so the turn has to come first.
    // Projection makes it perpendicular to the target line.
    motion.translate(project_point_on_line(place, line.to) - place);
}

// The line fixes the turn and the shift across; the point fixes only the shift along the line. If
// the target line is horizontal and 2 higher, a point going from (0, 3) to (4, 5) gets the shifts
// (0, 2) and (4, 0) and arrives. Were its target (4, 6), the same move would be composed and the
// answer would be false.
bool fit_line_and_point(transform &motion, shape_pair line, shape_pair point, bool rotate) {
    const vector2 start = point.from.position();
    const vector2 along = line.to.line_direction();
    fit_line(motion, line, start, rotate);
    // The turn went about `start` and the shift so far ran across the line, so the whole distance
    // along the line is still to be covered.
    motion.translate(dot(point.to.position() - start, along) * along);
    return arrives(motion, point);
}

bool fit_two_lines(transform &motion, shape_pair line, shape_pair other, bool rotate) {
    const auto corner = line_intersection(line.from, other.from);
    const auto target_corner = line_intersection(line.to, other.to);
    // Lines that are parallel as far as can be told would cross anywhere.
    if (corner && target_corner && !are_parallel(line.from, other.from, derived_direction_error())) {
        // Turned about its corner, the pair keeps that corner in place, and the shift from corner
        // to corner stays exact.
        if (rotate)
            turn_onto(line.from.line_direction(), line.to.line_direction(), *corner, motion);
        motion.translate(*target_corner - *corner);
    } else {
        // Turning about the place where the line crosses its target already lays it on the target,
        // which keeps the remaining shift small. Lines without such a crossing turn about their
        // own line point.
        fit_line(motion, line, line_intersection(line.from, line.to).value_or(line.from.line_point()),
                 rotate);
    }

    // The first line fits by construction, so only the second is checked: its direction, in either
    // sense, and then the distance of its moved line point from the target.
    const vector2 direction = motion.rotate_direction(other.from.line_direction());
    const vector2 place = motion.apply_to_point(other.from.line_point());
    return std::abs(cross(direction, other.to.line_direction())) < angular_resolution() &&
           std::abs(cross(place - other.to.line_point(), direction)) < linear_resolution();
}

bool fit_curve(transform &motion, shape_pair curve, bool rotate) {
    if (rotate)
        move_to_parallel(curve.from, curve.to, SAME_LEFT, motion);
    move_to_position(curve.from, curve.to, motion);
    // A rigid move cannot change a direction when turning is not allowed, nor the radii of an
    // ellipse at all, so these must agree beforehand.
    return (rotate || are_parallel(curve.from, curve.to)) &&
           (curve.from.kind != GRX_ELLIPSE || same_size(curve.from, curve.to));
}

/// A set has no shape of its own to compare, only its transform. Its scale is not matched.
bool fit_set(transform &motion, shape_pair set, bool rotate) {
    const transform start = set.from.current_transform();
    const transform end = set.to.current_transform();
    const double angle = normalise_angle(end.angle() - start.angle());
    if (!rotate && std::abs(angle) > angular_resolution())
        return false;
    motion.rotate_by_angle(angle);
    // The turn goes about the origin and carries the set's own place with it. A set at (1, 0) that
    // turns by a quarter to (0, 1) and belongs at (3, 1) still needs the shift (3, 0).
    motion.translate(end.translation - motion.apply_to_point(start.translation));
    return true;
}

} // namespace

nudge_amounts nudge_transform(double step, double factor, bool rotate, bool translate) {
    const bool goes_across = step > 1.0;
    // Both halves of the step range give a growth from 1 to 2. Steps 0.5 and 1.5 share the growth
    // 1.5 and so the length of the shift, but the second shift is at right angles to the first.
    const double growth = goes_across ? step : step + 1.0;
    const double length = nudge_length() * factor;

    nudge_amounts nudge;
    if (rotate)
        nudge.motion.rotate_by_angle(nudge_radians * growth * nudge_turn_share * factor);
    if (translate) {
        // As the growth rises, the x part gets longer and the y part shorter, so different steps
        // change the direction of the shift and not just its length.
        const vector2 shift = length * vector2{growth * nudge_x_share, (3.0 - growth) * nudge_y_share};
        nudge.motion.translate(goes_across ? shift.perpendicular() : shift);
    }
    nudge.radius = length * growth * nudge_radius_share;
    nudge.minor_radius = length * growth * nudge_minor_radius_share;
    nudge.turns = nudge_radians / full_turn * growth * nudge_period_share;
    return nudge;
}

void nudge_geometry(solve_geometry &shape, double step, double factor) {
    const nudge_amounts nudge = nudge_transform(step, factor);
    // Turned about the origin, a small drawing far from it would be scattered beyond recognition.
    transform motion = nudge.motion;
    // Read from right to left: the centre goes to the origin, the nudge is applied, and the centre
    // goes back. When the box does not pass the test, the nudge turns about the origin after all.
    if (const bounding_box &drawn = current_mode_record().box; drawn.count_above_one())
        motion = transform().set_translation(drawn.centre()) * motion *
                 transform().set_translation(-drawn.centre());
    apply_current_transform(motion, shape);
    switch (shape.kind) {
    case GRX_CIRCLE:
        shape.set_circle_radius(shape.circle_radius() + nudge.radius);
        break;
    case GRX_ELLIPSE:
        change_ellipse_radii(shape, nudge.radius, nudge.minor_radius);
        break;
    case GRX_LINEAR_PATTERN:
        shape.set_pattern_value(shape.pattern_value() + nudge.radius);
        break;
    case GRX_CIRCULAR_PATTERN:
        // The value of a circular pattern is an angle, so its change is built from radians and not
        // from the nudge length used for the other sizes.
        shape.set_pattern_value(shape.pattern_value() +
                                nudge_radians * (step + 1.0) * factor * nudge_radius_share);
        break;
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        shape.set_offset_distance(shape.offset_distance() + nudge.radius);
        break;
    default:
        break;
    }
}

// The meaning of an increment depends on its place and on the kind. Shifts come first for points,
// circles, curves, sets and circular patterns, followed by turns and sizes. Angles arrive as arc
// lengths, so that the increments of one call can be of similar magnitude.
void shift_freedom(solve_geometry &shape, vector2 &pivot, double length_scale,
                   std::span<const double> increments) {
    const std::size_t count = increments.size();
    // Increments that were not given read as 0, so a short span leaves the remaining freedoms
    // alone.
    const auto increment = [&](std::size_t index) { return index < count ? increments[index] : 0.0; };
    const auto turn = [&](double arc) {
        // An arc of 2 with a length scale of 4 turns the shape by half a radian.
        const double angle = arc / length_scale;
        shape.rotate_current_about(pivot, std::sin(angle), std::cos(angle));
    };
    const vector2 shift{increment(0), increment(1)};

    switch (shape.kind) {
    case GRX_POINT:
    case GRX_CIRCLE_IN_SET:
        shape.translate_current(shift);
        break;
    case GRX_LINE:
        // A shift along itself would leave a line unchanged, so its first freedom is the shift
        // across and its second the turn.
        shape.translate_current(-increment(0) * shape.line_direction().perpendicular());
        turn(-increment(1));
        break;
    case GRX_CIRCLE:
        shape.translate_current(shift);
        if (count > 2)
            shape.set_circle_radius(shape.circle_radius() + increment(2));
        break;
    case GRX_ELLIPSE:
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SCALABLE_SET:
    case GRX_SET:
        // Turning and scaling use the pivot where it is now, so they must come before the shift
        // that moves shape and pivot together. With the pivot carried along, the next call turns
        // about the same place relative to the shape.
        if (count > 2)
            turn(increment(2));
        if (count > 3 && shape.kind == GRX_ELLIPSE)
            change_ellipse_radii(shape, increment(3), increment(4));
        // An increment of a tenth of the length scale enlarges the set by the factor 1.1.
        if (count > 3 && shape.kind == GRX_SCALABLE_SET)
            shape.scale_current_about(pivot, 1.0 + increment(3) / length_scale);
        shape.translate_current(shift);
        pivot += shift;
        break;
    case GRX_LINEAR_PATTERN:
        turn(-increment(1));
        // The first increment is the change in length, and it takes effect only when both
        // increments are given; the turn above uses the second.
        if (count == 2)
            shape.set_pattern_value(shape.pattern_value() + increment(0));
        break;
    case GRX_CIRCULAR_PATTERN:
        shape.translate_current(shift);
        // This pattern value is an angle, so the increment is divided by the length scale, as it
        // is for a turn.
        if (count == 3)
            shape.set_pattern_value(shape.pattern_value() + increment(2) / length_scale);
        break;
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        // Only the distance is changed here, and it takes the last increment, whatever number of
        // them precedes it.
        if (count > 0)
            shape.set_offset_distance(shape.offset_distance() + increments.back());
        break;
    default:
        break;
    }
}

void make_parallel(solve_geometry &shape, const solve_geometry &target, int side_code) {
    apply_move(move_to_parallel, shape, target, side_code);
}

void make_parallel_nearest(solve_geometry &shape, const solve_geometry &target) {
    apply_move(move_to_parallel_nearest, shape, target);
}

void make_perpendicular(solve_geometry &shape, const solve_geometry &target, int side_code,
                        bool shape_is_first) {
    apply_move(move_to_perpendicular, shape, target, side_code, shape_is_first);
}

void make_perpendicular_nearest(solve_geometry &shape, const solve_geometry &target) {
    apply_move(move_to_perpendicular_nearest, shape, target);
}

void make_identical(solve_geometry &shape, const solve_geometry &target, int side_code) {
    apply_move(move_to_identical, shape, target, side_code);
}

void make_identical_nearest(solve_geometry &shape, const solve_geometry &target) {
    apply_move(move_to_identical_nearest, shape, target);
}

void make_same_position(solve_geometry &shape, const solve_geometry &target) {
    apply_move(move_to_position, shape, target);
}

void make_equal_radius(solve_geometry &shape, const solve_geometry &target) {
    apply_move(move_to_equal_radius, shape, target);
}

void make_equal_major_radius(solve_geometry &shape, const solve_geometry &target) {
    apply_move(move_to_equal_major_radius, shape, target);
}

void make_equal_minor_radius(solve_geometry &shape, const solve_geometry &target) {
    apply_move(move_to_equal_minor_radius, shape, target);
}

void make_mirror_image(solve_geometry &shape, const solve_geometry &original, const solve_geometry &axis,
                       int side_code) {
    apply_move(move_to_mirror_image, shape, original, axis, side_code);
}

void reflect_in_line(solve_geometry &shape, const solve_geometry &axis) {
    // The motion is complete before it is applied, so the shape can be its own original.
    make_mirror_image(shape, shape, axis, SIDE_POSITIVE);
}

bool move_set_to_identical(transform &motion, const solve_geometry &from, const solve_geometry &to,
                           const solve_geometry *second_from, const solve_geometry *second_to, bool rotate) {
    assert((second_from == nullptr) == (second_to == nullptr));
    // The helpers measure shifts from the original positions, such as `end - start`. With a motion
    // already present those shifts would be added to it, and the shape would miss its target.
    assert(motion.is_full_identity());
    const shape_pair first{from, to};
    switch (from.kind) {
    case GRX_POINT:
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        if (second_from)
            return fit_point_and_other(motion, first, {*second_from, *second_to}, rotate);
        // A single point pair says nothing about a turn, so the move is a pure translation even
        // when `rotate` is set.
        motion.translate(to.position() - from.position());
        return true;
    case GRX_LINE:
        if (second_from && second_from->kind == GRX_LINE)
            return fit_two_lines(motion, first, {*second_from, *second_to}, rotate);
        // A second shape other than a line takes part through its position alone.
        if (second_from)
            return fit_line_and_point(motion, first, {*second_from, *second_to}, rotate);
        // One line pair leaves the place along the line open. Turning about the line's own point
        // and shifting straight across adds no travel along the target.
        fit_line(motion, first, from.line_point(), rotate);
        return true;
    case GRX_ELLIPSE:
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        // Direction and position of one curve settle the whole rigid move, so the second pair is
        // not consulted for curves, nor for the sets below.
        return fit_curve(motion, first, rotate);
    case GRX_SCALABLE_SET:
    case GRX_SET:
        return fit_set(motion, first, rotate);
    default:
        return true;
    }
}

} // namespace sketch_solver
