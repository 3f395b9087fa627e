#pragma once

// What the components of a geometry mean, by its kind.

#include "engine/base/type_codes.h"
#include "engine/curves/geometry_vars.h"

namespace sketch_solver {

/// The answer for a role that no component of the kind has.
inline constexpr int no_component = -1;

/// The component that stands for the whole translation when a move is shared.
inline constexpr int translation_component = 0;

constexpr bool is_position_component(geometry_type_code kind, int component) {
    switch (kind) {
    case GRX_LINE:
        return component == COMPONENT_LINE_OFFSET;
    case GRX_VALUE:
    case GRX_HUB:
    case GRX_LINEAR_PATTERN:
    case GRX_AUXILIARY:
        return false;
    default:
        return component == COMPONENT_X || component == COMPONENT_Y;
    }
}

constexpr int rotation_component(geometry_type_code kind) {
    switch (kind) {
    case GRX_LINE:
    case GRX_LINEAR_PATTERN:
        return COMPONENT_LINE_ANGLE;
    case GRX_ELLIPSE:
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SCALABLE_SET:
    case GRX_SET:
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        return COMPONENT_ROTATION;
    default:
        return no_component;
    }
}

constexpr int scale_component(geometry_type_code kind) {
    return kind == GRX_SCALABLE_SET ? COMPONENT_SET_SCALE : no_component;
}

constexpr bool is_rotation_or_scale(geometry_type_code kind, int component) {
    return component == rotation_component(kind) || component == scale_component(kind);
}

/// The radius, the major radius or the scale.
constexpr int size_component(geometry_type_code kind) {
    switch (kind) {
    case GRX_CIRCLE:
        return COMPONENT_RADIUS;
    case GRX_ELLIPSE:
        return COMPONENT_MAJOR_RADIUS;
    default:
        return scale_component(kind);
    }
}

constexpr int minor_radius_component(geometry_type_code kind) {
    return kind == GRX_ELLIPSE ? COMPONENT_MINOR_RADIUS : no_component;
}

constexpr bool is_size_component(geometry_type_code kind, int component) {
    return component == size_component(kind) || component == minor_radius_component(kind);
}

} // namespace sketch_solver
