/*
 * Runs a sketch script that evaluates three linked sets, drags a line of one of them and compares
 * where it ends. Coincident points and concentric circles join the sets, and a fixed point holds
 * one spot, but no dimension fixes the angle of the whole. The drag is therefore free to turn it:
 * the direction of g21 goes from about 164.8 to 162.8 degrees, which is the -2 asked for.
 */
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <sstream>

namespace sketch_solver::test {
namespace {

/// Two of the bodies grow until they fit each other, so a cluster solves them, and the line tells it the
/// turn.
TEST(dragged_member, turns_linked_bodies_though_nothing_else_holds_it) {
    std::istringstream text(R"(point g1 -0.77530692797154188 -5.9178036986850202
point g2 -0.77530692797154188 -5.9178036986850202
point g3 1.6861394055745631 -4.1717650162926692
point g4 4.5767909265123308 0.91548245865851641
point g5 4.5767909265123308 0.91548245865851641
circle g6 0.4401734471321106 -0.19688030704855919 1.5313405650667846
circle g7 0.4401734471321106 -0.19688030704855919 1.8934694207273424
point g8 -0.77530692797154188 -5.9178036986850202 fixed
line g9 -3.6290602711960673 -3.5915910289622843 -0.80870682965766505 0.58821192070974593
line g10 -6.4380336136402541 -1.5484877134122033 -0.80870682965766505 0.58821192070974593
line g21 0.72022795677185059 -4.5808604708872736 -0.96512472776074554 0.26179048849174558
scalable_set g23 g1 g3 g6 g9
scalable_set g24 g2 g5 g7
set g25 g4 g10 g21
d1: coincident g1 g2
d2: distance g1 g3 3.0178418005816643
d3: coincident g4 g5
d4: concentric g6 g7
d5: coincident g1 g8
d6: parallel g9 g10
evaluate
drag g21 0 0 -2
expect-drag 0
expect g21 0.501326752869 -4.5520656166 -0.955400443564 0.295313380053
expect-solved
)");
    const std::optional<sketch_failure> failure = sketch_runner(text).run();
    // The reason is read just when the expectation fails, which is when there is a failure to read
    // it from.
    EXPECT_FALSE(failure) << failure->reason;
}

} // namespace
} // namespace sketch_solver::test
