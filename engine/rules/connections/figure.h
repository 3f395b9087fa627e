#pragma once

// Tracing a figure through its incidences.

#include "engine/rules/connections/link_searches.h"

#include <initializer_list>

namespace sketch_solver {

/// Empty at a crowded geometry.
neighbours few_neighbours(g_node &geometry, dimension_type_code type, kind_test is_wanted = nullptr);
inline neighbours few_points_on(g_node &curve) {
    return few_neighbours(curve, GRX_COINCIDENT, &g_node::is_point);
}
inline neighbours few_lines_through(g_node &point) {
    return few_neighbours(point, GRX_COINCIDENT, &g_node::is_line);
}
inline neighbours few_circles_through(g_node &point) {
    return few_neighbours(point, GRX_COINCIDENT, &g_node::is_circle_kind);
}
inline neighbours few_tangent_lines(g_node &curve) {
    return few_neighbours(curve, GRX_TANGENT, &g_node::is_line);
}
inline neighbours few_tangent_circles(g_node &curve) {
    return few_neighbours(curve, GRX_TANGENT, &g_node::is_circle_kind);
}

/// The end at `curve` of a COINCIDENT with a point at the centre of `round`; null when there is none.
link_end *find_link_to_centre(g_node &curve, g_node &round);

/// Two positions that neither the labels nor the drawing put in one place.
bool lie_apart(const g_node &first, const g_node &second);
/// None is null, and no two are identical.
bool are_distinct(std::initializer_list<const g_node *> geometries);

/// Steps from geometry to geometry and keeps the connections that it passes: they are the reasons for what is
/// pruned at the end. A step answers null when it finds nothing or is given null, so that a figure can be
/// written down in one go and tested once. Copy the figure where a search branches.
class figure {
public:
    figure(std::initializer_list<const link_end *> reasons = {});

    /// Notes a reason, and answers it.
    link_end *use(link_end *reason);
    void use(const figure &part);

    link_end *incidence(g_node *point, g_node *curve) { return link(point, curve, GRX_COINCIDENT); }
    link_end *tangency(g_node *first, g_node *second) { return link(first, second, GRX_TANGENT); }
    link_end *through_centre(g_node *curve, g_node *round);

    g_node *line_through(g_node *first, g_node *second);
    /// A point on both curves, other than `known`.
    g_node *crossing(g_node *first, g_node *second, const g_node *known = nullptr);
    /// A line through the point, other than `model`.
    g_node *parallel_through(g_node *point, const g_node *model);
    g_node *perpendicular_through(g_node *point, const g_node *model);

    /// Whether no reason has been retired since.
    bool stands() const;
    bool rests_on(const link_end &reason) const { return reasons_.contains(reason.dimension()); }
    /// Prunes the connection and its duplicates. False when it is null or refuses, or the figure does not
    /// stand.
    bool prune(link_end *implied) const;

private:
    link_end *link(g_node *first, g_node *second, dimension_type_code type);
    g_node *line_with_label(g_node *point, int direction_label, const g_node *except);

    small_array<d_node *, 24> reasons_;
};

} // namespace sketch_solver
