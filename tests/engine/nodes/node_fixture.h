/*
 * Builds small graphs by hand: the shape makers wrap a shape in a g_node made with `nodes`, and
 * join ties two of them with a d_node made with `connections`. A test therefore makes its
 * geometries first and joins them afterwards. Both kinds of node come from a bare new and are
 * reached through these two lists.
 */
#pragma once

#include "engine/graph/d_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "tests/support/engine_test.h"

#include <vector>

namespace sketch_solver {

/// A hand-made graph of nodes over shapes made from values, outside any partition.
class node_fixture : public engine_test {
protected:
    // Connections go first, because each was built from references to two geometries that must
    // still exist while it is removed.
    ~node_fixture() override {
        connections.remove_all();
        nodes.remove_all();
    }

    g_node &point(double x = 0.0, double y = 0.0) {
        return add(std::make_unique<solve_point>(vector2{x, y}));
    }
    g_node &line(vector2 place = {}, vector2 heading = {1.0, 0.0}) {
        return add(std::make_unique<solve_line>(place, heading));
    }
    g_node &circle(vector2 centre, double radius) {
        return add(std::make_unique<solve_circle>(centre, radius));
    }

    d_node &join(dimension_type_code type, g_node &first, g_node &second) {
        auto *connection = new d_node(first, second, &connections, type);
        connection->prepare_freedoms();
        return *connection;
    }

    /// Joins the nodes as the plan does when `placed` is placed from `source`.
    d_node &place_from(dimension_type_code type, g_node &placed, g_node &source) {
        d_node &connection = join(type, placed, source);
        // `source` was passed to join as the second node, so the second end is the one to disable.
        connection.second_end()->disable_link();
        connection.set_state(RESOLVED);
        return connection;
    }

    bool any_mark_left() const {
        for (const node *member : nodes.members())
            if (member->marks != 0)
                return true;
        return false;
    }

    static std::vector<const d_node *> dimensions_of(const ptr_stack<link_end> &ends) {
        std::vector<const d_node *> dimensions;
        for (const link_end *end : ends)
            dimensions.push_back(end->dimension());
        return dimensions;
    }

    node_list nodes;
    node_list connections;

private:
    g_node &add(std::unique_ptr<solve_geometry> shape) {
        auto *added = new g_node(std::move(shape), nodes);
        // Read after the node was made with the list, so nodes added in a row get rising labels.
        added->rigid_label = nodes.count();
        return *added;
    }
};

} // namespace sketch_solver
