// Random rigid frameworks with symmetries, midpoints, equal radii and equal distances among their dimensions.

#include "tests/support/frameworks.h"
#include "tests/support/measures.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

/// A drawing that is `offset` off may be nearer to another solution, unless it is very little.
void expect_solves(const framework_recipe &recipe, double offset, bool must_find_its_own) {
    framework made(recipe);
    sketch drawing;
    const std::vector<geometry *> drawn = made.draw(drawing, offset);
    // The text is taken before the solve, so a failing case shows the disturbed drawing that was
    // given to the engine and not what became of it.
    SCOPED_TRACE(sketch_text(drawing));
    drawing.engine().evaluate();
    ASSERT_TRUE(drawing.is_solved());
    ASSERT_EQ(drawing.breach_after_solve(), "");
    // Without must_find_its_own this loop does not run at all. The sketch then has to be solved
    // without a breach, but may have settled in another solution than the recipe's.
    for (std::size_t i = 0; i < drawn.size() && must_find_its_own; ++i) {
        ASSERT_LT(difference(*drawn[i], made.solution[i]), 1e-4);
        ASSERT_EQ(drawing.status(*drawn[i]), drawn[i]->fixed_at ? G_FIXED : G_WELL_DEFINED);
    }
}

TEST(related_frameworks, solve_from_one_and_ten_percent_off) {
    for (const int points : {6, 12, 24})
        for (unsigned seed = 0; seed < 8; ++seed)
            for (const double offset : {0.01, 0.1}) {
                // The relations grow with the points, so 6, 12 and 24 points get 3, 6 and 12 of
                // them. Even seeds are anchored and odd ones are not.
                const framework_recipe recipe{.seed = seed,
                                              .points = points,
                                              .with_curves = true,
                                              .anchored = seed % 2 == 0,
                                              .relations = points / 2};
                // Places are compared just for even seeds at an offset of 0.01. An unanchored
                // framework may end up elsewhere as a whole, and at 0.1 another solution may be
                // the nearer one.
                expect_solves(recipe, offset, recipe.anchored && offset < 0.1);
            }
}

TEST(related_frameworks, with_much_fixed_geometry_mix_constructions_and_small_clusters) {
    for (unsigned seed = 0; seed < 300; ++seed)
        expect_solves(
            {.seed = seed, .with_curves = true, .anchored = true, .relations = 6, .fixed_share = 0.5}, 0.002,
            true);
}

} // namespace
} // namespace sketch_solver::test
