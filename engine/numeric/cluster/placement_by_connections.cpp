/*
 * Places a single geometry from one to four connections to geometry that is already known. The
 * number of connections, the freedoms that they take and the kind of the geometry choose a driver.
 * Most drivers compute a transform that is applied only on success, while circles may have their
 * shape changed directly, because their radius can change too. Where closed forms fail against a
 * curve, a small numeric cluster takes over for a free circle.
 */
#include "engine/numeric/cluster/placement_by_connections.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/cases/curve_placement.h"
#include "engine/placement/cases/free_circle_cases.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/side_codes.h"

namespace sketch_solver {

namespace {

/// Runs a driver on a fresh transform, and moves the geometry when it succeeds.
template <class Driver>
placement_level move_by(g_node &geometry, Driver driver) {
    // A driver that fails may leave anything in the transform, as it is then dropped and the
    // geometry stays untouched.
    transform motion;
    const placement_level level = driver(motion);
    if (level)
        geometry.transform_by_current(motion);
    return level;
}

placement_request request_for(const g_node &geometry, bool follow) {
    return {.orientation = geometry.orientation, .follow = follow};
}

bool is_spoke(const d_node &connection) { return connection.hub_of() != nullptr; }

// The centre is given, so only the radius is sought, from the connection that touches the rim.
// Without a value for the rim there is nothing to fit.
placement_level place_concentric_circle(g_node &circle, const solve_geometry &centre, link_end &rim_end) {
    placing_link rim(rim_end, placement_request());
    if (!rim.has_rim_value())
        return LEVEL_NOT_PLACED;
    // The chirality is read anew at each call, so that a bit toggled below takes effect in the
    // next attempt.
    const auto fit = [&] {
        rim.move.code = rim.connection.chirality();
        return fit_radius_and_check(*circle.shape, centre, rim.rim_move(*circle.shape));
    };
    if (const placement_level level = fit())
        return level;

    // A touch point that was drawn at its centre showed no side, so the other one is as good.
    for (const int end : {0, 1}) {
        if (!(rim.connection.chirality() & (end == 0 ? FIRST_AT_CENTRE : SECOND_AT_CENTRE)))
            continue;
        // The ends are tried one at a time, never both toggled together. A side that fits stays
        // toggled in the connection; one that fails is put back before the next attempt.
        rim.connection.toggle_chirality_bit(end);
        if (const placement_level level = fit())
            return level;
        rim.connection.toggle_chirality_bit(end);
    }
    return LEVEL_NOT_PLACED;
}

/// The two connections take all three freedoms: one gives the centre, the other the radius.
placement_level place_determined_circle(g_node &circle, link_end &first, link_end &second, bool follow) {
    solve_geometry &shape = *circle.shape;
    // This carries the help points along, which choose the side of the rim.
    if (follow)
        shape.transform_by_current(
            transform().set_average(first.far_node()->shape->relative_transform(shape),
                                    second.far_node()->shape->relative_transform(shape)));
    // One connection must be concentric and the other must see the rim. Two that both see only the
    // centre say nothing of the radius, and the circle is not placed.
    if (first.type() == GRX_CONCENTRIC && !second.treats_node_as_point())
        return place_concentric_circle(circle, *first.far_node()->shape, second);
    if (second.type() == GRX_CONCENTRIC && !first.treats_node_as_point())
        return place_concentric_circle(circle, *second.far_node()->shape, first);
    return LEVEL_NOT_PLACED;
}

// Sets up a cluster around this one geometry and its two connections. The scale has to be set
// before the iteration, and every result but the two kinds of success counts as not placed.
placement_level place_numerically(g_node &geometry, link_end &first, link_end &second) {
    numeric_cluster cluster(&geometry, cluster_pass::thorough);
    cluster.gather_local(&geometry, &first, &second);
    cluster.set_scale();
    switch (cluster.iterate({.pre_move = true, .restore = true})) {
    case iteration_result::converged:
        return LEVEL_EXACT;
    case iteration_result::within_resolution:
        return LEVEL_APPROXIMATE;
    default:
        return LEVEL_NOT_PLACED;
    }
}

placement_level place_loose_circle(g_node &circle, link_end &first, link_end &second, bool follow) {
    const placement_level level = move_by(circle, [&](transform &motion) {
        return place_pair_circles(circle, first, second, request_for(circle, follow), motion);
    });
    // Against a curve the closed forms keep the radius; the iteration may find another that fits.
    if (!level && (first.far_node()->is_ellipse_like() || second.far_node()->is_ellipse_like()))
        return place_numerically(circle, first, second);
    return level;
}

} // namespace

// Goes from the general case to the special ones: a single move where some freedom may be left,
// then a copy of the far circle or curve where the connection takes all freedoms.
placement_level place_by_one_connection(link_end &end, bool follow) {
    g_node &own = *end.owner_node();
    const d_node &connection = *end.dimension();
    const bool has_centre = own.shape->is_point_or_circle() || own.shape->kind == GRX_ELLIPSE;
    // A connection that takes two freedoms suits a point, circle or ellipse, which have a centre
    // to put in place. A line with such a connection is placed here only if it is a spoke.
    if (connection.freedoms_taken == 1 || is_spoke(connection) ||
        (connection.freedoms_taken == 2 && has_centre))
        return move_by(
            own, [&](transform &motion) { return place_single(end, request_for(own, follow), motion); });
    // The circle's shape is handed over directly instead of going through a transform, and so
    // there is no `follow` here.
    if (is_circular_kind(*own.shape) && connection.freedoms_taken == kind_freedoms(GRX_CIRCLE))
        return place_identical_circle(*own.shape, *end.far_node()->shape);
    if (own.is_ellipse_like() && connection.freedoms_taken == kind_freedoms(*own.shape))
        return move_by(own, [&](transform &motion) {
            return place_on_identical_curve(*own.shape, *end.far_node()->shape, motion);
        });
    return LEVEL_NOT_PLACED;
}

placement_level place_by_two_connections(link_end &first, link_end &second, bool follow,
                                         bool radius_is_known) {
    g_node &own = *first.owner_node();
    if (own.is_free_circle()) {
        // For a circle with three freedoms, a concentric connection that takes two and a tangency
        // that takes one add up to 3, and the circle is determined. Two tangencies add up to 2 and
        // leave it loose.
        if (first.dimension()->freedoms_taken + second.dimension()->freedoms_taken == own.freedoms)
            return place_determined_circle(own, first, second, follow);
        // A circle whose radius is known, or whose two connections both see only its centre, is
        // moved like any other geometry by the pair driver below.
        if (!radius_is_known && !(first.treats_node_as_point() && second.treats_node_as_point()))
            return place_loose_circle(own, first, second, follow);
    }
    const auto driver = own.shape->kind == GRX_ELLIPSE ? place_pair_numeric : place_pair;
    return move_by(
        own, [&](transform &motion) { return driver(first, second, request_for(own, follow), motion); });
}

// Three connections are handled for ellipses and circular kinds only; anything else is refused
// before a driver runs.
placement_level place_by_three_connections(link_end &first, link_end &second, link_end &third, bool follow) {
    g_node &own = *first.owner_node();
    if (own.shape->kind != GRX_ELLIPSE && !is_circular_kind(*own.shape))
        return LEVEL_NOT_PLACED;
    return move_by(own, [&](transform &motion) {
        const placement_request request = request_for(own, follow);
        return own.shape->kind == GRX_ELLIPSE ? place_three_mixed(first, second, third, request, motion)
                                              : place_from_three(own, first, second, third, request, motion);
    });
}

placement_level place_by_four_connections(const four_links &links) {
    // The geometry is taken from the first link, so all four must be links of the same one.
    g_node &own = *links[0]->owner_node();
    // When the bisectors do not cross, the final check decides.
    move_by(own,
            [&](transform &motion) { return place_shared_distance_axes(links, own.orientation, motion); });
    return LEVEL_EXACT;
}

} // namespace sketch_solver
