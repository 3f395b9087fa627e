// A spline passes through a control point wherever as many knots coincide as its degree says, and at an end
// it leaves towards the next one. What touches it there is restated on these points, which can be
// constructed.

#include "engine/rules/curves/curve_rules.h"

#include "engine/graph/p_node.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <cmath>

namespace sketch_solver {
namespace {

class spline_point_knots {
public:
    spline_point_knots(graph_contents &graph, spline_g_node &spline, rule_mode mode)
        : graph_(graph), spline_(spline), shape_(*spline.shape), points_(spline.control_point_nodes()),
          mode_(mode) {}

    bool apply() {
        const int order = shape_.spline_order();
        const int count = shape_.control_point_count();
        bool changed = false;
        // The first and the last knot have no bearing on the curve.
        for (int start = 1, i = 2; i < count + order - 1; ++i) {
            if (!is_at(shape_.knot(i), shape_.knot(start))) {
                start = i;
            } else if (i - start + 1 == order - 1) {
                const double t = shape_.knot(start);
                g_node &passed = *points_[start - 1];
                changed |= tie_defining_point(passed, t);
                if (start < order)
                    changed |= tie_end_tangent(passed, *points_[start], t);
                else if (i >= count)
                    changed |= tie_end_tangent(passed, *points_[start - 2], t);
            }
        }
        return changed;
    }

private:
    bool is_at(double parameter, double t) const {
        return std::abs(parameter - t) < shape_.parameter_tolerance();
    }

    /// The parameter at which the connection is held on the spline; null when it can slide.
    const p_node *held_parameter(const link_end &link) const {
        const p_node *parameter = find_p_node(spline_, *link.dimension());
        return parameter && parameter->is_fixed() ? parameter : nullptr;
    }

    /// A point that is held at `t` is the control point there, and then needs no link to the spline.
    bool tie_defining_point(g_node &passed, double t) {
        bool changed = false;
        for (const auto [point, link] : points_on(spline_)) {
            const p_node *held = held_parameter(link);
            if (!held || !is_at(held->parameter(), t))
                continue;
            if (mode_ == rule_mode::add)
                changed |= add_implied_relation(graph_, passed, GRX_IDENTICAL, point);
            else if (point.same_set(passed))
                changed |= link.dimension()->retire(PRUNED);
        }
        return changed;
    }

    /// A line that touches the end passes through the last two control points. Where these follow from other
    /// points of the spline, they cannot place the line.
    bool tie_end_tangent(g_node &end, g_node &next, double t) {
        if (end.same_set(next) || !spline_.conditions().empty())
            return false;
        bool changed = false;
        for (const auto [line, link] : tangent_lines(spline_)) {
            if (!touches_at_end(link, end, t))
                continue;
            if (mode_ == rule_mode::add)
                changed |= add_implied_relation(graph_, next, GRX_COINCIDENT, line);
            // Where a point is held there too, a held tangency gives way at once: if contacts at held places
            // were pruned first, the incidence with the end would go because of the tangency, and then the
            // tangency because of the incidence. Others are still needed to plan how the line moves.
            if ((mode_ == rule_mode::prune_only || (held_parameter(link) && holds_point_at(t))) &&
                is_or_was_linked(next, line, GRX_COINCIDENT)) {
                changed |= add_implied_relation(graph_, end, GRX_COINCIDENT, line);
                changed |= is_or_was_linked(end, line, GRX_COINCIDENT) && link.dimension()->retire(PRUNED);
            }
        }
        return changed;
    }

    bool holds_point_at(double t) const {
        for (const auto [point, link] : points_on(spline_))
            if (const p_node *held = held_parameter(link); held && is_at(held->parameter(), t))
                return true;
        return false;
    }

    bool touches_at_end(link_end &tangency, g_node &end, double t) const {
        if (const p_node *held = held_parameter(tangency))
            return is_at(held->parameter(), t);
        g_node &line = *tangency.far_node();
        const curve_handle *help = tangency.connection()->access->help_handle(shape_);
        if (!help || !is_or_was_linked(end, line, GRX_COINCIDENT))
            return false;
        // A line through the end may still touch somewhere else.
        curve_handle on_line(*line.shape);
        on_line.set_point(far_contact_point(get_connection_key(tangency)));
        const std::optional<parameter_interval> window =
            parameter_window(shape_, *help, *line.shape, on_line);
        const double margin = shape_.parameter_tolerance();
        return !window || (t >= window->low - margin && t <= window->high + margin);
    }

    graph_contents &graph_;
    spline_g_node &spline_;
    const solve_geometry &shape_;
    const std::vector<g_node *> &points_;
    const rule_mode mode_;
};

} // namespace

bool rule_spline_dependences(graph_contents &graph, rule_mode mode) {
    std::vector<spline_g_node *> open_splines;
    for (g_node *geometry : graph.unknown_list.members<g_node>())
        if (spline_g_node *spline = geometry->as_spline();
            spline && spline->follows_control_points() && spline->shape->is_bounded())
            open_splines.push_back(spline);

    bool changed = false;
    for (spline_g_node *spline : open_splines)
        changed |= spline_point_knots(graph, *spline, mode).apply();
    return changed;
}

} // namespace sketch_solver
