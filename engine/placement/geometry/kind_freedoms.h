#pragma once

#include "engine/base/type_codes.h"
#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

/// A circle, with a radius of its own or inside a rigid set.
constexpr bool is_circular_kind(geometry_type_code kind) {
    return kind == GRX_CIRCLE || kind == GRX_CIRCLE_IN_SET;
}

/// A circle, an ellipse or any other curve that is no line.
constexpr bool is_curved_kind(geometry_type_code kind) {
    return is_circular_kind(kind) || fold_kind(kind) == GRX_ELLIPSE;
}

/// Has a direction, and so can take an angle.
constexpr bool is_directed_kind(geometry_type_code kind) {
    return kind == GRX_LINE || kind == GRX_ELLIPSE || kind == GRX_PARAMETRIC || kind == GRX_SPLINE ||
           kind == GRX_LINEAR_PATTERN;
}

constexpr bool is_offset_kind(geometry_type_code kind) {
    return kind == GRX_OFFSET_OF_CURVE || kind == GRX_OFFSET_OF_ELLIPSE;
}

/// Equal kinds, or two circles: the one can be a copy of the other.
constexpr bool are_like_kinds(geometry_type_code first, geometry_type_code second) {
    return first == second || (is_circular_kind(first) && is_circular_kind(second));
}

/// The number of freedoms that a geometry of the kind has.
constexpr int kind_freedoms(geometry_type_code kind) {
    switch (kind) {
    case GRX_VALUE:
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        return 1;
    case GRX_POINT:
    case GRX_LINE:
    case GRX_CIRCLE_IN_SET:
    case GRX_LINEAR_PATTERN:
        return 2;
    case GRX_CIRCLE:
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SET:
    case GRX_CIRCULAR_PATTERN:
        return 3;
    case GRX_SCALABLE_SET:
        return 4;
    case GRX_ELLIPSE:
        return 5;
    default:
        return 0;
    }
}

/// How many of those freedoms a rigid motion of the plane can take.
constexpr int kind_rigid_freedoms(geometry_type_code kind) {
    switch (kind) {
    case GRX_VALUE:
    case GRX_LINEAR_PATTERN:
        return 1;
    case GRX_POINT:
    case GRX_LINE:
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
    case GRX_CIRCULAR_PATTERN:
        return 2;
    case GRX_ELLIPSE:
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SCALABLE_SET:
    case GRX_SET:
        return 3;
    default:
        return 0;
    }
}

// The same questions asked of a shape.

inline bool is_circular_kind(const solve_geometry &shape) { return is_circular_kind(shape.kind); }
inline bool is_curved_kind(const solve_geometry &shape) { return is_curved_kind(shape.kind); }
inline bool is_directed_kind(const solve_geometry &shape) { return is_directed_kind(shape.kind); }
inline bool is_offset_kind(const solve_geometry &shape) { return is_offset_kind(shape.kind); }
inline int kind_freedoms(const solve_geometry &shape) { return kind_freedoms(shape.kind); }
inline int kind_rigid_freedoms(const solve_geometry &shape) { return kind_rigid_freedoms(shape.kind); }

/// A curve and its offset, two offsets of one curve, or one geometry twice.
inline bool same_offset_base(const solve_geometry &first, const solve_geometry &second) {
    return &first.underlying_geometry() == &second.underlying_geometry();
}

/// The current radius of a circle; every other kind counts as having none.
inline double radius_or_zero(const solve_geometry &shape) {
    return is_circular_kind(shape) ? shape.circle_radius() : 0.0;
}

} // namespace sketch_solver
