/*
 * Scores how well two connections that share the geometry to be placed would fix it, and finds the
 * bisectors of two points or lines. pair_measure chooses by the kinds of the two far geometries
 * and hands pairs with an ellipse to rigid_pair_measure, which goes by the kind of the held
 * geometry instead. A point or circle is scored by the sine between its two pair_normal
 * directions, a line by how its two supports lie along it.
 */
#include "engine/placement/cases/pair_measures.h"

#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/solve_geometry.h"
#include "engine/placement/cases/free_circle_cases.h"
#include "engine/placement/cases/pair_move.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/sides/dimension_end_parameters.h"

#include <cmath>

namespace sketch_solver {
namespace {

/// Above every sine: the placement exists wherever the known geometries lie.
constexpr double unconditional = 2.0;

bool is_curve(geometry_type_code folded_kind) { return folded_kind == GRX_ELLIPSE; }

end_parameter contact_on_curve(const pair_move &connection) {
    return dimension_end_parameter(*connection.second, connection.value_object, *connection.first);
}

vector2 normal_of_curve(const pair_move &connection) {
    const end_parameter contact = contact_on_curve(connection);
    const curve_frame frame = contact.frame_on(*connection.second);
    // A corner has no single tangent, so there the normal runs from the corner to the held
    // position.
    const vector2 normal =
        contact.corner ? connection.first->position() - frame.point : frame.first.perpendicular();
    // A held point that lies on the corner leaves no direction; the zero vector then makes the
    // sine in rigid_pair_measure 0.
    if (normal.length() < linear_resolution())
        return {};
    return unit_vector(dot(normal, frame.normal()) < 0.0 ? -normal : normal);
}

/// The point at which the connection holds a line; none when it holds the line's direction instead.
std::optional<vector2> support_of_line(const pair_move &connection) {
    const geometry_type_code kind = connection.second->folded_kind();
    if (kind == GRX_POINT)
        return connection.position();
    const dimension_value_access *access = connection.value_object;
    // On a curve only a distance or a tangency supplies a support; other types, or no value
    // object, end in nullopt.
    if (is_curve(kind) && access && (access->type == GRX_DISTANCE || access->type == GRX_TANGENT))
        return connection.second->evaluate(contact_on_curve(connection).value).point;
    return std::nullopt;
}

/// A line is held best by two supports that lie far apart along it.
double line_measure(const pair_move &first, const pair_move &second) {
    const std::optional<vector2> first_support = support_of_line(first);
    const std::optional<vector2> second_support = support_of_line(second);
    // Without two supports there is no span to compare, and only a far set lowers the score to 0.
    if (!first_support || !second_support)
        return first.second->kind == GRX_SET || second.second->kind == GRX_SET ? 0.0 : unconditional;

    const vector2 span = *first_support - *second_support;
    const double length = span.length();
    // The cosine between span and line: a span of (3, 4) on a line along (1, 0) gives 3 / 5 = 0.6.
    // Coinciding supports leave the direction open, so they give 0 before the division.
    return length < linear_resolution() ? 0.0 : std::abs(dot(span, first.first->line_direction())) / length;
}

} // namespace

double pair_measure(const pair_move &first, const pair_move &second) {
    const geometry_type_code one = first.second->folded_kind();
    const geometry_type_code other = second.second->folded_kind();
    const auto is_known_kind = [](geometry_type_code kind) {
        return kind == GRX_POINT || kind == GRX_LINE || is_curve(kind);
    };
    if (!is_known_kind(one) || !is_known_kind(other))
        return 0.0;
    if (is_curve(one) || is_curve(other))
        return rigid_pair_measure(first, second);
    if (one == other)
        return one == GRX_POINT ? pair_measure_two_points(first, second) : pair_measure_two_lines;
    // The arguments are swapped if need be, so that the connection to the point comes first.
    return one == GRX_POINT ? pair_measure_point_line(first, second) : pair_measure_point_line(second, first);
}

double rigid_pair_measure(const pair_move &first, const pair_move &second) {
    switch (first.first->folded_kind()) {
    case GRX_POINT:
        // Normals (1, 0) and (0.6, 0.8) give 0.8; parallel ones give 0, because both conditions
        // then hold the same direction.
        return std::abs(cross(pair_normal(first), pair_normal(second)));
    case GRX_LINE:
        return line_measure(first, second);
    default:
        return 0.0;
    }
}

vector2 pair_normal(const pair_move &connection) {
    const solve_geometry &held = *connection.first;
    if (held.folded_kind() == GRX_LINE)
        return held.line_direction().perpendicular();
    if (!held.is_point_or_circle())
        return {};

    switch (connection.second->folded_kind()) {
    case GRX_POINT:
        return unit_vector(held.position() - connection.position());
    case GRX_LINE:
        return connection.direction().perpendicular();
    case GRX_ELLIPSE:
        return normal_of_curve(connection);
    default:
        return {};
    }
}

std::optional<vector2> point_on_bisector(const solve_geometry &first, const solve_geometry &second,
                                         vector2 direction, vector2 near) {
    const vector2 across = direction.perpendicular();
    const auto runs_along = [&](const solve_geometry &line) {
        // True when the line is less than 45 degrees from `direction`.
        return std::abs(dot(line.line_direction(), direction)) > std::abs(dot(line.line_direction(), across));
    };
    if (!runs_along(first) || !runs_along(second))
        return line_intersection(first, second);
    const auto way_to = [&](const solve_geometry &line) {
        // The signed way from `near` to the line, measured along `across`. Having passed
        // runs_along, the line keeps the divisor at about 0.7 or more in size.
        return offset_from_line(near, line) / cross(line.line_direction(), across);
    };
    // Ways of 2 and 6 put the point 4 along `across`, midway between the lines.
    return near + 0.5 * (way_to(first) + way_to(second)) * across;
}

axis_line bisector_axis(const solve_geometry &first, const solve_geometry &second, bool along_difference) {
    const vector2 half_way = interpolate(first.position(), second.position(), 0.5);
    if (first.kind != GRX_LINE)
        return {half_way, unit_vector(second.position() - first.position()).perpendicular()};

    const vector2 one = first.line_direction();
    const vector2 other = second.line_direction();
    // Opposite directions count as parallel too. Leaving here also keeps both the sum and the
    // difference below from vanishing.
    if (std::abs(cross(one, other)) < angular_resolution())
        return {half_way, one};
    const vector2 direction = unit_vector(along_difference ? one - other : one + other);
    // For lines at 0 and 20 degrees the sum runs at 10, so the point is taken halfway between
    // them; the difference is steep to both, so their crossing is used.
    return {point_on_bisector(first, second, direction, half_way).value_or(half_way), direction};
}

} // namespace sketch_solver
