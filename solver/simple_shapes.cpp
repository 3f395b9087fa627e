/*
 * Reduces model elements to plain points, lines and circles, and measures how far such shapes are
 * from a geometric relation. simple_shape::of copies the coordinates out, and gaps_of works on
 * those copies alone, choosing the measure by the relation and the kinds of shape. Zero means that
 * a relation holds; for a dimension the result is its present value. The third shape gives a
 * direction, a joint, a mirror axis or the point that is to be equally far from both.
 */
#include "solver/simple_shapes.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "solver/element_queries.h"

#include <cmath>

namespace sketch_solver {

namespace {

using gap_array = std::array<double, 3>;
using enum simple_shape::form;

vector2 at(const QEBQZMathPoint &point) { return {point.GetX(), point.GetY()}; }

/// Counts positive to the left of the line.
double offset_from(const simple_shape &line, vector2 point) {
    return cross(line.direction(), point - line.a);
}

/// From rim to rim, where they come nearest to touching. A point has a rim without radius.
double clearance(const simple_shape &first, const simple_shape &second) {
    // Puts the line first. Two lines must not come here, as the swap would never end; gaps_of
    // sends them elsewhere.
    if (second.is_line())
        return clearance(second, first);
    if (first.is_line()) {
        const double offset = offset_from(first, second.a);
        // Keeps the side: a centre 5 to the right and a radius of 2 give -5 + 2 = -3, while a
        // centre 1 to the left gives 1 - 2 = -1, as the line then cuts the circle.
        return offset - std::copysign(second.radius, offset);
    }
    const double apart = (second.a - first.a).length();
    const double outside = apart - first.radius - second.radius;
    const double inside = apart - std::abs(first.radius - second.radius);
    // Radii 5 and 2 with centres 6 apart give -1 outside and 3 inside, so -1 counts; 4 apart they
    // give -3 and 1, so 1 counts.
    return std::abs(outside) < std::abs(inside) ? outside : inside;
}

gap_array between_lines(const simple_shape &first, const simple_shape &second, double lever) {
    return {lever * cross(first.direction(), second.direction()), offset_from(second, first.middle())};
}

gap_array between_points(vector2 first, vector2 second) { return {second.x - first.x, second.y - first.y}; }

gap_array between_like(const simple_shape &first, const simple_shape &second, double lever) {
    if (first.is_line())
        return between_lines(first, second, lever);
    return {second.a.x - first.a.x, second.a.y - first.a.y, second.radius - first.radius};
}

/// Two curves that run into each other at `joint`. There their clearance has an extreme and says nothing.
double kink(const simple_shape &first, const simple_shape &second, vector2 joint) {
    if (first.is_line())
        return dot(first.direction(), joint - second.a);
    if (second.is_line())
        return dot(second.direction(), joint - first.a);
    // How far the joint lies off the line of centres, on which two circles touch.
    return cross(unit_vector(second.a - first.a), joint - first.a);
}

simple_shape mirrored(simple_shape shape, const simple_shape &axis) {
    for (vector2 *point : {&shape.a, &shape.b})
        *point += 2.0 * offset_from(axis, *point) * axis.direction().perpendicular();
    return shape;
}

} // namespace

simple_shape simple_shape::of(const QEBQZElementH &element) {
    if (!is_live(element))
        return {};
    if (is_point(element)) {
        const vector2 place = at(as<QEBQZCartesianPoint>(element).GetPoint());
        return {point, place, place};
    }
    if (is_bounded_line(element)) {
        const QEBQZLineBd &line = as<QEBQZLineBd>(element);
        // The variable hides the enumerator of the same name, which therefore needs its scope.
        return {form::line, at(line.GetBegin()), at(line.GetEnd())};
    }
    if (is_a(element, QEBQZCircleBd_Type)) {
        const QEBQZCircleBd &circle = as<QEBQZCircleBd>(element);
        const vector2 centre = at(circle.GetCenter());
        return {form::circle, centre, centre, circle.GetRadius()};
    }
    return {};
}

std::optional<gap_array> gaps_of(QEB2DCstType type, const simple_shape &first, const simple_shape &second,
                                 const simple_shape &third, double lever) {
    using enum QEB2DCstType;
    const bool are_lines = first.is_line() && second.is_line(), are_alike = first.kind == second.kind;
    // Radius and Length never read the second shape, so they are answered before its kind is
    // tested.
    if (type == Radius)
        return gap_array{first.radius};
    if (type == Length)
        return gap_array{third.is_line() ? dot(first.b - first.a, third.direction())
                                         : (first.b - first.a).length()};
    // An empty result differs from three zeros, which would say that the relation holds.
    if (first.kind == other || second.kind == other)
        return {};
    switch (type) {
    case Parallelism:
        if (are_lines)
            return gap_array{lever * cross(first.direction(), second.direction())};
        break;
    case Perpendicularity:
        if (are_lines)
            return gap_array{lever * dot(first.direction(), second.direction())};
        break;
    case Angle:
        // Cosine and sine together tell angles apart over a full turn: at 90 degrees and a lever
        // of 10 they are 0 and 10.
        return gap_array{lever * dot(first.direction(), second.direction()),
                         lever * cross(first.direction(), second.direction())};
    case Concentricity:
        if (!first.is_line() && !second.is_line())
            return between_points(first.a, second.a);
        break;
    case Coincidence:
        return are_alike ? between_like(first, second, lever) : gap_array{clearance(first, second)};
    case Distance:
        if (third.is_line())
            return gap_array{dot(second.a - first.a, third.direction())};
        return are_lines ? between_lines(first, second, lever) : gap_array{clearance(first, second)};
    case Tangency:
        if (!are_lines)
            return gap_array{third.kind == point ? kink(first, second, third.a) : clearance(first, second)};
        break;
    case Symmetry:
        if (are_alike && third.is_line())
            return between_like(first, mirrored(second, third), lever);
        break;
    case EquidistantPoint:
        if (third.kind != point)
            break;
        // Sides do not count, so a point 3 to the left of one line and 3 to the right of the other
        // gives 0.
        if (are_lines)
            return gap_array{std::abs(offset_from(first, third.a)) - std::abs(offset_from(second, third.a))};
        return gap_array{(first.a - third.a).length() - (second.a - third.a).length()};
    case MidPoint:
        return between_points(first.middle(), second.a);
    default:
        break;
    }
    return {};
}

} // namespace sketch_solver
