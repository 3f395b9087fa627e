// Cutting a sketch apart must change nothing but the time that it takes.

#include "engine/base/current.h"
#include "engine/base/evaluation_switches.h"
#include "tests/support/hinged_bodies.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace sketch_solver::test {
namespace {

// Unset, the variable leaves 60 seeds. Text that does not begin with a number reads as 0, and the
// loops over the seeds then run nothing.
unsigned seed_count() {
    const char *wanted = std::getenv("LINKAGE_SEEDS");
    return wanted ? static_cast<unsigned>(std::atoi(wanted)) : 60;
}

/// Small sketches are cut only where that makes something constructible, large ones at every hinge.
void draw(sketch &drawing, unsigned seed, bool anchored) {
    constexpr int pairs_of_a_large_one = 6;
    // Seeds 0, 8, 16 and so on draw six pairs, the others one to three: seed 5 gives 1 + 5 % 3 =
    // 3.
    const int pairs = seed % 8 == 0 ? pairs_of_a_large_one : 1 + static_cast<int>(seed % 3);
    draw_hinged_bodies(drawing, seed, pairs, anchored, seed % 2 == 0, 1e-4);
}

// The caller evaluates split first; whole is solved here with the bypass on. Where whole finds no
// solution there is nothing to compare with, so split may then end either way.
void expect_as_one_system(sketch &split, sketch &whole, bool compares_places) {
    {
        const scoped_value bypass(switches.level_bypass, true);
        whole.engine().evaluate();
    }
    if (!whole.is_solved())
        return;
    ASSERT_TRUE(split.is_solved());
    ASSERT_EQ(split.breach_after_solve(), "");
    for (std::size_t i = 0; i < whole.geometries().size(); ++i) {
        // Pairing by index holds only because both sketches were drawn from the same seed and
        // edited alike.
        const geometry &found = split.geometries()[i], &expected = whole.geometries()[i];
        ASSERT_EQ(split.status(found), whole.status(expected)) << i;
        // Without an anchor the two solutions may differ by a movement of the whole sketch, so
        // only the states are compared then.
        if (compares_places && found.kind == GRX_POINT) {
            ASSERT_LT((found.position - expected.position).length(), 1e-2) << i;
        }
    }
}

TEST(splitting, finds_what_one_cluster_finds_and_follows_a_value) {
    for (unsigned seed = 0; seed < seed_count(); ++seed) {
        SCOPED_TRACE(seed);
        const bool anchored = seed % 5 != 0;
        sketch split, whole;
        draw(split, seed, anchored);
        draw(whole, seed, anchored);
        split.engine().evaluate();
        expect_as_one_system(split, whole, anchored);

        // Both sketches get the same new values, or the comparison below would mean nothing.
        for (sketch *drawing : {&split, &whole})
            for (dimension &changed : drawing->dimensions())
                if (&changed == &drawing->dimensions().back() || changed.type == GRX_RADIUS)
                    drawing->set_value(changed, changed.value + 0.01);
        // Only split is re-evaluated; whole goes through a plain evaluate again, so a
        // re-evaluation is measured against that.
        split.engine().re_evaluate();
        expect_as_one_system(split, whole, anchored);
    }
}

TEST(splitting, leaves_all_in_place_when_a_value_cannot_be_met) {
    for (unsigned seed = 0; seed < seed_count(); ++seed) {
        SCOPED_TRACE(seed);
        sketch drawing;
        draw(drawing, seed, true);
        drawing.engine().evaluate();
        if (!drawing.is_solved())
            continue;
        // The last ones hold the hinges.
        std::size_t index = drawing.dimensions().size() - 1 - seed % 12;
        // A radius gives way to the dimension before it. With 30 dimensions, seed 14 starts from
        // index 29 - 2 = 27.
        index -= drawing.dimensions()[index].type == GRX_RADIUS ? 1 : 0;
        dimension &changed = drawing.dimensions()[index];
        const double value = changed.value;
        drawing.set_value(changed, 5000.0);
        drawing.engine().re_evaluate();
        EXPECT_FALSE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
        // The old value must be enough to solve the sketch again, which shows that the failed
        // attempt left nothing behind that hinders it.
        drawing.set_value(changed, value);
        drawing.engine().re_evaluate();
        EXPECT_TRUE(drawing.is_solved());
    }
}

TEST(splitting, takes_a_long_chain_of_sets_apart) {
    sketch drawing;
    draw_chain_of_sets(drawing, 500);
    drawing.engine().evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_EQ(drawing.breach_after_solve(), "");
    EXPECT_EQ(drawing.status(drawing.geometries().back()), G_WELL_DEFINED);
}

} // namespace
} // namespace sketch_solver::test
