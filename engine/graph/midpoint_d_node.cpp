#include "engine/graph/midpoint_d_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/shape_follower.h"
#include "engine/nodes/g_node/group_links.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <utility>

namespace sketch_solver {

namespace {

/// The end of a COINCIDENT, enabled or not, that holds `middle` on a line perpendicular to `chord`.
link_end *find_perpendicular_through(const g_node &middle, const g_node &chord) {
    for (link_end *end : middle.links.all())
        if (end->type() == GRX_COINCIDENT && end->far_node()->is_line() &&
            end->far_node()->opposite_direction_label(chord))
            return end;
    return nullptr;
}

/// Through the middle. Of points it runs across the way from one to the other; of lines as their own
/// bisector, so that neither has to turn, however little the middle is drawn off it.
solve_line bisector_of(const g_node &first, const g_node &second, const g_node &middle) {
    const vector2 place = middle.shape->position();
    const auto way_to = [place](const g_node &end) {
        return closest_point(place, *end.shape).value_or(place) - place;
    };
    const vector2 way = way_to(first);
    if (!first.is_line())
        return {place, unit_vector(way - way_to(second)).perpendicular()};
    // Beside lines that are drawn as one it runs across both.
    if (way.length() >= linear_resolution() && are_drawn_identical(*first.shape, *second.shape))
        return {place, unit_vector(way)};
    return {place, bisector_near(place, *first.shape, *second.shape).line_direction()};
}

/// Lets a bisector start each solve where the ends are. A drag has it made while they are displaced.
class bisector_follower final : public shape_follower {
public:
    bisector_follower(const g_node &first, const g_node &second, const g_node &middle)
        : first_(first), second_(second), middle_(middle) {}

    void apply(solve_geometry &shape) override {
        shape.take_values_from(bisector_of(first_, second_, middle_));
    }

private:
    const g_node &first_, &second_, &middle_;
};

g_node &make_bisector(const g_node &first, const g_node &second, const g_node &middle,
                      graph_contents &graph) {
    g_node &line =
        *new g_node(std::make_unique<solve_line>(bisector_of(first, second, middle)), graph.unknown_list);
    line.reset_solution();
    line.shape_hook = std::make_unique<bisector_follower>(first, second, middle);
    line.rigid_label = graph.new_rigid_label();
    line.direction_label = graph.new_class_label();
    return line;
}

/// The axis in which two lines mirror each other already, if the middle is drawn on it and not on their other
/// bisector; else null. A second symmetry of the same lines would be a second copy of that axis.
g_node *known_bisector(g_node &first, g_node &second, const g_node &middle) {
    const auto distance_to = [place = middle.shape->position()](const g_node &line) {
        return std::abs(offset_from_line(place, *line.shape));
    };
    const link_end *spoke =
        find_group_link(first, link_scope::enabled, FIRST_LINK_BUDGET, [&](const link_end &end) {
            if (end.type() != GRX_SYMMETRIC_SPOKE || !end.other_node()->same_set(second))
                return false;
            const g_node &axis = *end.dimension()->third_geometry();
            return distance_to(axis) < 0.25 * distance_to(first) && !(axis.is_held() && middle.is_held());
        }).value_or(nullptr);
    return spoke ? spoke->dimension()->third_geometry() : nullptr;
}

} // namespace

midpoint_d_node::midpoint_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second,
                                 g_node &middle, node_list *owner, void *application)
    : three_geometry_d_node(std::move(record), first, second, middle, owner, GRX_MIDPOINT, application) {}

void midpoint_d_node::make_hub(node_list &geometries, node_list &spokes) {
    hub = new midpoint_hub_node(*this, geometries);
    hand_over_to<midpoint_spoke_d_node>(*hub, GRX_MIDPOINT_END_SPOKE, GRX_MIDPOINT_SPOKE, spokes);
}

g_node &midpoint_d_node::bisector_line(graph_contents &graph) {
    g_node &first = *first_end_node();
    g_node &second = *second_end_node();
    g_node &middle = *third_geometry();

    g_node *chord = common_coincident_line(first, second);
    if (link_end *existing = chord ? find_perpendicular_through(middle, *chord) : nullptr) {
        if (existing->is_disabled())
            existing->dimension()->reactivate();
        return *existing->far_node();
    }

    g_node &line = make_bisector(first, second, middle, graph);
    line.add_internal_constraint(GRX_COINCIDENT, middle, graph.internal_d_list);
    if (!chord)
        return line;
    // Fixed ends need not really lie on the fixed line that they are said to lie on.
    const bool all_fixed = first.is_plainly_fixed() && second.is_plainly_fixed() && chord->is_plainly_fixed();
    if (!all_fixed || are_perpendicular(*line.shape, *chord->shape))
        chord->add_internal_constraint(GRX_PERPENDICULAR, line, graph.internal_d_list);
    return line;
}

void midpoint_d_node::convert_to_symmetric() {
    if (!hub)
        return;
    graph_contents &graph = *owner_node();
    g_node &first = *first_end_node(), &second = *second_end_node(), &middle = *third_geometry();
    if (g_node *known = first.is_line() ? known_bisector(first, second, middle) : nullptr) {
        replacement_ = find_active_coincident_link(middle, *known);
        if (!replacement_)
            replacement_ = known->add_internal_d(middle, GRX_COINCIDENT, graph.internal_d_list);
    } else {
        replacement_ =
            first.add_internal_d(second, GRX_SYMMETRIC, graph.internal_d_list, &bisector_line(graph));
    }
    hub->release_hub();
    hub = nullptr;
}

void midpoint_d_node::restore_ends() {
    hub = nullptr;
    replacement_ = nullptr;
    d_node::restore_ends();
}

d_status_code midpoint_d_node::merge_d_status(d_status_code status) {
    connector::merge_d_status(status);
    // Its own state says nothing about the middle, which is none of its ends.
    if (hub)
        connector::merge_d_status(d_status_of(hub->status));
    if (replacement_)
        connector::merge_d_status(replacement_->public_status);
    return public_status;
}

bool set_up_midpoint_hubs(graph_contents &graph) {
    bool made_any = false;
    for (d_node *dimension : graph.application_d_list.members<d_node>()) {
        if (dimension->type != GRX_MIDPOINT || dimension->first_end->is_disabled())
            continue;
        static_cast<midpoint_d_node *>(dimension)->make_hub(graph.unknown_list, graph.internal_d_list);
        made_any = true;
    }
    return made_any;
}

} // namespace sketch_solver
