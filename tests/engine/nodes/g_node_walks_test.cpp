/*
 * Checks the walks that start at one node and follow its connections: the general depth-first
 * visit, the searches through coincident, parallel and concentric geometry, and the passes that
 * spread labels and levels. Each test builds a small network whose answer can be traced by hand,
 * and one uses a very long chain. Walks mark the nodes they reach. The general visit keeps its
 * marks until `end_network_walk` is called, whereas the searches have to clear theirs before they
 * return, which `any_mark_left` confirms.
 */
#include "engine/graph/node_functor.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "tests/engine/nodes/node_fixture.h"

#include <string>

namespace sketch_solver {
namespace {

using g_node_walks = node_fixture;
using dimensions = std::vector<const d_node *>;

/// Writes the numbers of the nodes that it enters, and a bracket for each that it leaves.
class tracing_functor : public node_functor {
public:
    bool visit_node(g_node &geometry) override {
        trace += std::to_string(geometry.rigid_label);
        // Returning false keeps the walk from going on beyond a fixed node, though the node itself
        // is still entered and left.
        return !geometry.is_plainly_fixed();
    }
    void leave_node(g_node &, link_end *) override { trace += ')'; }

    std::string trace;
};

TEST_F(g_node_walks, a_network_is_walked_depth_first_and_every_arrival_is_left) {
    g_node &first = point(), &second = point(), &third = point(), &fixed = point(), &beyond = point(),
           &owned = point();
    // The labels in the trace follow the order of creation: `fixed` is 4, `beyond` 5 and `owned`
    // 6. 5 never shows up, because it can only be reached through the fixed node.
    fixed.fix_state = FIX_FIXED;
    first.add_owned_node(owned);
    join(GRX_DISTANCE, fixed, beyond);
    join(GRX_DISTANCE, first, fixed);
    join(GRX_DISTANCE, first, third);
    join(GRX_DISTANCE, second, third);
    // The links of `first` are followed from the newest to the oldest, so this last connection is
    // the one taken first. The owned node comes after all of them.
    join(GRX_DISTANCE, first, second);

    tracing_functor walker;
    first.visit(walker);
    // 3 leads back to 1, and 1 to 3 once more, before the fixed node stops the walk.
    EXPECT_EQ(walker.trace, "123))))4)6))");
    // The marks must outlast the visit, since `has_entered` can be asked about them. Ending the
    // walk is what clears them.
    first.end_network_walk(walker);
    EXPECT_FALSE(any_mark_left());
}

TEST_F(g_node_walks, no_walk_needs_a_stack_frame_for_each_node) {
    constexpr int length = 100000;
    g_node &first = point();
    g_node *last = &first;
    for (int count = 1; count < length; ++count) {
        g_node &next = point();
        join(GRX_COINCIDENT, *last, next);
        last = &next;
    }
    last->fix_state = FIX_FIXED;

    tracing_functor walker;
    first.visit(walker);
    EXPECT_TRUE(walker.has_entered(*last));
    // The marks of this walk have to go before the searches below start on the same nodes.
    first.end_network_walk(walker);

    ptr_stack<g_node> members, frontier;
    ptr_stack<d_node> path;
    collect_identity_group(first, members);
    EXPECT_EQ(members.size(), length);
    EXPECT_EQ(find_fixed_through_angles(first, path), last);
    // A chain of 100,000 points has 99,999 connections, and each of them is on the path to the
    // fixed end.
    EXPECT_EQ(path.size(), length - 1);
    EXPECT_TRUE(first.collect_fixed_frontier_marked(frontier));
    EXPECT_EQ(frontier.top(), last);
    first.propagate_level(2);
    // The level does not grow from point to coincident point, so the far end gets the same 2 as
    // the start.
    EXPECT_EQ(last->number, 2);
    EXPECT_FALSE(any_mark_left());
}

TEST_F(g_node_walks, an_identity_group_gives_each_leaving_link_once_even_around_a_cycle) {
    g_node &first = point(), &second = point(), &third = point(), &outside = line();
    second.rigid_label = third.rigid_label = first.rigid_label;
    join(GRX_COINCIDENT, first, second);
    join(GRX_COINCIDENT, second, third);
    join(GRX_COINCIDENT, third, first);
    // This distance joins two members of the group, so it must not turn up among the links that
    // leave it.
    join(GRX_DISTANCE, first, third);
    const d_node &on_line = join(GRX_COINCIDENT, second, outside);
    // `outside` is placed from `third`, so the link is not enabled on the side of the group. It
    // counts as active nevertheless and appears in the second collection only.
    const d_node &placed = place_from(GRX_DISTANCE, outside, third);
    // Disabled and settled between fixed geometry, this distance belongs in neither collection.
    join(GRX_DISTANCE, first, outside).disable_ends();
    first.find_link_of_type_to(GRX_DISTANCE, outside)->set_state(BETWEEN_FIXED);

    ptr_stack<link_end> enabled, unsettled;
    collect_outside_links(first, enabled);
    collect_active_links_of_type(first, GRX_DISTANCE, unsettled);
    EXPECT_EQ(dimensions_of(enabled), dimensions{&on_line});
    EXPECT_EQ(dimensions_of(unsettled), dimensions{&placed});
    // The coincidence is attached to `second`, so it is found from `first` only by way of the
    // group.
    EXPECT_EQ(find_coincident_link(first, outside), &on_line);
    EXPECT_FALSE(any_mark_left());
}

TEST_F(g_node_walks, right_angles_are_counted_along_each_branch) {
    g_node &start = line(), &across = line(), &along_again = line(), &along = line(),
           &fixed = line({}, {0.0, 1.0});
    fixed.fix_state = FIX_FIXED;
    const d_node &first_step = join(GRX_PERPENDICULAR, start, across);
    const d_node &second_step = join(GRX_PARALLEL, across, fixed);
    join(GRX_PERPENDICULAR, across, along_again);
    join(GRX_PARALLEL, start, along);

    ptr_stack<g_node> parallel;
    collect_parallel_lines(start, parallel, false, false);
    // `along` is reached over no right angle and `along_again` over two, so both are parallel to
    // `start`. `across` is one right angle away and is left out.
    EXPECT_EQ(std::vector(parallel.begin(), parallel.end()), (std::vector{&along, &along_again}));
    // The fixed line points along y and lies one right angle away, so `start` must point along x.
    // Its sense is open, hence the absolute value.
    EXPECT_DOUBLE_EQ(std::abs(fixed_direction_of_line(start).value().x), 1.0);

    // The dead ends that are tried first leave nothing on the path.
    ptr_stack<d_node> path;
    EXPECT_EQ(find_fixed_through_angles(start, path), &fixed);
    EXPECT_EQ(dimensions(path.begin(), path.end()), (dimensions{&first_step, &second_step}));

    EXPECT_FALSE(start.direction_network_has_cycle());
    // This closes the ring from `start` over `along`, `along_again` and `across` back to `start`.
    join(GRX_PARALLEL, along, along_again);
    EXPECT_TRUE(start.direction_network_has_cycle());
}

TEST_F(g_node_walks, a_cluster_boundary_lies_beyond_concentric_geometry) {
    g_node &centre = point(), &inner = circle({}, 1.0), &outer = circle({}, 2.0), &edge = line();
    join(GRX_CONCENTRIC, centre, inner);
    join(GRX_CONCENTRIC, inner, outer);
    const d_node &touch = join(GRX_TANGENT, outer, edge);

    ptr_stack<link_end> boundary;
    collect_cluster_boundary(centre, ASPECT_POSITION, boundary);
    // The search passes through both concentric circles and stops at the first connection of
    // another type, the tangency of the outer one.
    EXPECT_EQ(dimensions_of(boundary), dimensions{&touch});
    EXPECT_EQ(find_centre_point(outer), &centre);
    EXPECT_EQ(find_centre_point(edge), nullptr);
}

TEST_F(g_node_walks, an_internal_relation_merges_whole_label_classes) {
    // Two classes of different size, each with lines in both directions.
    const auto make_class = [&](int label, int size) {
        std::vector<g_node *> lines{&line()};
        lines[0]->direction_label = label;
        while (std::ssize(lines) < size) {
            lines.push_back(&line());
            join(GRX_PERPENDICULAR, *lines.back(), *lines.end()[-2]);
            // Perpendicular neighbours carry opposite signs, so a class of three lines with label
            // 1 reads 1, -1, 1.
            lines.back()->direction_label = -lines.end()[-2]->direction_label;
        }
        return lines;
    };
    // Both orders of size are tried, so that the larger class is once the first and once the
    // second.
    for (const auto &[first_size, second_size] : {std::pair{3, 100}, std::pair{100, 3}}) {
        const std::vector<g_node *> first = make_class(1, first_size);
        const std::vector<g_node *> second = make_class(2, second_size);
        g_node &unrelated = line();
        unrelated.direction_label = 3;
        join(GRX_ANGLE, unrelated, *second[1]);

        // The lines joined here must end with opposite signs. `first[1]` holds -label, so
        // `second[1]` becomes label and the whole second class alternates the other way round.
        // Which label survives is left open.
        first[1]->add_internal_constraint(GRX_PERPENDICULAR, *second[1], connections);
        const int label = first[0]->direction_label;
        for (std::size_t index = 0; index < first.size(); ++index)
            EXPECT_EQ(first[index]->direction_label, index % 2 ? -label : label);
        for (std::size_t index = 0; index < second.size(); ++index)
            EXPECT_EQ(second[index]->direction_label, index % 2 ? label : -label);
        // An ordinary angle does not tie directions into one class, so the merge must not spread
        // across it.
        EXPECT_EQ(unrelated.direction_label, 3);
    }
}

TEST_F(g_node_walks, a_level_grows_with_the_distance_and_only_ever_falls) {
    g_node &first = point(), &edge = line(), &second = point(), &other_edge = line();
    join(GRX_COINCIDENT, first, edge);
    join(GRX_COINCIDENT, second, edge);
    join(GRX_PARALLEL, edge, other_edge);

    first.propagate_level(1);
    // Each step between a point and a line adds one. The parallel connection is not followed,
    // which leaves `other_edge` at 0.
    EXPECT_EQ(std::tuple(first.number, edge.number, second.number, other_edge.number),
              std::tuple(1, 2, 3, 0));
    second.propagate_level(1);
    // `second` falls from 3 to 1. It would offer `edge` a level of 2, which is no lower than what
    // it has, so nothing else changes.
    EXPECT_EQ(std::tuple(first.number, edge.number, second.number), std::tuple(1, 2, 1));
}

} // namespace
} // namespace sketch_solver
