/*
 * Finds points shared by two geometries and moves a pair of handles to one of them. Circles and
 * lines are solved by closed formulas that return up to two candidates, from which the start
 * handle chooses one; ellipses and curves go to a search that begins at both start handles. The
 * general entry first swaps its arguments where needed, so that the code after it meets fewer
 * combinations.
 */
#include "engine/placement/geometry/geometry_intersections.h"

#include "engine/curves/curve_handle.h"
#include "engine/curves/curve_intersections.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <cassert>
#include <cmath>

namespace sketch_solver {

namespace {

// Both entries hold the point, so `nearest` gives the right answer for a count of 1 as well.
crossing_points touching_at(vector2 point) { return {{point, point}, 1}; }

crossing_points chord_ends(vector2 middle, vector2 half_chord) {
    return {{middle + half_chord, middle - half_chord}, 2};
}

} // namespace

vector2 crossing_points::nearest(vector2 reference) const {
    assert(count > 0);
    const vector2 middle = interpolate(points[0], points[1], 0.5);
    // The sign tells on which side of the perpendicular bisector of the two points the reference
    // lies. On the bisector the product is 0 and the first point wins.
    return dot(reference - middle, points[0] - points[1]) < 0.0 ? points[1] : points[0];
}

crossing_points circle_line_intersections(const solve_geometry &circle, const solve_geometry &line,
                                          double tolerance) {
    const vector2 centre = circle.circle_centre();
    const double radius = circle.circle_radius();
    const vector2 along = line.line_direction();
    const double offset = offset_from_line(centre, line);
    // The negated comparison also turns away an offset that is not a number.
    if (!(std::abs(offset) <= radius + tolerance))
        return {};

    const vector2 foot = centre - offset * along.perpendicular();
    // With radius 5 and tolerance 0.1, offsets beyond 4.9 on either side count as touching. This
    // also keeps both factors under the root below positive.
    if (std::abs(offset) > radius - tolerance)
        return touching_at(foot);
    // With radius 5 and offset 3 the half chord is sqrt(2 * 8) = 4.
    return chord_ends(foot, std::sqrt((radius - offset) * (radius + offset)) * along);
}

crossing_points circle_circle_intersections(const solve_geometry &first, const solve_geometry &second,
                                            double tolerance) {
    const vector2 joining = first.circle_centre() - second.circle_centre();
    const double distance = joining.length();
    const double sum = first.circle_radius() + second.circle_radius();
    const double difference = second.circle_radius() - first.circle_radius();
    // In turn: too far apart, one inside the other, or concentric. The last test also protects the
    // division by `distance`.
    if (!(distance <= sum + tolerance) || distance < std::abs(difference) - tolerance || distance < tolerance)
        return {};

    const vector2 along = joining / distance;
    // The common chord crosses the joining line at this distance from the second centre. Radii 3
    // and 4 at distance 5 give 0.5 * (5 + 1 * 7 / 5) = 3.2, and the half chord below is 0.5 * 24 /
    // 5 = 2.4.
    const vector2 middle = second.circle_centre() + 0.5 * (distance + difference * sum / distance) * along;
    if (distance > sum - tolerance || distance < std::abs(difference) + tolerance)
        return touching_at(middle);

    // Heron's formula, whose factors keep their precision when the circles nearly touch.
    const double four_areas =
        std::sqrt((distance + difference) * (distance - difference) * (sum + distance) * (sum - distance));
    return chord_ends(middle, 0.5 * four_areas / distance * along.perpendicular());
}

bool geometry_intersections(const solve_geometry &first, const curve_handle &first_start,
                            const solve_geometry &second, const curve_handle &second_start,
                            curve_handle &on_first, curve_handle &on_second) {
    const bool first_is_curve = first.is_ellipse_like();
    // Puts the circle before the line, and an ellipse or curve before anything simpler. The result
    // handles are swapped along with the shapes, so each caller's handle still receives the point
    // on its own shape.
    if ((first.kind == GRX_LINE && is_circular_kind(second)) || (!first_is_curve && second.is_ellipse_like()))
        return geometry_intersections(second, second_start, first, first_start, on_second, on_first);

    if (first_is_curve) {
        // The search works on its own handles, so that a failure leaves the caller's results as
        // they were.
        curve_handle on_curve(first), on_other(second);
        on_curve.set_from_adaptor(first_start);
        on_other.set_from_adaptor(second_start);
        if (!curve_intersections(first, on_curve, second, on_other))
            return false;
        on_first.set_from_adaptor(on_curve);
        on_second.set_from_adaptor(on_other);
        return true;
    }

    crossing_points crossings;
    if (is_circular_kind(first) && second.kind == GRX_LINE)
        crossings = circle_line_intersections(first, second);
    else if (is_circular_kind(first) && is_circular_kind(second))
        crossings = circle_circle_intersections(first, second);
    // Pairs that no branch above handles arrive here with the initial count of 0.
    if (crossings.count == 0)
        return false;

    const vector2 chosen = crossings.nearest(first_start.point());
    on_first.set_point(chosen);
    on_second.set_point(chosen);
    return true;
}

} // namespace sketch_solver
