/*
 * Checks which relations are added between fixed geometries that already stand in a special
 * position. A test fills the unknown list of the main graph, relate runs three rules over it into
 * one list, and the resulting types are compared regardless of their order. The rules are called
 * directly, without an evaluation, so the fixture itself sets up the instance scope and the
 * partition frame around them.
 */
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"

#include <gtest/gtest.h>

#include <set>

namespace sketch_solver {
namespace {

using relation_types = std::multiset<dimension_type_code>;

class fixed_geometry : public testing::Test {
protected:
    g_node &fixed(std::unique_ptr<solve_geometry> shape) {
        auto *geometry = new g_node(std::move(shape), graph.unknown_list);
        geometry->fix_state = FIX_FIXED;
        return *geometry;
    }
    g_node &point(vector2 place) { return fixed(std::make_unique<solve_point>(place)); }
    g_node &line(vector2 place, vector2 direction) {
        return fixed(std::make_unique<solve_line>(place, direction));
    }
    g_node &circle(vector2 centre, double radius) {
        return fixed(std::make_unique<solve_circle>(centre, radius));
    }

    /// Gives the geometry something to solve.
    void constrain(g_node &geometry) {
        // The free point stands far off, so that it brings a connection but no contact of its own.
        g_node &free = point({-100.0, -200.0});
        free.fix_state = FIX_FREE;
        geometry.add_internal_d(free, GRX_COINCIDENT, graph.internal_d_list, nullptr, false);
    }

    relation_types relate() {
        node_list relations(&graph);
        relate_coincident_fixed_geometry(graph.unknown_list, relations);
        relate_fixed_incidences(graph.unknown_list, relations);
        relate_fixed_directions_and_centres(graph.unknown_list, relations, false);
        relation_types types;
        for (const d_node *relation : relations.members<d_node>()) {
            EXPECT_TRUE(relation->is_out_of_play());
            types.insert(relation->type);
        }
        // The relations are taken away again, so that a test can call relate twice on the same
        // graph.
        relations.remove_all();
        return types;
    }

    dimension_system_impl instance{1e-6, 1e4, nullptr};
    node_graph &graph = *instance.main_graph;

private:
    // The scope and the frame come last because they need the instance and its graph, and they are
    // undone before those go.
    instance_scope scope_{instance.context};
    partition_frame frame_{graph};
};

TEST_F(fixed_geometry, identical_points_hang_on_one_of_them) {
    for (const double x : {1.0, 1.0 + 5e-7, 1.0, 1.0 + 1e-5})
        point({x, 2.0});
    // 5e-7 counts as the same place and 1e-5 does not. Three points alike give two relations, not
    // one for each of the three pairs.
    EXPECT_EQ(relate(), (relation_types{GRX_COINCIDENT, GRX_COINCIDENT}));
}

TEST_F(fixed_geometry, one_line_is_recognised_from_any_point_and_in_either_sense) {
    line({0.0, 1.0}, {1.0, 2.0});
    line({4000.0, 8001.0}, {-1.0, -2.0});
    EXPECT_EQ(relate(), (relation_types{GRX_COINCIDENT, GRX_PARALLEL}));
}

TEST_F(fixed_geometry, directions_are_related_to_one_line_of_each_family) {
    line({0.0, 0.0}, {1.0, 0.0});
    line({0.0, 1.0}, {-1.0, 0.0});
    line({0.0, 2.0}, {0.0, 1.0});
    line({0.0, 3.0}, {1.0, 1.0});
    line({0.0, 4.0}, {1.0, 1e-8});
    // The second line is parallel and the third perpendicular to the first. The second and third
    // get no relation to each other, and a slope of 1e-8 is already another direction.
    EXPECT_EQ(relate(), (relation_types{GRX_PARALLEL, GRX_PERPENDICULAR}));
}

TEST_F(fixed_geometry, identical_circles_are_not_also_concentric) {
    circle({1.0, 1.0}, 2.0);
    circle({1.0, 1.0}, 2.0);
    circle({1.0, 1.0}, 3.0);
    EXPECT_EQ(relate(), (relation_types{GRX_COINCIDENT, GRX_CONCENTRIC}));
}

// The line is 2 below the centre, the other circle 2 + 3 = 5 away and the point 2 to the right, so
// the wheel has three contacts.
TEST_F(fixed_geometry, contacts_count_only_where_there_is_something_to_solve) {
    g_node &wheel = circle({0.0, 2.0}, 2.0);
    line({5.0, 0.0}, {1.0, 0.0});
    circle({3.0, 6.0}, 3.0);
    point({2.0, 2.0});
    EXPECT_EQ(relate(), relation_types());
    constrain(wheel);
    EXPECT_EQ(relate(), (relation_types{GRX_COINCIDENT, GRX_TANGENT, GRX_TANGENT}));
}

TEST_F(fixed_geometry, dragged_geometry_is_related_only_to_what_moves_with_it) {
    for (const drag_record_code code : {DRAG_RECORD_NONE, DRAG_RECORD_ONE_MATRIX, DRAG_RECORD_ONE_MATRIX,
                                        DRAG_RECORD_DYNAMIC, DRAG_RECORD_DYNAMIC})
        point({1.0, 1.0}).make_drag_record().code = code;
    // Five points in one place that moved alike would give four relations. One is expected
    // although two of the codes occur twice, so an equal code is not enough by itself.
    EXPECT_EQ(relate(), (relation_types{GRX_COINCIDENT}));
}

} // namespace
} // namespace sketch_solver
