#include "engine/placement/cases/curve_cases.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/dimension_end_parameters.h"
#include "engine/placement/sides/help_points.h"

namespace sketch_solver {

namespace {

double sense_of_side(const pair_move &move) { return move.side() == SIDE_NEGATIVE ? -1.0 : 1.0; }

/// The record with the curve as its known geometry; between two curves, with the connection's first end as
/// `first`.
pair_move curve_last(const pair_move &move) {
    const bool in_order = move.first->is_ellipse_like() && move.second->is_ellipse_like()
                              ? move.a_is_first
                              : move.second->is_ellipse_like();
    return in_order ? move : move.swapped();
}

bool has_held_help(const pair_move &move, const solve_geometry &curve) {
    const curve_handle *help = move.value_object ? move.value_object->help_handle(curve) : nullptr;
    return help && help->is_fixed();
}

/// The turn about `pivot` that makes `from` parallel to `to`. Empty when one is needed and forbidden.
std::optional<transform> turn_parallel(vector2 from, vector2 to, vector2 pivot, turning turn) {
    transform rotation;
    if (std::abs(cross(from, to)) < epsilon && dot(from, to) > 0.0)
        return rotation;
    if (turn == turning::forbidden)
        return std::abs(cross(from, to)) < angular_resolution() ? std::optional(rotation) : std::nullopt;
    turn_onto(from, to, pivot, rotation);
    return rotation;
}

vector2 in_sense_of(vector2 direction, vector2 reference) {
    return dot(direction, reference) < 0.0 ? -direction : direction;
}

// ---- A point and a curve ----

/// The normal on which `point` belongs: at a corner the one through it, or the nearest edge of the wedge.
vector2 normal_towards(vector2 point, const solve_geometry &curve, const end_parameter &foot,
                       const curve_frame &frame) {
    if (!foot.corner)
        return frame.normal();
    const curve_ref corner(*foot.corner, curve);
    if (point.equals(corner.point()))
        return frame.normal();
    const vector2 normal =
        corner.point_at_corner(point)
            ? unit_vector(point - corner.point())
            : curve_frame(foot.corner->point_record(curve, corner.side_of_point(point))).normal();
    return in_sense_of(normal, frame.normal());
}

/// The shift that takes the point `move.first` to its distance from the curve.
std::optional<vector2> shift_along_normal(const pair_move &move) {
    const solve_geometry &curve = *move.second;
    const vector2 point = move.first->position();
    const end_parameter foot = dimension_end_parameter(curve, move.value_object, *move.first);
    const curve_frame frame = foot.frame_on(curve);
    if (!frame.point.is_finite() || (!frame.has_tangent() && move.value != 0.0))
        return std::nullopt;
    pass_help_parameter(curve, move.value_object, foot.value);
    const vector2 normal = move.value == 0.0 ? vector2{} : normal_towards(point, curve, foot, frame);
    return frame.point + offset_along_normal(move) * normal - point;
}

/// Without help a distance is that from the nearest foot, which may be another once the point or circle has
/// moved. An ellipse that fits a circle tightly comes to rest slowly, between two feet.
std::optional<vector2> shift_to_nearest_foot(const pair_move &move) {
    constexpr int most_iterations = 200;
    solve_geometry_copy moved(*move.first);
    vector2 whole_shift;
    for (int iteration = 0; iteration < most_iterations; ++iteration) {
        const std::optional<vector2> shift = shift_along_normal(move.with_first(moved));
        if (!shift)
            break;
        whole_shift += *shift;
        if (shift->length() < linear_resolution())
            return whole_shift;
        moved.translate_current(*shift);
    }
    return std::nullopt;
}

placement_level place_case_point_curve(const pair_move &move, transform &motion) {
    const pair_move from_point = curve_last(move);
    const bool has_help = move.value_object && move.value_object->has_help(*from_point.second);
    const std::optional<vector2> shift =
        !has_help ? shift_to_nearest_foot(from_point) : shift_along_normal(from_point);
    if (!shift)
        return LEVEL_NOT_PLACED;
    motion.translate(move.first->is_ellipse_like() ? -*shift : *shift);
    return LEVEL_EXACT;
}

// ---- A line and a curve ----

placement_level place_case_line_curve(const pair_move &move, transform &motion, turning turn) {
    const pair_move from_line = curve_last(move);
    const solve_geometry &line = *from_line.first;
    const solve_geometry &curve = *from_line.second;
    const end_parameter touch = dimension_end_parameter(curve, move.value_object, line);
    const curve_frame frame = touch.frame_on(curve);
    if (!frame.has_tangent())
        return LEVEL_NOT_PLACED;

    // A held parameter may be far from where the line was drawn, and then the recorded sense decides.
    const vector2 along = line.line_direction();
    vector2 tangent = touch.corner ? along : in_sense_of(frame.tangent, along);
    if (!touch.corner && has_held_help(move, curve) && turn == turning::allowed &&
        !move.first->is_ellipse_like())
        tangent =
            move.value_object->chirality_bits & CHIRALITY_TANGENT_SENSE ? frame.tangent : -frame.tangent;

    const std::optional<transform> rotation = move.first->is_ellipse_like()
                                                  ? turn_parallel(tangent, along, frame.point, turn)
                                                  : turn_parallel(along, tangent, line.line_point(), turn);
    if (!rotation)
        return LEVEL_NOT_PLACED;
    rotation->compose(motion);
    const vector2 direction = move.first->is_ellipse_like() ? along : rotation->rotate_direction(along);
    const double excess = cross(frame.point - line.line_point(), direction) + move.signed_value();
    motion.translate((move.first->is_ellipse_like() ? -excess : excess) * direction.perpendicular());
    pass_help_parameter(curve, move.value_object, touch.value);
    return LEVEL_EXACT;
}

// ---- Two curves ----

placement_level place_case_curve_curve(const pair_move &move, transform &motion, turning turn) {
    const auto [own_end, known_end] = dimension_end_parameters(*move.first, *move.second, move.value_object);
    const curve_frame own = own_end.frame_on(*move.first);
    const curve_frame known = known_end.frame_on(*move.second);
    if (!own.has_tangent() || !known.has_tangent())
        return LEVEL_NOT_PLACED;

    // The common normal, in the sense of the moving curve's own. A corner takes whatever direction it is met
    // in.
    vector2 normal = in_sense_of(known.normal(), own.normal());
    if (known_end.corner && !own_end.corner)
        normal = own.normal();
    else if (known_end.corner && !own.point.equals(known.point))
        normal = in_sense_of(unit_vector(known.point - own.point), own.normal());

    if (!own_end.corner && !known_end.corner) {
        const std::optional<transform> rotation = turn_parallel(own.normal(), normal, own.point, turn);
        if (!rotation)
            return LEVEL_NOT_PLACED;
        rotation->compose(motion);
    }
    const vector2 away = move.a_is_first ? normal : -in_sense_of(normal, known.normal());
    motion.translate(known.point - own.point + offset_along_normal(move) * away);
    pass_help_parameter(*move.first, move.value_object, own_end.value);
    pass_help_parameter(*move.second, move.value_object, known_end.value);
    return LEVEL_EXACT;
}

/// The present signed distance of a record that has been through `curve_last`, and where it was measured.
struct measured_gap {
    double value;
    end_parameter on_first;
    end_parameter on_second;
};

/// The gap along a normal, or in the wedge of a corner. The tip of a flat ellipse has no normal.
double gap_beside(vector2 away, const end_parameter &end, const curve_frame &frame) {
    const double across = dot(away, frame.normal());
    return end.corner || !frame.has_tangent() ? std::copysign(away.length(), across) : across;
}

measured_gap measure_gap(const pair_move &move) {
    const solve_geometry &first = *move.first;
    const solve_geometry &curve = *move.second;
    if (first.is_ellipse_like()) {
        const auto [own, known] = dimension_end_parameters(first, curve, move.value_object);
        const curve_frame frame = own.frame_on(first);
        return {gap_beside(frame.point - curve.evaluate(known.value).point, own, frame), own, known};
    }
    const end_parameter end = searched_end_parameter(curve, move.value_object, first);
    const curve_frame frame = end.frame_on(curve);
    const double gap = first.kind == GRX_LINE ? -offset_from_line(frame.point, first)
                                              : gap_beside(first.position() - frame.point, end, frame);
    return {gap, {.found = true}, end};
}

/// Of two that touch: has the sign of the gap beside their contact, where they bend away from each other.
double gap_beside_contact(const pair_move &move, const measured_gap &contact) {
    const solve_geometry &first = *move.first;
    const curve_frame curve = contact.on_second.frame_on(*move.second);
    const auto left_turn_along = [&curve](vector2 direction) {
        return std::copysign(1.0, dot(curve.tangent, direction)) * curve.curvature();
    };
    if (is_circular_kind(first)) // A centre on the curve belongs on the side away from where it is to touch.
        return dot(first.position() - help_point_of(first, move.value_object), curve.normal());
    if (first.kind == GRX_LINE)
        return left_turn_along(first.line_direction());
    if (!first.is_ellipse_like())
        return contact.value;
    const curve_frame own = contact.on_first.frame_on(first);
    return left_turn_along(own.tangent) - own.curvature();
}

} // namespace

void record_tangent_sense(const solve_geometry &line, const solve_geometry &curve, double touch,
                          dimension_value_access &access) {
    const double t = access.has_help(curve) ? access.help_parameter(curve) : touch;
    const bool has_sense_of_line = dot(curve.evaluate(t).first, line.line_direction()) >= 0.0;
    access.chirality_bits &= ~(CHIRALITY_TANGENT_SENSE | CHIRALITY_REACHES_ACROSS);
    if (has_sense_of_line)
        access.chirality_bits |= CHIRALITY_TANGENT_SENSE;
    // Not to be told from the two later on: a mirror flips the side alone.
    if (has_sense_of_line != (access.offset_side == SIDE_POSITIVE))
        access.chirality_bits |= CHIRALITY_REACHES_ACROSS;
}

double offset_along_normal(const pair_move &move) { return sense_of_side(move) * move.value; }

placement_level place_case_with_curve(const pair_move &move, transform &motion, turning turn) {
    switch (curve_last(move).first->folded_kind()) {
    case GRX_POINT:
        return place_case_point_curve(move, motion);
    case GRX_LINE:
        return place_case_line_curve(move, motion, turn);
    case GRX_ELLIPSE:
        return place_case_curve_curve(move, motion, turn);
    default:
        return LEVEL_NOT_PLACED;
    }
}

void side_case_with_curve(const pair_move &record) {
    const pair_move move = curve_last(record);
    dimension_value_access &access = *move.value_object;
    measured_gap gap = measure_gap(move);
    if (move.first->kind == GRX_LINE && has_held_help(move, *move.second)) {
        // It will turn into the tangent there. The place that it runs along as drawn may lie beyond it.
        gap.on_second = dimension_end_parameter(*move.second, &access, *move.first);
        gap.value = -offset_from_line(gap.on_second.frame_on(*move.second).point, *move.first);
    }
    if (std::abs(gap.value) < linear_resolution())
        gap.value = gap_beside_contact(move, gap);
    access.offset_side = side_of(gap.value);
    if (move.first->kind == GRX_LINE)
        record_tangent_sense(*move.first, *move.second, gap.on_second.value, access);
}

std::optional<double> signed_value_with_curve(const pair_move &record) {
    const pair_move move = curve_last(record);
    const geometry_type_code other = move.first->folded_kind();
    if (other != GRX_POINT && other != GRX_LINE && other != GRX_ELLIPSE)
        return std::nullopt;
    const measured_gap gap = measure_gap(move);
    if (!gap.on_first.found || !gap.on_second.found)
        return std::nullopt;
    if (move.first->is_ellipse_like())
        pass_help_parameter(*move.first, move.value_object, gap.on_first.value);
    pass_help_parameter(*move.second, move.value_object, gap.on_second.value);
    return sense_of_side(move) * gap.value;
}

} // namespace sketch_solver
