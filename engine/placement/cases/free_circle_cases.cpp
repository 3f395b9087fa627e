#include "engine/placement/cases/free_circle_cases.h"

#include "engine/base/angles.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/dimension_end_parameters.h"

#include <algorithm>

// Throughout, a rim condition with the offset k asks for the centre at the distance |radius + k| from the
// known point, centre or line.

namespace sketch_solver {

namespace {

/// The choices that an orientation holds, as the bits of one less than it.
enum rim_choice : int {
    /// That of the two places for the centre, as the cases of two distances record it.
    SECOND_SOLUTION = 1,
    /// With a line: radius + k is the centre's signed distance from it, not the negative of that.
    RIGHT_OF_LINE = 2,
    /// With a line: the centre lay on it and showed no side.
    CENTRE_ON_LINE = 4,
    /// With two points: the radius lay below the gap of radii that have no solution.
    BELOW_THE_GAP = 4,
};

/// The offset that the circle has now, where `signed_rim_offset` is the one that it must get.
double present_rim_offset(const pair_move &rim) {
    return signed_circle_gap(*rim.first, *rim.second, rim.code, rim.a_is_first);
}

void move_circle_to(const solve_geometry &circle, vector2 centre, double radius, transform &motion) {
    motion.translate(centre - circle.circle_centre());
    motion.add_offset_1(radius - circle.circle_radius());
}

/// The radii at which the two loci of the centre touch each other. Where one locus can lie inside the other
/// the solutions are between these radii, otherwise outside them.
struct touching_radii {
    touching_radii(const pair_move &first, double first_offset, const pair_move &second,
                   double second_offset) {
        const double distance = (second.position() - first.position()).length();
        const double difference = first_offset - second_offset;
        lower = 0.5 * (-distance - first_offset - second_offset);
        upper = lower + distance;
        nesting = difference * difference - distance * distance;
    }

    double lower;
    double upper;
    /// Positive when the solutions are between the two; about zero when the loci touch at every radius.
    double nesting;
};

std::optional<double> radius_for_two_rims(const solve_geometry &circle, const touching_radii &touching,
                                          bool below_the_gap) {
    const double resolution = linear_resolution();
    const double present = circle.circle_radius();
    if (std::abs(touching.nesting) <= resolution)
        return present;
    if (touching.nesting > 0.0 && !at_least_resolution(touching.upper))
        return std::nullopt;

    if (std::abs(present - touching.lower) < resolution)
        return touching.lower;
    if (std::abs(present - touching.upper) < resolution)
        return touching.upper;
    const bool between = present > touching.lower && present < touching.upper;
    const double overshoot = trial_overshoot(circle);
    if (touching.nesting > 0.0) {
        const double inwards = std::min(overshoot, 0.5 * (touching.upper - touching.lower));
        return between                    ? present
               : present < touching.lower ? touching.lower + inwards
                                          : touching.upper - inwards;
    }
    if (!between)
        return present;
    if (below_the_gap && touching.lower > resolution)
        return touching.lower - overshoot;
    return touching.upper + overshoot;
}

/// +1 when radius + k is to be the centre's signed distance from the line, -1 when its negative.
double side_of_line(const pair_move &to_line, int choices, double offset_of_point) {
    if (choices & CENTRE_ON_LINE)
        return offset_of_point > 0.0 ? 1.0 : -1.0;
    const unsigned own_end = to_line.a_is_first ? CHIRALITY_FIRST_END : CHIRALITY_SECOND_END;
    const bool flipped = (to_line.value_object->chirality_bits & own_end) != 0;
    return ((choices & RIGHT_OF_LINE) != 0) != flipped ? 1.0 : -1.0;
}

/// A rim condition on a line: the centre lies radius + `offset` from it along `normal`.
struct line_rim {
    explicit line_rim(const pair_move &rim)
        : offset(rim.signed_rim_offset()),
          foot(project_point_on_line(rim.first->circle_centre(), *rim.second)) {
        const bool far_touch = present_rim_offset(rim) < -rim.first->circle_radius();
        normal = rim.direction().perpendicular();
        if ((rim.side() == SIDE_NEGATIVE) != far_touch)
            normal = -normal;
    }

    /// The place for the centre next to the present one.
    vector2 centre_at(double radius) const { return foot + (radius + offset) * normal; }

