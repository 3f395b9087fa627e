/*
 * Checks how a group of already solved nodes is scaled as a whole to meet the one distance that
 * was left out while its shape was found. Each test calls `group_with_distance` first, which ties
 * the figure together, creates that distance and returns the group node, and then finishes the
 * group.
 */
#include "engine/nodes/groups/group_node.h"
#include "tests/engine/nodes/node_fixture.h"

namespace sketch_solver {
namespace {

/// A right-angled figure whose members are finished, and one distance that was left out to give it its size.
class scaled_group : public node_fixture {
protected:
    connection_group_node &group_with_distance(double value) {
        join(GRX_COINCIDENT, first, edge);
        join(GRX_COINCIDENT, second, edge);
        join(GRX_TANGENT, round, edge);
        // A parallel connection ties direction but not position, so `outside` must stay out of the
        // group.
        join(GRX_PARALLEL, edge, outside);
        size = new d_node(std::make_unique<dimension_item>(GRX_DISTANCE, value), first, second, &connections,
                          GRX_DISTANCE);
        size->access->init_flags();
        size->update_value_access(true);
        // The distance must not act as an ordinary link, since only the group is to satisfy it.
        size->disable_ends();
        for (g_node *member : nodes.members<g_node>())
            member->status = UNDER_DEF;
        return *new connection_group_node(nodes, *size, first);
    }

    // The base class is constructed first, so its lists are ready when these initialisers add
    // nodes.
    g_node &first = point(0.0, 0.0), &second = point(2.0, 0.0), &edge = line(),
           &round = circle({2.0, 1.0}, 1.0), &outside = line({0.0, 5.0});
    d_node *size = nullptr;
};

TEST_F(scaled_group, grows_about_the_middle_of_its_distance_as_far_as_positions_are_tied) {
    g_node &group = group_with_distance(6.0);
    EXPECT_EQ(round.group_query(), GROUP_PLAIN);
    EXPECT_EQ(outside.group_query(), GROUP_NONE);

    EXPECT_TRUE(group.finish_solution({.report = true}));
    EXPECT_TRUE(size->check_satisfied());
    // The distance grows from 2 to 6, a factor of 3 about the middle (1, 0). The centre (2, 1)
    // goes to (1 + 3·1, 0 + 3·1) = (4, 3).
    EXPECT_EQ(round.shape->circle_centre(), (vector2{4.0, 3.0}));
    EXPECT_EQ(round.shape->circle_radius(), 3.0);
    EXPECT_TRUE(outside.current_is_identity());
    EXPECT_FALSE(any_mark_left());
}

TEST_F(scaled_group, does_not_shrink_to_nothing) {
    // A factor of zero would collapse every member into one point, so the group refuses and moves
    // nothing.
    EXPECT_FALSE(group_with_distance(0.0).finish_solution({.report = true}));
    EXPECT_TRUE(second.current_is_identity());
}

TEST_F(scaled_group, passes_a_failure_of_a_member_on_and_keeps_its_diagnosis) {
    g_node &group = group_with_distance(6.0);
    first.status = NOT_CONSISTENT_DIMENSIONS;

    // The distance of 6.0 could be met, so it is the failed member alone that stops the scaling.
    EXPECT_TRUE(group.finish_solution({.report = true}));
    EXPECT_EQ(size->state, NOT_CHANGED);
    EXPECT_EQ(second.status, NOT_CHANGED);
    EXPECT_EQ(first.status, NOT_CONSISTENT_DIMENSIONS);
    EXPECT_TRUE(second.current_is_identity());
}

} // namespace
} // namespace sketch_solver
