/*
 * Finds feet, tangent places and line crossings of an ellipse as angles of its parameter. Feet
 * come from a point turned into the ellipse's frame and mirrored into one quadrant, where the
 * signs at known angles bracket each root; the result is then mirrored back. Tangents and
 * crossings follow directly from the cross products of the axes with the direction. Some answers
 * are reduced to one turn, while others keep to a reference or to the order of the feet.
 */
#include "engine/curves/ellipse_points.h"

#include "engine/base/angles.h"
#include "engine/curves/bracketed_root.h"
#include "engine/nodes/shapes/solve_ellipse.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The normals through a point, with the point mirrored into the first quadrant of the ellipse's own frame.
/// There the nearest foot lies in the first quadrant and the farthest in the third, and two more appear in
/// one other quadrant. Each is bracketed, which holds up where the quartic of these feet loses its roots:
/// near the axes, and on nearly round or very flat ellipses.
class normals_through {
public:
    normals_through(vector2 point, const solve_geometry &ellipse) {
        const vector2 offset = point - ellipse.ellipse_centre();
        const vector2 heading = ellipse.ellipse_direction();
        const double a = ellipse.ellipse_major_radius();
        const double b = ellipse.ellipse_minor_radius();
        // Rounding must not choose the side for a point on an axis.
        const double noise = epsilon * (point.length() + a);
        // The tests for the centre, for an axis and for the mirrored side compare with exact zero,
        // so they rely on this snapping.
        const auto cleaned = [noise](double length) { return std::abs(length) < noise ? 0.0 : length; };
        local_ = {cleaned(dot(heading, offset)), cleaned(cross(heading, offset))};
        along_ = a * std::abs(local_.x);
        across_ = b * std::abs(local_.y);
        excess_ = (a - b) * (a + b);
    }

    bool is_centre() const { return local_ == vector2{}; }

    double nearest() const {
        // On an axis the condition is already zero at a vertex, so the vertex is answered without
        // a search where it is the nearest foot. With radii 5 and 3 `excess_` is 16: a point 4
        // along the major axis gives 20 and the vertex, one 2 along gives 10 and a search.
        if (along_ == 0.0 && excess_ >= 0.0)
            return unmirrored(quarter_turn);
        if (across_ == 0.0 && along_ >= excess_)
            return unmirrored(0.0);
        return foot_between(quarter_turn, 0.0);
    }

    double farthest() const { return foot_between(half_turn, half_turn + quarter_turn); }

    /// The two that a point inside the evolute has besides.
    ellipse_angles further() const {
        // Inside the evolute the cube roots' length, cubed, stays below `excess_`. For radii 5 and
        // 3 the point (1, 1) gives 5 and 3, hence about 11.2 against 16, and so four normals. A
        // circle never passes.
        const vector2 roots{std::cbrt(along_), std::cbrt(across_)};
        if (!(std::pow(roots.length(), 3.0) < std::abs(excess_)))
            return {};
        // At this angle from the axis the condition has the sign opposite to that at both ends of
        // the quadrant, so it parts the two roots. At the centre `atan2` would give 0, an end
        // itself.
        const double split = is_centre() ? 0.5 * quarter_turn : std::atan2(roots.y, roots.x);
        if (excess_ > 0.0)
            return {foot_between(-split, -quarter_turn), foot_between(-split, 0.0)};
        return {foot_between(quarter_turn, half_turn - split), foot_between(half_turn, half_turn - split)};
    }

private:
    double foot_between(double negative_at, double positive_at) const {
        // Minus half the derivative of the squared distance to the ellipse point at `angle`, with
        // its slope. It falls through zero at a nearest foot and rises through it at a farthest,
        // which settles the order of the two ends.
        return unmirrored(root_between(negative_at, positive_at, [this](double angle) {
            const double sine = std::sin(angle);
            const double cosine = std::cos(angle);
            return function_value{excess_ * sine * cosine - along_ * sine + across_ * cosine,
                                  excess_ * (cosine - sine) * (cosine + sine) - along_ * cosine -
                                      across_ * sine};
        }));
    }

    // For a point with both coordinates negative, 30 degrees becomes 150 and then 210.
    double unmirrored(double angle) const {
        if (local_.x < 0.0)
            angle = half_turn - angle;
        return reduce_to_full_turn(local_.y < 0.0 ? -angle : angle);
    }

