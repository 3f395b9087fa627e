/*
 * Brings a geometry onto the mirror image of its partner, or an axis between two partners, by a
 * turn followed by a translation. The order matters for lines and axes, since their shift is
 * measured square to the direction they have after the turn. The geometry passed in is taken to
 * stand where `motion` has already left it, so the turn goes into a transform of its own, the
 * shift is measured from a copy moved by that turn, and the step is composed onto `motion`. Curves
 * are then sampled against their image, because a move cannot change their shape.
 */
#include "engine/placement/cases/mirror_moves.h"

#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/pair_measures.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/move_to_transforms.h"

namespace sketch_solver {

namespace {

// The translation runs from the foot of `point` on the line to `point`, so it is square to the
// line, slides nothing along it and is zero when the point already lies on it.
void shift_line_through(const solve_geometry &line, vector2 point, transform &motion) {
    motion.translate(point - project_point_on_line(point, line));
}

void mirror_position_move(const solve_geometry &moving, const solve_geometry &partner,
                          const solve_geometry &axis, transform &motion) {
    // With the x axis as `axis`, a partner at (2, 3) has its image at (2, -3), and a geometry at
    // (1, 1) is translated by (1, -4).
    motion.translate(mirror_point_in_line(partner.position(), axis) - moving.position());
}

void mirror_line_move(const solve_geometry &line, const solve_geometry &partner, const solve_geometry &axis,
                      int side, transform &motion) {
    // A separate transform is needed because `motion` may hold earlier moves, which would act on
    // the copy below a second time.
    transform turn;
    mirror_move(line, partner, axis, side, turn);
    turn.compose(motion);
    // The image of one point of the partner is enough, as the turn has already given the line the
    // direction of the image line.
    shift_line_through(moved_copy(line, turn), mirror_point_in_line(partner.position(), axis), motion);
}

/// For an ellipse or any other geometry with a position and a direction. The turn leaves the position where
/// it is.
void mirror_ellipse_move(const solve_geometry &moving, const solve_geometry &partner,
                         const solve_geometry &axis, int side, transform &motion) {
    // The turn pivots on the position of `moving`, so the translation after it may still be
    // measured from the unturned geometry.
    mirror_move(moving, partner, axis, side, motion);
    mirror_position_move(moving, partner, axis, motion);
}

/// A sample of whether two curves are mirror images, parameter by parameter.
bool mirrors_at_four_parameters(const solve_geometry &curve, const solve_geometry &partner,
                                const solve_geometry &axis) {
    // Three intervals give four samples, at 0, 1/3, 2/3 and 1 of the range, both ends included.
    constexpr int intervals = 3;
    // The range of `curve` serves for both curves. A partner with the same shape but another
    // parametrisation therefore does not pass.
    const parameter_range range = curve.parameter_limits();
    for (int index = 0; index <= intervals; ++index) {
        const double parameter = std::lerp(range.lower, range.upper, static_cast<double>(index) / intervals);
        const vector2 image = mirror_point_in_line(curve.evaluate(parameter).point, axis);
        if ((image - partner.evaluate(parameter).point).length() > linear_resolution())
            return false;
    }
    return true;
}

/// Turns the axis by at most a quarter turn.
void turn_axis_to(const solve_geometry &axis, vector2 target, vector2 pivot, transform &motion) {
    const vector2 direction = axis.direction();
    // An axis is the same line in either sense, so a target more than a quarter turn away is
    // reversed first. For the direction (1, 0) and the target (-0.8, 0.6) the dot product is -0.8,
    // and the axis turns to (0.8, -0.6).
    turn_onto(direction, dot(direction, target) < 0.0 ? -target : target, pivot, motion);
}

// The axis of two points is square to the line joining them. This sets the direction alone and
// leaves the midpoint to `shift_axis_between_points`.
void turn_axis_between_points(const solve_geometry &axis, const solve_geometry &first,
                              const solve_geometry &second, transform &motion) {
    const vector2 between = first.position() - second.position();
    if (between.length() > linear_resolution()) // two that are one have any line through them for an axis
        turn_axis_to(axis, unit_vector(between).perpendicular(), axis.position(), motion);
}

void turn_axis_between_lines(const solve_geometry &axis, const solve_geometry &first,
                             const solve_geometry &second, int side, transform &motion) {
    // Both bisectors pass through the crossing of the two lines, so an axis that already goes
    // through it stays there during the turn.
    std::optional<vector2> pivot = line_intersection(first, second);
    // Parallel lines have no crossing of their own. The axis then turns about its crossing with
    // the first of them, if there is one.
    if (!pivot)
        pivot = line_intersection(axis, first);
    // Without a usable pivot the axis turns about its own position. The choice affects where the
    // axis ends up, not its direction.
    turn_axis_to(axis, mirror_axis_direction(first.direction(), second.direction(), side),
                 pivot && is_usable_pivot(*pivot) ? *pivot : axis.position(), motion);
}

void shift_axis_between_points(const solve_geometry &axis, const solve_geometry &first,
                               const solve_geometry &second, transform &motion) {
    // The points (0, 0) and (4, 2) send the axis through (2, 1). They become images only if the
    // axis is also square to their connection, hence the turn before this.
    shift_line_through(axis, 0.5 * (first.position() + second.position()), motion);
}

void shift_axis_between_lines(const solve_geometry &axis, const solve_geometry &first,
                              const solve_geometry &second, transform &motion) {
    // Lines across the axis that do not meet are one, and their own image in any of their normals.
    if (const auto point = point_on_bisector(first, second, axis.line_direction(), axis.line_point()))
        shift_line_through(axis, *point, motion);
}

} // namespace

// Expects directions of equal length, for which sum and difference are perpendicular and both
// branches give the same line.
vector2 mirror_axis_direction(vector2 first, vector2 second, int side) {
    // Reversing one direction exchanges the two bisectors. For two equal directions the positive
    // side gives an axis along them and the negative side one across them.
    if (side == SIDE_NEGATIVE)
        second = -second;
    // Of the sum and the difference, the longer one has the better direction.
    return dot(first, second) > 0.0 ? unit_vector(first + second)
                                    : unit_vector(first - second).perpendicular();
}

void mirror_move(const solve_geometry &moving, const solve_geometry &partner, const solve_geometry &axis,
                 int side, transform &motion) {
    const vector2 mirrored = mirror_in_line(partner.direction(), axis);
    turn_onto(moving.direction(), side == SIDE_NEGATIVE ? -mirrored : mirrored, moving.position(), motion);
}

void move_to_mirror_image(const solve_geometry &moving, const solve_geometry &partner,
                          const solve_geometry &axis, int side, transform &motion) {
    // Kinds without a case leave `motion` as it is. Within a case, translations and radii follow
    // the turn.
    switch (moving.kind) {
    case GRX_POINT:
    case GRX_CIRCLE_IN_SET:
    case GRX_CIRCULAR_PATTERN:
        mirror_position_move(moving, partner, axis, motion);
        break;
    case GRX_LINE:
        mirror_line_move(moving, partner, axis, side, motion);
        break;
    case GRX_LINEAR_PATTERN:
        mirror_move(moving, partner, axis, side, motion);
        break;
    case GRX_CIRCLE:
        mirror_position_move(moving, partner, axis, motion);
        move_to_equal_radius(moving, partner, motion);
        break;
    case GRX_ELLIPSE:
        mirror_ellipse_move(moving, partner, axis, side, motion);
        move_to_equal_major_radius(moving, partner, motion);
        move_to_equal_minor_radius(moving, partner, motion);
        break;
    default:
        break;
    }
}

void move_to_mirror_position(const solve_geometry &moving, const solve_geometry &partner,
                             const solve_geometry &axis, transform &motion) {
    // A line is shifted square to itself only, so it lands on the image line just when its
    // direction is already right.
    if (moving.kind == GRX_LINE)
        shift_line_through(moving, mirror_point_in_line(partner.position(), axis), motion);
    else if (moving.is_point_or_circle() || moving.kind == GRX_ELLIPSE)
        mirror_position_move(moving, partner, axis, motion);
}

placement_level mirror_place_position(const pair_move &spoke, transform &motion) {
    mirror_position_move(*spoke.first, *spoke.second, *spoke.extra, motion);
    return LEVEL_EXACT;
}

placement_level mirror_place_line(const pair_move &spoke, transform &motion) {
    mirror_line_move(*spoke.first, *spoke.second, *spoke.extra, spoke.side(), motion);
    return LEVEL_EXACT;
}

placement_level mirror_place_ellipse(const pair_move &spoke, transform &motion) {
    mirror_ellipse_move(*spoke.first, *spoke.second, *spoke.extra, spoke.side(), motion);
    return LEVEL_EXACT;
}

placement_level mirror_place_curve(const pair_move &spoke, transform &motion) {
    // Kept apart from `motion` because the comparison needs the curve as moved by this step alone.
    transform step;
    // The side of the spoke is not consulted. The samples compare equal parameters, so the curve
    // has to take the mirrored direction itself and not its reverse.
    mirror_ellipse_move(*spoke.first, *spoke.second, *spoke.extra, SIDE_POSITIVE, step);
    step.compose(motion);
    return mirrors_at_four_parameters(moved_copy(*spoke.first, step), *spoke.second, *spoke.extra)
               ? LEVEL_EXACT
               : LEVEL_NOT_PLACED;
}

void side_case_mirror_direction(const pair_move &spoke) {
    // The sign of the dot product tells whether the geometry now points along or against the
    // mirrored direction, and `mirror_move` needs that choice to reproduce the present sense.
    spoke.value_object->offset_side =
        side_of(dot(mirror_in_line(spoke.axis_direction(), *spoke.extra), spoke.first->direction()));
}

void turn_axis_between(const solve_geometry &axis, const solve_geometry &first, const solve_geometry &second,
                       int side, transform &motion) {
    // The kind of `first` decides for both, so the partners are expected to be of the same sort.
    // Other kinds leave `motion` unchanged.
    if (first.kind == GRX_LINE)
        turn_axis_between_lines(axis, first, second, side, motion);
    else if (first.is_point_or_circle() || first.is_ellipse_like())
        turn_axis_between_points(axis, first, second, motion);
}

// Measures from `axis` as given, so a caller that also turns the axis has to pass it in its turned
// state.
void shift_axis_between(const solve_geometry &axis, const solve_geometry &first, const solve_geometry &second,
                        transform &motion) {
    if (first.kind == GRX_LINE)
        shift_axis_between_lines(axis, first, second, motion);
    else if (first.is_point_or_circle() || first.is_ellipse_like())
        shift_axis_between_points(axis, first, second, motion);
}

placement_level axis_place_position(const pair_move &spoke, transform &motion) {
    transform turn;
    turn_axis_between_points(*spoke.first, *spoke.second, *spoke.extra, turn);
    turn.compose(motion);
    // The shift is square to the axis, so it must be taken from the turned copy. Measured from the
    // old direction it could miss the midpoint.
    shift_axis_between_points(moved_copy(*spoke.first, turn), *spoke.second, *spoke.extra, motion);
    return LEVEL_EXACT;
}

placement_level axis_place_line(const pair_move &spoke, transform &motion) {
    transform turn;
    turn_axis_between_lines(*spoke.first, *spoke.second, *spoke.extra, spoke.side(), turn);
    turn.compose(motion);
    // The point on the bisector is sought with the direction of the axis, which is right only
    // after the turn.
    shift_axis_between_lines(moved_copy(*spoke.first, turn), *spoke.second, *spoke.extra, motion);
    return LEVEL_EXACT;
}

placement_level axis_place_direction(const pair_move &spoke, transform &motion) {
    const vector2 target =
        mirror_axis_direction(spoke.second->direction(), spoke.extra->direction(), spoke.side());
    // Pivoting on the position of the axis and adding no shift makes the directions mirror images,
    // whatever the positions of the lines.
    turn_axis_to(*spoke.first, target, spoke.first->position(), motion);
    return LEVEL_EXACT;
}

placement_level axis_place_curve(const pair_move &spoke, transform &motion) {
    transform step;
    turn_axis_between_lines(*spoke.first, *spoke.second, *spoke.extra, spoke.side(), step);
    // The copy is made before the call adds the shift to `step`, so it shows the axis after the
    // turn alone. Directions settle the turn and the midpoint of the positions settles the shift.
    shift_axis_between_points(moved_copy(*spoke.first, step), *spoke.second, *spoke.extra, step);
    step.compose(motion);
    // Here the curves stay and the axis moves, so the moved copy goes in as the axis, not as the
    // curve as in `mirror_place_curve`.
    return mirrors_at_four_parameters(*spoke.second, *spoke.extra, moved_copy(*spoke.first, step))
               ? LEVEL_EXACT
               : LEVEL_NOT_PLACED;
}

} // namespace sketch_solver
