#include "engine/rules/curves/dependence_connections.h"

#include "engine/base/resolution_context.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/p_node.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/symmetry/mirrored_splines.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Whether both curves are derived from geometries that `correspond`, pair by pair.
template <class Correspond>
bool are_derived_alike(g_node &first, g_node &second, Correspond correspond) {
    if (first.is_spline() && second.is_spline())
        return have_like_control_points(first, second) &&
               std::ranges::equal(first.as_spline()->control_point_nodes(),
                                  second.as_spline()->control_point_nodes(),
                                  [&](g_node *own, g_node *other) { return correspond(*own, *other); });
    const ptr_stack<g_node> own = defining_nodes_of(first);
    const ptr_stack<g_node> others = defining_nodes_of(second);
    return own.size() == others.size() && std::ranges::all_of(own, [&](g_node *defining) {
               return std::ranges::any_of(others,
                                          [&](g_node *other) { return correspond(*defining, *other); });
           });
}

void settle(d_node &connection, bool holds) {
    if (holds)
        connection.retire(PRUNED);
    else
        connection.set_state(NOT_RESOLVABLE);
}

void settle_identity(d_node &identity) {
    settle(identity, are_derived_alike(
                         *identity.first_end_node(), *identity.second_end_node(),
                         [](g_node &own, g_node &other) { return &own == &other || own.same_set(other); }));
}

bool are_instances(g_node &own, g_node &other, const d_node &spoke) {
    const pattern_node &pattern = pattern_of(spoke);
    if (const std::optional<pattern_path> path =
            pattern_spoke_search_ext(own, other, pattern, pattern_links::with_retired))
        return pattern.same_step(path->steps, spoke_multiplier(spoke));
    return own.same_set(other) && is_pattern_reference(own, pattern);
}

/// A symmetry or a pattern relation.
void settle_image(const hub_node &hub) {
    const d_node &third_spoke = *hub.spokes[2];
    const bool holds =
        are_derived_alike(*hub.end_1_geometry(), *hub.end_2_geometry(), [&](g_node &own, g_node &other) {
            return third_spoke.type == GRX_PATTERN_SPOKE
                       ? are_instances(own, other, third_spoke)
                       : internal_link_joins(own, other, *hub.third_geometry());
        });
    for (d_node *spoke : hub.spokes)
        settle(*spoke, holds);
}

/// Whether the connection between the two ends of the dependence holds by the way in which the curve is
/// derived.
bool holds_as_derived(const d_node &connection, const d_node &dependence) {
    g_node &curve = *dependence.first_end_node(), &defining = *dependence.second_end_node();
    if (connection.type != GRX_COINCIDENT || !defining.is_point() ||
        connection.other_end_node(&curve) == &defining)
        return connection.check_satisfied();
    // Another geometry that has become one with the defining one may still be drawn elsewhere.
    const curve_handle *help = connection.access->help_handle(*curve.shape);
    curve_handle on_curve = help ? *help : curve_handle(*curve.shape), place(*defining.shape);
    place.set_point(defining.shape->position());
    return nearest_points(*curve.shape, on_curve, *defining.shape, place, on_curve, place) &&
           (on_curve.point() - place.point()).length() < linear_resolution();
}

/// A dimension with a fixed parameter is settled through the link of that parameter.
void settle_twins(const d_node &dependence) {
    // A drag has nudged what it takes hold of, and the curve has not followed. Otherwise the application
    // shows it derived from where all is now, which after a solve is not where it is drawn.
    const bool is_nudged = dependence.first_end_node()->top_owner()->is_dragging();
    const evaluation_mode_scope as_derived(is_nudged ? MODE_DRAWN : current_evaluation_mode());
    for (d_node *twin : dependence.parallel_constraints()) {
        if (twin->state == PRUNED || twin->state == REDUNDANT || twin->has_flag(D_PARAMETER_NODES) ||
            twin->has_flag(D_PARAMETER_LINKS))
            continue;
        const p_node *parameter = twin->type == GRX_PARAMETER_LINK ? twin->parameter_nodes[0] : nullptr;
        d_node &dimension = parameter ? parameter->dimension : *twin;
        const bool holds = holds_as_derived(*twin, dependence) && holds_as_derived(dimension, dependence);
        for (d_node *settled : {twin, &dimension}) {
            settle(*settled, holds);
            if (holds)
                settled->flags |= D_OUT_OF_PLAY;
        }
    }
}

bool are_both_dependent(const g_node &first, const g_node &second) {
    return first.curve_has_dependence() && second.curve_has_dependence();
}

/// The spoke to the axis of a symmetry, or to the pattern.
bool is_third_spoke_of_image(const d_node &connection) {
    return connection.type == GRX_SYMMETRY_AXIS_SPOKE ||
           (connection.type == GRX_PATTERN_SPOKE && connection.hub_of()->spokes[2] == &connection);
}

} // namespace

void settle_dependence_connections(node_list &connections) {
    for (d_node *connection : connections.members<d_node>()) {
        if (connection->first_end->is_disabled())
            continue;
        if (connection->type == GRX_DEPENDENCE) {
            settle_twins(*connection);
        } else if (connection->is_identity_link()) {
            if (are_both_dependent(*connection->first_end_node(), *connection->second_end_node()))
                settle_identity(*connection);
        } else if (is_third_spoke_of_image(*connection)) {
            const hub_node *hub = connection->hub_of();
            if (are_both_dependent(*hub->end_1_geometry(), *hub->end_2_geometry()))
                settle_image(*hub);
        }
    }
}

} // namespace sketch_solver
