#include "engine/placement/sides/help_points.h"

#include "engine/base/evaluation_mode.h"
#include "engine/curves/curve_frame.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/dimension_end_parameters.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// Fills `touch` for an end without help or with a help parameter; else answers the help point to be used.
std::optional<vector2> help_point_to_resolve(const solve_geometry &shape, const curve_handle *help,
                                             curve_handle &touch) {
    if (!help) {
        touch.set_point(shape.position());
        return std::nullopt;
    }
    if (shape.is_ellipse_like()) {
        touch.set_parameter(help->parameter());
        touch.held = touch.held || help->is_fixed();
        return std::nullopt;
    }
    return help->point();
}

vector2 moved_with(vector2 point, const transform &motion) {
    return current_evaluation_mode() == MODE_DRAWN ? point : motion.apply_to_point(point);
}

/// One end of a dimension during the search for its touch points.
struct dimension_end {
    const solve_geometry &shape;
    const curve_handle *help;
    /// Solving has passed a curve parameter to this end: the touch point is that, and is not searched for.
    bool pinned;
    /// Where the search starts.
    curve_handle start;

    dimension_end(const solve_geometry &end_shape, const dimension_value_access &access,
                  chirality_bit far_side)
        : shape(end_shape), help(access.help_handle(end_shape)),
          pinned(help && !help->is_plane_point() && access.help_moved(end_shape)), start(end_shape) {
        resolve_help_point_at_end((access.chirality_bits & far_side) != 0);
    }

private:
    /// Unlike `resolve_help_point` this honours a change of chirality, and knows that the help points of a
    /// solve that starts from a kept solution have had the motion of the stage underneath already.
    void resolve_help_point_at_end(bool on_far_side) {
        const auto help_point = help_point_to_resolve(shape, help, start);
        if (!help_point)
            return;
        const bool both_stages =
            counts_from_start(current_evaluation_mode()) && !current_mode_record().from_saved_solution;
        const vector2 point =
            moved_with(*help_point, both_stages ? shape.current_transform() : shape.selected_transform());
        set_to_foot(start, on_far_side ? 2.0 * shape.position() - point : point, shape);
    }
};

/// False when the other end is not on the normal there: it has moved since, or the solve has failed, and a
/// crossing or a slanting gap must not pass for a contact or a distance.
bool touch_from_pinned_end(const dimension_end &pinned, const solve_geometry &other, curve_handle &on_pinned,
                           curve_handle &on_other) {
    const curve_frame at = curve_frame_at(pinned.shape, pinned.start.parameter());
    const std::optional<vector2> foot = closest_point(at.point, other);
    if (!foot || !at.has_tangent())
        return false;
    on_pinned.set_from_adaptor(pinned.start);
    on_other.set_point(*foot);
    if (other.is_point_or_circle())
        return std::abs(dot(other.position() - at.point, at.tangent)) < linear_resolution();
    return std::abs(cross(other.tangent_at(on_other), at.tangent)) < angular_resolution();
}

/// Two curves that run alongside each other could be met anywhere: a held place stays, and the other is its
/// foot. False when the curves do not run alongside each other there.
bool touch_from_held_end(const solve_geometry &first, const solve_geometry &second,
                         const dimension_value_access &access, curve_handle &on_first,
                         curve_handle &on_second) {
    const end_parameter_pair ends = dimension_end_parameters(first, second, &access);
    on_first.set_parameter(ends.first.value);
    on_second.set_parameter(ends.second.value);
    return ends.first.found && ends.second.found &&
           std::abs(cross(first.tangent_at(on_first), second.tangent_at(on_second))) < angular_resolution();
}

touch_match touch_without_help(const solve_geometry &first, const solve_geometry &second, side_code code,
                               curve_handle &on_first, curve_handle &on_second) {
    const auto points = closest_points(first, second);
    if (!points)
        return touch_match::not_found;
    on_first.set_point(points->on_first);
    on_second.set_point(points->on_second);
    if (code == 0)
        return touch_match::consistent;

    const bool first_is_circle = is_circular_kind(first);
    const bool second_is_circle = is_circular_kind(second);
    const side_signs recorded = decode_side_code(code);
    const side_signs present =
        decode_side_code(circle_pair_side_code(first_is_circle ? first.circle_centre() : points->on_first,
                                               second_is_circle ? second.circle_centre() : points->on_second,
                                               radius_or_zero(first), radius_or_zero(second)));
    const bool some_side_kept = (first_is_circle && present.first != -recorded.first) ||
                                (second_is_circle && present.second != -recorded.second);
    return some_side_kept ? touch_match::consistent : touch_match::reversed;
}

