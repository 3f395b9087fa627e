// Opposite points of an ellipse, and contacts at the ends of its axes.

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/curves/curve_rules.h"

#include <cmath>

namespace sketch_solver {

namespace {

/// A concentric circle touches at the ends of an axis.
void prune_ellipse_vertex_contact(g_node &ellipse, link_end &on_ellipse) {
    g_node &point = *on_ellipse.far_node();
    for (const auto [circle, on_circle] : few_circles_through(point)) {
        for (const auto [axis, on_axis] : few_lines_through(point)) {
            figure f{&on_ellipse, &on_axis};
            if (!circle.same_position_label(ellipse) || !share_direction_class(axis, ellipse) ||
                !f.through_centre(&axis, &ellipse))
                continue;
            if (const link_end *touch = f.tangency(&ellipse, &circle)) {
                const vector2 spoke = contact_direction(get_connection_key(*touch)),
                              along = axis.shape->direction();
                if (std::abs(dot(spoke, along)) > std::abs(cross(spoke, along)))
                    f.prune(&on_circle);
            }
        }
    }
}

/// The ends of a diameter.
struct antipodes {
    figure reasons;
    g_node &near, &far, &diameter;
};

/// A concentric ellipse through one end passes through the other.
void prune_antipodal_incidence(const g_node &ellipse, const antipodes &ends) {
    for (const auto [other, on_other] : few_neighbours(ends.far, GRX_COINCIDENT))
        if (figure f = ends.reasons;
            other.kind() == GRX_ELLIPSE && !other.same_set(ellipse) && other.same_position_label(ellipse) &&
            !on_other.dimension()->has_flag(D_PARAMETER_NODES) && f.incidence(&ends.near, &other))
            f.prune(&on_other);
}

/// The image of one end in the line through the centre across the diameter is on the ellipse anyway.
void prune_mirrored_antipode(g_node &ellipse, const antipodes &ends) {
    link_end *implied = find_link_into_set(ends.far, ellipse, GRX_COINCIDENT);
    for (const auto [hub, spoke] : few_neighbours(ends.near, GRX_SYMMETRIC_SPOKE)) {
        g_node &axis = *spoke.dimension()->third_geometry();
        if (implied && !implied->dimension()->has_flag(D_PARAMETER_NODES) &&
            spoke.other_node()->same_set(ends.far) && hub.as_hub()->relates_positions() &&
            axis.opposite_direction_label(ends.diameter) && find_link_to_centre(axis, ellipse) &&
            ends.reasons.stands())
            implied->dimension()->retire(PRUNED);
    }
}

/// The tangents at the two ends are parallel.
void prune_parallel_tangent_contact(g_node &ellipse, const antipodes &ends) {
    for (const auto [tangent, on_tangent] : few_lines_through(ends.near)) {
        figure f = ends.reasons;
        f.use(&on_tangent);
        g_node *opposite = f.tangency(&tangent, &ellipse) ? f.parallel_through(&ends.far, &tangent) : nullptr;
        if (f.tangency(opposite, &ellipse) &&
            f.prune(find_link_into_set(ends.far, *opposite, GRX_COINCIDENT)))
            prune_mirrored_antipode(ellipse, ends);
    }
}

/// An axis through the contact of a tangent that is known to lie across it.
void prune_axes_through_contacts(g_node &ellipse) {
    for (const auto [tangent, touch] : tangent_lines(ellipse)) {
        figure f{&touch};
        g_node *contact = f.crossing(&ellipse, &tangent);
        g_node *axis = f.line_through(contact, find_centre_point(ellipse));
        if (axis && share_direction_class(*axis, ellipse) && axis->opposite_direction_label(tangent))
            f.prune(find_link_into_set(*contact, *axis, GRX_COINCIDENT));
    }
}

} // namespace

void prune_ellipse_redundancies(g_node &ellipse) {
    for (const auto [point, on_ellipse] : points_on(ellipse))
        prune_ellipse_vertex_contact(ellipse, on_ellipse);
    for (const auto [point, on_ellipse] : points_on(ellipse)) {
        for (const auto [line, on_line] : few_lines_through(point)) {
            figure f{&on_ellipse, &on_line};
            if (g_node *far =
                    f.through_centre(&line, &ellipse) ? f.crossing(&line, &ellipse, &point) : nullptr) {
                prune_antipodal_incidence(ellipse, {f, point, *far, line});
                prune_parallel_tangent_contact(ellipse, {f, point, *far, line});
            }
        }
    }
    prune_axes_through_contacts(ellipse);
}

} // namespace sketch_solver
