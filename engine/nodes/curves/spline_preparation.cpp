// The points, sets and connections that carry a spline through one plan. All of them go with the plan.

#include "engine/nodes/curves/spline_g_node.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/help_ties.h"
#include "engine/graph/p_node.h"
#include "engine/graph/spline_part_d_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/sets/scalable_set_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"

#include <cmath>
#include <unordered_map>

namespace sketch_solver {
namespace {

g_node &make_own_node(std::unique_ptr<solve_geometry> shape, fix_state_code fix_state,
                      graph_contents &graph) {
    g_node &made = *new g_node(std::move(shape), graph.unknown_list);
    made.fix_state = fix_state;
    made.reset_solution();
    return made;
}

/// A point can be in one set only, so one that is taken sends a coincident point in its place. So does a
/// frozen one, which its set would carry along.
g_node &make_spline_point(g_node &taken, graph_contents &graph) {
    g_node &stand_in =
        make_own_node(std::make_unique<solve_point>(taken.shape->raw_position()), FIX_FREE, graph);
    stand_in.add_internal_d(taken, GRX_COINCIDENT, graph.internal_d_list, nullptr, false);
    return stand_in;
}

} // namespace

bool spline_g_node::will_follow() const {
    return rigidity() != GRX_BS_RIGIDITY_RIGID && fix_state == FIX_FREE && !owning_set();
}

void spline_g_node::prepare(graph_contents &graph) {
    // The application's set decides alone what shape its members have, but a scalable one still follows what
    // the spline passes through.
    if (owning_set()) {
        if (in_scalable_set())
            make_parts(graph);
        return;
    }
    follows_ = will_follow();
    planned_nodes_ = definition_.control_nodes;
    if (follows_)
        make_control_points(graph);
    make_parts(graph);
    if (follows_ ? rigidity() == GRX_BS_RIGIDITY_SCALABLE : mask_has(GRX_BS_CP_G_NODES, definition_.mask))
        make_set(graph);

    visited_set<g_node> followed;
    for (g_node *point : planned_nodes_)
        if (follows_ && followed.insert(point))
            add_internal_d(*point, GRX_DEPENDENCE, graph.internal_d_list);
}

void spline_g_node::make_control_points(graph_contents &graph) {
    joined_ = definition_.control_point_classes();
    for (int i = 0; i < std::ssize(joined_); ++i) {
        if (joined_[i] != i) {
            planned_nodes_[i] = planned_nodes_[joined_[i]];
        } else if (!planned_nodes_[i]) {
            planned_nodes_[i] = &make_own_node(std::make_unique<solve_point>(shape->control_point(i, false)),
                                               FIX_FREE, graph);
        }
    }
    push_control_points();
}

void spline_g_node::make_parts(graph_contents &graph) {
    for (spline_condition &condition : definition_.conditions) {
        if (condition.duration != GRX_BS_IDURATION_ALWAYS)
            continue;
        if (condition.is_point_condition()) {
            g_node &point = condition.node ? *condition.node
                                           : make_own_node(std::make_unique<solve_point>(condition.target),
                                                           FIX_FIXED, graph);
            condition.part = &hold_point_at(point, condition.parameter, graph);
            continue;
        }
        condition.part = &make_part(condition, graph);
    }
}

/// Of a spline that keeps its shape, a length and a curvature hold for good when they hold as drawn, and of a
/// derivative the direction is left to be solved. An end without curvature stays so even when the spline
/// grows.
d_node &spline_g_node::make_part(const spline_condition &asked, graph_contents &graph) {
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    const bool keeps_shape = !follows_ || rigidity() == GRX_BS_RIGIDITY_SCALABLE;
    const bool keeps_size = !follows_ && !grows_with_set(*this);
    const double speed = shape->evaluate(asked.parameter).first.length();
    const bool only_turns = keeps_size && asked.type == GRX_BS_ITYPE_DERIV1 && speed > linear_resolution() &&
                            std::abs(speed - asked.target.length()) < linear_resolution();
    auto &part = *new spline_part_d_node(*this, asked, only_turns ? GRX_BS_ITYPE_DERIV1_DIR : asked.type,
                                         graph.internal_d_list);
    part.begin_evaluation();
    const bool lasts =
        (keeps_shape && asked.outlasts_scaling()) ||
        (keeps_size && (asked.type == GRX_BS_ITYPE_CURVATURE || asked.type == GRX_BS_ITYPE_DERIV1_LEN));
    if (lasts && part.is_met())
        part.retire(PRUNED);
    return part;
}

/// The application may have said the same with a coincidence of its own, which then serves.
d_node &spline_g_node::hold_point_at(g_node &point, double t, graph_contents &graph) {
    for (const link_end *end : point.links.all()) {
        if (end->type() != GRX_COINCIDENT || end->far_node() != this)
            continue;
        const p_node *held = find_p_node(*this, *end->dimension());
        if (held && held->is_fixed() && std::abs(held->parameter() - t) < shape->parameter_tolerance())
            return *end->dimension();
    }

    auto help = std::make_unique<curve_handle>(*shape);
    help->set_parameter(t);
    auto record = std::make_unique<dimension_item>(GRX_COINCIDENT);
    record->set_first_help(std::move(help), *shape);
    d_node &tie = *new d_node(std::move(record), *this, point, &graph.internal_d_list, GRX_COINCIDENT);
    tie.begin_evaluation();
    fix_tie_parameter(tie, *this);
    return tie;
}

void spline_g_node::make_set(graph_contents &graph) {
    set_node *set = follows_ ? new scalable_set_node(std::make_unique<solve_geometry>(GRX_SCALABLE_SET),
                                                     graph.unknown_list)
                             : new set_node(std::make_unique<solve_geometry>(GRX_SET), graph.unknown_list);
    if (is_plainly_frozen())
        set->fix_state = FIX_FROZEN;
    set->reset_solution();
    const auto join = [set](g_node &member) {
        member.move_to_list(set->member_list());
        member.join_set(*set);
    };

    if (!follows_)
        settle_links_to_control_points();
    std::unordered_map<g_node *, g_node *> members;
    for (g_node *&point : planned_nodes_) {
        if (!point)
            continue;
        g_node *&member = members[point];
        if (!member)
            join(*(member = point->owning_set() || point->is_plainly_frozen()
                                ? &make_spline_point(*point, graph)
                                : point));
        point = member;
    }
    if (!follows_)
        join(*this);
}

/// What holds between a rigid spline and its control points holds for good, and counts as solved.
void spline_g_node::settle_links_to_control_points() {
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    ptr_stack<d_node> holding;
    for (const link_end *end : links.enabled()) {
        d_node *connection = end->dimension();
        if (connection->is_constraint_like() && connection->type != GRX_PARAMETER_LINK &&
            !connection->third_geometry() && has_defining_node(*end->far_node(), false) &&
            connection->check_satisfied())
            holding.push(connection);
    }
    for (d_node *connection : holding)
        connection->retire(PRUNED);
}

} // namespace sketch_solver
