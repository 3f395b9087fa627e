// A rim condition on a point is a cone and a centre condition on a point a cylinder; these two meet in no
// plane. So the two rim conditions are first turned into a curve on which the centre runs.

#include "engine/base/resolution_context.h"
#include "engine/placement/cases/circle_conditions.h"

#include <cmath>
#include <span>

namespace sketch_solver {

namespace {

/// Up to four numbers in ascending order.
struct real_roots {
    std::array<double, 4> values{};
    std::size_t count = 0;

    void add(double value) { values[count++] = value; }
    std::span<const double> all() const { return {values.data(), count}; }
};

/// The root of a function that changes its sign once between the bounds, to the last digit that counts.
template <class Function>
double bisect(const Function &function, double low, double high) {
    constexpr int halvings = 64;
    const bool rises = function(low) < 0.0;
    for (int step = 0; step < halvings; ++step) {
        const double middle = 0.5 * (low + high);
        ((function(middle) < 0.0) == rises ? low : high) = middle;
    }
    return 0.5 * (low + high);
}

/// The sign changes within `bound` of zero of a function that is monotonic between its `turning_points`.
template <class Function>
real_roots roots_between(const Function &function, const real_roots &turning_points, double bound) {
    real_roots roots;
    double low = -bound;
    const auto search_up_to = [&](double high) {
        if ((function(low) < 0.0) != (function(high) < 0.0))
            roots.add(bisect(function, low, high));
        low = high;
    };
    for (const double point : turning_points.all()) {
        if (std::abs(point) < bound)
            search_up_to(point);
    }
    search_up_to(bound);
    return roots;
}

/// Two rim points with equal offsets: the centre runs on their bisector, and the radius follows from it.
std::optional<circle_solutions> centres_on_bisector(const circle_condition &first,
                                                    const circle_condition &second,
                                                    const circle_condition &centre) {
    const vector2 joining = first.anchor - second.anchor;
    if (joining.length() < linear_resolution())
        return std::nullopt;
    const circle_condition bisector =
        centre_on_line(interpolate(first.anchor, second.anchor, 0.5), unit_vector(joining));

    auto found = solve_conditions({centre, bisector, radius_equals(0.0)});
    for (int index = 0; found && index < found->count; ++index) {
        circle_value &circle = found->circles[index];
        circle.radius = first.sense * (circle.centre - first.anchor).length() - first.offset;
    }
    return found;
}

/// A rim point and a rim line: the centre runs on a parabola whose focus is the point. `depth` is how much
/// further than its reach from the point the centre lies along the line's normal.
circle_solutions centres_on_parabola(const circle_condition &point, const circle_condition &line,
                                     const circle_condition &centre, double depth) {
    const vector2 along = line.normal.perpendicular();
    const auto circle_at = [&](double slide) {
        const double reach = -(slide * slide + depth * depth) / (2.0 * depth);
        return circle_value{point.anchor + slide * along + (reach + depth) * line.normal,
                            reach - point.offset};
    };
    const auto miss = [&](double slide) { return centre.residual(circle_at(slide)); };

    // The distance from the known centre turns where this cubic vanishes, and the cubic where its slope does.
    const vector2 known = centre.anchor - point.anchor;
    const double linear = depth * (depth + 2.0 * dot(known, line.normal));
    const double constant = -2.0 * depth * depth * dot(known, along);
    const auto cubic = [&](double slide) { return (slide * slide + linear) * slide + constant; };
    real_roots flat_points;
    if (linear < 0.0) {
        flat_points.add(-std::sqrt(-linear / 3.0));
        flat_points.add(std::sqrt(-linear / 3.0));
    }
    const double bound = 2.0 * (std::abs(dot(known, along)) + std::abs(centre.offset) + linear_resolution());
    const real_roots turning_points = roots_between(cubic, flat_points, bound);

    // A turning point that meets the condition is a double root, and stands for the roots on both its sides.
    circle_solutions found;
    double low = -bound;
    bool low_is_root = false;
    const auto search_up_to = [&](double high, bool high_is_root) {
        if (high_is_root) {
            found.add(circle_at(high));
            found.approximate = true;
        } else if (!low_is_root && (miss(low) < 0.0) != (miss(high) < 0.0)) {
            found.add(circle_at(bisect(miss, low, high)));
        }
        low = high;
        low_is_root = high_is_root;
    };
    for (const double slide : turning_points.all())
        search_up_to(slide, std::abs(miss(slide)) < linear_resolution());
    search_up_to(bound, false);
    return found;
}

} // namespace

std::optional<circle_solutions> solve_centre_on_circle(const circle_condition &rim_point,
                                                       const circle_condition &other_rim,
                                                       const circle_condition &centre) {
    if (!other_rim.to_line) {
        if (std::abs(rim_point.offset - other_rim.offset) > linear_resolution())
            return circle_solutions{};
        return centres_on_bisector(rim_point, other_rim, centre);
    }

    const double depth =
        dot(other_rim.anchor - rim_point.anchor, other_rim.normal) + other_rim.offset - rim_point.offset;
    if (std::abs(depth) >= linear_resolution())
        return centres_on_parabola(rim_point, other_rim, centre, depth);

    // The circle touches the line in the point: the parabola closes up to the normal there.
    auto found = solve_conditions(
        {centre, other_rim, centre_on_line(rim_point.anchor, other_rim.normal.perpendicular())});
    if (found)
        found->approximate = true;
    return found;
}

} // namespace sketch_solver
