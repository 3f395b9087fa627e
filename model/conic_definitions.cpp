#include "model/conic_definitions.h"

#include "host/errors.h"
#include "model/analytic_intersections.h"
#include "model/curve_arithmetic.h"

namespace sketch_solver {

std::optional<QEBQZMathPoint> apex_of(const QEBQZMathPoint &start, const QEBQZMathVector &start_tangent,
                                      const QEBQZMathPoint &end, const QEBQZMathVector &end_tangent) {
    const QEBQZMathDirection leaving = start_tangent;
    double from_start = 0, from_end = 0;
    if (ProjectPointOnLine(start, leaving, end, end_tangent, from_start, from_end) != 1)
        return std::nullopt;
    return start + from_start * leaving;
}

conic_arc conic_defined_by(std::span<const QEBQZMathPoint> points, std::span<const QEBQZMathVector> tangents,
                           std::size_t tangent_at, std::optional<QEBQZMathPoint> apex, double shape) {
    host_require(points.size() >= 2, "a conic has two ends");
    const auto passing = [&](std::size_t index) { return conic_condition{to_host(points[index])}; };
    const auto along = [&](std::size_t index, const QEBQZMathVector &tangent) {
        return conic_condition{to_host(points[index]), to_host(tangent)};
    };
    const auto through = [&](const std::array<conic_condition, 3> &conditions) {
        return conic_through(to_host(points[0]), to_host(points[1]), conditions);
    };

    if (points.size() == 2 && tangents.size() == 2)
        apex = apex_of(points[0], tangents[0], points[1], tangents[1]);
    if (points.size() == 2 && tangents.size() != 1 && apex)
        return conic_of_shape(to_host(points[0]), to_host(*apex), to_host(points[1]), shape);
    if (points.size() == 3 && tangents.size() == 2)
        return through({along(0, tangents[0]), along(1, tangents[1]), passing(2)});
    if (points.size() == 3 && apex)
        return through({along(0, *apex - points[0]), along(1, *apex - points[1]), passing(2)});
    if (points.size() == 4 && tangents.size() == 1)
        return through(
            {along(tangent_at < points.size() ? tangent_at : 0, tangents[0]), passing(2), passing(3)});
    host_require(points.size() == 5, "these are not five conditions for a conic");
    return through({passing(2), passing(3), passing(4)});
}

} // namespace sketch_solver
