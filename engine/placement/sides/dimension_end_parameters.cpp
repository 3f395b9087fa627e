/*
 * Finds the parameters at which the two ends of a dimension meet their curves. Held help is taken
 * as it stands; other help only starts a search, and without usable help the ends are found from
 * the shapes alone. Both ends come out of one search, so that they belong together, unless one is
 * held and the other becomes its foot. For an ellipse against a line, the result may then be moved
 * to the opposite edge. Most answers carry a `found` flag, and their value is still filled in when
 * it is false.
 */
#include "engine/placement/sides/dimension_end_parameters.h"

#include "engine/base/evaluation_mode.h"
#include "engine/curves/curve_nearest_points.h"
#include "engine/curves/ellipse_nearest_points.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/point_pairs.h"
#include "engine/placement/sides/help_points.h"

#include <numbers>

namespace sketch_solver {

namespace {

const curve_handle *help_on(const solve_geometry &curve, const dimension_value_access *access) {
    return access ? access->help_handle(curve) : nullptr;
}

// True also proves that `access` is non-null and has help on this curve, which `held_end` relies
// on.
bool is_held(const solve_geometry &curve, const dimension_value_access *access) {
    const curve_handle *help = help_on(curve, access);
    return help && help->is_fixed();
}

end_parameter held_end(const solve_geometry &curve, const dimension_value_access &access) {
    const double t = access.help_parameter(curve);
    return {t, true, whole_corner_at(curve, t)};
}

/// The trial solve starts nudged, so that it ends elsewhere if it can. An end or a corner of the curve would
/// catch it at the very place of the real solve. Only a line can still turn about a corner.
end_parameter outcome_on(const solve_geometry &curve, const solve_geometry &other, const param_result &search,
                         double start) {
    const searched_parameter *own = search.on(curve);
    const bool is_caught = !search.found() || (own && own->corner && other.kind != GRX_LINE);
    // The start comes back without a corner, but with the search's own `found`: a trial that was
    // caught at a corner still counts as found, at the place where it began.
    if (!own || (is_caught && writes_trial(current_evaluation_mode())))
        return {start, search.found()};
    return {own->value, search.found(), own->corner};
}

/// The start handles of both ends. One without help starts opposite the other's.
point_pair start_handles(const solve_geometry &first, const solve_geometry &second,
                         const dimension_value_access &access) {
    point_pair start{curve_handle(first), curve_handle(second)};
    const bool first_helped = resolve_help_point(first, access, start.on_first);
    const bool second_helped = resolve_help_point(second, access, start.on_second);
    // At most one end is moved, so neither is placed from a point that is about to change. With no
    // help at all, the second stays at its own position and the first goes opposite it.
    if (!first_helped)
        set_to_foot(start.on_first, start.on_second.point(), first);
    else if (!second_helped)
        set_to_foot(start.on_second, start.on_first.point(), second);
    return start;
}

bool is_normal(const dimension_value_access *access) { return access && access->type == GRX_NORMAL; }

param_result search_from(point_pair start, const solve_geometry &curve, const solve_geometry &other,
                         const dimension_value_access *access) {
    // The three searches share one signature, and the type of the dimension picks among them.
    // Without `access` it is the plain nearest one.
    const auto search = is_normal(access)                       ? curve_nearest_points_alt
                        : access && access->type == GRX_TANGENT ? curve_touching_points
                                                                : curve_nearest_points;
    return search(curve, start.on_first, other, start.on_second);
}

end_parameter_pair ends_without_help(const solve_geometry &first, const solve_geometry &second,
                                     const dimension_value_access *access) {
    curve_handle on_first(first), on_second(second);
    // The general search runs for a dimension other than a normal only when the ellipse routine
    // has no answer. Both ends share the one `found`.
    const bool found =
        is_normal(access)
            ? closest_extremal_pair(first, second, curve_relation::normal, on_first, on_second)
            : ellipse_pair_points(first, second, on_first, on_second) ||
                  closest_extremal_pair(first, second, curve_relation::nearest, on_first, on_second);
    const auto end_on = [found](const curve_handle &handle) {
        const double t = handle.parameter();
        return end_parameter{t, found, handle.shape() ? whole_corner_at(*handle.shape(), t) : std::nullopt};
    };
    return {end_on(on_first), end_on(on_second)};
}

end_parameter_pair searched_ends(const solve_geometry &curve, const solve_geometry &other,
                                 const dimension_value_access *access) {
    // Help on a point or a line does not count here, only help on `curve` itself or on another
    // ellipse-like shape. A null `access` always leaves by this branch, so it can be dereferenced
    // below.
    if (!help_on(curve, access) && !(other.is_ellipse_like() && help_on(other, access)))
        return ends_without_help(curve, other, access);
    const point_pair start = start_handles(curve, other, *access);
    const param_result result = search_from(start, curve, other, access);
    return {outcome_on(curve, other, result, start.on_first.parameter()),
            outcome_on(other, curve, result, start.on_second.parameter())};
}

end_parameter foot_of_held_end(const solve_geometry &curve, const solve_geometry &held_curve,
                               const dimension_value_access &access) {
    const point_pair start = start_handles(curve, held_curve, access);
    const double from = start.on_first.parameter();
    // Only the free end is searched for; the held one lends its point. If the search fails, the
    // answer is the start, marked as not found.
    const param_result foot = closest_point_on_curve(start.on_second.point(), from, curve);
    return {foot.found() ? foot.first.value : from, foot.found(), foot.first.corner};
}

/// The edge of an ellipse that a line faces: the one that it faces in the drawing, also where the ellipse has
/// been moved past it and the opposite one is nearer. Asked to the other side of the line, the ellipse passes
/// that as a whole and turns the opposite edge to it.
double facing_edge(const solve_geometry &curve, const dimension_value_access *access,
                   const solve_geometry &other, double touch) {
    // A half turn of the parameter leads to the opposite edge on an ellipse, and a recorded side
    // is needed to choose between the two.
    if (!access || access->offset_side == SIDE_NONE || curve.kind != GRX_ELLIPSE || other.kind != GRX_LINE)
        return touch;
    const bool changes_sides = access->chirality_bits & CHIRALITY_FIRST_END;
    const bool reaches_across = access->chirality_bits & CHIRALITY_REACHES_ACROSS;
    // Help tells the edge. Where the ellipse reaches across the line in the drawing, either may be meant, and
    // the engine's own lines do not hear of a change of sides.
    if (!changes_sides && (help_on(curve, access) || reaches_across || !access->application))
        return touch;
    const bool faces_from_left = dot(curve.evaluate(touch).first, other.line_direction()) > 0.0;
    // Reaching across swaps the meaning of the side: the positive side asks for the left, but for
    // the right where the ellipse reaches across.
    const bool is_to_face_from_left = (access->offset_side == SIDE_POSITIVE) != reaches_across;
    // The opposite edge has a parallel tangent, so it is a contact of the same kind. The sum is
    // not wrapped: 5.0 becomes about 8.14, beyond one full turn.
    return faces_from_left == is_to_face_from_left ? touch : touch + std::numbers::pi;
}

} // namespace

curve_frame end_parameter::frame_on(const solve_geometry &curve) const {
    if (!corner)
        return curve_frame_at(curve, value);
    // A corner has two tangents, so the frame is built from the corner itself and not from the
    // parameter. The last derivative is left empty.
    const curve_ref both_sides(*corner, curve);
    return curve_frame(curve_point(value, {both_sides.point(), both_sides.direction(), {}}));
}

std::optional<double> curve_end_parameter(const solve_geometry &curve, const dimension_value_access *access,
                                          const solve_geometry &other) {
    // Held help must not change edges, so only free help goes through `facing_edge`.
    if (const curve_handle *help = help_on(curve, access))
        return help->is_fixed() ? help->parameter() : facing_edge(curve, access, other, help->parameter());
    // The mode holds until the return, so both searches below see the drawing. The help above is
    // read before it, in the caller's mode.
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    // Another ellipse-like shape may have a held end of its own, which the joint routine respects.
    const end_parameter end = other.is_ellipse_like() ? dimension_end_parameters(curve, other, access).first
                                                      : searched_end_parameter(curve, access, other);
    // The fallback value of a failed search is dropped here, so that it cannot pass for a contact.
    return end.found ? std::optional(end.value) : std::nullopt;
}

std::optional<double> corner_met_from_help(const solve_geometry &curve, const dimension_value_access &access,
                                           const solve_geometry &other) {
    if (!help_on(curve, &access) || !domain_of(curve).has_corners())
        return std::nullopt;
    const point_pair start = start_handles(curve, other, access);
    // Reads the raw search and not `outcome_on`, which in a trial would replace the very corner
    // that is asked for.
    const param_result foot = search_from(start, curve, other, &access);
    const searched_parameter *own = foot.on(curve);
    return own && own->corner ? std::optional(own->value) : std::nullopt;
}

end_parameter searched_end_parameter(const solve_geometry &curve, const dimension_value_access *access,
                                     const solve_geometry &other) {
    // The curve goes in first, so its end is the first of the pair. Only the value may change
    // edges; `found` stays that of the search.
    end_parameter end = searched_ends(curve, other, access).first;
    end.value = facing_edge(curve, access, other, end.value);
    return end;
}

end_parameter dimension_end_parameter(const solve_geometry &curve, const dimension_value_access *access,
                                      const solve_geometry &other) {
    return is_held(curve, access) ? held_end(curve, *access) : searched_end_parameter(curve, access, other);
}

end_parameter_pair dimension_end_parameters(const solve_geometry &first, const solve_geometry &second,
                                            const dimension_value_access *access) {
    const bool first_held = is_held(first, access);
    const bool second_held = is_held(second, access);
    // With neither end held they are searched together. With both held each stays where it is and
    // nothing is searched, so they need not lie on a common normal.
    if (!first_held && !second_held)
        return searched_ends(first, second, access);
    // At least one end is held here, so `access` is non-null. The free curve is the first argument
    // of `foot_of_held_end`, and the held one the second.
    return {first_held ? held_end(first, *access) : foot_of_held_end(first, second, *access),
            second_held ? held_end(second, *access) : foot_of_held_end(second, first, *access)};
}

void pass_help_parameter(const solve_geometry &curve, dimension_value_access *access, double parameter) {
    // Does nothing without `access` or help. The parameter is wrapped first, because `facing_edge`
    // may have added half a turn to it.
    if (const curve_handle *help = help_on(curve, access))
        access->move_help_parameter(curve, help->wrap_parameter(parameter));
}

} // namespace sketch_solver
