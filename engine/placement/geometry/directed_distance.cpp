/*
 * Measures how far apart two shapes lie along a fixed direction. Each end is first reduced to at
 * most two candidate points, those where its outline turns back in that direction; help points and
 * measuring lines cut the choice to one where they can. All pairings are then compared, and the
 * one with the least gap along the direction is kept. Both public functions share this path and
 * differ in whether lines are given and whether points or a distance come back.
 */
#include "engine/placement/geometry/directed_distance.h"

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"
#include "engine/base/small_array.h"
#include "engine/curves/curve_handle.h"
#include "engine/curves/curve_nearest_points.h"
#include "engine/curves/ellipse_points.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/help_points.h"

#include <cmath>

namespace sketch_solver {

namespace {

using candidates = small_array<vector2, 2>;

candidates extreme_points_of_curve(const solve_geometry &curve, const dimension_value_access &access,
                                   vector2 direction, const solve_geometry *line) {
    // At an extreme point the tangent runs square to the direction, so the searches below look for
    // a tangent along `across`.
    const vector2 across = direction.perpendicular();
    curve_handle help(curve);
    const bool helped = resolve_help_point(curve, access, help);
    // A fixed handle names one definite point of the curve, which stands whether or not it is
    // extreme.
    if (help.is_fixed())
        return {help.point()};
    if (has_angle_parameter(curve) && !helped) {
        const double angle = ellipse_tangent_angle_near(across, 0.0, curve);
        // The opposite extreme of an ellipse lies half a turn further on, so one search gives
        // both.
        return {curve.evaluate(angle).point, curve.evaluate(angle + half_turn).point};
    }
    if (has_angle_parameter(curve) && line)
        return {curve.evaluate(ellipse_line_tangent_angle(curve, line->line_point(), across)).point};
    // The search starts at the help point's parameter and so answers the extreme that belongs to
    // it; if it finds none, the end has no candidates and there is no distance.
    const param_result extreme = curve_line_tangent_point(across, help.parameter(), curve);
    return extreme.found() ? candidates{curve.evaluate(extreme.first.value).point} : candidates{};
}

candidates extreme_points(const solve_geometry &shape, const dimension_value_access &access,
                          vector2 direction, const solve_geometry *line) {
    if (shape.kind == GRX_POINT)
        return {shape.position()};
    if (shape.is_ellipse_like())
        return extreme_points_of_curve(shape, access, direction, line);
    if (!is_circular_kind(shape))
        return {};

    const vector2 ahead = shape.circle_centre() + shape.circle_radius() * direction;
    const vector2 behind = shape.circle_centre() - shape.circle_radius() * direction;
    curve_handle help(shape);
    if (!resolve_help_point(shape, access, help))
        return {ahead, behind};
    // The foot of the centre on the measuring line shows the side: for centre (0, 0), radius 2,
    // direction x and a line at x = 2 it is (2, 0), which picks `ahead`.
    const vector2 meant = line ? project_point_on_line(shape.circle_centre(), *line) : help.point();
    // The margin settles ties: a help point equally far from both always selects `behind`, not
    // whichever rounding favours.
    const bool nearer_ahead = (ahead - meant).length() < (behind - meant).length() - linear_resolution();
    return {nearer_ahead ? ahead : behind};
}

std::optional<closest_pair> nearest_pair(const solve_geometry &first, const solve_geometry &second,
                                         const dimension_value_access &access, vector2 direction,
                                         const measuring_lines &lines) {
    const candidates on_second = extreme_points(second, access, direction, lines[1]);
    std::optional<closest_pair> nearest;
    // Circles of radius 2 and 3 centred at 0 and 10 along the direction offer 2 and -2 against 13
    // and 7; the least gap is 7 - 2 = 5. An end without candidates leaves the result empty.
    for (vector2 from : extreme_points(first, access, direction, lines[0]))
        for (vector2 to : on_second)
            if (const closest_pair pair{from, to};
                !nearest || pair.gap_along(direction) < nearest->gap_along(direction))
                nearest = pair;
    return nearest;
}

} // namespace

std::optional<closest_pair> nearest_points_along(const solve_geometry &first, const solve_geometry &second,
                                                 const dimension_value_access &access, vector2 direction) {
    return nearest_pair(first, second, access, direction, {});
}

std::optional<double> distance_along_direction(const solve_geometry &first, const solve_geometry &second,
                                               const dimension_value_access &access, vector2 direction,
                                               const measuring_lines &lines) {
    const std::optional<closest_pair> nearest = nearest_pair(first, second, access, direction, lines);
    return nearest ? std::optional(nearest->gap_along(direction)) : std::nullopt;
}

} // namespace sketch_solver
