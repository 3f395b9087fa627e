// Rigid bodies and degenerate configurations; single geometries are covered through their link ends.

#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/bisector_axis_cases.h"
#include "engine/placement/cases/distance_angle_cases.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/cases/two_connection_cases.h"
#include "engine/placement/geometry/move_to_transforms.h"
#include "tests/engine/placement/placement_fixture.h"

namespace sketch_solver {
namespace {

// The helpers read a pair's value off the drawing, so that a solution is known to exist, and judge
// a motion by the distances it produces, not by an expected transform.
class two_connection_cases : public placement_fixture {
protected:
    /// The distance that the two have now, on the side that they show.
    pair_move drawn_distance(g_node &own, g_node &known) {
        const double distance = gap(*own.shape, *known.shape);
        return {own.shape.get(),
                known.shape.get(),
                join(own, known, GRX_DISTANCE, distance).connection()->value_access(),
                true,
                0,
                distance};
    }

    // Measures on a moved copy, so the shapes of the pair stay where they are. A fatal failure
    // leaves only this function, which is why callers wrap it in ASSERT_NO_FATAL_FAILURE.
    static void expect_holds(const pair_move &move, const transform &motion) {
        const solve_geometry_copy moved = moved_copy(*move.first, motion);
        ASSERT_NEAR(gap(moved, *move.second), move.value, tolerance);
        ASSERT_NEAR(*measure_by_kind_pair(move.with_first(moved)), move.value, tolerance);
    }

