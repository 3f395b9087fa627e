// Sketches that stand at a dead centre once one of their dimensions is left out. They are not sketch files,
// since those are also dragged like that.

#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <sstream>

namespace sketch_solver::test {
namespace {

void expect_to_pass(const char *statements) {
    std::istringstream text(statements);
    const std::optional<sketch_failure> failure = sketch_runner(text).run_and_close();
    EXPECT_FALSE(failure) << "line " << failure->line << ": " << failure->reason;
}

TEST(degenerate_figures, concentric_circles_that_touch) {
    expect_to_pass(R"(
        # They are one circle.
        point O 0 0 fixed
        circle c -0.04 0.02 2.96
        circle d -0.04 -0.04 3.04
        concentric O c
        concentric O d
        radius c 3
        tangent c d
        evaluate
        expect-solved
        expect-status c 10
        expect-status d 10
    )");
}

TEST(degenerate_figures, radius_as_the_distance_of_rim_and_centre) {
    expect_to_pass(R"(
        # A tangent is as far from the centre.
        point O 0 0 fixed
        circle k 0.04 -0.04 2.02
        line h 0 0 1 0 fixed
        line t 0 2.1 1 0.01
        concentric O k
        parallel h t
        tangent k t
        radius k 2
        equal_distance O k O t
        evaluate
        expect-solved
        expect-status k 10
        expect-status t 10
    )");
}

TEST(degenerate_figures, rectangle_in_a_circle_by_its_lengths) {
    expect_to_pass(R"(
        # Equal opposite sides and equal diagonals put the fourth corner on the circle.
        point O 0 0 fixed
        point A -4 -3 fixed
        point B 4.02 -3.02
        point C 3.96 3.02
        point D -4.04 2.98
        circle k 0 0 5 fixed
        coincident B k
        coincident C k
        coincident D k
        distance A B 8
        equal_distance A B C D
        equal_distance B C A D
        equal_distance A C B D
        evaluate
        expect B 4 -3
        expect C 4 3
        expect D -4 3
        expect-solved
        expect-status B 10
        expect-status C 10
        expect-status D 10
    )");
}

} // namespace
} // namespace sketch_solver::test
