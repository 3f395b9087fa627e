/*
 * Checks how motions are found, applied and reported for points, lines, circles and an ellipse.
 * Small hand-made shapes are moved through their current transforms and then compared as geometry,
 * so a line counts as the same wherever its base point lies on it. The trial test also depends on
 * the evaluation mode that is in force, and the report test on callbacks set in the shared
 * context.
 */
#include "engine/placement/geometry/geometry_moves.h"

#include "engine/base/status_codes.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/geometry/geometry_changes.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/solution_reports.h"
#include "engine/placement/sides/side_codes.h"
#include "tests/support/engine_test.h"

#include <string>

namespace sketch_solver {
namespace {

using geometry_moves_test = engine_test;

// The targets are made with a known motion, and the search must give back that very motion from
// each mix of points and lines.
TEST_F(geometry_moves_test, two_geometries_give_back_the_motion_that_they_received) {
    const solve_point point(vector2{1, 2}), other_point(vector2{-4, 3});
    const solve_line line({5, 0}, {1, 2}), other_line({0, -3}, {3, -1});
    const std::pair<const solve_geometry *, const solve_geometry *> frames[]{
        {&point, &other_point}, {&point, &line}, {&line, &point}, {&line, &other_line}};

    for (const double angle : {0.0, 0.7, -2.9}) {
        transform wanted = transform().set_rotation_angle(angle);
        wanted.translate({7, -2});
        for (const auto &[first, second] : frames) {
            const solve_geometry_copy first_target = moved_copy(*first, wanted);
            const solve_geometry_copy second_target = moved_copy(*second, wanted);
            transform found, shift_only;
            EXPECT_TRUE(move_set_to_identical(found, *first, first_target, second, &second_target, true));
            EXPECT_NEAR(found.angle(), angle, 1e-12);
            EXPECT_LT((found.translation - wanted.translation).length(), 1e-12);
            // Without leave to turn, a pure shift is enough only when the wanted angle is zero.
            if (first->kind == second->kind) {
                EXPECT_EQ(
                    move_set_to_identical(shift_only, *first, first_target, second, &second_target, false),
                    angle == 0.0);
            }
        }
    }
}

TEST_F(geometry_moves_test, applied_moves_come_after_earlier_ones) {
    const solve_line target({0, 5}, {1, 1}), axis({1, 0}, {1, 3});
    solve_line line({2, 0}, {0, 1});
    // An earlier turn, which the later moves have to build on and not replace.
    line.rotate_current_by_angle(1.0);
    make_identical(line, target, OPPOSED_LEFT);
    EXPECT_TRUE(are_identical(line, target));
    EXPECT_EQ(direction_relation(line, target), RELATION_OPPOSITE);
    reflect_in_line(line, axis);
    EXPECT_TRUE(are_symmetric(line, target, axis));

    solve_circle circle({1, 1}, 2);
    // The centre is 1 to the right of the fixed point (0, 1), so a factor of 3 takes it to x = 3
    // and the radius from 2 to 6.
    scale_geometry_about({3.0, {0, 1}}, circle, false);
    EXPECT_TRUE(are_identical(circle, solve_circle({3, 1}, 6)));
}

TEST_F(geometry_moves_test, a_line_shifts_to_its_left_and_turns_anticlockwise) {
    solve_line line({0, 0}, {1, 0});
    vector2 pivot{0, 2};
    // The first amount lifts the line by 2. The second is a path at a lever of 10, so it turns the
    // line by 1 / 10 = 0.1 radians.
    shift_freedom(line, pivot, 10.0, std::array{2.0, 1.0});
    EXPECT_TRUE(are_identical(line, solve_line({0, 2}, {std::cos(0.1), std::sin(0.1)})));
}

TEST_F(geometry_moves_test, a_nudge_shows_in_the_change_mask_but_a_slide_does_not) {
    solve_circle circle({1, 1}, 2);
    solve_line line({0, 0}, {1, 0}), slid({0, 0}, {1, 0});
    {
        // The braces end the trial before the masks are read, and the last check makes sure that
        // the former mode is back.
        const evaluation_mode_scope trial(MODE_TRIAL);
        nudge_geometry(circle, 0.3, 1.0);
        nudge_geometry(line, 0.3, 1.0);
        slid.translate_current({4, 0});
    }
    EXPECT_EQ(change_mask(circle, 1e-6, 1e-10),
              unsigned{GRX_POSITION_UNDERDEFINED | GRX_RADIUS_UNDERDEFINED});
    EXPECT_EQ(change_mask(line, 1e-6, 1e-10), unsigned{GRX_POSITION_UNDERDEFINED | GRX_ANGLE_UNDERDEFINED});
    // A line that slides 4 along itself is still the same line.
    EXPECT_EQ(change_mask(slid, 1e-6, 1e-10), 0u);
    EXPECT_EQ(current_evaluation_mode(), MODE_RESULT);
}

TEST_F(geometry_moves_test, only_what_changed_is_reported_however_little) {
    context.callbacks.transform = [](const double *, void *log) {
        *static_cast<std::string *>(log) += "moved ";
    };
    context.callbacks.set_major_radius = [](double, void *log) {
        *static_cast<std::string *>(log) += "major ";
    };
    context.callbacks.set_minor_radius = [](double, void *log) {
        *static_cast<std::string *>(log) += "minor ";
    };
    // Its address travels with the ellipse and comes back to each callback as `log`.
    std::string log;
    solve_ellipse ellipse = solve_ellipse::from_values(&log, {0, 0}, {1, 0}, 3, 2);
    report_solved_geometry(ellipse, false);
    EXPECT_EQ(log, "");

    ellipse.set_ellipse_minor_radius(1);
    // Even a shift of 1e-9 has to be reported, while the untouched major radius stays out. The
    // motion is reported first, although the radius was changed before it.
    ellipse.translate_current({1e-9, 0});
    report_solved_geometry(ellipse, false);
    EXPECT_EQ(log, "moved minor ");
}

} // namespace
} // namespace sketch_solver
