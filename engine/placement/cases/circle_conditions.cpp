/*
 * Finds the circles that meet three conditions, working with centre and radius as one point in
 * three dimensions. solve_conditions puts a point condition first if there is one and moves the
 * origin to it, turns the other two conditions into planes and intersects these. It then pierces
 * the first condition with the resulting line. Coordinates are relative to that origin until
 * circle_at adds it back. An empty optional means dependent conditions, while an empty set of
 * solutions means that no circle fits. The remaining functions test finished circles against their
 * conditions.
 */
#include "engine/placement/cases/circle_conditions.h"

#include "engine/base/resolution_context.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// A point or a direction in the space of circles.
struct vector3 {
    vector2 centre;
    double radius = 0.0;

    vector3 operator+(const vector3 &other) const { return {centre + other.centre, radius + other.radius}; }
    vector3 operator*(double factor) const { return {centre * factor, radius * factor}; }
    double dot(const vector3 &other) const { return centre.dot(other.centre) + radius * other.radius; }
    double length() const { return std::sqrt(dot(*this)); }
    vector3 cross(const vector3 &other) const {
        return {(centre * other.radius - other.centre * radius).perpendicular(), centre.cross(other.centre)};
    }
};

/// The points p with `normal.dot(p) == level`.
struct plane {
    // Not always of unit length: a rim line gives (normal, -1), and coinciding cones give zero.
    vector3 normal;
    double level = 0.0;
};

struct straight_line {
    vector3 start;
    vector3 direction; ///< of unit length
};

/// Coordinates count from the circle at the apex of a cone, where its equation has no linear part. That
/// depends on known geometry alone, so every start of a solve leads to the same rounding.
circle_value origin_of(const circle_condition &condition) {
    // At the apex the reach is zero: a rim offset of 3 puts it at radius -3.
    return {condition.anchor, condition.on_rim ? -condition.offset : 0.0};
}

circle_value circle_at(const vector3 &place, const circle_value &origin) {
    return {origin.centre + place.centre, origin.radius + place.radius};
}

/// The plane of a line, or the one in which a cone meets the cone at `origin`.
plane plane_of(const circle_condition &condition, const circle_value &origin) {
    const vector2 anchor = condition.anchor - origin.centre;
    const double reach = condition.reach(origin.radius);
    if (condition.to_line)
        return {{condition.normal, condition.on_rim ? -1.0 : 0.0}, dot(condition.normal, anchor) + reach};

    assert(condition.on_rim);
    // Subtracting x² + y² = r² from the other cone's equation leaves anchor · centre + reach * r =
    // (distance² - reach²) / 2. This holds only while the origin is the first cone's apex. With
    // distance 5 and reach 3 the right side is 8, before scaling to a unit normal.
    const vector3 normal{anchor, reach};
    const double length = normal.length();
    // Both cones share an apex. The zero normal makes meeting_line fail, which reports the
    // conditions as dependent.
    if (length < linear_resolution())
        return {};
    const double distance = anchor.length();
    // The factored difference of squares keeps its digits when distance and reach are nearly
    // equal.
    return {normal * (1.0 / length), 0.5 * (distance - reach) * (distance + reach) / length};
}

std::optional<straight_line> meeting_line(const plane &first, const plane &second) {
    const vector3 along = first.normal.cross(second.normal);
    const double sine = along.length();
    // Written as a negation so that NaN is refused as well.
    if (!(sine >= angular_resolution()))
        return std::nullopt;
    const vector3 direction = along * (1.0 / sine);
    // The point of both planes that is nearest to the origin. One division by the sine is already
    // in `direction`, the other follows below.
    const vector3 start =
        second.normal.cross(direction) * first.level + direction.cross(first.normal) * second.level;
    return straight_line{start * (1.0 / sine), direction};
}

std::optional<circle_solutions> pierce_plane(const straight_line &line, const plane &last,
                                             const circle_value &origin) {
    const double slope = last.normal.dot(line.direction);
    if (!(std::abs(slope) > angular_resolution()))
        return std::nullopt;
    circle_solutions found;
    found.add(circle_at(line.start + line.direction * ((last.level - last.normal.dot(line.start)) / slope),
                        origin));
    return found;
}

