// Sketches that are built step by step from a known solution, and drawn a little off it.

#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

// Draws 120 sketches for each family from a random construction, slightly displaced, and checks
// what the solver makes of them. A drawn_construction owns the sketch and keeps the drawn objects
// in step with the plan, so that one index leads to both. fault_in_solving evaluates once, then
// twice varies the values and re-evaluates, and stops at the first fault. The text of the sketch
// is taken before each solve, so a failure prints what that solve started from.
constexpr unsigned seeds = 120;
constexpr double untidiness = 0.03;

/// What a family of sketches leaves open.
enum class slack { none, rigid_motion, some_dimensions };

struct family {
    const char *name;
    slack left_open;
    bool help_points = false;
    bool directed_distances = false;
};

// GoogleTest finds this overload by argument-dependent lookup, and PrintToStringParamName makes
// the test names from it. A family's name must therefore be unique and hold only letters, digits
// and underscores.
void PrintTo(const family &printed, std::ostream *out) { *out << printed.name; }

/// A construction as an application holds it.
class drawn_construction {
public:
    // The parts of the seed choose the variant. The number of steps changes every eight seeds, and
    // within eight seeds the four solve modes meet both cache settings. Seed 93 gives 1 + 11 % 10
    // = 2 steps, no fixed frame in a loose family (93 / 80 is 1), the cache off (93 / 4 is odd)
    // and mode 1.
    drawn_construction(const family &kind, unsigned seed)
        : random_(seed), left_open_(kind.left_open),
          plan_(random_, {.steps = 1 + static_cast<int>(seed / 8 % 10),
                          .fixed_frame = left_open_ == slack::none ||
                                         (left_open_ == slack::some_dimensions && seed / 80 % 2 == 0),
                          .help_points = kind.help_points,
                          .directed_distances = kind.directed_distances}) {
        drawing.engine().set_option(seed / 4 % 2 == 0 ? GRX_OP_CACHE_FRUSTUM_ON : GRX_OP_CACHE_FRUSTUM_OFF);
        for (const construction_step &step : plan_.steps) {
            geometry &added =
                drawing.add(step.is_fixed ? step.solution : disturbed(step.solution, untidiness, random_));
            geometries_.push_back(step.is_fixed ? &drawing.fix(added) : &added);
        }
        // A second pass, because describe takes the list of figures and a tie may name others
        // besides its own step. A loose family leaves out about one tie in four; the other
        // families stop at the first condition and draw no random number here.
        for (std::size_t step = 0; step < plan_.steps.size(); ++step)
            for (std::size_t tie = 0; tie < plan_.steps[step].ties.size(); ++tie)
                if (left_open_ != slack::some_dimensions || !random_.one_in(4))
                    dimensions_.push_back(
                        {step, tie,
                         &drawing.add(plan_.describe(step, plan_.steps[step].ties[tie], geometries_))});
    }

    void change_values() {
        plan_.vary(random_);
        for (const auto &[step, tie, drawn] : dimensions_)
            if (drawn->has_value())
                drawing.set_value(*drawn, plan_.steps[step].ties[tie].value);
    }

    /// What is wrong after a solve, in words; empty when nothing is.
    std::string fault() const {
        for (const drawn_tie &each : dimensions_)
            if (drawing.status(*each.drawn) != D_SOLVED)
                return each.drawn->name + " has the status " + std::to_string(drawing.status(*each.drawn));
        for (std::size_t step = 0; step < plan_.steps.size(); ++step)
            if (std::string found = fault_of(*geometries_[step], plan_.steps[step]); !found.empty())
                return geometries_[step]->name + found;
        return drawing.breach_after_solve();
    }

    sketch drawing;

private:
    struct drawn_tie {
        std::size_t step;
        std::size_t tie;
        dimension *drawn;
    };

    // Figures of a loose family may end in other places and with either status, so nothing is
    // asked of them here. Under rigid motion the status is checked but not the place, since the
    // whole may have drifted.
    std::string fault_of(const geometry &solved, const construction_step &step) const {
        if (step.is_fixed || left_open_ == slack::some_dimensions)
            return {};
        const g_status_code wanted = left_open_ == slack::none ? G_WELL_DEFINED : G_UNDER_DEFINED;
        if (drawing.status(solved) != wanted)
            return " has the status " + std::to_string(drawing.status(solved));
        // Negated, so that a difference that is not a number also counts as off.
        if (left_open_ == slack::none && !(difference(solved, step.solution) < drawing.tolerance()))
            return " is off by " + std::to_string(difference(solved, step.solution));
        return {};
    }

    // Declared before plan_, whose initialiser draws from random_ and reads left_open_.
    dice random_;
    slack left_open_;
    construction plan_;
    std::vector<geometry *> geometries_;
    std::vector<drawn_tie> dimensions_;
};

std::string fault_in_solving(drawn_construction &drawn, solve_mode mode, std::string &last_start) {
    last_start = sketch_text(drawn.drawing);
    drawn.drawing.engine().evaluate(0, nullptr, mode);
    if (const std::string fault = drawn.fault(); !fault.empty())
        return "evaluating: " + fault;

    for (int round = 0; round < 2; ++round) {
        drawn.change_values();
        last_start = sketch_text(drawn.drawing);
        drawn.drawing.engine().re_evaluate(0, nullptr, true, mode);
        if (const std::string fault = drawn.fault(); !fault.empty())
            return "re-evaluating: " + fault;
    }
    return {};
}

class RandomConstruction : public testing::TestWithParam<family> {};

TEST_P(RandomConstruction, SolvesInEveryModeAndFollowsItsValues) {
    for (unsigned seed = 0; seed < seeds; ++seed) {
        drawn_construction drawn(GetParam(), seed);
        std::string last_start;
        const std::string fault = fault_in_solving(drawn, static_cast<solve_mode>(seed % 4), last_start);
        EXPECT_TRUE(fault.empty()) << "seed " << seed << ", " << fault << '\n' << last_start;
    }
}

// The fields are filled by position, so the two directed families have help points as well as
// directed distances.
INSTANTIATE_TEST_SUITE_P(, RandomConstruction,
                         testing::Values(family{"framed", slack::none},
                                         family{"floating", slack::rigid_motion},
                                         family{"loose", slack::some_dimensions},
                                         family{"framed_with_help", slack::none, true},
                                         family{"loose_with_help", slack::some_dimensions, true},
                                         family{"framed_directed", slack::none, true, true},
                                         family{"loose_directed", slack::some_dimensions, true, true}),
                         testing::PrintToStringParamName());

} // namespace
} // namespace sketch_solver::test