    double offset;
    vector2 foot;
    vector2 normal;
};

placement_level place_circle_between_parallels(const pair_move &first_move, const line_rim &first,
                                               const line_rim &second, transform &motion) {
    const solve_geometry &circle = *first_move.first;
    const vector2 gap = first.centre_at(0.0) - second.centre_at(0.0);
    const double radius = 0.5 * gap.length();
    const bool has_offsets =
        std::abs(first.offset) > zero_tolerance() || std::abs(second.offset) > zero_tolerance();
    vector2 centre = 0.5 * (first.foot + second.foot);

    if (has_offsets && dot(first.normal, second.normal) > 0.0 && gap.length() < linear_resolution()) {
        // Both say the same, at any radius.
        move_circle_to(circle, first.centre_at(circle.circle_radius()), circle.circle_radius(), motion);
        return LEVEL_EXACT;
    }
    if (has_offsets) {
        centre = first.centre_at(radius);
        if ((centre - second.centre_at(radius)).length() > linear_resolution())
            return LEVEL_NOT_PLACED;
    } else if (std::abs(dot(gap, first.normal)) < linear_resolution()) {
        // Twice the same tangent says nothing about the radius.
        pair_move centre_distance = first_move;
        centre_distance.value = circle.circle_radius();
        return place_case_point_line(centre_distance, motion);
    }
    if (!at_least_resolution(radius))
        return LEVEL_NOT_PLACED;
    move_circle_to(circle, centre, radius, motion);
    return LEVEL_EXACT;
}

/// From `centre`, where the circle is to be, to the known position or line, or to its foot on the known
/// curve.
std::optional<double> distance_from_known(vector2 centre, const pair_move &rim) {
    const solve_geometry &known = *rim.second;
    switch (known.folded_kind()) {
    case GRX_POINT:
        return (rim.position() - centre).length();
    case GRX_LINE:
        return std::abs(offset_from_line(centre, known));
    case GRX_ELLIPSE: {
        const solve_geometry_copy circle =
            moved_copy(*rim.first, transform().set_translation(centre - rim.first->position()));
        const end_parameter foot = dimension_end_parameter(known, rim.value_object, circle);
        if (!foot.found)
            return std::nullopt;
        pass_help_parameter(known, rim.value_object, foot.value);
        return (known.evaluate(foot.value).point - centre).length();
    }
    default:
        return std::nullopt;
    }
}

} // namespace

double trial_overshoot(const solve_geometry &circle) {
    return writes_trial(current_evaluation_mode()) ? std::abs(circle.current_transform().offset_1) : 0.0;
}

placement_level move_to_distance_from(const solve_geometry &centre, const pair_move &rim, transform &motion) {
    const vector2 position = centre.position();
    double radius = std::abs(rim.value);
    if (rim.second != &centre || centre.kind != GRX_POINT) {
        const std::optional<double> distance = distance_from_known(position, rim);
        if (!distance)
            return LEVEL_NOT_PLACED;
        radius =
            signed_offset_of(rim.code, rim.a_is_first, *distance, radius_or_zero(*rim.second), rim.value);
        if (!at_least_resolution(radius))
            return LEVEL_NOT_PLACED;
    }
    move_circle_to(*rim.first, position, radius, motion);
    return LEVEL_EXACT;
}

placement_level fit_radius_and_check(solve_geometry &circle, const solve_geometry &centre,
                                     const pair_move &rim) {
    transform motion;
    const placement_level level = move_to_distance_from(centre, rim, motion);
    if (!level)
        return level;
    const solve_geometry_copy fitted = moved_copy(circle, motion);
    if (!rim.with_first(fitted).is_satisfied())
        return LEVEL_NOT_PLACED;
    circle.transform_by_current(motion);
    return level;
}

placement_level place_identical_circle(solve_geometry &circle, const solve_geometry &known) {
    circle.translate_current(known.position() - circle.position());
    circle.set_circle_radius(known.circle_radius());
    return LEVEL_EXACT;
}

placement_level place_circle_two_rims(const pair_move &first, const pair_move &second, int orientation,
                                      bool mirrored, transform &motion) {
    const solve_geometry &circle = *first.first;
    const double first_offset = first.signed_rim_offset();
    const double second_offset = second.signed_rim_offset();
    const int choices = (orientation - 1) ^ (mirrored ? SECOND_SOLUTION : 0);
    const std::optional<double> radius = radius_for_two_rims(
        circle, touching_radii(first, first_offset, second, second_offset), (choices & BELOW_THE_GAP) != 0);
    if (!radius)
        return LEVEL_NOT_PLACED;

    pair_move first_distance = first;
    pair_move second_distance = second;
    first_distance.value = std::abs(*radius + first_offset);
    second_distance.value = std::abs(*radius + second_offset);
    const placement_level level = place_pair_case(first_distance, second_distance, choices + 1, motion);
    if (level)
        motion.add_offset_1(*radius - circle.circle_radius());
    return level;
}

placement_level place_circle_point_line(const pair_move &to_point, const pair_move &to_line, int orientation,
                                        bool mirrored, transform &motion) {
    const double resolution = linear_resolution();
    const solve_geometry &circle = *to_point.first;
    const int choices = orientation - 1;
    const double point_offset = to_point.signed_rim_offset();
    const double height = offset_from_line(to_point.position(), *to_line.second);
    const double side = side_of_line(to_line, choices, height);

    // As the radius varies the centre runs along a parabola whose focus is the known point. At its vertex the
    // radius is least, or greatest when the parabola opens the other way.
    const double focus_to_directrix = side * height + point_offset - to_line.signed_rim_offset();
    const double radius_at_vertex = 0.5 * focus_to_directrix - point_offset;
    const bool degenerate = std::abs(focus_to_directrix) < resolution;

    double radius = circle.circle_radius();
    if (!degenerate) {
        const double opening = focus_to_directrix > 0.0 ? 1.0 : -1.0;
        const double limit = radius_at_vertex + opening * trial_overshoot(circle);
        if (opening < 0.0 && !at_least_resolution(limit))
            return LEVEL_NOT_PLACED;
        if (opening * (radius - limit) < resolution)
            radius = limit;
    }

    const bool double_root = degenerate || std::abs(radius - radius_at_vertex) < resolution;
    double along = double_root ? 0.0 : std::sqrt(2.0 * focus_to_directrix * (radius - radius_at_vertex));
    if (((choices & SECOND_SOLUTION) != 0) != mirrored)
        along = -along;
    const double across = side * (radius + point_offset - focus_to_directrix);
    const vector2 direction = to_line.direction();
    move_circle_to(circle, to_point.position() + across * direction.perpendicular() + along * direction,
                   radius, motion);
    return double_root ? LEVEL_APPROXIMATE : LEVEL_EXACT;
}

placement_level place_circle_two_lines(const pair_move &first_move, const pair_move &second_move,
                                       transform &motion) {
    const line_rim first(first_move);
    const line_rim second(second_move);
    const double cosine = dot(first.normal, second.normal);
    const double sine = cross(first.normal, second.normal);
    if (std::abs(sine) < angular_resolution())
        return place_circle_between_parallels(first_move, first, second, motion);

    const solve_geometry &circle = *first_move.first;
    const vector2 centre = circle.circle_centre();
    // The radius at which each condition would hold without a move.
    const double first_fit = dot(centre - first.foot, first.normal) - first.offset;
    const double second_fit = dot(centre - second.foot, second.normal) - second.offset;

    // The sharper the wedge, the farther a circle must slide along it to keep its radius; so it gives way.
    double radius = circle.circle_radius();
    if (cosine <= 0.0) {
        const double blend = sine * sine * radius + cosine * cosine * 0.5 * (first_fit + second_fit);
        if (blend >= linear_resolution())
            radius = blend;
    }
    if (!at_least_resolution(radius))
        return LEVEL_NOT_PLACED;

    const vector2 shift =
        ((radius - first_fit) * second.normal - (radius - second_fit) * first.normal).perpendicular() / sine;
    move_circle_to(circle, centre + shift, radius, motion);
    return LEVEL_EXACT;
}

int record_circle_two_rims(const pair_move &first, const pair_move &second) {
    const double resolution = linear_resolution();
    const touching_radii touching(first, present_rim_offset(first), second, present_rim_offset(second));
    const bool below =
        touching.nesting <= -resolution && first.first->circle_radius() < touching.lower - resolution;
    return side_case_two_distances(first, second) + (below ? BELOW_THE_GAP : 0);
}

int record_circle_point_line(const pair_move &to_point, const pair_move &to_line) {
    const solve_geometry &circle = *to_line.first;
    const double reach = circle.circle_radius() + present_rim_offset(to_line);
    const bool lies_right = offset_from_line(circle.position(), *to_line.second) >= 0.0;
    return side_case_two_distances(to_point, to_line) + (lies_right == (reach > 0.0) ? RIGHT_OF_LINE : 0) +
           (std::abs(reach) < linear_resolution() ? CENTRE_ON_LINE : 0);
}

double pair_measure_two_points(const pair_move &first, const pair_move &second) {
    const double resolution = linear_resolution();
    const double distance = (second.position() - first.position()).length();
    if (distance < resolution)
        return 0.0;
    const auto [smaller, larger] = std::minmax({present_rim_offset(first), present_rim_offset(second)});
    if (larger <= resolution)
        return 1.0;
    if (smaller > resolution)
        return std::abs(std::cos(2.0 * std::atan((larger - smaller) / distance)));
    return std::abs(std::sin(4.0 * std::atan(larger / (std::abs(smaller) + distance))));
}

double pair_measure_point_line(const pair_move &to_point, const pair_move &to_line) {
    const double resolution = linear_resolution();
    const solve_geometry &circle = *to_line.first;
    const double point_gap = std::abs(present_rim_offset(to_point));
    const double line_offset = present_rim_offset(to_line);
    const double reach = circle.circle_radius() + line_offset;

    // The height of the known point over the line, on the side from which the circle approaches.
    double height = offset_from_line(to_point.position(), *to_line.second);
    if (std::abs(reach) < resolution)
        height = std::abs(height);
    else if ((reach > 0.0) == (offset_from_line(circle.position(), *to_line.second) < 0.0))
        height = -height;

    if (point_gap >= resolution) {
        const double slope = (line_offset - height) / point_gap;
        return slope >= resolution - 1.0 ? std::cos(std::atan(slope) + 0.5 * quarter_turn) : 1.0;
    }
    if (line_offset > resolution)
        return std::abs(height) < resolution ? 0.0 : 1.0 - line_offset / height;
    if (line_offset <= -resolution && height <= 0.0)
        return 1.0 - height / line_offset;
    return 1.0;
}

} // namespace sketch_solver
