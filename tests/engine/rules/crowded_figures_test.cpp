// A rule must see its figure also where one geometry of it has many other connections.

#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <sstream>

namespace sketch_solver::test {
namespace {

// L and X fix the contact at (4, 0), so a radius of 2 puts the centre at (4, 2), above L as drawn.
TEST(crowded_figures, the_normal_at_a_contact_passes_through_the_centre) {
    std::stringstream text;
    text << R"(
        line L 0 0 1 0 fixed
        point X 4 0 fixed
        line N 4 1 0.1 1
        circle C 3.8 2.2 2
        point O 3.8 2.2
        radius C 2
        tangent C L
        coincident X C
        coincident X N
        concentric O C
        coincident O N
        perpendicular N L
    )";
    // Each P already stands at its distance from X, so the hundred dimensions ask for no movement
    // and merely add to the connections of X.
    constexpr int dimensions_at_contact = 100;
    for (int i = 0; i < dimensions_at_contact; ++i)
        text << "point P" << i << " 4 " << 10 + i << "\ndistance X P" << i << ' ' << 10 + i << '\n';
    text << "evaluate\nexpect-solved\nexpect C 4 2 2\n";
    const std::optional<sketch_failure> failure = sketch_runner(text).run_and_close();
    EXPECT_FALSE(failure) << "line " << failure->line << ": " << failure->reason;
}

} // namespace
} // namespace sketch_solver::test
