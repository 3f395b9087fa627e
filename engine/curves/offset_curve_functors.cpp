/*
 * Finds points and lines that keep given signed distances from one or two curves. On the smooth
 * stretches the residuals are taken at the offset points and solved for the curve parameters. At a
 * corner the offset is an arc round one fixed point, so accepts_bound solves with circles or
 * directions instead, and the pair functors do this by running a one-curve functor on the other
 * curve. What was found there is kept in an optional member, which the solution methods prefer to
 * their parameter, since a parameter alone cannot tell where on the arc the solution lies.
 */
#include "engine/curves/offset_curve_functors.h"

#include "engine/curves/root_finder.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/geometry_intersections.h"

namespace sketch_solver {

namespace {

small_array<vector2, 2> as_array(const crossing_points &crossings) {
    small_array<vector2, 2> points;
    for (int index = 0; index < crossings.count; ++index)
        points.push_back(crossings.points[index]);
    return points;
}

/// Whether `place`, which has the right distance from the corner, is on the arc of that offset.
bool is_on_corner_arc(vector2 place, const curve_ref &corner, double offset) {
    // The cross product is positive to the right of the corner's direction: for direction (1, 0)
    // and a place at (0, -1) it is 1, which fits a positive offset. An offset of zero makes the
    // product zero and is refused.
    return offset * cross(place - corner.point(), corner.direction()) > 0.0 && corner.point_at_corner(place);
}

} // namespace

// ---- A point on one offset ----

bool offset_point_functor::accepts_bound(const parameter_bound &corner) {
    const curve_ref both_sides(corner, curve());
    std::optional<vector2> nearest;
    // Candidates lie both on the target line or circle and at the offset's distance from the
    // corner. There may be two, one or none, and with none the corner is refused.
    for (const vector2 place : points_around(both_sides.point(), std::abs(offset_))) {
        const bool is_nearer = !nearest || (place - present_).length() < (*nearest - present_).length();
        if (is_nearer && is_on_corner_arc(place, both_sides, offset_))
            nearest = place;
    }
    if (nearest)
        corner_solution_ = nearest;
    return nearest.has_value();
}

vector2 offset_point_functor::solution_at(double t) const {
    return corner_solution_ ? *corner_solution_ : curve_frame_at(curve(), t).offset_point(offset_);
}

function_value offset_distance_functor::value_at(const curve_frame &at) {
    return radial_miss(at.offset_point(offset_) - centre_, at.offset_rate(offset_), radius_);
}

small_array<vector2, 2> offset_distance_functor::points_around(vector2 centre, double radius) const {
    // Both circles carry a condition: radius_ about centre_ is the target, `radius` about `centre`
    // is the arc round the corner.
    return as_array(
        circle_circle_intersections(solve_circle(centre_, radius_), solve_circle(centre, radius)));
}

function_value offset_line_functor::value_at(const curve_frame &at) {
    // The offset point's distance from the line, positive on its right, provided direction_ is a
    // unit vector.
    return {cross(at.offset_point(offset_) - line_point_, direction_),
            cross(at.offset_rate(offset_), direction_)};
}

small_array<vector2, 2> offset_line_functor::points_around(vector2 centre, double radius) const {
    return as_array(
        circle_line_intersections(solve_circle(centre, radius), solve_line(line_point_, direction_)));
}

// ---- A tangent of one curve ----

function_value tangent_line_distance_functor::value_at(const curve_frame &at) {
    // The product rule would add cross(at.first, at.tangent), but the curve moves along its own
    // tangent and that term is zero.
    return {cross(at.point - point_, at.tangent) - gap_, cross(at.point - point_, at.tangent_rate)};
}

bool tangent_line_distance_functor::accepts_bound(const parameter_bound &corner) {
    const curve_ref both_sides(corner, curve());
    const vector2 to_corner = both_sides.point() - point_;
    small_array<vector2, 2> directions;
    // With the corner on the point and no gap, every direction fits, so the present one and the
    // corner's own are offered. This branch also keeps 0 / 0 out of the sine below.
    if (std::max(to_corner.length(), std::abs(gap_)) < linear_resolution()) {
        directions = {present_, unit_vector(both_sides.direction())};
    } else if (const double sine = gap_ / to_corner.length(); std::abs(sine) <= 1.0) {
        // Solves cross(to_corner, direction) = gap_ for a unit direction. With to_corner (2, 0)
        // and gap 1 the sine is 0.5, and the directions are (0.866, 0.5) and (-0.866, 0.5). The
        // factored root stays accurate as the sine nears 1. A gap longer than to_corner leaves no
        // direction.
        const vector2 along = std::sqrt((1.0 - sine) * (1.0 + sine)) * unit_vector(to_corner);
        const vector2 across = -sine * unit_vector(to_corner).perpendicular();
        directions = {across + along, across - along};
    }
    std::optional<vector2> nearest;
    for (const vector2 direction : directions) {
        const bool is_nearer = !nearest || dot(direction, present_) > dot(*nearest, present_);
        // A direction that runs against the corner is dropped, because left and right, and with
        // them the sign of the gap, depend on the heading.
        if (is_nearer && dot(direction, both_sides.direction()) >= 0.0 &&
            both_sides.direction_inside(direction))
            nearest = direction;
    }
    if (nearest)
        corner_direction_ = nearest;
    return nearest.has_value();
}

vector2 tangent_line_distance_functor::direction_at(double t) const {
    return corner_direction_ ? *corner_direction_ : curve_frame_at(curve(), t).tangent;
}

// ---- A point on two offsets ----

pair_function_value offset_intersection_functor_2d::pair_value_at(const curve_frame &first,
                                                                  const curve_frame &second) {
    return {first.offset_point(offsets_[FIRST_CURVE]) - second.offset_point(offsets_[SECOND_CURVE]),
            first.offset_rate(offsets_[FIRST_CURVE]), -second.offset_rate(offsets_[SECOND_CURVE])};
}

std::optional<double>
offset_intersection_functor_2d::accepts_bound(pair_side side, const parameter_bound &corner, double other) {
    // Without an offset there is no arc round the corner to cross.
    if (offsets_[side] == 0.0)
        return std::nullopt;
    const curve_ref both_sides(corner, *curve(side));
    // A crossing on the arc is a point of the other offset at this offset's distance from the
    // corner, which leaves one unknown. The full circle is searched, so the root must still be
    // checked against the arc.
    offset_distance_functor on_arc(*curve(opposite(side)), offsets_[opposite(side)], both_sides.point(),
                                   offsets_[side], both_sides.point());
    const param_result root = root_finder(on_arc).solve(other);
    if (!root.found() || !is_on_corner_arc(on_arc.solution_at(root.first.value), both_sides, offsets_[side]))
        return std::nullopt;
    corner_solution_ = on_arc.solution_at(root.first.value);
    return root.first.value;
}

bool offset_intersection_functor_2d::is_grazing(const curve_frame &first, const curve_frame &second) const {
    // An offset has the tangent direction of its curve, so the curves' tangents serve. The limit
    // of 0.02 is an angle of about 1.1 degrees, with opposed tangents counted too.
    return std::abs(cross(first.tangent, second.tangent)) < grazing_slope;
}

vector2 offset_intersection_functor_2d::solution_at(double first) const {
    return corner_solution_ ? *corner_solution_
                            : curve_frame_at(*curve(FIRST_CURVE), first).offset_point(offsets_[FIRST_CURVE]);
}

// ---- A tangent of two offsets ----

pair_function_value common_tangent_functor_2d::pair_value_at(const curve_frame &first,
                                                             const curve_frame &second) {
    const vector2 chord =
        first.offset_point(offsets_[FIRST_CURVE]) - second.offset_point(offsets_[SECOND_CURVE]);
    // The first offset point moves along first.tangent, so its rate drops out of the derivative of
    // the chord term and just the turn of the tangent remains.
    return {{cross(chord, first.tangent), cross(first.tangent, second.tangent)},
            {cross(chord, first.tangent_rate), cross(first.tangent_rate, second.tangent)},
            {cross(first.tangent, second.offset_rate(offsets_[SECOND_CURVE])),
             cross(first.tangent, second.tangent_rate)}};
}

std::optional<double> common_tangent_functor_2d::accepts_bound(pair_side side, const parameter_bound &corner,
                                                               double other) {
    const curve_ref both_sides(corner, *curve(side));
    const solve_geometry &other_curve = *curve(opposite(side));
    const vector2 present = curve_frame_at(other_curve, other).tangent;
    // The offset from the corner, seen along the other curve.
    const double own_offset = dot(both_sides.direction(), present) < 0.0 ? -offsets_[side] : offsets_[side];

    // The line sought lies own_offset to the right of the corner and the other curve's offset to
    // the right of that curve's tangent, so the tangent itself passes by the difference. Offsets 5
    // and 2 give a gap of 3; a corner that runs the other way gives -5 - 2 = -7.
    tangent_line_distance_functor past_corner(other_curve, both_sides.point(),
                                              own_offset - offsets_[opposite(side)], present);
    const param_result root = root_finder(past_corner).solve(other);
    if (!root.found())
        return std::nullopt;
    const vector2 direction = past_corner.direction_at(root.first.value);
    if (!both_sides.direction_inside(direction))
        return std::nullopt;
    // The line is stored with the heading of the other curve, which is why the offset with the
    // adapted sign is used here.
    corner_solution_ = {both_sides.point() + own_offset * direction.perpendicular(), direction};
    return root.first.value;
}

bool common_tangent_functor_2d::is_grazing(const curve_frame &first, const curve_frame &second) const {
    const double bend = std::abs(first.curvature()) + std::abs(second.curvature());
    // Offsetting moves the points across the tangent, so their distance along it can be read from
    // the curves themselves. Points 0.1 apart with curvatures of 0.05 each give 0.01, which is
    // grazing; 1 apart they give 0.1, which is not.
    return std::abs(dot(first.point - second.point, first.tangent)) * bend < grazing_slope;
}

common_tangent_functor_2d::tangent_line common_tangent_functor_2d::solution_at(double second) const {
    if (corner_solution_)
        return *corner_solution_;
    const curve_frame touch = curve_frame_at(*curve(SECOND_CURVE), second);
    return {touch.offset_point(offsets_[SECOND_CURVE]), touch.tangent};
}

} // namespace sketch_solver
