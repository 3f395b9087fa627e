/*
 * Reads from the current geometry the values that dimensions have or would have. Plain measures go
 * by the kinds and the closest points and know no sides. Where help points or a side code matter,
 * measure_with_help looks for touch points, and the sign of its result tells whether they agree
 * with the code; tangency_satisfied compares that result with the required value. Missing closest
 * points give infinity in measure_dimension but an empty result in measure_separation, so callers
 * have to treat the two differently.
 */
#include "engine/placement/geometry/dimension_measures.h"

#include "engine/base/angles.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/help_points.h"

#include <cmath>
#include <limits>

namespace sketch_solver {

namespace {

/// A curve that has no closed form.
bool is_free_form(const solve_geometry &shape) {
    return shape.kind == GRX_PARAMETRIC || shape.kind == GRX_SPLINE;
}

bool is_set_or_pattern(const solve_geometry &shape) {
    return shape.kind == GRX_SET || shape.kind == GRX_SCALABLE_SET || shape.kind == GRX_LINEAR_PATTERN ||
           shape.kind == GRX_CIRCULAR_PATTERN;
}

bool are_coincident_circles(dimension_type_code type, const solve_geometry &first,
                            const solve_geometry &second) {
    return type == GRX_COINCIDENT && is_circular_kind(first) && is_circular_kind(second);
}

double position_distance(const solve_geometry &first, const solve_geometry &second) {
    return (first.position() - second.position()).length();
}

double handle_distance(const curve_handle &first, const curve_handle &second) {
    return (first.point() - second.point()).length();
}

double gap_along(const std::optional<closest_pair> &points, std::optional<vector2> direction) {
    // Infinity lies outside the tolerance of each finite value, so a missing pair can't pass for a
    // satisfied dimension. With a direction only the projection counts: points (0, 0) and (3, 4)
    // are 5 apart, but 3 along the x axis.
    if (!points)
        return std::numeric_limits<double>::infinity();
    return direction ? points->gap_along(*direction) : points->gap();
}

/// Geometries that touch have no side. Where no help says which contact is meant, any will do, and there is
/// no need to look for touch points.
bool meet_anywhere(const solve_geometry &first, const solve_geometry &second,
                   const dimension_value_access &access, double required) {
    // The negated comparison also turns away a value that is not a number. Help on either geometry
    // ends the shortcut, since it may mean a contact other than the closest one.
    if (!(std::abs(required) < linear_resolution()) || access.has_help(first) || access.has_help(second))
        return false;
    const auto points = closest_points(first, second);
    return points && std::abs(points->gap() - required) < linear_resolution();
}

} // namespace

std::optional<double> radius_value_of(dimension_type_code type, const solve_geometry &shape) {
    switch (type) {
    case GRX_RADIUS:
        return shape.circle_radius();
    case GRX_MAJOR_RADIUS:
        return shape.ellipse_major_radius();
    case GRX_MINOR_RADIUS:
        return shape.ellipse_minor_radius();
    default:
        return std::nullopt;
    }
}

int connection_equation_count(const solve_geometry &first, const solve_geometry &second,
                              dimension_type_code type) {
    switch (type) {
    case GRX_CONCENTRIC:
    case GRX_PATTERNED:
    case GRX_DISPLACEMENT:
    case GRX_SPLINE_DERIV1:
    case GRX_SPLINE_DERIV2:
        return 2;
    case GRX_SYMMETRIC_SPOKE:
    case GRX_SYMMETRY_AXIS_SPOKE:
    case GRX_PATTERN_SPOKE:
        // Stands before the ellipse test, so that an offset counts one freedom whatever
        // is_ellipse_like says of it.
        if (is_offset_kind(first))
            return 1;
        return first.is_ellipse_like() ? 3 : 2;
    case GRX_COINCIDENT:
        // Coincident lines also get a parallelism, which takes the second freedom.
        if (is_circular_kind(first) && is_circular_kind(second))
            return kind_freedoms(GRX_CIRCLE);
        // Unlike kinds take one freedom, as a point on a line does; two of a kind other than lines
        // take all the freedoms of that kind.
        return first.kind == second.kind && first.kind != GRX_LINE ? kind_freedoms(first) : 1;
    default:
        return 1;
    }
}

std::optional<vector2> vector_between_points(const solve_geometry &first, const solve_geometry &second) {
    if (!first.is_point_or_circle() || !second.is_point_or_circle())
        return std::nullopt;
    return second.position() - first.position();
}

std::optional<double> measure_separation(dimension_type_code measure, const solve_geometry &first,
                                         const solve_geometry &second) {
    // The cases with points and circles answer before `measure` is read, so they give a distance
    // even when asked for an angle. Circles of radius 2 and 3 with centres 10 apart give 10 here,
    // not the 5 between their rims.
    if (first.is_point_or_circle() && second.is_point_or_circle())
        return position_distance(first, second);
    if (first.is_point_or_circle() && second.kind == GRX_LINE)
        return distance_to_geometry(first.position(), second);
    if (first.kind == GRX_LINE && second.is_point_or_circle())
        return distance_to_geometry(second.position(), first);
    if (is_set_or_pattern(first) || is_set_or_pattern(second))
        return std::nullopt;
    if (measure == GRX_ANGLE)
        return direction_angle(first, second);
    // Free-form curves and offsets are compared by their positions, with no search for nearest
    // points, so this is not the gap between the curves.
    if (is_free_form(first) || is_free_form(second) || is_offset_kind(first) || is_offset_kind(second))
        return position_distance(first, second);

    if (first.kind == GRX_LINE && second.kind == GRX_LINE) {
        if (line_intersection(first, second))
            return std::nullopt;
        // Lines without an intersection are parallel, so each point of the second lies equally far
        // from the first and its line point will do.
        return distance_to_geometry(second.line_point(), first);
    }
    // What is left, such as an ellipse and a line, has a value for GRX_DISTANCE only. The gap is a
    // length, so the swapped order can't give it a sign.
    const auto points = measure == GRX_DISTANCE ? closest_points(second, first) : std::nullopt;
    if (!points)
        return std::nullopt;
    return points->gap();
}

bool can_measure_dimension(const solve_geometry &first, const solve_geometry &second,
                           dimension_type_code type) {
    switch (type) {
    case GRX_DISTANCE:
    case GRX_COINCIDENT:
    case GRX_TANGENT:
        // Coincident circles pass ahead of the kind tests because measure_dimension compares their
        // radii and centres and needs no closest points for them.
        return are_coincident_circles(type, first, second) ||
               !(is_free_form(second) || second.kind == GRX_OFFSET_OF_CURVE);
    case GRX_ANGLE:
    case GRX_CONCENTRIC:
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
    case GRX_EQUAL_RADIUS:
    case GRX_NORMAL:
    case GRX_EQUAL_MAJOR_RADIUS:
    case GRX_EQUAL_MINOR_RADIUS:
        return true;
    default:
        return false;
    }
}

double measure_dimension(const solve_geometry &first, const solve_geometry &second, dimension_type_code type,
                         std::optional<vector2> direction) {
    switch (type) {
    case GRX_ANGLE:
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return direction_angle(first, second);
    case GRX_CONCENTRIC:
        return position_distance(first, second);
    case GRX_DISTANCE:
    case GRX_COINCIDENT:
    case GRX_TANGENT:
        // Offsets of one base run parallel, so their distances from it give the answer without a
        // search: offsets of 5 and 2 lie 3 apart. The direction is not used here.
        if (type == GRX_DISTANCE && (is_offset_kind(first) || is_offset_kind(second)) &&
            same_offset_base(first, second))
            return std::abs(first.offset_distance() - second.offset_distance());
        if (are_coincident_circles(type, first, second)) {
            // The two errors must not cancel, as they would for a circle that touches from inside.
            const double radius_error = first.circle_radius() - second.circle_radius();
            // Radii 5 and 3 with centres 2 apart give 2 + 2 = 4, and the same circles in the other
            // order give -4. The result is zero only when both radii and centres agree.
            return radius_error + std::copysign(position_distance(first, second), radius_error);
        }
        return gap_along(closest_points(first, second), direction);
    case GRX_NORMAL:
        // NORMAL takes its pair by way of the handles, where a circle is met at right angles, and
        // not from closest_points as the distances above.
        return gap_along(closest_points_by_handles(first, second), direction);
    case GRX_EQUAL_RADIUS:
        return first.circle_radius() - second.circle_radius();
    case GRX_EQUAL_MAJOR_RADIUS:
        return first.ellipse_major_radius() - second.ellipse_major_radius();
    case GRX_EQUAL_MINOR_RADIUS:
        return first.ellipse_minor_radius() - second.ellipse_minor_radius();
    default:
        return 0.0;
    }
}

double direction_angle(const solve_geometry &first, const solve_geometry &second) {
    return measure_case_angle({.first = &first, .second = &second});
}

bool tangency_satisfied(const solve_geometry &near_shape, const solve_geometry &far_shape,
                        const dimension_value_access &access, side_code code, bool near_is_first) {
    // Puts the two back into the order of the dimension, since the help points and the side code
    // are read against first and second.
    const solve_geometry &first = near_is_first ? near_shape : far_shape;
    const solve_geometry &second = near_is_first ? far_shape : near_shape;
    const std::optional<double> measured = measure_with_help(first, second, access, code, access.value());
    // The sign matters: for a required 5, touch points 5 apart on the wrong side measure -5, which
    // is off by 10 and fails. For a required zero both signs pass.
    return measured && std::abs(*measured - access.value()) < linear_resolution();
}

std::optional<double> measure_with_help(const solve_geometry &first, const solve_geometry &second,
                                        const dimension_value_access &access, side_code code,
                                        std::optional<double> required) {
    // Without a code and help there is no side to choose, and two lines have no touch points to
    // select, so the plain measure by kinds answers.
    if ((code == 0 && access.help_kind() == 0) || (first.kind == GRX_LINE && second.kind == GRX_LINE)) {
        // A measure only reads the side code.
        return measure_by_kind_pair({&first, &second, const_cast<dimension_value_access *>(&access)});
    }

    if (required && meet_anywhere(first, second, access, *required))
        return required;
    curve_handle on_first(first), on_second(second);
    // A fit returns the required value itself and not a newly measured gap, so no rounding error
    // reaches the caller's comparison. This has to come before the general search, which knows
    // nothing of the value.
    if (required && fit_help_points_to_value(first, second, access, code, *required, on_first, on_second))
        return required;

    const bool is_contact = access.type == GRX_TANGENT || access.type == GRX_COINCIDENT;
    // Contacts take the case that help and code describe. Other types may find their points on any
    // side, and the match then tells whether that side was the one meant.
    const touch_match match =
        is_contact ? help_point_case(first, second, access, code, on_first, on_second)
                   : refit_help_points_any_side(first, second, access, code, on_first, on_second);
    // The handles hold a usable pair only after a match, so this test must come before the gap is
    // read.
    if (match == touch_match::not_found)
        return std::nullopt;
    const double gap = handle_distance(on_first, on_second);
    // Points 2 apart give 2 when they agree with the code and -2 when they stand against it.
    return match == touch_match::consistent ? gap : -gap;
}

} // namespace sketch_solver
