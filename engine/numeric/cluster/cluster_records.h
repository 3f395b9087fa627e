#pragma once

#include "engine/curves/geometry_vars.h"
#include "engine/numeric/cluster/component_roles.h"

#include <array>

namespace sketch_solver {

class connector;
class equation;
class g_node;

/// Why a component of a geometry is no unknown of its cluster.
enum class component_fix {
    free = 0,
    referred = 1,       ///< the geometry is known to the cluster, not solved by it
    anchored = 2,       ///< held to take away a motion or a scale that no constraint can settle
    inactive = 3,       ///< no constraint acts on it
    at_lower_bound = 4, ///< a radius that has shrunk as far as it may
    keeps_size = 5      ///< a radius that nothing asks for, while places alone are tried
};

/// What the equations of a cluster leave a member at the last solution.
enum class member_freedom {
    not_theirs, ///< others have a say in it, or it is held so that the cluster stays where it is
    unclear,    ///< the equations depend on each other there
    none,       ///< it can only move with what the cluster is placed from
    some
};

enum class constraint_state { redundant = 1, in_force = 2 };

/// What a cluster knows about one of its geometries while its equations stand. `g_node::cluster_record`
/// points here for that time.
///
/// A component is one freedom of the geometry: x and y of a point, offset and rotation of a line, centre
/// and radius of a circle. Its entry in `columns` changes its meaning once, when the columns are numbered:
///  - before, it is the `sharing_code` of the record whose component it follows, at first its own;
///  - afterwards it is a column of the Jacobian, or a negative code that stands for one fixed quantity.
/// Either way, two components with the same entry move as one.
struct member_record {
    g_node *node = nullptr;
    std::array<int, max_components> columns{};
    std::array<component_fix, max_components> fixed{};
    /// The component moves against the step of its column, which it shares with a geometry of the other
    /// sense: the offsets of opposed lines do, and the rotations of a line and an ellipse.
    std::array<bool, max_components> reversed{};
    component_roles roles;
    /// 0, or the `own_code` of the record that stands for the same geometry and lends all its columns.
    int alias = 0;
    /// i + 1 for member i, -(i + 1) for referred record i. 0 for the image record of a member of a set, which
    /// only holds its `vars`: the unknowns are those of the set.
    int own_code = 0;
    geometry_vars vars;
    member_freedom freedom = member_freedom::not_theirs;

    explicit member_record(g_node *geometry) : node(geometry) {}

    /// Starts afresh with components that follow no other record; `code` is the record's
    /// `sharing_code`. The components of a referred record are all fixed.
    void init(int code);
    /// Chooses the point about which the rotation unknown turns an ellipse or a curve.
    void set_reference_point();

    /// i for member i, -(i + 1) for referred record i.
    int sharing_code() const { return own_code > 0 ? own_code - 1 : own_code; }
    bool is_member() const { return own_code > 0; }
    bool has_component(int component) const { return component >= 0 && component < roles.count; }
    /// By how much the component changes for a unit step of its unknown.
    double rate(int component) const {
        const double scale = roles.units[component] == component_unit::angle ? vars.angular_scale : 1.0;
        return (reversed[component] ? -1.0 : 1.0) / scale;
    }
    /// Before the columns are numbered: the component exists and follows no other record.
    bool owns(int component) const {
        return has_component(component) && columns[component] == sharing_code();
    }
};

/// The column or fixed code of a component; that of component 0 for one that the geometry has not.
inline int var_column(const member_record &record, int component) {
    return record.columns[record.has_component(component) ? component : 0];
}

inline bool var_fixed(const member_record &record, int component) {
    return record.has_component(component) && record.fixed[component] != component_fix::free;
}

/// Does nothing for a component that the geometry has not.
inline void set_var_fixed(member_record &record, int component, component_fix reason) {
    if (record.has_component(component))
        record.fixed[component] = reason;
}

/// One constraint of a cluster. The connection points here while the cluster's equations stand.
struct constraint_record {
    connector *connection = nullptr;
    constraint_state state = constraint_state::in_force;
    /// 0, or 1 + the index of the record that says the same about other copies of the same geometries.
    int alias = 0;
    /// Owned by one of the cluster's lists; null when the constraint has no equation of its own.
    sketch_solver::equation *equation = nullptr;

    explicit constraint_record(connector *constraint) : connection(constraint) {}
};

} // namespace sketch_solver
