/*
 * Tests single dimension nodes on hand-made geometry: whether they hold, what they measure, how
 * they are retired and moved, and how their statuses combine. The graph_fixture supplies points,
 * lines, circles and join, and hardly anything is solved, so states are set by hand where a test
 * needs them. The last test leaves the graph aside and follows a help point between the engine and
 * an application object through the callbacks.
 */
#include "engine/base/angles.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/drag_constraint_d_node.h"
#include "engine/graph/r_node.h"
#include "tests/engine/graph/graph_fixture.h"

#include <limits>

namespace sketch_solver {
namespace {

// Comparisons with it are false, so a check that only asks whether the error is too large would
// let it pass.
constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();

using d_node_test = graph_fixture;

TEST_F(d_node_test, check_tells_what_holds_from_what_does_not) {
    g_node &origin = point({0, 0});
    g_node &x_axis = line({0, 0}, {1, 0});
    g_node &wheel = circle({0, 2}, 2);
    // Each row pairs one geometry with a partner that meets the dimension and one that misses it,
    // often narrowly: (3, 4.00001) is about 8e-6 too far away. The point (0, 7) is 5 from the
    // wheel's centre and so 3 from its rim. The circle of radius 1 at (0, 3) touches the wheel
    // from inside. Rows without a value use 0.
    const struct {
        dimension_type_code type;
        g_node &first;
        g_node &holds_with;
        g_node &fails_with;
        double value = 0.0;
    } cases[] = {
        {GRX_DISTANCE, origin, point({3, 4}), point({3, 4.00001}), 5},
        {GRX_DISTANCE, origin, point({3, 4}), point({3, 3}), -5},
        {GRX_DISTANCE, x_axis, point({7, -2}), point({7, -3}), 2},
        {GRX_DISTANCE, x_axis, line({5, 2}, {-1, 0}), line({0, 2}, {1, 1e-6}), 2},
        {GRX_DISTANCE, wheel, point({0, 7}), point({0, 5}), 3},
        {GRX_ANGLE, x_axis, line({1, 1}, {1, 1}), line({1, 1}, {1, -1}), quarter_turn / 2},
        {GRX_ANGLE, x_axis, line({0, 0}, {1, -1e-11}), line({0, 0}, {-1, 0}), 0},
        {GRX_PARALLEL, x_axis, line({0, 3}, {-1, 0}), line({0, 3}, {1, 1e-9})},
        {GRX_PERPENDICULAR, x_axis, line({0, 3}, {0, -1}), line({0, 3}, {1e-9, 1})},
        {GRX_COINCIDENT, origin, point({0, 0}), point({1e-5, 0})},
        {GRX_COINCIDENT, x_axis, line({9, 0}, {-1, 0}), line({0, 1}, {1, 0})},
        {GRX_COINCIDENT, wheel, point({2, 2}), point({0, 2.5})},
        {GRX_COINCIDENT, wheel, circle({0, 2}, 2), circle({0, 2}, 3)},
        {GRX_IDENTICAL, wheel, circle({0, 2}, 2), circle({1, 2}, 2)},
        {GRX_TANGENT, wheel, line({0, 0}, {1, 0}), line({0, 1}, {1, 0})},
        {GRX_TANGENT, wheel, circle({0, 3}, 1), circle({0, 9}, 1)},
        {GRX_CONCENTRIC, wheel, circle({0, 2}, 5), circle({0, 3}, 2)},
        {GRX_EQUAL_RADIUS, wheel, circle({9, 9}, 2), circle({0, 2}, 2.1)},
    };
    for (const auto &test : cases) {
        // Prints the row's index, as the rows have no names.
        SCOPED_TRACE(&test - cases);
        EXPECT_TRUE(join(test.type, test.first, test.holds_with, test.value).check_satisfied());
        // Exchanging the ends must not matter, except that an angle is measured from the first
        // line to the second and so changes its sign.
        EXPECT_TRUE(
            join(test.type, test.holds_with, test.first, test.type == GRX_ANGLE ? -test.value : test.value)
                .check_satisfied());
        EXPECT_FALSE(join(test.type, test.first, test.fails_with, test.value).check_satisfied());
    }
}

TEST_F(d_node_test, what_is_no_number_or_cannot_be_measured_never_holds) {
    g_node &x_axis = line({0, 0}, {1, 0});
    EXPECT_FALSE(join(GRX_DISTANCE, point({0, 0}), point({1, 0}), not_a_number).check_satisfied());
    EXPECT_FALSE(join(GRX_DISTANCE, point({0, 0}), point({not_a_number, 0}), 1).check_satisfied());
    EXPECT_FALSE(join(GRX_ANGLE, x_axis, line({0, 0}, {1, 0}), not_a_number).check_satisfied());
    EXPECT_FALSE(join(GRX_PARALLEL, x_axis, line({not_a_number, 1}, {1, 0})).check_satisfied());
    EXPECT_FALSE(join(GRX_NORMAL, x_axis, circle({not_a_number, 0}, 1)).check_satisfied());

    // A radius belongs to a single geometry and needs an r_node, which join does not make.
    const auto radius = [&](g_node &geometry, double value) -> r_node & {
        return started(new r_node(std::make_unique<dimension_item>(GRX_RADIUS, value), geometry,
                                  &graph.internal_r_list, GRX_RADIUS));
    };
    // The sign of a radius value is ignored.
    EXPECT_TRUE(radius(circle({0, 0}, 3), -3).check_satisfied());
    EXPECT_FALSE(radius(circle({0, 0}, 3), not_a_number).check_satisfied());
    EXPECT_FALSE(radius(circle({0, 0}, not_a_number), 3).check_satisfied());
    // The radius itself is readable here, but a centre that is no number is enough to fail the
    // check.
    EXPECT_FALSE(radius(circle({not_a_number, 0}, 3), 3).check_satisfied());
}

TEST_F(d_node_test, only_the_drag_constraint_holds_wherever_its_ends_are) {
    // The ends are far apart and the constraint holds all the same.
    EXPECT_TRUE(started(new drag_constraint_d_node(point({0, 0}), point({9, 9}), &graph.internal_d_list))
                    .check_satisfied());
}

TEST_F(d_node_test, a_point_on_a_circle_is_placed_on_the_rim) {
    // The target is the circle's radius, measured from its centre, and not zero as it would be for
    // two points. Its sign is left open.
    const std::optional<placement_target> target =
        join(GRX_COINCIDENT, point({5, 0}), circle({0, 0}, 2)).placement_value();
    // Stops here if there is no target, since the next line reads it.
    ASSERT_TRUE(target);
    EXPECT_DOUBLE_EQ(std::abs(target->value), 2.0);
}

TEST_F(d_node_test, a_directed_distance_is_measured_along_its_direction) {
    const auto directed = [&](g_node &first, g_node &second, const measuring_direction &direction) {
        d_node &distance = started(new d_node(std::make_unique<dimension_item>(direction, 1.0), first, second,
                                              &graph.internal_d_list, GRX_DISTANCE));
        distance.update_value_access(true);
        // A missing measurement becomes a number that equals nothing, so the comparison in the
        // caller fails.
        return distance.current_value().value_or(not_a_number);
    };
    g_node &origin = point({0, 0});
    g_node &x_axis = line({0, 0}, {1, 0});
    // The direction is neither of unit length nor pointing towards the second point. The result is
    // still 4, so its length and sense do not count.
    EXPECT_DOUBLE_EQ(directed(origin, point({3, 4}), {GRX_FIXED_DIRECTION, {0, -7}}), 4.0);
    EXPECT_DOUBLE_EQ(directed(origin, point({3, 4}), {GRX_PARALLEL_TO_LINE, {}, &x_axis}), 3.0);
    EXPECT_DOUBLE_EQ(directed(origin, point({3, 4}), {GRX_PERPENDICULAR_TO_LINE, {}, &x_axis}), 4.0);
    // Along x the centres are 10 apart, and both radii come off: 10 - 1 - 2 = 7. The offset of 5
    // in y plays no part.
    EXPECT_DOUBLE_EQ(directed(circle({0, 0}, 1), circle({10, 5}, 2), {GRX_FIXED_DIRECTION, {1, 0}}), 7.0);
}

TEST_F(d_node_test, concentric_points_become_one_point) {
    // Points have no radius to differ in, so sharing a centre means being the same point, which
    // takes both freedoms of its position.
    const d_node &concentric = join(GRX_CONCENTRIC, point({0, 0}), point({1, 1}));
    EXPECT_EQ(concentric.type, GRX_COINCIDENT);
    EXPECT_TRUE(concentric.is_identity_link());
    EXPECT_TRUE(concentric.has_aspect(ASPECT_POSITION));
    EXPECT_EQ(concentric.freedoms_taken, 2);
}

TEST_F(d_node_test, only_a_distance_makes_two_lines_parallel_and_only_once) {
    g_node &first = line({0, 0}, {1, 0});
    g_node &second = line({0, 1}, {1, 0.1});
    EXPECT_FALSE(join(GRX_ANGLE, first, second, 0.1).add_parallel_for_lines(graph.internal_d_list, true));

    d_node &distance = join(GRX_DISTANCE, first, second, 1);
    EXPECT_TRUE(distance.add_parallel_for_lines(graph.internal_d_list, true));
    // Even a retired parallel counts as present: the second distance between the same lines, with
    // its ends exchanged, gets none of its own.
    distance.parallel_twin()->retire(PRUNED);
    EXPECT_FALSE(join(GRX_DISTANCE, second, first, 1).add_parallel_for_lines(graph.internal_d_list, true));
}

TEST_F(d_node_test, retiring_counts_once_and_passes_over_what_is_out_of_play) {
    g_node &origin = point({0, 0});
    d_node &distance = join(GRX_DISTANCE, origin, point({1, 0}), 1);
    EXPECT_TRUE(distance.retire(PRUNED));
    EXPECT_FALSE(distance.retire(PRUNED));
    // The second call must not count the link down again, which would leave the number below zero.
    EXPECT_EQ(origin.links.active(), 0);

    distance.reactivate();
    // A dimension that is out of play must keep its state and its place in the counts, so retire
    // changes nothing and says so.
    distance.flags |= D_OUT_OF_PLAY;
    EXPECT_FALSE(distance.retire(PRUNED));
    EXPECT_EQ(distance.state, UNRESOLVED);
    EXPECT_TRUE(distance.is_fully_enabled());
}

TEST_F(d_node_test, a_connection_outlives_the_geometry_that_its_end_was_moved_from) {
    g_node &stand_in = point({0, 0});
    g_node &heir = point({0, 0});
    d_node &distance = join(GRX_DISTANCE, stand_in, point({1, 0}), 1);
    distance.move_end(stand_in, heir);
    // The order matters: the old end goes first, so removing the distance afterwards must work
    // through the heir alone.
    stand_in.remove();
    distance.remove();
    EXPECT_EQ(heir.links.total(), 0);
}

TEST_F(d_node_test, a_pruned_coincidence_shares_the_failure_of_those_that_imply_it) {
    g_node &first = point({0, 0});
    g_node &second = point({0, 0});
    g_node &third = point({0, 0});
    d_node &failed = join(GRX_COINCIDENT, first, second);
    d_node &solved = join(GRX_COINCIDENT, second, third);
    // Closes a triangle of coincidences. The other two already imply it, so its own outcome has to
    // come from theirs.
    d_node &pruned = join(GRX_COINCIDENT, third, first);
    pruned.retire(PRUNED);
    label();
    failed.set_state(NOT_CONSISTENT_DIMENSIONS);
    solved.set_state(RESOLVED);
    // The ends have different statuses, yet the dimension must report the failure of the link that
    // implies it.
    first.status = NOT_CHANGED;
    third.status = WELL_DEF;

    pruned.settle_pruned_state();
    EXPECT_EQ(pruned.d_status(), D_NOT_CONSISTENT_DIMENSIONS);
}

TEST_F(d_node_test, the_worst_public_status_stays) {
    d_node &distance = join(GRX_DISTANCE, point({0, 0}), point({1, 0}), 1);
    // Listed from mild to severe. Each status must replace the one before it, and merging the
    // milder one again must change nothing.
    for (d_status_code worse : {D_SOLVED, D_NOT_CHANGED, D_NOT_SOLVED, D_NOT_CONSISTENT,
                                D_NOT_CONSISTENT_OTHER, D_NON_ALGEBRAIC, D_OVER_DEFINED, D_BETWEEN_FIXED}) {
        const d_status_code before = distance.public_status;
        EXPECT_EQ(distance.merge_d_status(worse), worse);
        EXPECT_EQ(distance.merge_d_status(before), worse);
    }
}

/// The application's side of one dimension with a help point.
struct helped_dimension {
    // Negative on purpose: the access hands out the magnitude, 3, which is also the gap between
    // the pin at (0, 4) and the wheel's rim at (0, 1).
    double value = -3.0;
    vector2 help{0, 1};
    int updates = 0;
};

TEST_F(d_node_test, a_moved_help_point_is_handed_back_once_and_can_be_undone) {
    frustum_functions &callbacks = instance.context.callbacks;
    // The handle is the helped_dimension itself, so the callbacks read and write the application's
    // data directly.
    callbacks.dimension_value = [](void *d) { return static_cast<helped_dimension *>(d)->value; };
    callbacks.dimension_point = [](vector2 *help, void *d, void *) {
        *help = static_cast<helped_dimension *>(d)->help;
        return 1;
    };
    callbacks.dimension_point_update = [](const vector2 *help, void *d, void *) {
        static_cast<helped_dimension *>(d)->help = *help;
        ++static_cast<helped_dimension *>(d)->updates;
    };

    helped_dimension application;
    g_node &wheel = circle({0, 0}, 1);
    g_node &pin = point({0, 4});
    const auto access = make_value_access(&application, nullptr, GRX_DISTANCE, pin, wheel);
    access->init_flags();
    access->refresh(false);
    EXPECT_EQ(access->value(), 3.0);
    EXPECT_TRUE(access->has_help(*wheel.shape));
    // The callback offers a help point for whichever geometry is asked about, so it is the access
    // that leaves the pin without one.
    EXPECT_FALSE(access->has_help(*pin.shape));

    access->follow_help(*wheel.shape, {1, 0});
    access->report_help_updates();
    // A second report with no move in between must not reach the application, as the count of 1
    // shows.
    access->report_help_updates();
    EXPECT_EQ(application.help, (vector2{1, 0}));
    EXPECT_EQ(application.updates, 1);

    // Reads back the point just reported, (1, 0). The swap then brings the earlier one, (0, 1), to
    // the front.
    access->refresh(false);
    access->swap_help();
    // Marks the help as not yet reported, so that the point put back is handed over too.
    access->flags &= ~ACCESS_HELP_REPORTED;
    access->report_help_updates();
    EXPECT_EQ(application.help, (vector2{0, 1}));
}

} // namespace
} // namespace sketch_solver
