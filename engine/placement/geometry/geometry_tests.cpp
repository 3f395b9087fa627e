/*
 * Answers yes-or-no questions about how geometries lie to one another: parallel, identical,
 * incident, symmetric, equally far apart, or repeated by a pattern. Each test picks its measure by
 * the kind of the first shape, and the larger tests are built from the small ones for position,
 * direction and size. Curves without simple parameters are compared by sampled points. The tests
 * change no shape, and kinds for which a relation has no measure mostly get a plain false. The
 * mirror helpers and the line crossing also serve code that computes moves.
 */
#include "engine/placement/geometry/geometry_tests.h"

#include "engine/base/evaluation_mode.h"
#include "engine/nodes/shapes/pattern_geometry.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// How far the mirror image of `point` is from `image`. Moving the axis by some length moves the image by
/// twice that, so this is compared with twice the tolerance.
double mirror_gap(vector2 point, vector2 image, const solve_geometry &axis) {
    return (mirror_point_in_line(point, axis) - image).length();
}

bool control_points_symmetric(const solve_geometry &first, const solve_geometry &second,
                              const solve_geometry &axis, double tolerance) {
    // The count comes from the first shape alone, so the caller must make sure beforehand that
    // both splines have corresponding control points.
    for (int index = 0; index < first.control_point_count(); ++index) {
        // Written in the negative so that a gap that is not a number also counts as a mismatch.
        if (!(mirror_gap(first.control_point(index), second.control_point(index), axis) <= 2.0 * tolerance))
            return false;
    }
    return true;
}

/// The shapes of the application's curves can only be sampled: whether `match` holds for the points at equal
/// shares of the two ranges. The second curve may run either way.
template <class Match>
bool samples_match(const solve_geometry &first, const solve_geometry &second, Match match) {
    // The ranges may differ, as only shares of them are paired: with ranges 0 to 1 and 2 to 4, the
    // middle 0.5 belongs to 3. Both ends are included, which makes 14 pairs for each way of
    // running.
    const parameter_range own = first.parameter_limits(), other = second.parameter_limits();
    const auto agree = [&](double other_start, double other_end) {
        constexpr int steps = 13;
        for (int step = 0; step <= steps; ++step) {
            const double share = static_cast<double>(step) / steps;
            if (!match(first.evaluate(std::lerp(own.lower, own.upper, share)).point,
                       second.evaluate(std::lerp(other_start, other_end, share)).point))
                return false;
        }
        return true;
    };
    // The second attempt pairs the start of the first curve with the end of the other. It is made
    // only when the first attempt fails.
    return agree(other.lower, other.upper) || agree(other.upper, other.lower);
}

bool samples_symmetric(const solve_geometry &first, const solve_geometry &second, const solve_geometry &axis,
                       double tolerance) {
    return samples_match(first, second, [&](vector2 point, vector2 image) {
        return mirror_gap(point, image, axis) < 2.0 * tolerance;
    });
}

// The distance between the two shapes of a pair, or nothing where no single distance exists, as
// for lines that are not parallel.
std::optional<double> gap_within_pair(const solve_geometry &from, const solve_geometry &to,
                                      double angular_tolerance) {
    if (from.kind == GRX_LINE && to.kind == GRX_LINE) {
        if (!are_parallel(from, to, angular_tolerance))
            return std::nullopt;
        // Parallel lines are equally far apart everywhere, so one point of the first is enough.
        return distance_to_geometry(from.line_point(), to);
    }
    // Two offsets of one base need no search for closest points: distances 5 and 2 lie 3 apart.
    if (same_offset_base(from, to))
        return std::abs(from.offset_distance() - to.offset_distance());
    if (const auto points = closest_points(to, from))
        return points->gap();
    return std::nullopt;
}

} // namespace

vector2 mirror_point_in_line(vector2 point, const solve_geometry &axis) {
    const vector2 normal = axis.line_direction().perpendicular();
    // The product is the signed distance from the point to the axis; going twice that far reaches
    // the other side. With the x axis as `axis`, (3, 2) becomes (3, -2). The sense of the normal
    // cancels out, as it enters twice.
    return point + 2.0 * dot(axis.line_point() - point, normal) * normal;
}