    g_node &any_point() { return point(any_place()); }
};

TEST_F(two_connection_cases, a_body_reaches_every_pair_of_distances_that_has_a_solution) {
    // The order counts: figures up to point_and_line get a point as the first known, and those
    // from lines_to_points on have own and known swapped.
    enum {
        points_to_points,
        point_and_line,
        points_to_lines,
        points_to_parallels,
        lines_to_points,
        parallels_to_points
    };
    for (int figure = points_to_points; figure <= parallels_to_points; ++figure)
        for (int trial = 0; trial < 5 * trials; ++trial) {
            SCOPED_TRACE(figure);
            clear();
            const vector2 direction = any_direction();
            const bool parallel = figure == points_to_parallels || figure == parallels_to_points;
            std::array own{&any_point(), &any_point()};
            std::array known{&line(any_place(), direction), &line(any_place(), !parallel ? any_direction()
                                                                               : coin()  ? direction
                                                                                         : -direction)};
            if (figure <= point_and_line)
                known[0] = &any_point();
            if (figure == points_to_points)
                known[1] = &any_point();
            if (figure >= lines_to_points)
                std::swap(own, known);

            const pair_move first = drawn_distance(*own[0], *known[0]);
            const pair_move second = drawn_distance(*own[1], *known[1]);
            const bool translate_only = !parallel && (figure == point_and_line || coin());
            // The sides have to be recorded before the body is taken away, since they describe the
            // drawing that is to be restored.
            const int orientation =
                side_case_two_distances(first, second, {.translate_only = translate_only});
            const transform away = translate_only ? transform().set_translation(any_place()) : any_motion();
            // Both members get the same transform, so the body stays rigid, and the pairs follow
            // because they point at these shapes.
            for (g_node *member : own)
                member->shape->transform_by_current(away);

            transform motion;
            ASSERT_TRUE(place_pair_case(first, second, orientation, motion, translate_only));
            ASSERT_NO_FATAL_FAILURE(expect_holds(first, motion));
            ASSERT_NO_FATAL_FAILURE(expect_holds(second, motion));
            // With no freedom left over, the body is back where it was drawn.
            if (translate_only || parallel) {
                // The product applies `away` first, so a perfect return gives the identity. Two
                // distances use up both translations of a body that may not turn. Between
                // parallels they settle the turn, but the body can still slide along the lines, so
                // its translation is not checked.
                ASSERT_NEAR((motion * away).cosine, 1.0, tolerance);
                ASSERT_TRUE(parallel || (motion * away).translation.length() < tolerance);
            }
        }
}

TEST_F(two_connection_cases, loci_that_touch_or_miss) {
    struct row {
        double apart, first_value, second_value;
        placement_level level;
        vector2 place;
    };
    // Circles of radius 5 around points 8 apart cross 3 above and 3 below the middle, and the sign
    // of the first value chooses between them. 3 + 5 = 8 just touches; a shortfall of 9e-7 is
    // still bridged, one of 2e-6 is not. 1 + 8 falls short of 10, so the small circle lies inside
    // the large one. Around one centre, equal radii leave a whole circle, of which the place
    // nearest to the start is taken.
    const row rows[] = {
        {8.0, 5.0, 5.0, LEVEL_EXACT, {4.0, 3.0}},
        {8.0, -5.0, 5.0, LEVEL_EXACT, {4.0, -3.0}},
        {8.0, 3.0, 5.0, LEVEL_APPROXIMATE, {3.0, 0.0}},
        {8.0, 3.0, 5.0 - 9e-7, LEVEL_APPROXIMATE, {3.0, 0.0}},
        {8.0, 3.0, 5.0 - 2e-6, LEVEL_NOT_PLACED, {0.0, 7.0}},
        {8.0, 1.0, 10.0, LEVEL_NOT_PLACED, {0.0, 7.0}},
        // The foot of the chord is far off here, along a ray that the drawn point does not lie on.
        {0.01, 50.0, 49.99 - 5e-7, LEVEL_APPROXIMATE, {50.0, 0.0}},
        {0.0, 2.0, 2.0, LEVEL_APPROXIMATE, {0.0, 2.0}},
        {0.0, 2.0, 3.0, LEVEL_NOT_PLACED, {0.0, 7.0}},
    };
    for (const row &each : rows) {
        SCOPED_TRACE(&each - rows);
        const solve_point own({0.0, 7.0}), left({0.0, 0.0}), right({each.apart, 0.0});
        const pair_move first{.first = &own, .second = &left, .value = each.first_value};
        const pair_move second{.first = &own, .second = &right, .value = each.second_value};
        transform motion;
        EXPECT_EQ(place_pair_case(first, second, side_case_two_distances(first, second), motion), each.level);
        // For the rows that are not placed this expects the start (0, 7), so the motion must still
        // be the identity.
        EXPECT_LT((motion.apply_to_point(own.position()) - each.place).length(), 1e-6);
    }
}

// The target is 13 from the pivot, and half of that along the ray is (2.5, 6); both signs of the
// value end there.
TEST_F(two_connection_cases, a_dragged_point_stops_nearest_to_its_target) {
    const solve_point own({1.0, 1.0}), target({5.0, 12.0}), pivot({0.0, 0.0});
    for (const double value : {6.5, -6.5}) {
        transform motion;
        place_case_distance_nearest({.first = &own, .second = &pivot, .value = value}, incidence(own, target),
                                    motion);
        EXPECT_TRUE(coincide(moved_copy(own, motion), solve_point({2.5, 6.0})));
    }
    const pair_move below_rail = drawn_distance(point({1.0, -2.0}), line({0.0, 0.0}, {1.0, 0.0}));
    transform motion;
    place_case_distance_nearest(below_rail, incidence(*below_rail.first, target), motion);
    // The point follows the target's x but stays 2 below the rail, although (5, 2) would be
    // nearer.
    EXPECT_TRUE(coincide(moved_copy(*below_rail.first, motion), solve_point({5.0, -2.0})));
}

TEST_F(two_connection_cases, turns_restore_the_recorded_sense_or_take_the_short_way) {
    for (int trial = 0; trial < trials; ++trial) {
        const solve_line known(any_place(), any_direction());
        solve_line own(any_place(), any_direction());
        const bool own_first = coin();
        // The code has to be taken before the line is moved away. A perpendicular turn changes its
        // sense when the two lines are exchanged and a parallel one does not, so only
        // move_to_perpendicular is also told own_first.
        const int code = own_first ? direction_pair_code(own, known) : direction_pair_code(known, own);
        const vector2 along = known.direction();
        const vector2 across = along.perpendicular();
        const vector2 parallel = dot(own.direction(), along) < 0.0 ? -along : along;
        const vector2 perpendicular = dot(own.direction(), across) < 0.0 ? -across : across;

        std::array<transform, 5> motions;
        // The nearest variants get no code and are tried while the line is as drawn; after a
        // random motion the short way could lead to the opposite sense.
        move_to_parallel_nearest(own, known, motions[0]);
        EXPECT_TRUE(coincide(moved_copy(own, motions[0]), solve_line(own.position(), parallel)));
        move_to_perpendicular_nearest(own, known, motions[1]);
        EXPECT_TRUE(coincide(moved_copy(own, motions[1]), solve_line(own.position(), perpendicular)));

        own.transform_by_current(any_motion());
        move_to_parallel(own, known, code, motions[2]);
        EXPECT_TRUE(coincide(moved_copy(own, motions[2]), solve_line(own.position(), parallel)));
        move_to_perpendicular(own, known, code, own_first, motions[3]);
        EXPECT_TRUE(coincide(moved_copy(own, motions[3]), solve_line(own.position(), perpendicular)));
        move_to_identical(own, known, code, motions[4]);
        EXPECT_TRUE(coincide(moved_copy(own, motions[4]), solve_line(known.position(), parallel)));
    }
}

TEST_F(two_connection_cases, take_no_direction_for_finer_than_a_coarse_resolution) {
    resolution_context coarse{1e-3, 1e-5};
    const instance_scope small_model(coarse);
    solving.mode_record.box.extend({0, 0});
    solving.mode_record.box.extend({100, 10});
    // A box of 100 by 10 must not make the derived error finer than the angle that this instance
    // tells apart.
    EXPECT_GE(derived_direction_error(), angular_resolution());
}

} // namespace
} // namespace sketch_solver
