/*
 * Builds graphs from plain numbers, so that a test can exercise graph code without registering an
 * application's callbacks. Geometry goes through add into the list of unknowns, and connections go
 * through started, which begins their evaluation before a test sees them. Tests that depend on
 * labels call label once geometry, fixing and connections are in place.
 */
#pragma once

#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/d_node.h"
#include "engine/graph/node_labels.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"

#include <gtest/gtest.h>

#include <memory>

namespace sketch_solver {

/// A partition whose geometry and connections are made from values, as they stand at the start of an
/// evaluation.
class graph_fixture : public testing::Test {
protected:
    // Runs after the members below are initialised, so the mode is set with the scope and the
    // frame already open.
    graph_fixture() { set_evaluation_mode(MODE_RESULT); }

    g_node &point(vector2 place) { return add(std::make_unique<solve_point>(place)); }
    g_node &line(vector2 place, vector2 heading) { return add(std::make_unique<solve_line>(place, heading)); }
    g_node &circle(vector2 centre, double radius) {
        return add(std::make_unique<solve_circle>(centre, radius));
    }

    // Sets the state and nothing more, so it has to be called before label for the labels to take
    // it into account.
    static g_node &fixed(g_node &geometry) {
        geometry.fix_state = FIX_FIXED;
        return geometry;
    }

    // The type goes both into the item and into the node. Relations without a number leave value
    // at 0.
    d_node &join(dimension_type_code type, g_node &first, g_node &second, double value = 0.0) {
        return started(new d_node(std::make_unique<dimension_item>(type, value), first, second,
                                  &graph.internal_d_list, type));
    }

    // Keeps the concrete class, so that a caller can go on with a symmetric_d_node, for example,
    // without a cast.
    template <class Connection>
    static Connection &started(Connection *connection) {
        connection->begin_evaluation();
        return *connection;
    }

    /// Labels all geometry, oldest first.
    void label() {
        // Each call returns the next free number, which keeps the groups of separate geometries
        // apart.
        int next_rigid_label = 1;
        for (g_node *geometry : geometries_)
            next_rigid_label = assign_rigid_labels(*geometry, next_rigid_label, LABEL_IN_PLAY);
        label_counters counters;
        // A second pass over everything, with one set of counters, so rigid labels are complete
        // before the other labels are given.
        for (g_node *geometry : geometries_)
            assign_labels(*geometry, counters, LABEL_IN_PLAY, false);
    }

    // These four build on each other from top to bottom and are destroyed in reverse, so the frame
    // and graph go before the instance they refer to.
    dimension_system_impl instance{1e-6, 1e4, nullptr};
    instance_scope scope{instance.context};
    node_graph graph{instance};
    partition_frame frame{graph};

private:
    g_node &add(std::unique_ptr<solve_geometry> shape) {
        g_node *geometry = new g_node(std::move(shape), graph.unknown_list);
        geometry->reset_solution();
        geometries_.push_back(geometry);
        return *geometry;
    }

    // Remembers the order of making for label; the nodes themselves were handed to the graph's
    // list.
    std::vector<g_node *> geometries_;
};

} // namespace sketch_solver