vector2 mirror_in_line(vector2 direction, const solve_geometry &axis) {
    const vector2 along = axis.line_direction();
    // Keeps the part along the axis and reverses the part across it, so (3, 4) becomes (3, -4) for
    // a horizontal axis. Where the axis lies has no influence on a direction.
    return dot(direction, along) * along - cross(direction, along) * along.perpendicular();
}

bool are_parallel(const solve_geometry &first, const solve_geometry &second, double angular_tolerance) {
    // For unit directions this is the sine of the angle between them, which for small angles
    // equals the angle in radians. Opposite directions count as parallel.
    return std::abs(cross(first.direction(), second.direction())) < angular_tolerance;
}

bool are_perpendicular(const solve_geometry &first, const solve_geometry &second, double angular_tolerance) {
    // The cosine is near 0 at a right angle, and there it measures the deviation in radians.
    return std::abs(dot(first.direction(), second.direction())) < angular_tolerance;
}

bool point_on_line(const solve_geometry &line, vector2 point) {
    return std::abs(offset_from_line(point, line)) < linear_resolution();
}

std::optional<vector2> line_intersection(const solve_geometry &first, const solve_geometry &second) {
    const vector2 first_direction = first.direction();
    const vector2 second_direction = second.direction();
    const double sine = cross(first_direction, second_direction);
    // Nearly parallel lines would divide by a tiny sine and cross at a meaningless, far-off place.
    // The negated form also refuses a sine that is not a number.
    if (!(std::abs(sine) > angular_resolution()))
        return std::nullopt;
    const vector2 start = first.position();
    // Goes along the first line by the amount that cancels the distance across the second. From
    // (0, 0) along x, towards a vertical line through (4, 3), that amount is 4 and the crossing is
    // (4, 0).
    return start + cross(second.position() - start, second_direction) / sine * first_direction;
}

bool same_position(const solve_geometry &first, const solve_geometry &second, double tolerance) {
    return (first.position() - second.position()).length() < tolerance;
}

// Only the kind of the first shape is looked at, so callers have to pass two shapes of like kinds.
// A first shape that is neither circular nor an ellipse gets false.
bool same_size(const solve_geometry &first, const solve_geometry &second, double tolerance) {
    if (is_circular_kind(first))
        return std::abs(first.circle_radius() - second.circle_radius()) < tolerance;
    return same_major_radius(first, second, tolerance) && same_minor_radius(first, second, tolerance);
}

bool same_major_radius(const solve_geometry &first, const solve_geometry &second, double tolerance) {
    return first.kind == GRX_ELLIPSE &&
           std::abs(first.ellipse_major_radius() - second.ellipse_major_radius()) < tolerance;
}

bool same_minor_radius(const solve_geometry &first, const solve_geometry &second, double tolerance) {
    return first.kind == GRX_ELLIPSE &&
           std::abs(first.ellipse_minor_radius() - second.ellipse_minor_radius()) < tolerance;
}

bool are_identical(const solve_geometry &first, const solve_geometry &second, double linear_tolerance,
                   double angular_tolerance) {
    if (!are_like_kinds(first.kind, second.kind))
        return false;
    switch (first.kind) {
    case GRX_POINT:
        return same_position(first, second, linear_tolerance);
    case GRX_LINE:
        // Once the directions agree, a single point of the first line near the second is enough.
        // The sense of the lines does not count.
        return are_parallel(first, second, angular_tolerance) &&
               distance_to_geometry(first.line_point(), second) < linear_tolerance;
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return same_position(first, second, linear_tolerance) && same_size(first, second, linear_tolerance);
    case GRX_ELLIPSE:
        return same_position(first, second, linear_tolerance) && same_size(first, second, linear_tolerance) &&
               are_parallel(first, second, angular_tolerance);
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        // Unlike an ellipse, a general curve changes under a half turn, so the directions must
        // also agree in sense. These cheap tests run first and spare the sampling for most
        // differing pairs.
        return are_parallel(first, second, angular_tolerance) &&
               dot(first.direction(), second.direction()) > 0.0 &&
               same_position(first, second, linear_tolerance) &&
               samples_match(first, second, [=](vector2 one, vector2 other) {
                   return (one - other).length() < 2.0 * linear_tolerance;
               });
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        // Offsets are the same when their base curves are, by this same test, and their distances
        // agree.
        return are_identical(first.underlying_geometry(), second.underlying_geometry(), linear_tolerance,
                             angular_tolerance) &&
               std::abs(first.offset_distance() - second.offset_distance()) < linear_tolerance;
    default:
        return false;
    }
}

