/*
 * Runs the whole engine on generated sketches and judges the result by the reported statuses and
 * by the distance from a known solution or from the drawing. For frameworks, `recipe_for` derives
 * a recipe from a seed, and `solves` draws it off its solution by an offset, evaluates it and
 * checks that the engine kept its own rules. The tests vary the offset, the number of ties and the
 * scale. The last two tests cover many clusters tied together and a figure whose constraints leave
 * its size open.
 */
#include "tests/support/frameworks.h"
#include "tests/support/many_clusters.h"
#include "tests/support/measures.h"

#include <gtest/gtest.h>

#include <array>

namespace sketch_solver::test {
namespace {

/// Successive seeds go through all sizes, scales, contents and anchorings.
framework_recipe recipe_for(unsigned seed) {
    // The 11 counts and 5 sizes have no common factor, so the pairs repeat only after 55 seeds.
    // Seed 13, for example, gives 8 points of size 3000 with curves, not anchored, with its corner
    // at the origin.
    constexpr std::array point_counts{6, 7, 8, 10, 13, 17, 22, 30, 40, 50, 60};
    constexpr std::array sizes{100.0, 1.0, 0.01, 3000.0, 30.0};
    return {.seed = seed,
            .points = point_counts[seed % point_counts.size()],
            .with_curves = (seed & 1) != 0,
            .anchored = (seed & 2) != 0,
            .size = sizes[seed % sizes.size()],
            .corner = seed % 3 == 0 ? vector2{-2000.0, 700.0} : vector2{}};
}

/// And through all solve modes, with the cache and without.
bool solves(framework &made, double offset, sketch &drawing) {
    // Bits 0 and 1 of the seed choose curves and anchoring, bits 2 and 3 the mode and bit 4 the
    // cache, so 32 successive seeds meet every combination. Seed 22 gives 22 / 4 % 4 = 1 and turns
    // the cache on.
    const unsigned seed = made.recipe.seed;
    drawing.engine().set_option((seed & 16) != 0 ? GRX_OP_CACHE_FRUSTUM_ON : GRX_OP_CACHE_FRUSTUM_OFF);
    made.draw(drawing, offset);
    drawing.engine().evaluate(0, nullptr, static_cast<solve_mode>(seed / 4 % 4));
    // Checked even when the sketch is not solved; whether it should be solved is left to the
    // caller.
    EXPECT_EQ(drawing.breach_after_solve(), "");
    return drawing.is_solved();
}

TEST(generated_frameworks, solve_from_starts_one_and_ten_percent_off) {
    for (unsigned seed = 0; seed < 44; ++seed) {
        SCOPED_TRACE(seed);
        framework made(recipe_for(seed));
        sketch near, far;
        EXPECT_TRUE(solves(made, 0.01, near));
        EXPECT_TRUE(solves(made, 0.1, far));

        for (std::size_t i = 0; i < made.solution.size(); ++i) {
            const geometry &solved = near.geometries()[i];
            // Without an anchor the framework may move as a whole, so its places cannot be
            // compared with the solution.
            if (!made.recipe.anchored) {
                EXPECT_EQ(near.status(solved), G_UNDER_DEFINED);
                continue;
            }
            EXPECT_EQ(near.status(solved), solved.fixed_at ? G_FIXED : G_WELL_DEFINED);
            EXPECT_LT(difference(solved, made.solution[i]), 1e-6);
        }
    }
}

// The same recipes must fail once the option is off, which shows that the other tests really reach
// the numeric solver.
TEST(generated_frameworks, need_the_numeric_solver) {
    for (unsigned seed = 0; seed < 8; ++seed) {
        sketch drawing;
        drawing.engine().set_option(GRX_OP_SOLVE_NON_ALGEBRAIC_OFF);
        framework made(recipe_for(seed));
        EXPECT_FALSE(solves(made, 0.01, drawing)) << seed;
    }
}

TEST(generated_frameworks, mostly_solve_from_starts_thirty_percent_off) {
    constexpr int count = 40;
    int failures = 0;
    for (unsigned seed = 0; seed < count; ++seed) {
        framework_recipe recipe = recipe_for(seed);
        recipe.points = 6 + static_cast<int>(seed) % 15;
        framework made(recipe);
        sketch drawing;
        // Counts the unsolved sketches; up to 10 of the 40 may fail.
        failures += !solves(made, 0.3, drawing);
    }
    EXPECT_LE(failures, count / 4);
}

TEST(generated_frameworks, that_lack_dimensions_stay_near_the_drawing) {
    constexpr double offset = 0.002;
    for (unsigned seed = 0; seed < 32; ++seed) {
        SCOPED_TRACE(seed);
        framework_recipe recipe = recipe_for(seed);
        recipe.points = 12 + static_cast<int>(seed) % 9;
        framework made(recipe);
        // Drops one to five of the last ties: seed 7 loses 1 + 7 % 5 = 3.
        made.ties.resize(made.ties.size() - 1 - seed % 5);
        sketch drawing;
        EXPECT_TRUE(solves(made, offset, drawing));

        bool has_freedom = false;
        for (int i = 0; i < recipe.points; ++i) {
            const geometry &point = drawing.geometries()[i];
            // Allows 15 times the offset, 3 percent of the size, so a framework of size 100 may
            // move its points by less than 3.
            EXPECT_LT(difference(point, made.solution[i]), 15.0 * offset * recipe.size);
            has_freedom |= drawing.status(point) == G_UNDER_DEFINED;
        }
        EXPECT_TRUE(has_freedom);
    }
}

// The gaps between the singular values are judged against the largest derivative, which has no unit.
TEST(generated_frameworks, are_diagnosed_alike_at_every_scale) {
    for (unsigned seed = 0; seed < 4; ++seed) {
        std::vector<std::vector<d_status_code>> diagnoses;
        for (const double size : {0.01, 1.0, 5000.0}) {
            framework made(
                {.seed = seed, .points = 9, .with_curves = true, .anchored = seed % 2 == 0, .size = size});
            // Repeating the last tie makes one dimension surplus, and the repeated one, drawn
            // last, must be reported as over-defined.
            made.ties.push_back(made.ties.back());
            sketch drawing;
            EXPECT_FALSE(solves(made, 0.01, drawing));
            EXPECT_EQ(drawing.status(drawing.dimensions().back()), D_OVER_DEFINED);
            diagnoses.emplace_back();
            for (const dimension &each : drawing.dimensions())
                diagnoses.back().push_back(drawing.status(each));
            // The first size is compared with itself; the later ones must give each dimension the
            // same status.
            EXPECT_EQ(diagnoses.back(), diagnoses.front()) << "seed " << seed << ", size " << size;
        }
    }
}

TEST(many_clusters, solve_however_they_are_tied) {
    using enum cluster_ties;
    for (const cluster_ties ties : {none, common_ground, free_hub, chain, fixed_chain}) {
        SCOPED_TRACE(static_cast<int>(ties));
        sketch drawing;
        const std::vector<vector2> solution = draw_many_clusters(drawing, 100, ties);
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");

        // Only these two ties hold the last geometry in place. Otherwise it may drift, and being
        // within 1 of the solution is enough.
        const bool is_held = ties == common_ground || ties == fixed_chain;
        const geometry &last = drawing.geometries().back();
        EXPECT_EQ(drawing.status(last), is_held ? G_WELL_DEFINED : G_UNDER_DEFINED);
        EXPECT_LT((last.position - solution.back()).length(), is_held ? 1e-6 : 1.0);
    }
}

// A quadrilateral with its diagonals, of which only incidences and angles are asked. Shrinking the figure
// would bring every residual down.
TEST(a_cluster_without_a_size, keeps_about_the_size_that_it_was_drawn_with) {
    for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_RELAXATION_SOLVE}) {
        sketch drawing;
        const std::array<vector2, 4> drawn{{{0, 0}, {10, 1}, {9, 7}, {1, 9}}};
        std::vector<geometry *> corners, lines;
        for (const vector2 place : drawn)
            corners.push_back(&drawing.point(place));
        for (const auto &[from, to] : {std::pair(0, 1), {1, 2}, {2, 3}, {3, 0}, {0, 2}, {1, 3}}) {
            lines.push_back(&drawing.line(drawn[from], unit_vector(drawn[to] - drawn[from])));
            drawing.add(GRX_COINCIDENT, {corners[from], lines.back()});
            drawing.add(GRX_COINCIDENT, {corners[to], lines.back()});
        }
        // Four points have eight freedoms, of which place, turn and size take four. These four
        // angles are asked for the rest, so nothing determines the size.
        for (const auto &[first, second] : {std::pair(0, 2), {1, 3}, {4, 5}, {0, 1}}) {
            dimension described;
            described.type = GRX_ANGLE;
            described.ends = {lines[first], lines[second]};
            // Asks for slightly more than is drawn, so that the solver has to move the figure.
            described.value = measure(described) + 0.05;
            drawing.add(described);
        }
        drawing.engine().evaluate(0, nullptr, mode);
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
        // The first corner is drawn at the origin, so the length of `drawn[2]`, about 11.4, is
        // that of the drawn diagonal.
        EXPECT_NEAR((corners[2]->position - corners[0]->position).length(), drawn[2].length(), 2.0);
    }
}

} // namespace
} // namespace sketch_solver::test
