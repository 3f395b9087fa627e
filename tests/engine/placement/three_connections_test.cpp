/*
 * Places a circle from three connections at once and compares it with circles whose figures come
 * out in whole numbers. The fixture builds the geometries, joins them by dimensions and passes the
 * link ends to the placement code in a chosen order. The side is recorded from the drawing first,
 * because the placement is told by it which of several solutions to take. triangle_case is asked
 * about such ends separately. A second suite borrows the fixture's geometries to check how one
 * rigid motion is put together from single members.
 */
#include "engine/graph/d_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/rigid_frame_collector.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/drivers/triangle_case.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

class three_connections_test : public engine_test {
protected:
    // The dimensions refer to the geometries at both ends, so they have to go first.
    ~three_connections_test() override {
        dimensions.remove_all();
        geometries.remove_all();
    }

    /// Each geometry is labelled as different from all others.
    template <class Shape, class... Values>
    g_node &add(Values... values) {
        g_node &added = *new g_node(std::make_unique<Shape>(values...), geometries);
        added.rigid_label = added.centre_label = ++last_label;
        return added;
    }
    g_node &point(vector2 place) { return add<solve_point>(place); }
    g_node &line(vector2 place, vector2 heading) { return add<solve_line>(place, heading); }
    g_node &circle(vector2 centre, double radius) { return add<solve_circle>(centre, radius); }

    g_node &centre_of(const g_node &circle) {
        g_node &centre = point(circle.shape->position());
        // Sharing the circle's number is what marks the point as its centre; no dimension is
        // added, and the rigid label stays the point's own.
        centre.centre_label = circle.centre_label;
        return centre;
    }

    /// Answers the end at `own`.
    link_end &join(g_node &own, dimension_type_code type, g_node &known, double value = 0.0) {
        auto record = type == GRX_DISTANCE ? std::make_unique<dimension_item>(type, value) : nullptr;
        d_node &dimension = *new d_node(std::move(record), own, known, &dimensions, type);
        dimension.begin_evaluation();
        return *dimension.first_end;
    }

    // The side comes from the shape as it stands, so the drawn start decides which solution is
    // reached. After LEVEL_NOT_PLACED the shape is still as drawn.
    placement_level solve(g_node &placed, link_end &first, link_end &second, link_end &third) {
        const int orientation = record_side_from_three(placed, first, second, third, {});
        transform motion;
        const placement_level level =
            place_from_three(placed, first, second, third, {.orientation = orientation}, motion);
        if (level != LEVEL_NOT_PLACED)
            placed.shape->transform_by_current(motion);
        return level;
    }

    node_list geometries;
    node_list dimensions{nullptr};
    int last_label = 0;
};

// The centre must lie 2 from the line y = 7, which is y = 5 on the drawn side. Touching y = 0
// makes the radius 5, and passing through (0, 1) leaves x = 3 or x = -3, of which 3 is nearer the
// start.
TEST_F(three_connections_test, the_centre_connection_may_stand_anywhere_among_the_three) {
    std::array<int, 3> order{0, 1, 2};
    do {
        g_node &placed = circle({3.5, 4.2}, 4.5);
        const std::array links{&join(placed, GRX_COINCIDENT, point({0, 1})),
                               &join(placed, GRX_TANGENT, line({0, 0}, {1, 0})),
                               &join(centre_of(placed), GRX_DISTANCE, line({0, 7}, {1, 0}), 2.0)};
        EXPECT_FALSE(triangle_case(placed, *links[order[0]], *links[order[1]], *links[order[2]]));
        EXPECT_EQ(solve(placed, *links[order[0]], *links[order[1]], *links[order[2]]), LEVEL_EXACT);
        EXPECT_TRUE(are_identical(*placed.shape, solve_circle({3, 5}, 5)));
    } while (std::ranges::next_permutation(order).found);
}

