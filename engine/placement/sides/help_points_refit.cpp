/*
 * Looks for touch points that fit a solved dimension and stores them back as its help. Each search
 * starts with help_point_case, which places both curve handles, and then has side_variant_match
 * mirror the points through circle centres, variant by variant. The handles carry the state: a
 * flip that one variant keeps is where the next one starts, so the order of the list matters. Only
 * update_help_points writes to the access object; the other two public functions change just the
 * handles they are given.
 */
#include "engine/base/angles.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_value_access.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/help_points.h"

#include <cmath>

namespace sketch_solver {

namespace {

/// Tried in this order after the touch points as they were found.
constexpr std::array further_variants{
    touch_variant::recorded_ends,   touch_variant::first_if_marked, touch_variant::second_if_marked,
    touch_variant::both_if_marked,  touch_variant::flip_first,      touch_variant::flip_second,
    touch_variant::flip_first_back,
};

bool has_circle(const solve_geometry &first, const solve_geometry &second) {
    return is_circular_kind(first) || is_circular_kind(second);
}

bool is_match(touch_match match) {
    return match == touch_match::consistent || match == touch_match::reversed;
}

/// Flips the touch points until they agree with the code; they stay flipped if they never do.
bool flip_until_consistent(const solve_geometry &first, const solve_geometry &second, side_code code,
                           curve_handle &on_first, curve_handle &on_second) {
    for (const touch_variant variant : further_variants) {
        // Only full agreement ends the search; a reversed match moves on to the next variant. With
        // two circles and no flip kept from a marked variant, the last three give first flipped,
        // both flipped, then second flipped, which is how a complete miss leaves the handles.
        if (side_variant_match(first, second, code, on_first, on_second, variant) == touch_match::consistent)
            return true;
    }
    return false;
}

/// A table code means the closest points, so the far side of a circle must not stand in for them.
bool may_flip(const dimension_value_access &access, side_code code) {
    // Direct codes and code zero are not table codes, so they may flip even without help.
    return access.help_kind() > 0 || !is_table_side_code(code);
}

bool find_points_at_distance(const solve_geometry &first, const solve_geometry &second,
                             const dimension_value_access &access, touch_match found, side_code code,
                             double value, curve_handle &on_first, curve_handle &on_second) {
    // Reads the handles by reference, so it measures the points as the latest variant left them. A
    // reversed match makes the gap negative: points 5 apart then fit a value of -5, not 5.
    const auto gives_value = [&](touch_match match) {
        const double gap = (on_first.point() - on_second.point()).length();
        return std::abs((match == touch_match::reversed ? -gap : gap) - value) < linear_resolution();
    };
    // Without a circle side_variant_match answers consistent whatever the code, so the gap gets no
    // sign from it and both signs are tried.
    if (!has_circle(first, second))
        return gives_value(touch_match::consistent) || gives_value(touch_match::reversed);
    if (gives_value(found))
        return true;
    for (const touch_variant variant : further_variants) {
        const touch_match match = side_variant_match(first, second, code, on_first, on_second, variant);
        if (is_match(match) && gives_value(match))
            return true;
        // The first variant, recorded_ends, flips nothing and is tried for every code. The loop
        // must stop here, before the variants that flip.
        if (!may_flip(access, code))
            break;
    }
    return false;
}

/// Help points travel with shapes that have moved. Only where neither has may they be on the wrong side.
bool refit_help_points(const solve_geometry &first, const solve_geometry &second,
                       const dimension_value_access &access, side_code code, curve_handle &on_first,
                       curve_handle &on_second) {
    const touch_match found = help_point_case(first, second, access, code, on_first, on_second);
    if (found == touch_match::not_found)
        return false;
    // The result of the flipping is not used: touch points exist either way, and the handles keep
    // the sides they end on.
    if (found != touch_match::consistent && first.selected_transform().is_identity() &&
        second.selected_transform().is_identity())
        flip_until_consistent(first, second, code, on_first, on_second);
    return true;
}

} // namespace

bool fit_help_points_to_value(const solve_geometry &first, const solve_geometry &second,
                              const dimension_value_access &access, side_code code, double value,
                              curve_handle &on_first, curve_handle &on_second) {
    // The search flips its handles even when it fails, so it works on trial ones and the caller's
    // stay as they were.
    curve_handle first_trial(first), second_trial(second);
    const touch_match found = help_point_case(first, second, access, code, first_trial, second_trial);
    if (found == touch_match::not_found)
        return false;
    if (find_points_at_distance(first, second, access, found, code, value, first_trial, second_trial)) {
        on_first.set_from_adaptor(first_trial);
        on_second.set_from_adaptor(second_trial);
        return true;
    }

    // Geometries that touch have no side: any contact will do.
    if (!(std::abs(value) < linear_resolution()))
        return false;
    // The code is not consulted here. The contact must still fit the value, so a value of zero
    // fails for shapes that are apart.
    const auto points = closest_points(first, second);
    if (!points || !(std::abs(points->gap() - value) < linear_resolution()))
        return false;
    on_first.set_point(points->on_first);
    on_second.set_point(points->on_second);
    return true;
}

touch_match refit_help_points_any_side(const solve_geometry &first, const solve_geometry &second,
                                       const dimension_value_access &access, side_code code,
                                       curve_handle &on_first, curve_handle &on_second) {
    const touch_match found = help_point_case(first, second, access, code, on_first, on_second);
    if (!has_circle(first, second) || !may_flip(access, code) || found == touch_match::not_found ||
        found == touch_match::consistent)
        return found;
    if (flip_until_consistent(first, second, code, on_first, on_second))
        return touch_match::consistent;

    // Full agreement was not found, so a reversed match is now accepted too. The handles start
    // where the failed search left them; with two circles the three lasting flips reach the other
    // three combinations from any start.
    touch_match match = side_variant_match(first, second, code, on_first, on_second, touch_variant::recorded);
    for (const touch_variant variant : further_variants) {
        if (is_match(match))
            break;
        match = side_variant_match(first, second, code, on_first, on_second, variant);
    }
    return match;
}

void update_help_points(const solve_geometry &first, const solve_geometry &second,
                        dimension_value_access &access, side_code code, std::optional<double> value) {
    if (!access.has_help(first) && !access.has_help(second))
        return;
    // Both touch points are found before either help moves, because the search reads the help of
    // both ends.
    curve_handle on_first(first), on_second(second);
    if (!value) {
        if (!refit_help_points(first, second, access, code, on_first, on_second))
            return;
    } else if (!fit_help_points_to_value(first, second, access, code, *value, on_first, on_second)) {
        refit_help_points_any_side(first, second, access, code, on_first, on_second);
    }
    access.release_handle(first);
    access.move_help_to(first, on_first);
    access.release_handle(second);
    access.move_help_to(second, on_second);
}

} // namespace sketch_solver