    vector2 local_;
    double along_;
    double across_;
    double excess_;
};

// Of the two places with this tangent, the one farthest to the right of `direction`; the other is
// half a turn on. Crossings rely on that side.
double tangent_angle(vector2 direction, const solve_geometry &ellipse) {
    const auto [major_axis, minor_axis] = ellipse_axes(ellipse.underlying_geometry());
    return std::atan2(cross(minor_axis, direction), cross(major_axis, direction));
}

} // namespace

double ellipse_foot_start(vector2 point, const solve_geometry &curve) {
    const solve_geometry &ellipse = curve.underlying_geometry();
    const normals_through normals(point, ellipse);
    const double angle = normals.nearest();
    if (!normals.is_centre())
        return angle;
    // Both feet of the centre are equally near, so the drawing's axes decide. With the major axis
    // pointing up, a quarter turn lies to the left, and three quarters are answered.
    const vector2 towards = ellipse_point_at(ellipse, angle) - point;
    const double ahead = std::abs(towards.x) > linear_resolution() ? towards.x : towards.y;
    return ahead < 0.0 ? angle + half_turn : angle;
}

double offset_ellipse_foot_angle(vector2 point, const solve_geometry &offset) {
    // The candidates are feet on the ellipse beneath, but the gaps are taken on the offset itself.
    const auto gap_at = [&](double angle) { return (offset.evaluate(angle).point - point).length(); };
    double nearest = ellipse_foot_start(point, offset);
    for (const double angle : ellipse_normal_angles(point, offset.underlying_geometry()))
        if (gap_at(angle) < gap_at(nearest) - linear_resolution())
            nearest = reduce_to_full_turn(angle);
    return nearest;
}

vector2 ellipse_foot_point(vector2 point, const solve_geometry &ellipse) {
    return ellipse.evaluate(ellipse_foot_start(point, ellipse)).point;
}

double ellipse_distance(vector2 point, const solve_geometry &ellipse) {
    return (ellipse_foot_point(point, ellipse) - point).length();
}

ellipse_angles ellipse_normal_angles(vector2 point, const solve_geometry &ellipse) {
    const normals_through normals(point, ellipse.underlying_geometry());
    const double nearest = normals.nearest();
    ellipse_angles angles = normals.further();
    angles.push_back(normals.farthest());
    // Lifts each angle to at most a turn above the nearest, so that sorting leaves that one first.
    // With the nearest at 6, a foot at 3 becomes about 9.28, so angles beyond a full turn are
    // normal here.
    for (double &angle : angles)
        angle = nearest + reduce_to_full_turn(angle - nearest);
    angles.push_back(nearest);
    std::ranges::stable_sort(angles);
    return angles;
}

double ellipse_tangent_angle_near(vector2 direction, double reference, const solve_geometry &ellipse) {
    // For a tangent at 0.2 and a reference of 3.0 the remainder is about 0.34, which gives 3.34,
    // the opposite place.
    return reference + std::remainder(tangent_angle(direction, ellipse) - reference, half_turn);
}

double ellipse_line_tangent_angle(const solve_geometry &ellipse, vector2 line_point, vector2 direction) {
    const double angle = tangent_angle(direction, ellipse);
    const auto gap_at = [&](double t) {
        return std::abs(cross(ellipse.evaluate(t).point - line_point, direction));
    };
    return gap_at(angle + half_turn) > gap_at(angle) ? angle : angle + half_turn;
}

ellipse_angles ellipse_line_crossings(const solve_geometry &ellipse, vector2 line_point, vector2 direction) {
    // The ellipse lies `offset + reach * cos(angle - farthest)` to the right of the line.
    const auto [major_axis, minor_axis] = ellipse_axes(ellipse);
    const double offset = cross(ellipse.ellipse_centre() - line_point, direction);
    const double reach = std::hypot(cross(major_axis, direction), cross(minor_axis, direction));
    if (!(std::abs(offset) <= reach + linear_resolution()) || reach == 0.0)
        return {};
    const double farthest = tangent_angle(direction, ellipse);
    const double half_arc = std::acos(std::clamp(-offset / reach, -1.0, 1.0));
    return {reduce_to_full_turn(farthest - half_arc), reduce_to_full_turn(farthest + half_arc)};
}

} // namespace sketch_solver
