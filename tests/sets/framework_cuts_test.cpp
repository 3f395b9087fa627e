// Frameworks that one cluster solves are solved to the same places by levels, groups and cuts.

#include "engine/base/current.h"
#include "engine/base/evaluation_switches.h"
#include "tests/support/frameworks.h"
#include "tests/support/measures.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace sketch_solver::test {
namespace {

TEST(random_frameworks, take_the_same_places_with_and_without_cuts) {
    const char *asked = std::getenv("LINKAGE_SEEDS");
    // A value that is not a number becomes 0. The loop then runs no seed, and the last expectation
    // fails as 0 is not greater than 0.
    const unsigned seeds = asked ? static_cast<unsigned>(std::atoi(asked)) : 300;
    unsigned solved = 0;
    for (unsigned seed = 1; seed <= seeds; ++seed) {
        SCOPED_TRACE(seed);
        // The size goes from 6 to 20 points. Seeds divisible by three get curves, those with
        // remainder 1 get three rails, and the rest get neither.
        framework made({.seed = seed,
                        .points = 6 + static_cast<int>(seed % 15),
                        .with_curves = seed % 3 == 0,
                        .anchored = true,
                        .rails = seed % 3 == 1 ? 3 : 0});
        sketch cut, whole;
        made.draw(cut, 0.003);
        made.draw(whole, 0.003);
        {
            // The switch is set for this block alone. The other sketch must be evaluated after the
            // block, or both would be solved the same way and the comparison would show nothing.
            const scoped_value bypass(switches.level_bypass, true);
            whole.engine().evaluate();
        }
        if (!whole.is_solved())
            continue;
        ++solved;
        cut.engine().evaluate();
        EXPECT_TRUE(cut.is_solved());
        for (std::size_t i = 0; i < whole.geometries().size(); ++i)
            EXPECT_LT(difference(cut.geometries()[i], whole.geometries()[i]), 1e-5) << i;
    }
    // Seeds that the bypass cannot solve are skipped, so this keeps the test from passing on
    // hardly any: of 300, at least 271 must count.
    EXPECT_GT(solved, seeds * 9 / 10);
}

} // namespace
} // namespace sketch_solver::test
