#include "engine/placement/cases/circle_from_three.h"

#include "engine/base/transform.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/cases/circle_conditions.h"
#include "engine/placement/cases/free_circle_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// An orientation is one more than a sum of these.
enum orientation_bit : int { LEFT_HANDED = 1, BEYOND_KNOWN_CENTRE = 2 };

bool is_rim_point(const circle_condition &condition) { return condition.on_rim && !condition.to_line; }
bool is_centre_point(const circle_condition &condition) { return !condition.on_rim && !condition.to_line; }

circle_value present_circle(const pair_move &record) {
    return {record.first->position(), radius_or_zero(*record.first)};
}

/// The condition of a record but for its offset. `side` is that of the circle's centre from a known line.
circle_condition condition_shape(const pair_move &record, bool on_rim, int side) {
    circle_condition condition;
    condition.to_line = record.second->kind == GRX_LINE;
    condition.on_rim = on_rim;
    condition.anchor = record.position();
    condition.sense = on_rim && rim_sense(record.code, record.a_is_first) < 0 ? -1 : 1;
    // The side of a centre line goes into the offset: it is noise for a centre that lies on the line, and
    // must not reach the handedness.
    if (condition.to_line)
        condition.normal = (on_rim ? side * condition.sense : 1) * record.direction().perpendicular();
    return condition;
}

circle_condition required_condition(const pair_move &record, bool on_rim) {
    const int side = record.side() == SIDE_NEGATIVE ? -1 : 1;
    circle_condition condition = condition_shape(record, on_rim, side);
    if (on_rim)
        condition.offset = record.signed_rim_offset();
    else
        condition.offset = condition.to_line ? side * record.value : record.value;
    return condition;
}

/// The condition of the same kind that `circle` meets as it is drawn.
circle_condition drawn_condition(const pair_move &record, bool on_rim, const circle_value &circle) {
    // Take the recorded side of a line where the drawing does not contradict it.
    int side = record.side() == SIDE_NEGATIVE ? -1 : 1;
    if (record.second->kind == GRX_LINE &&
        side * offset_from_line(record.first->position(), *record.second) < -linear_resolution())
        side = -side;

    circle_condition condition = condition_shape(record, on_rim, side);
    const vector2 from_anchor = circle.centre - condition.anchor;
    const double reach =
        condition.to_line ? dot(from_anchor, condition.normal) : condition.sense * from_anchor.length();
    condition.offset = on_rim ? reach - circle.radius : reach;
    return condition;
}

template <class Make>
three_conditions conditions_of(const three_connections &connections, const Make &make) {
    const auto &[first, second, third] = connections.records;
    return {make(first, true), make(second, true), make(third, !connections.last_holds_centre)};
}

/// The two rim conditions before a centre condition, a point first if there is one.
std::pair<const circle_condition &, const circle_condition &> rims_of(const three_conditions &conditions) {
    if (conditions[0].to_line)
        return {conditions[1], conditions[0]};
    return {conditions[0], conditions[1]};
}

bool has_centre_on_circle(const three_conditions &conditions) {
    return is_centre_point(conditions[2]) && is_rim_point(rims_of(conditions).first);
}

std::optional<circle_solutions> all_solutions(const three_conditions &conditions) {
    if (!has_centre_on_circle(conditions))
        return solve_conditions(conditions);
    const auto [point, other] = rims_of(conditions);
    return solve_centre_on_circle(point, other, conditions[2]);
}

/// Dependent conditions leave a family of solutions. Takes its members that stay closest to the circle.
circle_solutions members_of_family(const three_conditions &conditions, const circle_value &present,
                                   double overshoot) {
    circle_solutions found;
    found.approximate = true;
    const auto offer = [&](const circle_value &circle) {
        if (satisfies(circle, conditions))
            found.add(circle);
    };
    const auto [rim, other_rim] = rims_of(conditions);
    const circle_condition &last = conditions[2];
    const auto circle_about = [&](vector2 centre) {
        const vector2 from_rim = centre - rim.anchor;
        const double reach = rim.to_line ? dot(from_rim, rim.normal) : rim.sense * from_rim.length();
        return circle_value{centre, reach - rim.offset};
    };
    const auto foot_on_centre_line = [&](vector2 point) {
        return point - last.residual({point, 0.0}) * last.normal;
    };

    if (last.on_rim) {
        offer(present);
    } else if (!last.to_line) {
        // The rims touch the same line, or one point: then put the centre in line with that.
        const vector2 to_present = present.centre - last.anchor;
        const vector2 to_rim = rim.anchor - last.anchor;
        const bool is_in_line = !rim.to_line && to_rim.length() > linear_resolution();
        const vector2 heading = unit_vector(is_in_line ? to_rim : to_present);
        offer(circle_about(last.anchor + std::copysign(last.offset, dot(heading, to_present)) * heading));
    } else if (rim.to_line) {
        offer(circle_about(foot_on_centre_line(present.centre)));
    } else {
        // Keep the radius if the centre line allows it, else take the smallest circle, or the largest that
        // the rim can enclose.
        const circle_value extreme = circle_about(foot_on_centre_line(rim.anchor));
        for (const double radius : {present.radius, extreme.radius + rim.sense * overshoot})
            if (found.count == 0)
                if (const auto of_radius = solve_conditions({rim, last, radius_equals(radius)}))
                    std::ranges::for_each(*of_radius, offer);
        if (found.count == 0)
            offer(extreme);
    }
    return found;
}