bool are_drawn_identical(const solve_geometry &first, const solve_geometry &second) {
    // The mode applies while this object lives, so the comparison has to happen inside its scope.
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    return are_identical(first, second);
}

bool are_incident(const solve_geometry &first, const solve_geometry &second, double linear_tolerance,
                  double angular_tolerance) {
    // Shapes of like kinds are incident only when they coincide. Otherwise one of them must be a
    // point that lies on the other; a circle and a line, for instance, get false even where they
    // cross.
    if (are_like_kinds(first.kind, second.kind))
        return are_identical(first, second, linear_tolerance, angular_tolerance);
    if (first.kind == GRX_POINT)
        return distance_to_geometry(first.position(), second) < linear_tolerance;
    return second.kind == GRX_POINT && distance_to_geometry(second.position(), first) < linear_tolerance;
}

bool geometries_meet(const solve_geometry &first, const solve_geometry &second, double tolerance) {
    const auto points = closest_points(second, first);
    // Without a pair of closest points there is no gap to judge, and the answer is false.
    return points && points->gap() < tolerance;
}

bool same_frame_feature(const solve_geometry &first, const solve_geometry &second) {
    if (first.folded_kind() != second.folded_kind())
        return false;
    switch (first.folded_kind()) {
    case GRX_POINT:
        return same_position(first, second);
    case GRX_LINE:
        // Lines need only share a direction here, not a place, while points must coincide and
        // ellipses must agree in everything.
        return are_parallel(first, second);
    case GRX_ELLIPSE:
        return are_identical(first, second);
    default:
        return false;
    }
}

bool directions_symmetric(const solve_geometry &first, const solve_geometry &second,
                          const solve_geometry &axis, double tolerance) {
    switch (first.kind) {
    case GRX_POINT:
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET: {
        // Points and circles have no direction of their own; the line joining the two must be
        // perpendicular to the axis instead. Coinciding positions have no joining direction and
        // pass.
        const vector2 joining = first.position() - second.position();
        const double length = joining.length();
        return length <= zero_tolerance() ||
               std::abs(dot(joining, axis.line_direction())) < tolerance * length;
    }
    case GRX_LINE:
    case GRX_ELLIPSE:
        // Turning the axis by some angle turns the mirror image by twice that angle, hence the
        // doubled tolerance.
        return std::abs(cross(mirror_in_line(first.direction(), axis), second.direction())) < 2.0 * tolerance;
    default:
        return true;
    }
}

bool positions_symmetric(const solve_geometry &first, const solve_geometry &second,
                         const solve_geometry &axis, double tolerance) {
    switch (first.kind) {
    case GRX_POINT:
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        // The offsets are signed, so those of mirror images cancel: 3 and -3 give 0. A
        // displacement along the axis goes unnoticed here and is left to `directions_symmetric`.
        return std::abs(offset_from_line(first.position(), axis) +
                        offset_from_line(second.position(), axis)) < 2.0 * tolerance;
    case GRX_LINE:
        // Asks only whether one mirrored point lies on the second line; its direction is a matter
        // for `directions_symmetric`.
        return std::abs(offset_from_line(mirror_point_in_line(first.line_point(), axis), second)) <
               2.0 * tolerance;
    case GRX_ELLIPSE:
        return mirror_gap(first.position(), second.position(), axis) < 2.0 * tolerance;
    case GRX_PARAMETRIC:
        return samples_symmetric(first, second, axis, tolerance);
    case GRX_SPLINE:
        return true;
    default:
        return false;
    }
}

