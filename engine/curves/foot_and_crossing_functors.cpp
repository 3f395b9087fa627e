/*
 * Supplies residuals and their derivatives by the curve parameter for conditions on one curve or
 * on a pair, so that a root finder can look for feet, tangent points and crossings. At a corner
 * the tangent jumps and the smooth residual may pass over its root, so accepts_bound decides there
 * from the wedge between the two sides. For a pair it does so by finding the foot of the corner on
 * the other curve, and hands back that foot's parameter.
 */
#include "engine/curves/foot_and_crossing_functors.h"

#include "engine/curves/curve_nearest_points.h"

namespace sketch_solver {

function_value foot_functor::value_at(const curve_frame &at) {
    const vector2 away = point_ - at.point;
    // Product rule: a rising parameter carries the curve point by at.first towards the foot, which
    // shortens what is left along the tangent, hence the minus.
    return {dot(away, at.tangent), dot(away, at.tangent_rate) - dot(at.first, at.tangent)};
}

/// A point of the curve is its own foot, also at a cusp.
bool foot_functor::needs_tangent(const curve_point &at) const {
    return (point_ - at.point).length() >= linear_resolution();
}

bool foot_functor::accepts_bound(const parameter_bound &corner) {
    return curve_ref(corner, curve()).point_at_corner(point_);
}

function_value line_tangent_functor::value_at(const curve_frame &at) {
    // With two unit vectors this is the sine of the angle between them, so opposed directions are
    // roots as well as equal ones.
    return {cross(direction_, at.tangent), cross(direction_, at.tangent_rate)};
}

bool line_tangent_functor::accepts_bound(const parameter_bound &corner) {
    return curve_ref(corner, curve()).direction_inside(direction_);
}

crossing_functor::crossing_functor(const solve_geometry &curve, const solve_geometry &line_or_circle)
    : curve_functor(curve), is_line_(line_or_circle.kind == GRX_LINE), position_(line_or_circle.position()),
      direction_(line_or_circle.direction()), radius_(line_or_circle.circle_radius()) {}

function_value crossing_functor::value_at(const curve_frame &at) {
    const vector2 away = at.point - position_;
    // Both branches work from at.first and never read the unit tangent, which is why needs_tangent
    // can answer false. For a line radius_ plays no part.
    if (is_line_)
        return {cross(away, direction_), cross(at.first, direction_)};
    return radial_miss(away, at.first, radius_);
}

pair_function_value curve_pair_relation_functor::pair_value_at(const curve_frame &first,
                                                               const curve_frame &second) {
    const vector2 apart = first.point - second.point;
    const vector2 tangent = normal_of_ == FIRST_CURVE ? first.tangent : second.tangent;
    pair_function_value result;
    result.value.x = dot(apart, tangent);
    result.by_first.x = dot(first.first, tangent);
    result.by_second.x = -dot(second.first, tangent);
    // The chosen tangent turns with the parameter of its own curve alone, so just that derivative
    // gets the second term of the product rule.
    if (normal_of_ == FIRST_CURVE)
        result.by_first.x += dot(apart, first.tangent_rate);
    else
        result.by_second.x += dot(apart, second.tangent_rate);

    // Tangents (1, 0) and (0, 1) give 0 by dot and 1 by cross, so they satisfy `normal` and fail
    // the two parallel relations.
    const auto product = relation_ == curve_relation::normal ? dot : cross;
    result.value.y = product(first.tangent, second.tangent);
    result.by_first.y = product(first.tangent_rate, second.tangent);
    result.by_second.y = product(first.tangent, second.tangent_rate);
    return result;
}

std::optional<double>
curve_pair_relation_functor::accepts_bound(pair_side side, const parameter_bound &corner, double other) {
    const curve_ref both_sides(corner, *curve(side));
    if (both_sides.is_torn())
        return std::nullopt;
    const solve_geometry &other_curve = *curve(opposite(side));
    // The corner stays put, which leaves one unknown: the foot on the other curve, searched from
    // `other`.
    const param_result foot = closest_point_on_curve(both_sides.point(), other, other_curve);
    if (!foot.found())
        return std::nullopt;

    const curve_frame there = curve_frame_at(other_curve, foot.first.value);
    return is_at_corner(both_sides, there, foot.first.corner.has_value()) ? std::optional(foot.first.value)
                                                                          : std::nullopt;
}

/// A corner that lies on the other curve is in the wedge whatever its direction, but may pierce it.
bool curve_pair_relation_functor::is_at_corner(const curve_ref &corner, const curve_frame &foot,
                                               bool foot_is_corner) const {
    const bool by_direction =
        relation_ == curve_relation::touching || (foot.point - corner.point()).length() < linear_resolution();
    // A foot that is itself a corner has no single tangent to compare, so its place is tested
    // instead of a direction.
    if (foot_is_corner || !by_direction)
        return corner.point_at_corner(foot.point);
    return corner.direction_inside(relation_ == curve_relation::normal ? foot.normal() : foot.tangent);
}

} // namespace sketch_solver
