/*
 * Checks which geometries come to share a label and which relations are pruned because others
 * already imply them. Each test joins geometry, calls label and then compares labels and counts
 * connections in state PRUNED. Relations that contradict each other are to be reported as a
 * conflict, not pruned.
 */
#include "tests/engine/graph/graph_fixture.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

class node_labels_test : public graph_fixture {
protected:
    // Counts over the whole graph, so a test that labels more than once has to compare with an
    // earlier count.
    int pruned_count() const {
        int count = 0;
        for (const d_node *connection : graph.internal_d_list.members<d_node>())
            count += connection->state == PRUNED ? 1 : 0;
        return count;
    }

    /// A relation that the engine has found between fixed geometries.
    void found(dimension_type_code type, g_node &first, g_node &second) {
        join(type, first, second).flags |= D_OUT_OF_PLAY;
    }
};

TEST_F(node_labels_test, a_cycle_of_relations_loses_exactly_one) {
    // Each type ties a ring of four together. Three relations already connect the four members, so
    // the one that closes the ring is redundant.
    for (dimension_type_code type : {GRX_COINCIDENT, GRX_PARALLEL, GRX_CONCENTRIC, GRX_EQUAL_RADIUS}) {
        std::vector<g_node *> ring;
        for (double x : {0.0, 1.0, 2.0, 3.0})
            ring.push_back(type == GRX_PARALLEL ? &line({x, 0}, {0, 1}) : &circle({x, 0}, 1));
        for (std::size_t index = 0; index < ring.size(); ++index)
            join(type, *ring[index], *ring[(index + 1) % ring.size()]);

        // Rings of earlier turns stay in the graph with their pruned relations, so the test looks
        // at the increase.
        const int pruned_before = pruned_count();
        label();
        // Coincident circles are the same geometry and share the label kept under GRX_IDENTICAL;
        // the other types use their own code as key.
        const dimension_type_code key = type == GRX_COINCIDENT ? GRX_IDENTICAL : type;
        EXPECT_EQ(pruned_count(), pruned_before + 1) << type;
        EXPECT_NE(ring.front()->label(key), 0) << type;
        for (const g_node *member : ring)
            EXPECT_EQ(member->label(key), ring.front()->label(key)) << type;
    }
}

TEST_F(node_labels_test, lines_both_parallel_and_perpendicular_are_a_conflict) {
    g_node &first = line({0, 0}, {1, 0});
    g_node &second = line({0, 1}, {1, 0});
    g_node &third = line({0, 0}, {0, 1});
    join(GRX_PARALLEL, first, second);
    join(GRX_PERPENDICULAR, second, third);
    // First is parallel to second and second perpendicular to third, so first would have to be
    // perpendicular to third. This relation says the opposite.
    join(GRX_PARALLEL, first, third);
    label();
    EXPECT_EQ(first.status, NOT_RESOLVABLE);
    EXPECT_FALSE(current_solving_context().conflicts.empty());
    // A contradiction must not be mistaken for redundancy: all three relations stay.
    EXPECT_EQ(pruned_count(), 0);
}

TEST_F(node_labels_test, fixed_lines_make_a_second_relation_to_them_redundant) {
    g_node &free_line = line({0, 5}, {1, 0});
    g_node &x_axis = fixed(line({0, 0}, {1, 0}));
    g_node &y_axis = fixed(line({0, 0}, {0, 1}));
    g_node &ceiling = fixed(line({0, 9}, {1, 0}));
    found(GRX_PERPENDICULAR, x_axis, y_axis);
    // Both x_axis and ceiling are perpendicular to y_axis, which makes them parallel to each other
    // without a direct relation.
    found(GRX_PERPENDICULAR, y_axis, ceiling);
    join(GRX_PARALLEL, free_line, x_axis);
    join(GRX_PERPENDICULAR, free_line, y_axis);
    label();
    // Parallel to x_axis already means perpendicular to y_axis, so one of the two relations of
    // free_line goes.
    EXPECT_EQ(pruned_count(), 1);
    EXPECT_TRUE(free_line.same_direction_label(ceiling));
    EXPECT_TRUE(free_line.opposite_direction_label(y_axis));
    EXPECT_TRUE(x_axis.same_extra_label(ceiling));
    // These two share a direction, but free_line is not fixed, and the extra label must keep them
    // apart.
    EXPECT_FALSE(x_axis.same_extra_label(free_line));
    EXPECT_FALSE(x_axis.same_extra_label(y_axis));
}

