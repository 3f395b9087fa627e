/*
 * Moves handles at a free point and on an ellipse and checks which position is seen afterwards.
 * The evaluation mode is set outside the handle and selects the position that moves and reads
 * refer to, so the tests switch it before they touch the handle.
 */
#include "engine/curves/curve_handle.h"

#include "engine/base/angles.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "tests/support/engine_test.h"

namespace sketch_solver {
namespace {

using curve_handle_test = engine_test;

TEST_F(curve_handle_test, the_trial_solve_and_the_real_one_move_apart) {
    curve_handle handle;
    handle.set_point({1, 1});
    handle.move_to_point({3, 1});
    set_evaluation_mode(MODE_TRIAL);
    // The trial starts from the base point, not from the (3, 1) already reached by the real solve.
    EXPECT_EQ(handle.point(), (vector2{1, 1}));
    handle.move_to_point({1, 5});
    set_evaluation_mode(MODE_RESULT);
    EXPECT_EQ(handle.point(), (vector2{3, 1}));
    set_evaluation_mode(MODE_DRAWN);
    EXPECT_EQ(handle.point(), (vector2{1, 1}));
}

// After a solve the base is read anew from the application, which holds the solution by then.
TEST_F(curve_handle_test, the_next_stage_starts_from_the_drawing_or_from_the_last_solution) {
    set_evaluation_mode(MODE_RESULT_FROM_START);
    for (const bool fresh : {true, false}) {
        curve_handle handle;
        handle.starts_fresh = fresh;
        handle.set_point({1, 1});
        handle.move_to_point({3, 1});
        // Plays the part of the application handing back the solution.
        handle.set_point({3, 1});
        handle.commit_step(false);
        handle.commit_step(false); // Nothing is due a second time.
        EXPECT_EQ(handle.point(), (fresh ? vector2{1, 1} : vector2{3, 1}));
        // The reference stays at the first point whichever way the stage starts.
        EXPECT_EQ(handle.reference_point(), (vector2{1, 1}));
    }
}

TEST_F(curve_handle_test, a_point_on_an_ellipse_wraps_and_travels_with_it) {
    solve_ellipse ellipse({1, 0}, {1, 0}, 4, 2);
    curve_handle handle(ellipse);
    handle.set_parameter(-0.1);
    EXPECT_NEAR(handle.parameter(), full_turn - 0.1, 1e-12);

    // The parameter is not the polar angle: the half axes 4 and 2 scale cosine and sine
    // separately.
    handle.set_point({1 + 4 * std::cos(1.0), 2 * std::sin(1.0)});
    EXPECT_NEAR(handle.parameter(), 1.0, 1e-12);
    handle.move_to_parameter(quarter_turn);
    // A quarter turn gives (1, 2), and the ellipse then carries the handle up by 3.
    ellipse.translate_current({0, 3});
    EXPECT_LT((handle.point() - vector2{1, 5}).length(), 1e-12);
}

} // namespace
} // namespace sketch_solver
