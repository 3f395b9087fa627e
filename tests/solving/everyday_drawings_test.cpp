// The drawings of tests/sketches/everyday, spoilt in the ways in which they come up while someone works.

#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <fstream>

namespace sketch_solver::test {
namespace {

// Four modes, two choices for the frame and two for the dimensions make 16 variants, so each comes
// up twice with different disturbances.
constexpr unsigned seeds = 32;
constexpr double untidiness = 0.1;

/// Seeds count through the modes, then frame or none, then all dimensions or some.
std::string fault_in_variant(sketch &drawing, unsigned seed, std::string &start) {
    // Seed 13, for example, gives mode 1, no frame and only some of the dimensions.
    const auto mode = static_cast<solve_mode>(seed % 4);
    const bool keeps_frame = seed / 4 % 2 == 0;
    const bool keeps_dimensions = seed / 8 % 2 == 0;

    dice random(seed);
    std::vector<figure> solution;
    for (geometry &g : drawing.geometries()) {
        // Taken before the figure is disturbed, and for every geometry, so that the indices match
        // those of the drawing below.
        solution.push_back(g);
        if (!g.fixed_at)
            drawing.redraw(g, disturbed(g, untidiness, random));
        else if (!keeps_frame)
            drawing.fix(g);
    }
    for (dimension &d : drawing.dimensions())
        if (!keeps_dimensions && d.has_value() && random.one_in(2))
            drawing.erase(d);

    // Written before the solve, so that a failure shows the drawing as the solver received it.
    start = sketch_text(drawing);
    drawing.engine().evaluate(0, nullptr, mode);
    if (!drawing.is_solved())
        return "not solved";
    // Only with the frame and all dimensions is the old solution the one to expect; otherwise the
    // drawing may rightly settle elsewhere. The negated comparison also catches a difference that
    // is not a number.
    for (std::size_t index = 0; keeps_frame && keeps_dimensions && index < solution.size(); ++index)
        if (const geometry &g = drawing.geometries()[index];
            !(difference(g, solution[index]) < drawing.tolerance()))
            return g.name + " is elsewhere";
    return drawing.breach_after_solve();
}

class EverydayDrawing : public testing::TestWithParam<const char *> {};

TEST_P(EverydayDrawing, SolvesUntidyUnfinishedAndWithoutItsFrame) {
    for (unsigned seed = 0; seed < seeds; ++seed) {
        // Read afresh for each seed, because every variant spoils the drawing. The path is
        // relative, so the tests must run from the directory that holds tests.
        std::ifstream text(std::string("tests/sketches/everyday/") + GetParam() + ".sketch");
        ASSERT_TRUE(text);
        sketch_runner runner(text);
        ASSERT_FALSE(runner.run());

        std::string start;
        const std::string fault = fault_in_variant(runner.drawing(), seed, start);
        EXPECT_TRUE(fault.empty()) << "seed " << seed << ", " << fault << '\n' << start;
    }
}

INSTANTIATE_TEST_SUITE_P(, EverydayDrawing,
                         testing::Values("angle_bracket", "rectangle", "rectangle_with_four_right_angles",
                                         "rounded_plate", "rounded_wedge", "s_bend", "slot",
                                         "slot_between_parallels", "triangle"),
                         [](const auto &drawing) { return std::string(drawing.param); });

} // namespace
} // namespace sketch_solver::test
