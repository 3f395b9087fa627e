#pragma once

// Which components a geometry has in a cluster, and what each of them means.

#include "engine/curves/geometry_vars.h"

#include <array>

namespace sketch_solver {

class g_node;

/// The most unknowns that one geometry can have.
inline constexpr int max_components = geometry_vars::max_components;

/// The answer for a role that no component of the geometry has.
inline constexpr int no_component = -1;

/// The component that stands for the whole translation when a move is shared.
inline constexpr int translation_component = 0;

/// What a component is measured in. Its unknown is always a length: the component times the scale of its
/// unit.
enum class component_unit : char {
    length,
    angle, ///< or another pure number, as the scale of a set; scaled by `geometry_vars::angular_scale`
};

struct component_roles {
    int count = 0;
    /// The leading components that move the geometry without turning it.
    int positions = 0;
    int rotation = no_component;
    /// The radius, the major radius, the scale of a set or the distance of an offset.
    int size = no_component;
    int minor_radius = no_component;
    int scale = no_component;
    /// So many components of the shape come before the first one here, in the derivatives of a kernel.
    int skipped = 0;
    std::array<component_unit, max_components> units{};

    bool is_position(int component) const { return component < positions; }
    bool is_rotation_or_scale(int component) const { return component == rotation || component == scale; }
    bool is_size(int component) const { return component == size || component == minor_radius; }
};

/// Of a geometry that the cluster solves. A curve that depends on other geometry has no components.
component_roles member_components(g_node &geometry);
/// Of a geometry that the cluster only refers to.
component_roles referred_components(g_node &geometry);

} // namespace sketch_solver