/// `conditions[0]` is the cone or the cylinder, and gives the origin.
std::optional<circle_solutions> pierce_quadric(const straight_line &line,
                                               const three_conditions &conditions) {
    const circle_condition &quadric = conditions[0];
    // The bilinear form of x² + y² - r² for a cone, or of x² + y² for a cylinder.
    const auto form = [&](const vector3 &first, const vector3 &second) {
        return dot(first.centre, second.centre) - (quadric.on_rim ? first.radius * second.radius : 0.0);
    };
    const auto circle_along = [&](double t) {
        return circle_at(line.start + line.direction * t, origin_of(quadric));
    };
    // quadratic * t^2 + 2 * half_linear * t + constant = 0
    const double quadratic = form(line.direction, line.direction);
    const double half_linear = form(line.start, line.direction);
    const double constant =
        form(line.start, line.start) - (quadric.on_rim ? 0.0 : quadric.offset * quadric.offset);
    const double discriminant = half_linear * half_linear - quadratic * constant;

    circle_solutions found;
    // The direction has unit length, so this compares a pure number. It vanishes for a line
    // parallel to a side of the cone, or to the axis of the cylinder.
    const bool one_root_at_infinity = std::abs(quadratic) < angular_resolution();
    if (one_root_at_infinity && std::abs(half_linear) < linear_resolution())
        return std::nullopt;

    // A double root comes out of the square root with half of its digits, or not at all. Take it as such.
    if (!one_root_at_infinity && satisfies(circle_along(-half_linear / quadratic), conditions)) {
        // This parameter lies midway between the roots, so it also serves when rounding has pushed
        // the discriminant below zero.
        found.add(circle_along(-half_linear / quadratic));
        found.approximate = true;
    } else if (discriminant > 0.0) {
        // Both terms have the same sign, so nothing cancels. For t² - 6t + 8 = 0 this is 4, and
        // the roots are 8 / 4 = 2 and 4 / 1 = 4.
        const double without_cancellation =
            -(half_linear + std::copysign(std::sqrt(discriminant), half_linear));
        // This root stays finite as the quadratic term vanishes; the other divides by that term.
        found.add(circle_along(constant / without_cancellation));
        if (!one_root_at_infinity)
            found.add(circle_along(without_cancellation / quadratic));
        found.approximate = one_root_at_infinity;
    }
    return found;
}

// For a point this is half the gradient of the squared equation, which avoids a division by the
// distance and leaves the sign of the determinant alone.
vector3 gradient(const circle_condition &condition, const circle_value &circle) {
    if (condition.to_line)
        return {condition.normal, condition.on_rim ? -1.0 : 0.0};
    return {circle.centre - condition.anchor, condition.on_rim ? -condition.reach(circle.radius) : 0.0};
}

} // namespace

double circle_condition::residual(const circle_value &circle) const {
    const vector2 from_anchor = circle.centre - anchor;
    // The absolute value admits both senses of a point condition; keeps_sense separates them.
    return to_line ? dot(from_anchor, normal) - reach(circle.radius)
                   : from_anchor.length() - std::abs(reach(circle.radius));
}

bool circle_condition::keeps_sense(const circle_value &circle) const {
    // A reach within the resolution of zero passes for either sense.
    return to_line || !on_rim || sense * reach(circle.radius) > -linear_resolution();
}

bool satisfies(const circle_value &circle, const three_conditions &conditions) {
    return std::ranges::all_of(conditions, [&](const circle_condition &condition) {
        return std::abs(condition.residual(circle)) < linear_resolution();
    });
}

// Exchanging two conditions flips the sign, so compare only values taken with the same order.
double handedness(const circle_value &circle, const three_conditions &conditions) {
    return gradient(conditions[0], circle)
        .dot(gradient(conditions[1], circle).cross(gradient(conditions[2], circle)));
}

std::optional<circle_solutions> solve_conditions(const three_conditions &conditions) {
    three_conditions ordered = conditions;
    // plane_of can only turn a point condition into a plane relative to another cone, so a point
    // has to lead.
    if (const auto point = std::ranges::find(ordered, false, &circle_condition::to_line);
        point != ordered.end())
        std::swap(ordered[0], *point);

    const circle_value origin = origin_of(ordered[0]);
    const auto line = meeting_line(plane_of(ordered[1], origin), plane_of(ordered[2], origin));
    if (!line)
        return std::nullopt;
    return ordered[0].to_line ? pierce_plane(*line, plane_of(ordered[0], origin), origin)
                              : pierce_quadric(*line, ordered);
}

} // namespace sketch_solver
