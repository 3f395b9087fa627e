/*
 * Runs the visiting functors over small hand-made graphs and checks what they collect, find, mark
 * or move. Each test builds geometry with the fixture, starts a visit at one node and then reads
 * the functor, the connections or the shapes. Fixed geometry, the kind of relation and the kind of
 * motion decide how far a visit spreads.
 */
#include "engine/graph/searching_functors.h"
#include "engine/graph/spreading_functors.h"
#include "tests/engine/graph/graph_fixture.h"

namespace sketch_solver {
namespace {

using functors_test = graph_fixture;

TEST_F(functors_test, a_cluster_gets_each_connection_once_and_stops_at_held_geometry) {
    g_node &anchor = fixed(point({0, 0}));
    g_node &beyond = point({-5, 0});
    g_node *corners[] = {&point({4, 0}), &point({4, 3}), &point({0, 3})};
    // This connection lies behind the fixed anchor and must stay out of the cluster.
    join(GRX_DISTANCE, anchor, beyond, 5);
    for (int index = 0; index < 3; ++index) {
        // The remainder closes the triangle: 0 to 1, 1 to 2, 2 to 0.
        join(GRX_DISTANCE, *corners[index], *corners[(index + 1) % 3], 4);
        join(GRX_DISTANCE, anchor, *corners[index], 4);
    }
    {
        cluster_collect_functor collector(false);
        corners[0]->visit(collector);
        EXPECT_EQ(collector.free_nodes.size(), 3);
        EXPECT_EQ(collector.held_nodes.size(), 1);
        // Three sides and three connections to the anchor make six; the seventh, from anchor to
        // beyond, is not reached.
        EXPECT_EQ(collector.connections.size(), 6);
    }
    // Comes after the collector's scope has closed, because its marks need to be gone from nodes
    // and connections once it is destroyed.
    for (const node_list *list : {static_cast<node_list *>(&graph.unknown_list), &graph.internal_d_list})
        for (const node *member : list->members())
            EXPECT_EQ(member->marks, 0u);
}

TEST_F(functors_test, a_path_search_keeps_the_way_and_none_of_the_dead_ends) {
    g_node &start = line({0, 0}, {1, 0});
    g_node &between = line({0, 0}, {0, 1});
    g_node &goal = line({0, 0}, {1, 1});
    g_node &apart = line({0, 5}, {1, 0});
    const d_node &first = join(GRX_PERPENDICULAR, start, between);
    const d_node &second = join(GRX_ANGLE, between, goal, 1);
    // A dead end for the search: it hangs on the way to the goal but leads nowhere, so it must not
    // remain on the path.
    join(GRX_PARALLEL, between, line({1, 0}, {0, 1}));
    // A distance between lines is no step for this direction search, which is why apart cannot be
    // found from start.
    join(GRX_DISTANCE, start, apart, 5);

    ptr_stack<link_end> path;
    direction_path_search in_vain(apart, true, &path);
    start.visit(in_vain);
    EXPECT_FALSE(in_vain.found);
    // The same stack serves the next search, so a failed one has to leave it empty.
    EXPECT_TRUE(path.empty());

    direction_path_search search(goal, true, &path);
    start.visit(search);
    EXPECT_TRUE(search.found);
    ASSERT_EQ(path.size(), 2);
    EXPECT_EQ(path[0]->dimension(), &first);
    EXPECT_EQ(path[1]->dimension(), &second);
}

TEST_F(functors_test, a_failure_takes_back_its_network_but_not_what_lies_behind_fixed_geometry) {
    g_node &anchor = fixed(point({0, 0}));
    g_node &failed = point({1, 0});
    g_node &follower = point({2, 0});
    g_node &behind = point({-1, 0});
    d_node &inside = join(GRX_DISTANCE, failed, follower, 1);
    d_node &outside = join(GRX_DISTANCE, anchor, behind, 1);
    join(GRX_DISTANCE, anchor, failed, 1);
    // Both connections begin as solved, so that the difference between them at the end comes from
    // the restoring visit.
    inside.state = outside.state = RESOLVED;
    for (g_node *moved : {&follower, &behind}) {
        moved->status = UNDER_DEF;
        // Takes follower from (2, 0) to (2, 1) and behind from (-1, 0) to (-1, 1).
        moved->transform_by_current(transform().set_translation({0, 1}));
    }

    visited_set<g_node> moved;
    not_changed_functor marker(false, false, &moved);
    failed.visit(marker);
    // Marking alone moves nothing; the shape goes back in the second visit, which is given the
    // mark of the set filled by the first.
    EXPECT_EQ(follower.shape->position(), (vector2{2, 1}));
    mask_clear_functor restorer(moved.mark());
    failed.visit(restorer);

    EXPECT_EQ(follower.shape->position(), (vector2{2, 0}));
    EXPECT_EQ(follower.status, NOT_CHANGED);
    EXPECT_EQ(inside.state, NOT_CHANGED);
    // The way from failed to behind leads through the fixed anchor, so this motion and the solved
    // state stay.
    EXPECT_EQ(behind.shape->position(), (vector2{-1, 1}));
    EXPECT_EQ(outside.state, RESOLVED);
}

TEST_F(functors_test, a_relation_of_directions_carries_only_a_motion_that_may_rotate) {
    g_node &moved = line({0, 0}, {1, 0});
    g_node &parallel = line({0, 1}, {1, 0});
    join(GRX_PARALLEL, moved, parallel);
    // The order matters, as the graph is kept between the turns: without rotation the parallel
    // line stays at y = 1, then it goes to 1 + 5 = 6.
    for (const bool rotates : {false, true}) {
        transform_apply_functor mover(transform().set_translation({0, 5}), rotates);
        moved.visit(mover);
        EXPECT_EQ(parallel.shape->position().y, rotates ? 6.0 : 1.0);
    }
}

TEST_F(functors_test, a_sparing_motion_leaves_behind_what_it_does_not_part) {
    for (const vector2 shift : {vector2{2, 0}, vector2{0, 2}}) {
        for (const bool sparingly : {false, true}) {
            // Every turn makes new geometry without connections to that of earlier turns, so these
            // cannot affect the result.
            g_node &moved = point({0, 1}), &below = line({0, 0}, {1, 0}), &tied = point({3, 1});
            join(GRX_DISTANCE, moved, below, 1);
            join(GRX_DISTANCE, moved, tied, 3);
            transform_spread_functor mover(transform().set_translation(shift), false, sparingly, nullptr,
                                           LEVEL_EXACT);
            moved.visit(mover);
            // Tied has to follow in all four cases: if moved went to (2, 1) alone, it would be 1
            // away from (3, 1) instead of 3.
            EXPECT_TRUE(tied.shape->position().equals(vector2{3, 1} + shift));
            // The line runs along x. A shift of (2, 0) keeps moved at distance 1 from it, so a
            // sparing motion leaves it; a shift of (0, 2) would make that 3, so the line comes
            // along.
            EXPECT_EQ(below.current_is_identity(), sparingly && shift.y == 0.0);
        }
    }
}

} // namespace
} // namespace sketch_solver
