/*
 * Works out what two instances of a pattern, a known number of steps apart, tell about its step
 * and its centre. A spoke is first turned into an `instance_pair`, and the rest read that. Rows
 * divide a gap by the steps, while circular patterns divide the angle about the centre, or the
 * change of direction where there is no such angle. An empty answer means that the pair does not
 * settle the question, so test it before use.
 */
#include "engine/placement/patterns/pattern_steps.h"

#include "engine/base/angles.h"
#include "engine/base/drawn_difference.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/pattern_geometry.h"
#include "engine/placement/cases/point_line_cases.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

bool are_recorded_opposed(const dimension_value_access *relation) {
    return relation && relation->offset_side == SIDE_NEGATIVE;
}

// Both instances must be non-null and must outlive the pair, which holds references to them.
instance_pair instances_of(const pair_move &spoke) {
    return {*spoke.second, *spoke.extra, spoke.steps, are_recorded_opposed(spoke.value_object)};
}

std::optional<double> bearing_change(const instance_pair &pair, vector2 centre) {
    const vector2 from = pair.first.position() - centre, to = pair.second.position() - centre;
    // At the centre a position has no bearing, and rounding alone would set the angle.
    if (pair.first.kind == GRX_LINE || std::min(from.length(), to.length()) < linear_resolution())
        return std::nullopt;
    return std::atan2(cross(from, to), dot(from, to));
}

double direction_change(const instance_pair &pair) {
    // Turning an opposed first instance round takes the half turn out of the change: (1, 0) and
    // (-1, 0) then give 0, not pi.
    const vector2 from = pair.opposed ? -pair.first.direction() : pair.first.direction();
    return angle_pm_pi(cross(from, pair.second.direction()), dot(from, pair.second.direction()));
}

std::optional<bool> opposed_by_sides(const instance_pair &pair, vector2 centre) {
    // A proxy has the direction of a line, and not its place.
    if (pair.first.kind != GRX_LINE || pair.first.keeps_scale() || pair.second.keeps_scale())
        return std::nullopt;
    const double first = offset_from_line(centre, pair.first), second = offset_from_line(centre, pair.second);
    // The sides of a polygon are drawn one after the other, and so have the centre on one side.
    if (first * second > 0.0)
        return false;
    // Spokes that are drawn by hand miss the centre on either side, by chance and so by unlike distances.
    constexpr double most_unlike = 1.25;
    // Distances 2 and -2.4 stay below the limit of 2.5 and give true; 2 and -2.6 give none. So
    // does a line through the centre, as the nearer is then 0.
    const auto [nearer, farther] = std::minmax({std::abs(first), std::abs(second)});
    return farther < most_unlike * nearer ? std::optional(true) : std::nullopt;
}

bool is_drawn_along(const solve_geometry &instance, const solve_geometry &row) {
    return instance.kind == GRX_LINE &&
           std::abs(cross(instance.direction(), row.direction())) < least_meant_difference;
}

std::optional<double> linear_step_from_pair(const instance_pair &pair, const solve_geometry &pattern) {
    if (pair.steps == 0)
        return std::nullopt;
    const vector2 along = pattern.pattern_step_direction();
    const vector2 gap = pair.second.position() - pair.first.position();
    if (pair.first.kind == GRX_LINE) {
        const vector2 heading = pair.second.line_direction();
        // Measures along the row up to the second line. With the row along (1, 0), heading (0, 1),
        // gap (6, 5) and 3 steps the answer is 2; the 5 along the line does not count. Near
        // parallel the quotient would blow up, so the projection below serves.
        if (const double sine = cross(along, heading); std::abs(sine) >= angular_resolution())
            return cross(gap, heading) / sine / pair.steps;
    }
    return dot(gap, along) / pair.steps;
}

std::optional<double> step_angle_from_directions(const instance_pair &pair, const solve_geometry &pattern) {
    if (pair.steps == 0)
        return std::nullopt;
    return pattern.pattern_step_angle(direction_change(pair), pair.steps);
}

std::optional<double> circular_step_from_pair(const instance_pair &pair, const solve_geometry &pattern) {
    if (pair.steps == 0)
        return std::nullopt;
    if (const std::optional<double> angle = bearing_change(pair, pattern.pattern_centre()))
        return pattern.pattern_step_angle(*angle, pair.steps);
    if (pair.first.is_point_or_circle())
        return pattern.pattern_value();
    return step_angle_from_directions(pair, pattern);
}

solve_line centre_locus_line(const instance_pair &lines) {
    // Both lines have the centre at one signed distance.
    const vector2 first = lines.first.line_direction();
    const vector2 second = lines.opposed ? -lines.second.line_direction() : lines.second.line_direction();
    const vector2 middle = 0.5 * (lines.first.line_point() + lines.second.line_point());
    // The difference of the two signed distances does not change in this direction, so the locus
    // runs along it. Where it vanishes there is nothing to divide by.
    const vector2 along = first - second;
    if (along.length() < angular_resolution())
        return {middle, first};
    const double excess =
        cross(middle - lines.first.line_point(), first) - cross(middle - lines.second.line_point(), second);
    return {middle - (excess / along.length_squared()) * along.perpendicular(), unit_vector(along)};
}

} // namespace sketch_solver