TEST_F(node_labels_test, identical_geometry_shares_its_other_labels) {
    g_node &wheel = circle({0, 0}, 1);
    g_node &first = point({0, 0});
    g_node &second = point({0, 0});
    const d_node &identity = join(GRX_COINCIDENT, first, second);
    join(GRX_CONCENTRIC, wheel, first);
    join(GRX_CONCENTRIC, wheel, second);
    label();
    // Once first and second are one point, the second concentric relation repeats the first. The
    // identity itself has to survive, as the next check shows.
    EXPECT_EQ(pruned_count(), 1);
    EXPECT_EQ(identity.state, UNRESOLVED);
    EXPECT_TRUE(wheel.same_geometry(second));
    // Sharing a centre does not make the wheel and the point identical.
    EXPECT_FALSE(wheel.same_set(second));
}

TEST_F(node_labels_test, fixed_circles_of_one_size_need_no_connection) {
    g_node &first = fixed(circle({0, 0}, 2));
    // Differs from the other fixed circles by 0.001, which has to be enough for a separate label.
    g_node &larger = fixed(circle({5, 0}, 2.001));
    g_node &second = fixed(circle({9, 0}, 2));
    g_node &free_circle = circle({0, 9}, 2);
    g_node &follower = circle({9, 9}, 1);
    join(GRX_EQUAL_RADIUS, follower, first);
    // First and second are fixed at radius 2, so this repeats what the relation to first says and
    // is the one surplus relation.
    join(GRX_EQUAL_RADIUS, follower, second);
    label();
    EXPECT_TRUE(first.same_radius_label(second));
    EXPECT_FALSE(first.same_radius_label(larger));
    // Being drawn with radius 2 is not enough: the radius of a free circle may still change.
    EXPECT_FALSE(first.same_radius_label(free_circle));
    EXPECT_EQ(pruned_count(), 1);
}

TEST_F(node_labels_test, a_new_identity_link_merges_two_groups) {
    g_node &first = point({0, 0});
    g_node &second = point({0, 0});
    g_node &other = point({0, 0});
    join(GRX_COINCIDENT, first, second);
    label();
    // Other has no connection yet, so the groups must start out apart for the merge to show
    // anything.
    ASSERT_FALSE(second.same_set(other));
    // The link is made here, after label has run. Labelling from first across it has to reach
    // second too, and nothing is pruned because the link is the sole one between the groups.
    EXPECT_TRUE(
        label_rigid_group(first, other.rigid_label, LABEL_IN_PLAY, &join(GRX_COINCIDENT, first, other)));
    EXPECT_TRUE(second.same_set(other));
    EXPECT_EQ(pruned_count(), 0);
}

// Recursion would need a stack 30000 members deep, and comparing each fixed circle with all others
// would take about 450 million steps.
TEST_F(node_labels_test, long_chains_need_neither_a_deep_stack_nor_a_search_for_each_member) {
    constexpr int length = 30000;
    g_node &start = circle({0, 0}, 1);
    g_node *last = &start;
    for (int index = 0; index < length; ++index) {
        g_node &next = circle({0, 0}, 1);
        join(GRX_COINCIDENT, *last, next);
        last = &next;
        // Integer division gives each radius from 1 to 15000 to two fixed circles, so there are
        // many radii to look up and a partner for each.
        fixed(circle({0, 0}, 1 + index / 2));
    }
    label();
    EXPECT_TRUE(start.same_set(*last) && start.same_position_label(*last) && start.same_radius_label(*last));
}

} // namespace
} // namespace sketch_solver