bool are_symmetric(const solve_geometry &first, const solve_geometry &second, const solve_geometry &axis,
                   double linear_tolerance, double angular_tolerance) {
    if (!are_like_kinds(first.kind, second.kind))
        return false;
    switch (first.kind) {
    case GRX_POINT:
        return mirror_gap(first.position(), second.position(), axis) < 2.0 * linear_tolerance;
    case GRX_LINE:
        // The first line is compared with one built from the second line and the axis, so that
        // place and direction are judged in one test.
        return are_identical(first, solve_line(second, axis), linear_tolerance, angular_tolerance);
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return mirror_gap(first.position(), second.position(), axis) < 2.0 * linear_tolerance &&
               same_size(first, second, linear_tolerance);
    case GRX_ELLIPSE:
        // For an ellipse the position test covers the centre alone, so direction and radii have to
        // be tested as well.
        return positions_symmetric(first, second, axis, linear_tolerance) &&
               directions_symmetric(first, second, axis, angular_tolerance) &&
               same_size(first, second, linear_tolerance);
    case GRX_PARAMETRIC:
        return samples_symmetric(first, second, axis, linear_tolerance);
    case GRX_SPLINE:
        // `same_spline` must come first, since the loop over control points takes its count from
        // the first spline and uses it for both.
        return first.same_spline(second) && control_points_symmetric(first, second, axis, linear_tolerance);
    default:
        return false;
    }
}

bool equidistant_from(const solve_geometry &first, const solve_geometry &second, const solve_geometry &middle,
                      double tolerance) {
    // Mixed pairs, such as a point and a line, are refused, and so are all kinds other than these
    // two.
    if (first.kind != second.kind || (first.kind != GRX_POINT && first.kind != GRX_LINE))
        return false;
    // The middle shape takes part only through its position, whatever its kind.
    const vector2 place = middle.position();
    return std::abs(distance_to_geometry(place, first) - distance_to_geometry(place, second)) < tolerance;
}

bool equal_pair_distances(const solve_geometry &first_from, const solve_geometry &first_to,
                          const solve_geometry &second_from, const solve_geometry &second_to,
                          double linear_tolerance, double angular_tolerance) {
    const auto first_gap = gap_within_pair(first_from, first_to, angular_tolerance);
    const auto second_gap = gap_within_pair(second_from, second_to, angular_tolerance);
    // Both pairs need a distance of their own. Gaps of 4 and 4.5 match only if the tolerance
    // exceeds 0.5; a pair of crossing lines has no gap and makes the answer false.
    return first_gap && second_gap && std::abs(*first_gap - *second_gap) < linear_tolerance;
}

bool pattern_image_matches(const solve_geometry &first, const solve_geometry &second,
                           const solve_geometry &pattern, int multiplier, double linear_tolerance,
                           double angular_tolerance) {
    // A multiplier of 0 stands for no step at all, so there is no image to compare. It is refused
    // before the pattern is asked.
    return multiplier != 0 &&
           pattern.pattern_lies_on_path(first, second, multiplier, linear_tolerance, angular_tolerance);
}

bool pattern_step_matches(const solve_geometry &first, const solve_geometry &second,
                          const solve_geometry &pattern, int multiplier, double linear_tolerance) {
    return multiplier != 0 && pattern.pattern_is_image(first, second, multiplier, linear_tolerance);
}

bool curves_are_instances(const solve_geometry &first, const solve_geometry &second,
                          const solve_geometry &pattern, int multiplier, double linear_tolerance) {
    const transform steps = motion_of_steps(pattern, multiplier);
    return multiplier != 0 && samples_match(first, second, [&](vector2 point, vector2 image) {
               // Each sample of the first curve is moved by the pattern's steps and must land on
               // its partner. No mirror axis is involved, so the tolerance is not doubled.
               return (steps.apply_to_point(point) - image).length() < linear_tolerance;
           });
}

bool pattern_instance_matches(const solve_geometry &first, const solve_geometry &second,
                              const solve_geometry &pattern, int multiplier, double linear_tolerance,
                              double angular_tolerance) {
    // Curves of these kinds are compared by samples, which cover place, direction and shape at
    // once. The other kinds need the separate tests below.
    if (first.kind == GRX_PARAMETRIC || first.kind == GRX_SPLINE)
        return curves_are_instances(first, second, pattern, multiplier, linear_tolerance);
    // `same_size` answers false for points and lines, so it may be asked only of shapes that have
    // radii.
    const bool has_size = is_circular_kind(first) || first.kind == GRX_ELLIPSE;
    return are_like_kinds(first.kind, second.kind) &&
           pattern_image_matches(first, second, pattern, multiplier, linear_tolerance, angular_tolerance) &&
           pattern_step_matches(first, second, pattern, multiplier, linear_tolerance) &&
           (!has_size || same_size(first, second));
}

} // namespace sketch_solver
