/*
 * Decides by kind codes alone which geometries a dimension of a given type may join; nothing is
 * measured or changed. A caller picks the entry by the number of geometries: one or two, a
 * constraint of three, or two pairs held at an equal distance. Dimensions between two geometries
 * first pass the radius and collection tests and then reach one shared switch over the type. Types
 * that a switch doesn't name are refused.
 */
#include "engine/placement/geometry/dimension_kinds.h"

#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// Sets and patterns are held through their members, never by a dimension of their own.
bool is_collection(geometry_type_code kind) {
    return kind == GRX_SCALABLE_SET || kind == GRX_SET || kind == GRX_LINEAR_PATTERN ||
           kind == GRX_CIRCULAR_PATTERN;
}

bool has_centre(geometry_type_code kind) { return fold_kind(kind) == GRX_POINT || kind == GRX_ELLIPSE; }
bool two_kinds_allowed(dimension_type_code type, const solve_geometry &first, const solve_geometry &second) {
    // Sorting by code lets each symmetric rule be written once, whichever way round the geometries
    // come. The rules below look for GRX_POINT only in the lower place, so they depend on its code
    // sorting before the others.
    const auto [lower, higher] = std::minmax(first.kind, second.kind);
    if (lower == GRX_AUXILIARY || higher == GRX_AUXILIARY)
        return false;
    const bool has_value = lower == GRX_VALUE || higher == GRX_VALUE;
    switch (type) {
    case GRX_DISTANCE:
        return !has_value;
    case GRX_ANGLE:
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return is_directed_kind(lower) && is_directed_kind(higher);
    case GRX_CONCENTRIC:
        return has_centre(lower) && has_centre(higher);
    case GRX_COINCIDENT:
        return !has_value && (lower == GRX_POINT || same_offset_base(first, second) ||
                              (are_like_kinds(lower, higher) && !is_offset_kind(lower)));
    case GRX_NORMAL:
        // A curve runs parallel to its offsets.
        if (same_offset_base(first, second))
            return false;
        // Apart from offsets of one base, NORMAL takes the same kinds as TANGENT: a curved kind in
        // the higher place and no point.
        [[fallthrough]];
    case GRX_TANGENT:
        return is_curved_kind(higher) && lower != GRX_POINT;
    case GRX_EQUAL_RADIUS:
        return is_circular_kind(lower) && is_circular_kind(higher);
    case GRX_DEPENDENCE:
        // Reads the unsorted arguments because this relation has a direction: the first geometry
        // must be the free-form curve.
        return (first.kind == GRX_PARAMETRIC || first.kind == GRX_SPLINE) && !same_offset_base(first, second);
    case GRX_EQUAL_MAJOR_RADIUS:
    case GRX_EQUAL_MINOR_RADIUS:
        return lower == GRX_ELLIPSE && higher == GRX_ELLIPSE;
    default:
        return false;
    }
}

bool can_have_image(const solve_geometry &original, const solve_geometry &image) {
    // The range test takes in each code up to GRX_SPLINE, so a new kind numbered below that could
    // have images without a change here.
    return are_like_kinds(original.kind, image.kind) &&
           (original.kind <= GRX_SPLINE || original.kind == GRX_CIRCLE_IN_SET);
}

} // namespace

bool dimension_kinds_allowed(dimension_type_code type, const solve_geometry &first,
                             const solve_geometry *second) {
    if (type == GRX_RADIUS)
        return !second && is_circular_kind(first);
    if (type == GRX_MAJOR_RADIUS || type == GRX_MINOR_RADIUS)
        return !second && first.kind == GRX_ELLIPSE;
    // The test for null must stay ahead of both uses of `second`; a type other than the radius
    // types is refused without a second geometry.
    return second && !is_collection(first.kind) && !is_collection(second->kind) &&
           two_kinds_allowed(type, first, *second);
}

bool d3_kinds_allowed(dimension_type_code type, const solve_geometry &first, const solve_geometry &second,
                      const solve_geometry &third) {
    switch (type) {
    case GRX_SYMMETRIC:
        return third.kind == GRX_LINE && can_have_image(first, second);
    case GRX_PATTERNED:
        return (third.kind == GRX_LINEAR_PATTERN || third.kind == GRX_CIRCULAR_PATTERN) &&
               can_have_image(first, second);
    case GRX_MIDPOINT:
        return third.kind == GRX_POINT && first.kind == second.kind &&
               (first.kind == GRX_POINT || first.kind == GRX_LINE);
    default:
        return false;
    }
}

bool equal_distance_pairs_allowed(dimension_type_code type, const solve_geometry &first_from,
                                  const solve_geometry &first_to, const solve_geometry &second_from,
                                  const solve_geometry &second_to) {
    // Identity is by address, in either order: (A, B) with (B, A) is one pair, while (A, B) with
    // (A, C) are two.
    const bool same_pair = (&first_from == &second_from && &first_to == &second_to) ||
                           (&first_from == &second_to && &first_to == &second_from);
    return type == GRX_EQUAL_DISTANCE && !same_pair && equal_distance_pair_allowed(first_from, first_to) &&
           equal_distance_pair_allowed(second_from, second_to);
}

bool equal_distance_pair_allowed(const solve_geometry &from, const solve_geometry &to) {
    const auto [lower, higher] = std::minmax(from.kind, to.kind);
    if (is_offset_kind(higher))
        return same_offset_base(from, to);
    // A point may stand at a distance from each kind admitted here; two geometries without a point
    // must be alike, as two lines or two circles.
    return (higher <= GRX_CIRCLE || is_circular_kind(higher)) &&
           (lower == GRX_POINT || are_like_kinds(lower, higher));
}

} // namespace sketch_solver