/// Narrows the solutions down to those that pass the test, unless none does.
template <class Test>
void prefer(circle_solutions &solutions, const Test &passes) {
    circle_solutions passed;
    passed.approximate = solutions.approximate;
    for (const circle_value &circle : solutions) {
        if (passes(circle))
            passed.add(circle);
    }
    if (passed.count > 0)
        solutions = passed;
}

void prefer_drawn_kind(circle_solutions &solutions, const three_conditions &conditions) {
    prefer(solutions, [&](const circle_value &circle) {
        return std::ranges::all_of(
            conditions, [&](const circle_condition &condition) { return condition.keeps_sense(circle); });
    });
    // A line has a side to keep the circle on. Between points alone nothing is lost by passing to the other
    // solution when the drawn one has shrunk away.
    if (is_rim_point(conditions[0]) && is_rim_point(conditions[1]) &&
        !(conditions[2].on_rim && conditions[2].to_line))
        prefer(solutions, [](const circle_value &circle) { return at_least_resolution(circle.radius); });
}

/// A circle that touches a line in a given point is a double root, whose handedness vanishes. With its centre
/// at a distance from a known point there are two such circles, and this tells them apart.
bool lies_beyond_known_centre(const circle_value &circle, const three_conditions &conditions) {
    return has_centre_on_circle(conditions) &&
           dot(circle.centre - conditions[2].anchor, rims_of(conditions).second.normal) > 0.0;
}

/// A point has no sides, so a negative distance from one asks for the other solution.
bool asks_for_other_solution(const three_connections &connections, const three_conditions &conditions) {
    bool other = false;
    for (std::size_t index = 0; index < conditions.size(); ++index) {
        const dimension_value_access *access = connections.records[index].value_object;
        const bool is_negative = conditions[index].on_rim
                                     ? access && (access->chirality_bits & CHIRALITY_NEGATED_VALUE) != 0
                                     : conditions[index].offset < 0.0;
        other ^= !conditions[index].to_line && is_negative;
    }
    return other;
}

void prefer_orientation(circle_solutions &solutions, const three_conditions &conditions, int orientation,
                        bool reversed) {
    if (orientation <= NO_ORIENTATION)
        return;
    const int bits = orientation - 1;
    prefer(solutions, [&](const circle_value &circle) {
        if (solutions.approximate)
            return lies_beyond_known_centre(circle, conditions) == ((bits & BEYOND_KNOWN_CENTRE) != 0);
        return (handedness(circle, conditions) < 0.0) == (((bits & LEFT_HANDED) != 0) != reversed);
    });
}

bool is_drawn_degenerate(const three_conditions &conditions) {
    const bool all_linear = std::ranges::all_of(conditions, &circle_condition::to_line);
    for (std::size_t index = 0; index < conditions.size(); ++index) {
        const circle_condition &first = conditions[index];
        const circle_condition &second = conditions[(index + 1) % conditions.size()];
        if (!first.on_rim || !second.on_rim || first.to_line != second.to_line)
            continue;
        if (first.to_line ? !all_linear && (first.normal - second.normal).length() < angular_resolution()
                          : !is_centre_point(conditions[2]) &&
                                (first.anchor - second.anchor).length() < linear_resolution())
            return true;
    }
    return std::ranges::all_of(conditions, is_rim_point) &&
           std::abs(cross(unit_vector(conditions[1].anchor - conditions[0].anchor),
                          unit_vector(conditions[2].anchor - conditions[0].anchor))) < angular_resolution();
}

} // namespace

placement_level place_circle_from_three(const three_connections &connections, int orientation,
                                        transform &motion) {
    const three_conditions conditions = conditions_of(connections, required_condition);
    const circle_value present = present_circle(connections.records[0]);

    auto solutions = all_solutions(conditions);
    if (!solutions) {
        solutions = members_of_family(conditions, present, trial_overshoot(*connections.records[0].first));
    } else {
        prefer_drawn_kind(*solutions, conditions);
        prefer_orientation(*solutions, conditions, orientation,
                           asks_for_other_solution(connections, conditions));
    }
    if (solutions->count == 0)
        return LEVEL_NOT_PLACED;

    const circle_value chosen = std::ranges::min(*solutions, {}, [&](const circle_value &circle) {
        return (circle.centre - present.centre).length_squared();
    });
    if (!at_least_resolution(chosen.radius) || !chosen.centre.is_finite())
        return LEVEL_NOT_PLACED;
    motion.translate(chosen.centre - present.centre);
    motion.add_offset_1(chosen.radius - present.radius);
    return solutions->approximate ? LEVEL_APPROXIMATE : LEVEL_EXACT;
}

int record_circle_from_three(const three_connections &connections) {
    const circle_value present = present_circle(connections.records[0]);
    const three_conditions conditions = conditions_of(connections, [&](const pair_move &record, bool on_rim) {
        return drawn_condition(record, on_rim, present);
    });
    if (is_drawn_degenerate(conditions))
        return NOT_RECORDABLE;
    if (std::ranges::all_of(conditions, &circle_condition::to_line))
        return NO_ORIENTATION;
    return 1 + (handedness(present, conditions) < 0.0 ? LEFT_HANDED : 0) +
           (lies_beyond_known_centre(present, conditions) ? BEYOND_KNOWN_CENTRE : 0);
}

} // namespace sketch_solver
