#include "engine/numeric/cluster/component_roles.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <cassert>

namespace sketch_solver {
namespace {

component_roles roles_of_kind(geometry_type_code kind) {
    component_roles roles{.count = kind_freedoms(kind), .positions = 2};
    switch (kind) {
    case GRX_POINT:
    case GRX_CIRCLE_IN_SET:
        break;
    case GRX_LINE:
    case GRX_LINEAR_PATTERN:
        roles.positions = kind == GRX_LINE ? 1 : 0;
        roles.rotation = COMPONENT_LINE_ANGLE;
        break;
    case GRX_CIRCLE:
        roles.size = COMPONENT_RADIUS;
        break;
    case GRX_ELLIPSE:
        roles.rotation = COMPONENT_ROTATION;
        roles.size = COMPONENT_MAJOR_RADIUS;
        roles.minor_radius = COMPONENT_MINOR_RADIUS;
        break;
    case GRX_SCALABLE_SET:
        roles.size = roles.scale = COMPONENT_SET_SCALE;
        roles.units[COMPONENT_SET_SCALE] = component_unit::angle;
        [[fallthrough]];
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SET:
        roles.rotation = COMPONENT_ROTATION;
        break;
    case GRX_CIRCULAR_PATTERN:
        roles.units[COMPONENT_STEP_ANGLE] = component_unit::angle;
        break;
    default:
        roles.positions = 0;
        break;
    }
    if (roles.rotation != no_component)
        roles.units[roles.rotation] = component_unit::angle;
    return roles;
}

/// An offset curve has the components of its base, and then its distance from that.
component_roles with_offset_distance(component_roles base) {
    assert(base.count < max_components);
    base.size = base.count++;
    base.minor_radius = no_component;
    return base;
}

} // namespace

component_roles referred_components(g_node &geometry) {
    if (geometry.is_offset())
        return with_offset_distance(roles_of_kind(geometry.offset_base()->kind()));
    component_roles roles = roles_of_kind(geometry.kind());
    if (const circular_pattern_node *ring = geometry.as_circular_pattern();
        ring && ring->pattern_determined())
        roles.count = COMPONENT_STEP_ANGLE;
    if (geometry.is_variable()) {
        roles.count = 1;
        roles.units[0] = geometry.has_direction() ? component_unit::angle : component_unit::length;
    }
    return roles;
}

component_roles member_components(g_node &geometry) {
    const g_node &base = *geometry.offset_base();
    if (!base.curve_has_dependence() || base.containing_set())
        return referred_components(geometry);
    const component_roles none{.skipped = kind_freedoms(base.kind())};
    return geometry.is_offset() ? with_offset_distance(none) : none;
}

} // namespace sketch_solver
