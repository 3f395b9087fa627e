#include "engine/nodes/g_node/g_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/node_labels.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/auxiliary/shape_follower.h"
#include "engine/nodes/g_node/link_walk.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"

#include <cstdlib>

namespace sketch_solver {

namespace {

using label_field = int g_node::*;

/// Gives `new_label` to the class of `start`: the nodes that share its label, which are joined by links since
/// labels spread along links. Those with the negated label get the negation. Changes nothing and answers
/// false when that takes a look at more than `budget` link ends.
bool relabel_class(g_node &start, label_field label, int new_label, int budget) {
    const int old_label = start.*label;
    visited_set<g_node> members;
    members.insert(&start);
    const bool gave_up = walk_links(start, {.scope = link_scope::all}, [&](link_end &end) {
                             if (--budget < 0)
                                 return link_step::stop;
                             const bool in_class = std::abs(end.far_node()->*label) == std::abs(old_label);
                             return in_class ? follow_once(end, members) : link_step::pass;
                         }) != nullptr;
    if (gave_up)
        return false;
    for (g_node *member : members)
        member->*label = member->*label == old_label ? new_label : -new_label;
    return true;
}

/// Makes the label of `taker` equal to `sign` times that of `giver`, for both their classes. Only equality of
/// labels has a meaning, so the class that is cheaper to walk is the one that changes: otherwise tying n
/// nodes to one class could cost n times its size.
void merge_classes(g_node &giver, g_node &taker, label_field label, int sign = 1) {
    if (std::abs(giver.*label) == std::abs(taker.*label))
        return;
    if (taker.*label == 0) {
        taker.*label = sign * (giver.*label);
        return;
    }
    if (giver.*label == 0) {
        giver.*label = sign * (taker.*label);
        return;
    }
    constexpr int first_budget = 32;
    for (int budget = first_budget;; budget *= 2)
        if (relabel_class(taker, label, sign * (giver.*label), budget) ||
            relabel_class(giver, label, sign * (taker.*label), budget))
            return;
}

/// Keeps an internal point at the position of another node.
class centre_follower final : public shape_follower {
public:
    explicit centre_follower(const g_node &followed) : followed_(followed) {}

    void apply(solve_geometry &shape) override {
        shape.take_values_from(solve_point(followed_.shape->position()));
    }

private:
    const g_node &followed_;
};

} // namespace

d_node *g_node::add_internal_d(g_node &other, dimension_type_code type, node_list &list, g_node *axis,
                               bool merge) {
    assert((type == GRX_SYMMETRIC) == (axis != nullptr));
    d_node *connection = type == GRX_SYMMETRIC ? new symmetric_d_node(nullptr, *this, other, *axis, &list)
                                               : new d_node(*this, other, &list, type);
    connection->begin_evaluation();
    if (merge && connection->is_identity_link())
        label_rigid_group(*this, other.rigid_label, LABEL_IN_PLAY, connection);
    return connection;
}

d_node *g_node::add_internal_constraint(dimension_type_code type, g_node &other, node_list &list) {
    if (type == GRX_IDENTICAL)
        return add_identity_link(other, list);
    d_node *connection = add_internal_d(other, type, list);
    carry_labels(other, type);
    return connection;
}

d_node *g_node::add_identity_link(g_node &other, node_list &list) {
    d_node *connection = add_internal_d(other, GRX_COINCIDENT, list);
    connection->set_like_geometry_flag();
    connection->add_parallel_for_lines(list, false);
    if (is_kind(GRX_LINE, GRX_ELLIPSE))
        other.carry_labels(*this, GRX_PARALLEL);
    if (is_circle_kind() || is_kind(GRX_POINT, GRX_ELLIPSE))
        other.carry_labels(*this, GRX_CONCENTRIC);
    if (is_circle_kind())
        other.carry_labels(*this, GRX_EQUAL_RADIUS);
    return connection;
}

void g_node::carry_labels(g_node &target, dimension_type_code type) {
    switch (type) {
    case GRX_CONCENTRIC:
        return merge_classes(*this, target, &g_node::centre_label);
    case GRX_PARALLEL:
        return merge_classes(*this, target, &g_node::direction_label);
    case GRX_PERPENDICULAR:
        return merge_classes(*this, target, &g_node::direction_label, -1);
    case GRX_EQUAL_RADIUS:
        return merge_classes(*this, target, &g_node::radius_label);
    default:
        return;
    }
}

g_node *g_node::centre_point_node(graph_contents &graph) {
    g_node *centre = find_centre_point(*this);
    return centre ? centre : new_centre_point_node(graph);
}

g_node *g_node::new_centre_point_node(graph_contents &graph) {
    // The point is free: held, it would pin the circle that it is there to move.
    auto *centre = new g_node(std::make_unique<solve_point>(shape->position()), graph.unknown_list);
    centre->reset_solution();
    centre->drag_level = drag_level;
    centre->shape_hook = std::make_unique<centre_follower>(*this);

    add_internal_d(*centre, GRX_CONCENTRIC, graph.internal_d_list);
    centre->centre_label = centre_label;
    centre->rigid_label = graph.new_rigid_label();
    return centre;
}

} // namespace sketch_solver