/// The touch points that the help data select, whatever the code.
std::optional<closest_pair> helped_touch_points(const solve_geometry &first, const solve_geometry &second,
                                                const dimension_value_access &access) {
    curve_handle on_first(first), on_second(second);
    resolve_help_point(first, access, on_first);
    resolve_help_point(second, access, on_second);
    if (!nearest_points(first, on_first, second, on_second, on_first, on_second))
        return std::nullopt;
    return closest_pair{on_first.point(), on_second.point()};
}

/// A place on the rim does not: there the circle touches.
bool lies_inside(vector2 point, const solve_geometry &shape) {
    return is_circular_kind(shape) &&
           (point - shape.circle_centre()).length() < shape.circle_radius() - linear_resolution();
}

/// Puts `touch` where `bare`, an end without help, faces the help of the other end. From inside a circle both
/// of its sides face the help; then the one is meant that is nearer to the value.
void set_to_facing_side(curve_handle &touch, const solve_geometry &bare, vector2 help, double value) {
    set_to_foot(touch, help, bare);
    if (!lies_inside(help, bare))
        return;
    const auto miss_at = [=](vector2 point) { return std::abs((point - help).length() - value); };
    const vector2 opposite = 2.0 * bare.circle_centre() - touch.point();
    if (miss_at(opposite) < miss_at(touch.point()))
        touch.set_point(opposite);
}

/// Takes the two places to the nearest common normal. Those at which the ends cross stay, as a contact: from
/// a circle that reaches into a curve, the normal would lead through to the other side. It is meant only
/// where `value` holds along it.
void take_to_common_normal(const solve_geometry &first, curve_handle &on_first, const solve_geometry &second,
                           curve_handle &on_second, double value) {
    curve_handle facing_first = on_first, facing_second = on_second;
    nearest_points(first, on_first, second, on_second, facing_first, facing_second);
    if (on_first.point().equals(on_second.point())) {
        if (is_circular_kind(first))
            set_to_facing_side(facing_first, first, facing_second.point(), value);
        else
            set_to_facing_side(facing_second, second, facing_first.point(), value);
        const double gap = (facing_first.point() - facing_second.point()).length();
        if (!(std::abs(gap - value) < linear_resolution()))
            return;
    }
    on_first = facing_first;
    on_second = facing_second;
}

/// A distance longer than the diameter leads the help out of a circle. From there the other side faces it.
bool will_face_other_side(const solve_geometry &bare, vector2 help, double value) {
    return lies_inside(help, bare) && value > 2.0 * bare.circle_radius();
}

} // namespace

void set_to_foot(curve_handle &touch, vector2 point, const solve_geometry &shape) {
    touch.set_point(closest_point(point, shape).value_or(point));
}

bool resolve_help_point(const solve_geometry &shape, const dimension_value_access &access,
                        curve_handle &touch) {
    const curve_handle *help = access.help_handle(shape);
    if (const auto point = help_point_to_resolve(shape, help, touch))
        set_to_foot(touch, moved_with(*point, shape.current_transform()), shape);
    return help != nullptr;
}

vector2 help_point_of(const solve_geometry &shape, const dimension_value_access *access) {
    if (!access)
        return shape.position();
    curve_handle touch(shape);
    resolve_help_point(shape, *access, touch);
    return touch.point();
}

touch_match help_point_case(const solve_geometry &first, const solve_geometry &second,
                            const dimension_value_access &access, side_code code, curve_handle &on_first,
                            curve_handle &on_second) {
    if (!access.has_help(first) && !access.has_help(second))
        return touch_without_help(first, second, code, on_first, on_second);

    dimension_end first_end(first, access, CHIRALITY_FIRST_END);
    dimension_end second_end(second, access, CHIRALITY_SECOND_END);
    if (first_end.pinned && !second_end.help && touch_from_pinned_end(first_end, second, on_first, on_second))
        return touch_match::consistent;
    if (second_end.pinned && !first_end.help && touch_from_pinned_end(second_end, first, on_second, on_first))
        return touch_match::consistent;
    if (first_end.start.is_fixed() != second_end.start.is_fixed() && first.is_ellipse_like() &&
        second.is_ellipse_like() && touch_from_held_end(first, second, access, on_first, on_second))
        return touch_match::consistent;

    // A circle or an ellipse without help is met where the other end's help faces it, and has no side to
    // check.
    bool has_sides = !(first_end.pinned && second_end.pinned);
    for (auto [bare, helped] : {std::pair{&first_end, &second_end}, std::pair{&second_end, &first_end}}) {
        if (!bare->help && is_curved_kind(bare->shape)) {
            set_to_foot(bare->start, helped->start.point(), bare->shape);
            has_sides = false;
        }
    }

    if (!nearest_points(first, first_end.start, second, second_end.start, on_first, on_second)) {
        on_first.set_from_adaptor(first_end.start);
        on_second.set_from_adaptor(second_end.start);
        return touch_match::not_found;
    }
    return has_sides ? side_variant_match(first, second, code, on_first, on_second, touch_variant::recorded)
                     : touch_match::consistent;
}

