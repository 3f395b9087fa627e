/*
 * Sets the two handles for an ellipse and the geometry it faces. Two partners that both have an
 * angle parameter go to a search over pairs. For a point, line or circle an angle on the ellipse
 * is chosen first, and the other end follows from it; a partner of no such kind gets false.
 */
#include "engine/curves/ellipse_nearest_points.h"

#include "engine/curves/ellipse_points.h"
#include "engine/curves/parameter_domain.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/geometry/point_pairs.h"

namespace sketch_solver {

namespace {

/// Of the normals through the centre, the one on which the rim is nearest; the shortest of equally good ones.
double foot_facing_circle(const solve_geometry &ellipse, const solve_geometry &circle) {
    // Measured to the rim, since the foot nearest to the centre may miss it: with radii 5 and 3
    // around the centre of a circle of radius 5, that foot is 2 from the rim, the end of the major
    // axis 0.
    const auto gap_at = [&](double angle) {
        return distance_to_geometry(ellipse.evaluate(angle).point, circle);
    };
    double best = ellipse_foot_start(circle.circle_centre(), ellipse);
    for (const double angle : ellipse_normal_angles(circle.circle_centre(), ellipse))
        if (gap_at(angle) < gap_at(best) - zero_tolerance())
            best = angle;
    return best;
}

} // namespace

bool ellipse_pair_points(const solve_geometry &ellipse, const solve_geometry &other, curve_handle &on_ellipse,
                         curve_handle &on_other) {
    if (!has_angle_parameter(ellipse))
        return false;
    if (has_angle_parameter(other))
        return closest_extremal_pair(ellipse, other, curve_relation::nearest, on_ellipse, on_other);

    if (other.kind == GRX_POINT)
        on_ellipse.set_parameter(ellipse_foot_start(other.point(), ellipse));
    else if (other.kind == GRX_LINE)
        on_ellipse.set_parameter(
            ellipse_line_tangent_angle(ellipse, other.line_point(), other.line_direction()));
    else if (is_circular_kind(other))
        on_ellipse.set_parameter(foot_facing_circle(ellipse, other));
    else
        return false;
    // Has to come after the ellipse handle is set, as it starts from that handle's new point.
    on_other.set_point(*closest_point(on_ellipse.point(), other));
    return true;
}

} // namespace sketch_solver