// Distance 5 from (0, 0) and from (6, 0) puts the centre at (3, 4) on the drawn side. The known
// circle's centre is 5 away from there, so touching it from outside takes a radius of 5 - 2 = 3.
TEST_F(three_connections_test, two_connections_on_the_centre_leave_the_radius_to_the_third) {
    g_node &placed = circle({3.5, 4.2}, 1);
    g_node &centre = centre_of(placed);
    EXPECT_EQ(solve(placed, join(centre, GRX_DISTANCE, point({0, 0}), 5.0),
                    join(placed, GRX_TANGENT, circle({3, 9}, 2)),
                    join(centre, GRX_DISTANCE, point({6, 0}), 5.0)),
              LEVEL_EXACT);
    EXPECT_TRUE(are_identical(*placed.shape, solve_circle({3, 4}, 3)));
}

// Between the lines the radius is 1, so lying 5 inside the rim asks for a centre distance of 1 - 5
// = -4. Its square, 16, would fit a centre at (5, 1), but there the point lies 3 outside the rim.
TEST_F(three_connections_test, a_circle_that_only_meets_the_signed_distances_is_not_placed) {
    // The point is drawn inside, but no circle in the slot is large enough to hold it that deep.
    g_node &placed = circle({0, 1}, 3);
    EXPECT_EQ(solve(placed, join(placed, GRX_TANGENT, line({0, 0}, {1, 0})),
                    join(placed, GRX_TANGENT, line({0, 2}, {1, 0})),
                    join(placed, GRX_DISTANCE, point({1, 1}), 5.0)),
              LEVEL_NOT_PLACED);
}

// Circles that touch both slanting lines on this side have their centres on the x axis anyway, so
// the third connection adds nothing and the size stays open.
TEST_F(three_connections_test, a_centre_line_that_the_other_two_already_bisect_is_refused) {
    g_node &lower = line({0, 0}, {1, -1}), &upper = line({0, 0}, {1, 1}), &middle = line({0, 0}, {1, 0});
    g_node &placed = circle({5, 0}, 3);
    link_end &first = join(placed, GRX_TANGENT, lower), &second = join(placed, GRX_TANGENT, upper);
    link_end &third = join(centre_of(placed), GRX_COINCIDENT, middle);
    EXPECT_FALSE(triangle_case(placed, first, second, third));

    g_node &corner = point({0, 0});
    join(corner, GRX_COINCIDENT, lower);
    join(corner, GRX_COINCIDENT, upper);
    EXPECT_FALSE(triangle_case(placed, first, second, third));
    // Being drawn through one point is not enough; the answer changes once a common point is
    // connected to all three lines.
    join(corner, GRX_COINCIDENT, middle);
    EXPECT_TRUE(triangle_case(placed, first, second, third));
}

TEST_F(three_connections_test, a_centre_distance_from_a_point_does_not_go_with_a_tangent_circle) {
    g_node &placed = circle({0, 0}, 1);
    EXPECT_TRUE(triangle_case(placed, join(placed, GRX_TANGENT, circle({3, 0}, 2)),
                              join(centre_of(placed), GRX_DISTANCE, point({-4, -4}), 5.0),
                              join(placed, GRX_COINCIDENT, point({0, 1}))));
}

using rigid_frame_collector_test = three_connections_test;

TEST_F(rigid_frame_collector_test, takes_the_first_two_geometries_that_differ) {
    const g_node &first = point({1, 0}), &same_place = circle({1, 0}, 2), &second = point({3, 0});
    transform wanted = transform().set_rotation_about({1, 0}, 1.0, 0.0);
    wanted.offset_1 = 4.0;

    rigid_frame_collector collector;
    transform found;
    EXPECT_FALSE(collector.motion(found, true));
    collector.add(first);
    collector.add(same_place, &wanted);
    EXPECT_FALSE(collector.is_complete() || collector.contains(same_place));
    collector.add(second, &wanted);
    ASSERT_TRUE(collector.is_complete());

    EXPECT_TRUE(collector.motion(found, true));
    // The first point came without a transform and stays at (1, 0), while the second goes to (1,
    // -2): a quarter turn clockwise. (5, 0) was not collected, is 4 from the pivot and lands at
    // (1, -4).
    EXPECT_LT((found.apply_to_point({5, 0}) - vector2{1, -4}).length(), 1e-12);
    EXPECT_TRUE(found.offset_1_is_zero());
}

} // namespace
} // namespace sketch_solver
