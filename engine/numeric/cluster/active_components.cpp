#include "engine/numeric/cluster/active_components.h"

#include "engine/graph/d_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Asks the ends of `list` that still tie their node; the others lead to geometry that is placed later.
template <class Test>
bool any_tie(const link_list &list, Test test) {
    for (link_end *end : list.all())
        if ((end->is_enabled() || end->connection()->cluster_record()) && test(*end))
            return true;
    return false;
}

bool acts_on_position(const d_node &connection, const g_node &geometry) {
    switch (connection.measure_type()) {
    case GRX_DISTANCE:
    case GRX_CONCENTRIC:
    case GRX_DISPLACEMENT:
    case GRX_DEPENDENCE:
        return true;
    case GRX_SYMMETRIC_SPOKE:
    case GRX_SYMMETRY_AXIS_SPOKE:
    case GRX_PATTERN_SPOKE:
    case GRX_MIDPOINT_END_SPOKE:
    case GRX_MIDPOINT_SPOKE:
        return !geometry.has_direction() || connection.needs_position_test();
    default:
        return false;
    }
}

/// Whether `geometry` has a COINCIDENT to a node that passes the test.
template <class Test>
bool lies_on(g_node &geometry, Test test) {
    ptr_stack<link_end> ends;
    collect_active_links_of_type(geometry, GRX_COINCIDENT, ends);
    return std::ranges::any_of(ends, [&](const link_end *end) { return test(*end->far_node()); });
}

/// Whether the COINCIDENT at `end` puts a point of the ellipse on the axis that `radius` does not measure.
bool axis_point_coincidence(const link_end &end, int radius) {
    const g_node &ellipse = *end.owner_node();
    return lies_on(*end.far_node(), [&](g_node &line) {
        const bool along_other_axis = radius == COMPONENT_MAJOR_RADIUS
                                          ? line.opposite_direction_label(ellipse)
                                          : line.same_direction_label(ellipse);
        return line.is_line() && along_other_axis &&
               lies_on(line, [&](const g_node &centre) { return centre.same_position_label(ellipse); });
    });
}

/// Rows without an unknown would make the cluster look redundant.
bool has_rows(const d_node &connection) {
    const constraint_record *record = connection.cluster_record();
    return record && record->equation && record->equation->has_rows();
}

/// An equal radius that is left to shared unknowns only hands the question on to the other ellipse, which
/// joins `ellipses`.
bool acts_on_ellipse_radius(const link_end &end, int radius, visited_set<g_node> &ellipses) {
    const d_node &connection = *end.dimension();
    switch (connection.type) {
    case GRX_CONCENTRIC:
    case GRX_SYMMETRIC_SPOKE:
    case GRX_PATTERN_SPOKE:
        return false;
    case GRX_COINCIDENT:
        return !axis_point_coincidence(end, radius);
    case GRX_EQUAL_MAJOR_RADIUS:
    case GRX_EQUAL_MINOR_RADIUS:
        if ((connection.type == GRX_EQUAL_MAJOR_RADIUS) != (radius == COMPONENT_MAJOR_RADIUS))
            return false;
        if (numeric_cluster::own_code_of(end.far_node()) <= 0 || has_rows(connection))
            return true;
        ellipses.insert(end.far_node());
        return false;
    default:
        return !connection.is_angular_type();
    }
}

bool ellipse_radius_is_active(g_node &start, int radius) {
    const dimension_type_code type = radius == COMPONENT_MAJOR_RADIUS ? GRX_MAJOR_RADIUS : GRX_MINOR_RADIUS;
    visited_set<g_node> ellipses;
    ellipses.insert(&start);
    for (int i = 0; i < ellipses.size(); ++i) {
        const g_node &ellipse = *ellipses[i];
        if (any_tie(ellipse.links,
                    [&](link_end &end) { return acts_on_ellipse_radius(end, radius, ellipses); }) ||
            any_tie(ellipse.radius_links, [&](link_end &end) { return end.type() == type; }))
            return true;
    }
    return false;
}

bool own_component_is_active(g_node &geometry, int component) {
    const component_roles &roles = geometry.cluster_record->roles;
    if (component == roles.rotation)
        return true;
    if (!roles.is_size(component))
        return any_tie(geometry.links,
                       [&](link_end &end) { return acts_on_position(*end.dimension(), geometry); });
    if (geometry.kind() == GRX_ELLIPSE)
        return ellipse_radius_is_active(geometry, component);
    return any_tie(geometry.radius_links, [](link_end &) { return true; }) ||
           any_tie(geometry.links, [](link_end &end) { return !end.treats_node_as_point(); });
}

bool is_always_active(const g_node &member) {
    return member.is_auxiliary_node() || member.is_set_node() || member.term_links.active() > 0;
}

} // namespace

bool component_is_active(const numeric_cluster &cluster, g_node &member, int component) {
    // The member, and then all that share its component.
    return is_always_active(member) || own_component_is_active(member, component) ||
           std::ranges::any_of(cluster.members_alike(member), [component](g_node *alike) {
               return own_component_is_active(*alike, component);
           });
}

} // namespace sketch_solver
