#include "engine/placement/geometry/point_pairs.h"

#include "engine/base/angles.h"
#include "engine/curves/curve_nearest_points.h"
#include "engine/curves/curve_scans.h"
#include "engine/curves/ellipse_points.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_intersections.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <limits>

namespace sketch_solver {

namespace {

/// Each pair of kinds is worked out with the earlier one first.
enum class pair_rank { point, line, circle, ellipse, curve, none };

pair_rank rank_of(const solve_geometry &shape) {
    if (shape.kind == GRX_POINT)
        return pair_rank::point;
    if (shape.kind == GRX_LINE)
        return pair_rank::line;
    if (is_circular_kind(shape))
        return pair_rank::circle;
    if (shape.kind == GRX_ELLIPSE)
        return pair_rank::ellipse;
    return shape.is_ellipse_like() ? pair_rank::curve : pair_rank::none;
}

point_pair_list with_ends_exchanged(point_pair_list pairs) {
    for (point_pair &pair : pairs)
        std::swap(pair.on_first, pair.on_second);
    return pairs;
}

/// The closed forms are never cut.
point_pair_list cut_to(int capacity, const solve_geometry &later, point_pair_list pairs) {
    constexpr int most_closed_form_pairs = 8;
    const int most =
        rank_of(later) == pair_rank::curve ? capacity : std::max(capacity, most_closed_form_pairs);
    if (std::cmp_greater(pairs.size(), most))
        pairs.resize(std::max(most, 0));
    return pairs;
}

curve_handle handle_at(vector2 point) {
    curve_handle handle;
    handle.set_point(point);
    return handle;
}

curve_handle handle_at(const solve_geometry &curve, double t) {
    curve_handle handle(curve);
    handle.set_parameter(t);
    return handle;
}

vector2 across_centre(vector2 point, const solve_geometry &circle) {
    return 2.0 * circle.circle_centre() - point;
}

/// The roots along the curve, each place once. A curve that crosses itself passes one point in two places.
std::vector<double> distinct_roots(curve_functor &&condition) {
    std::vector<double> roots;
    std::vector<curve_values> places;
    for (const double t : scan_curve(condition)) {
        const curve_values place = condition.curve().evaluate(t);
        const auto is_repeated = [&](const curve_values &earlier) {
            return (earlier.point - place.point).length() <= linear_resolution() &&
                   (dot(unit_vector(earlier.first), unit_vector(place.first)) > std::cos(0.01) ||
                    domain_of(condition.curve()).corner_at(t));
        };
        if (std::ranges::none_of(places, is_repeated)) {
            roots.push_back(t);
            places.push_back(place);
        }
    }
    return roots;
}

point_pair_list distinct_pairs(const curve_pair_functor &curves, const std::vector<parameter_pair> &roots) {
    point_pair_list pairs;
    std::vector<closest_pair> places;
    for (const parameter_pair &root : roots) {
        const point_pair pair{handle_at(*curves.curve(FIRST_CURVE), root.first),
                              handle_at(*curves.curve(SECOND_CURVE), root.second)};
        const closest_pair place{pair.on_first.point(), pair.on_second.point()};
        const auto is_repeated = [&](const closest_pair &earlier) {
            return earlier.on_first.equals(place.on_first) && earlier.on_second.equals(place.on_second);
        };
        if (std::ranges::none_of(places, is_repeated)) {
            pairs.push_back(pair);
            places.push_back(place);
        }
    }
    return pairs;
}

std::vector<double> feet_on(const solve_geometry &curve, vector2 point) {
    if (curve.kind != GRX_ELLIPSE)
        return distinct_roots(foot_functor(curve, point));
    const ellipse_angles angles = ellipse_normal_angles(point, curve);
    return {angles.begin(), angles.end()};
}

/// Where the geometry turns back along `direction`; of a circle and an ellipse, the place ahead first.
std::vector<curve_handle> extreme_places(const solve_geometry &shape, vector2 direction) {
    switch (rank_of(shape)) {
    case pair_rank::point:
        return {handle_at(shape.point())};
    case pair_rank::circle: {
        const vector2 ahead = shape.circle_centre() + shape.circle_radius() * direction;
        return {handle_at(ahead), handle_at(across_centre(ahead, shape))};
    }
    case pair_rank::ellipse: {
        const auto [major_axis, minor_axis] = ellipse_axes(shape);
        const double ahead = std::atan2(dot(minor_axis, direction), dot(major_axis, direction));
        return {handle_at(shape, ahead), handle_at(shape, ahead + half_turn)};
    }
    case pair_rank::curve: {
        std::vector<curve_handle> places;
        for (const double t : distinct_roots(line_tangent_functor(shape, direction.perpendicular())))
            places.push_back(handle_at(shape, t));
        return places;
    }
    default:
        return {};
    }
}

// ---- Extremal pairs; `second` is curved, and of no earlier kind than `first` ----

point_pair_list pairs_with_point(const solve_geometry &point, const solve_geometry &curved) {
    const curve_handle own = handle_at(point.point());
    if (is_circular_kind(curved)) {
        const vector2 near = closest_point_on_circle(point.point(), curved);
        return {{own, handle_at(near)}, {own, handle_at(across_centre(near, curved))}};
    }
    point_pair_list pairs;
    for (const double t : feet_on(curved, point.point()))
        pairs.push_back({own, handle_at(curved, t)});
    return pairs;
}

point_pair_list pairs_with_line(const solve_geometry &line, const solve_geometry &curved,
                                curve_relation relation) {
    vector2 direction = line.line_direction().perpendicular();
    if (relation == curve_relation::normal)
        direction = is_circular_kind(curved) ? line.line_direction() : -line.line_direction();
    else if (is_circular_kind(curved))
        direction = unit_vector(closest_points(line, curved)->on_second - curved.circle_centre());

    point_pair_list pairs;
    for (const curve_handle &place : extreme_places(curved, direction))
        pairs.push_back({handle_at(project_point_on_line(place.point(), line)), place});
    return pairs;
}

point_pair_list pairs_of_curves(const solve_geometry &first, const solve_geometry &second,
                                curve_relation relation) {
    // Beyond the range rounding makes a root of every cell of the scan.
    if (!first.is_in_range() || !second.is_in_range())
        return {};
    curve_pair_relation_functor condition(first, second, relation, SECOND_CURVE);
    return distinct_pairs(condition, grid_scan(condition));
}

point_pair_list normal_pairs_with_circle(const solve_geometry &circle, const solve_geometry &curved) {
    const solve_ellipse round = circle_as_ellipse(circle);
    const solve_ellipse other_round = circle_as_ellipse(curved);
    point_pair_list pairs =
        pairs_of_curves(round, is_circular_kind(curved) ? other_round : curved, curve_relation::normal);
    for (point_pair &pair : pairs) {
        pair.on_first = handle_at(pair.on_first.point());
        if (is_circular_kind(curved))
            pair.on_second = handle_at(pair.on_second.point());
    }
    return pairs;
}

point_pair_list pairs_with_circle(const solve_geometry &circle, const solve_geometry &curved) {
    point_pair_list pairs;
    const auto add_both_sides = [&](vector2 near, const curve_handle &place) {
        pairs.push_back({handle_at(near), place});
        pairs.push_back({handle_at(across_centre(near, circle)), place});
    };
    if (is_circular_kind(curved)) {
        const closest_pair near = *closest_points(circle, curved);
        add_both_sides(near.on_first, handle_at(near.on_second));
        add_both_sides(near.on_first, handle_at(across_centre(near.on_second, curved)));
        return pairs;
    }
    const vector2 centre = circle.circle_centre();
    for (const double t : feet_on(curved, centre)) {
        const curve_frame foot = curve_frame_at(curved, t);
        const vector2 towards = foot.point.equals(centre) ? foot.point + foot.normal() : foot.point;
        add_both_sides(closest_point_on_circle(towards, circle), handle_at(curved, t));
    }
    return pairs;
}

// ---- Crossings ----

/// Where two curves touch, a search for their crossing stops anywhere within a long stretch. The common
/// normal gives that stretch one place.
parameter_pair settled_crossing(const solve_geometry &first, const solve_geometry &second,
                                parameter_pair root) {
    constexpr double nearly_parallel = 0.01;
    const curve_frame on_first = curve_frame_at(first, root.first);
    if (std::abs(cross(on_first.tangent, curve_frame_at(second, root.second).tangent)) > nearly_parallel)
        return root;
    const param_result touch = curve_pair_nearest(first, second, root.first, root.second);
    const curve_frame there = curve_frame_at(first, touch.first.value);
    const bool touches = touch.found() &&
                         dot(there.tangent, on_first.tangent) > std::cos(10.0 * nearly_parallel) &&
                         there.point.equals(second.evaluate(touch.second.value).point);
    return touches ? parameter_pair{touch.first.value, touch.second.value} : root;
}

point_pair_list crossings_of_curves(const solve_geometry &first, const solve_geometry &second) {
    curve_pair_crossing_functor condition(first, second);
    std::vector<parameter_pair> roots = grid_scan(condition);
    for (parameter_pair &root : roots)
        root = settled_crossing(first, second, root);
    return distinct_pairs(condition, roots);
}

/// `first` is a line or a circle.
point_pair_list crossings_with(const solve_geometry &first, const solve_geometry &curved) {
    point_pair_list pairs;
    if (is_circular_kind(curved)) {
        const crossing_points crossings = first.kind == GRX_LINE ? circle_line_intersections(curved, first)
                                                                 : circle_circle_intersections(first, curved);
        for (int index = 0; index < crossings.count; ++index)
            pairs.push_back({handle_at(crossings.points[index]), handle_at(crossings.points[index])});
        return pairs;
    }
    const auto add = [&](double t) {
        pairs.push_back({handle_at(curved.evaluate(t).point), handle_at(curved, t)});
    };
    if (first.kind == GRX_LINE && curved.kind == GRX_ELLIPSE)
        std::ranges::for_each(ellipse_line_crossings(curved, first.line_point(), first.line_direction()),
                              add);
    else
        std::ranges::for_each(distinct_roots(crossing_functor(curved, first)), add);
    return pairs;
}

} // namespace

point_pair_list extremal_point_pairs(const solve_geometry &first, const solve_geometry &second,
                                     curve_relation relation, int capacity) {
    if (rank_of(first) > rank_of(second))
        return with_ends_exchanged(extremal_point_pairs(second, first, relation, capacity));
    if (!is_curved_kind(second))
        return {};
    switch (rank_of(first)) {
    case pair_rank::point:
        return cut_to(capacity, second, pairs_with_point(first, second));
    case pair_rank::line:
        return cut_to(capacity, second, pairs_with_line(first, second, relation));
    case pair_rank::circle:
        return cut_to(capacity, second,
                      relation == curve_relation::normal ? normal_pairs_with_circle(first, second)
                                                         : pairs_with_circle(first, second));
    default:
        return cut_to(capacity, second, pairs_of_curves(first, second, relation));
    }
}

bool closest_extremal_pair(const solve_geometry &first, const solve_geometry &second, curve_relation relation,
                           curve_handle &on_first, curve_handle &on_second) {
    const point_pair *closest = nullptr;
    const point_pair_list pairs =
        extremal_point_pairs(first, second, relation, std::numeric_limits<int>::max());
    for (const point_pair &pair : pairs)
        if (!closest || pair.gap() < closest->gap() - zero_tolerance())
            closest = &pair;
    if (closest) {
        on_first.set_from_adaptor(closest->on_first);
        on_second.set_from_adaptor(closest->on_second);
    }
    return closest != nullptr;
}

point_pair_list direction_point_pairs(const solve_geometry &first, const solve_geometry &second,
                                      vector2 direction, int capacity) {
    if (rank_of(first) > rank_of(second))
        return with_ends_exchanged(direction_point_pairs(second, first, direction, capacity));
    std::vector<curve_handle> on_first = extreme_places(first, direction);
    if (on_first.empty() || !is_curved_kind(second))
        return {};
    std::vector<curve_handle> on_second = extreme_places(second, direction);

    point_pair_list pairs;
    if (rank_of(second) != pair_rank::curve) {
        for (const curve_handle &to : on_second)
            for (const curve_handle &from : on_first)
                pairs.push_back({from, to});
        return pairs;
    }

    // The capacity is shared out, so that no place of the first is left without a partner.
    const std::size_t room = std::max(capacity, 0);
    const auto side = static_cast<std::size_t>(std::sqrt(static_cast<double>(room)));
    const bool both_scanned = rank_of(first) == pair_rank::curve;
    on_second.resize(std::min(on_second.size(), both_scanned ? side : room / on_first.size()));
    if (both_scanned)
        on_first.resize(std::min(on_first.size(), side));
    for (const curve_handle &from : on_first)
        for (const curve_handle &to : on_second)
            pairs.push_back({from, to});
    return pairs;
}

point_pair_list intersection_point_pairs(const solve_geometry &first, const solve_geometry &second,
                                         int capacity) {
    if (rank_of(first) > rank_of(second))
        return with_ends_exchanged(intersection_point_pairs(second, first, capacity));
    if (first.kind == GRX_POINT || !is_curved_kind(second))
        return {};
    return cut_to(capacity, second,
                  rank_of(first) >= pair_rank::ellipse ? crossings_of_curves(first, second)
                                                       : crossings_with(first, second));
}

} // namespace sketch_solver