bool normal_points(const solve_geometry &first, const solve_geometry &second,
                   const dimension_value_access &access, curve_handle &on_first, curve_handle &on_second) {
    const bool first_helped = resolve_help_point(first, access, on_first);
    const bool second_helped = resolve_help_point(second, access, on_second);
    if (!first_helped && !second_helped && closest_points_into(first, second, on_first, on_second))
        return true;
    if (!first_helped)
        set_to_foot(on_first, on_second.point(), first);
    if (!second_helped)
        set_to_foot(on_second, on_first.point(), second);
    return nearest_points_alt(first, on_first, second, on_second, on_first, on_second);
}

int help_side_code(const solve_geometry &first, const solve_geometry &second,
                   const dimension_value_access &access) {
    if (!is_curved_kind(first) && !is_curved_kind(second))
        return 0;
    const bool first_is_circle = is_circular_kind(first);
    const bool second_is_circle = is_circular_kind(second);
    if (!first_is_circle && !second_is_circle) {
        const bool has_help = access.has_help(first) || access.has_help(second);
        return has_help ? encode_side_code(true, {-1, -1, 1}) : 0;
    }

    curve_handle on_first(first), on_second(second);
    const bool first_helped = resolve_help_point(first, access, on_first);
    const bool second_helped = resolve_help_point(second, access, on_second);
    // The end without help is met where it faces the help. Seen from its centre, a circle that touches
    // another from inside would be met on the wrong side.
    if (first_helped && !second_helped) {
        set_to_facing_side(on_second, second, on_first.point(), access.value());
    } else if (second_helped && !first_helped) {
        set_to_facing_side(on_first, first, on_second.point(), access.value());
    } else if (!first_helped) {
        if (const auto points = closest_points(first, second)) {
            on_first.set_point(points->on_first);
            on_second.set_point(points->on_second);
        }
    }
    take_to_common_normal(first, on_first, second, on_second, access.value());

    const vector2 first_centre = first_is_circle ? first.circle_centre() : on_first.point();
    const vector2 second_centre = second_is_circle ? second.circle_centre() : on_second.point();
    // The help parameter of a tangent curve says nothing about the side on which the circle lies.
    const bool help_counts = access.type == GRX_TANGENT
                                 ? (first_helped && first_is_circle) || (second_helped && second_is_circle)
                                 : first_helped || second_helped;
    if (help_counts) {
        const int code = direct_side_code(on_first.point(), on_second.point(), first_centre, second_centre);
        if (!second_helped && will_face_other_side(second, on_first.point(), access.value()))
            return flip_side_code(code, side_sign::second);
        if (!first_helped && will_face_other_side(first, on_second.point(), access.value()))
            return flip_side_code(code, side_sign::first);
        return code;
    }
    return circle_pair_side_code(first_centre, second_centre, radius_or_zero(first), radius_or_zero(second));
}

bool side_code_consistent(const solve_geometry &first, const solve_geometry &second, side_code code,
                          const dimension_value_access &access) {
    if (code == 0 || is_table_side_code(code))
        return true;
    const auto [lower_kind, higher_kind] = std::minmax(first.kind, second.kind);
    const bool one_is_straight = lower_kind == GRX_POINT || lower_kind == GRX_LINE;

    if (higher_kind == GRX_CIRCLE && one_is_straight)
        return rim_sense(code, is_circular_kind(first)) > 0;

    if (higher_kind == GRX_CIRCLE || higher_kind == GRX_ELLIPSE) {
        const auto closest = closest_points(first, second);
        const auto helped = helped_touch_points(first, second, access);
        return closest && helped && (helped->on_first - closest->on_first).length() < linear_resolution() &&
               (helped->on_second - closest->on_second).length() < linear_resolution();
    }

    if ((higher_kind == GRX_PARAMETRIC || higher_kind == GRX_SPLINE) && one_is_straight) {
        const auto helped = helped_touch_points(first, second, access);
        return helped && helped->gap() < linear_resolution();
    }
    return false;
}

} // namespace sketch_solver
