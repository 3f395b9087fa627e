// Everyday sketches that an evaluation or a drag has to solve as one large system of equations.

#include "tests/support/large_clusters.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <string>

namespace sketch_solver::test {
namespace {

// Times evaluations and drags of the sketches in a table, at sizes 100, 1000 and 5000. At program
// start a lambda walks the table and registers a first and a further drag step for each case, and
// for the rigid ones also an evaluation with one distance too many. Each run draws its own sketch
// through `draw_case`, and checks after the timed loop report an error if the engine did not
// answer as expected.
struct large_case {
    const char *name;
    large_drawer draw;
    bool is_rigid;
};

constexpr large_case cases[] = {{"pinned_truss", draw_pinned_truss, true},
                                {"rigid_outline", draw_rigid_outline, true},
                                {"dimensioned_grid", draw_dimensioned_grid, true},
                                {"tiled_rectangles", draw_tiled_rectangles, true},
                                {"parallelogram_grid", draw_parallelogram_grid, false},
                                {"loose_chain", draw_loose_chain, false},
                                {"hinged_outline", draw_hinged_outline, false},
                                {"stepped_outline", draw_stepped_outline, false}};

geometry &draw_case(const benchmark::State &state, const large_case &drawn, sketch &drawing) {
    drawing.engine().set_option(GRX_OP_CACHE_FRUSTUM_ON);
    return drawn.draw(drawing, static_cast<int>(state.range(0)));
}

/// In the mode that leaves the most to clusters.
void pull(sketch &drawing, geometry &pulled, int step) {
    // Step 1 moves by about (0.0998, 0.0050). The motions lie on a circle of radius 1, which takes
    // about 63 steps to go round.
    const double phase = 0.1 * step;
    drawing.drag(pulled, motion({std::sin(phase), 1.0 - std::cos(phase)}), GRX_DT_TRANSLATION,
                 GRX_RELAXATION_SOLVE);
}

void expect_followed(benchmark::State &state, const sketch &drawing) {
    if (drawing.last_drag_result() != GRX_DRAG_SUCCEEDED || !drawing.breach_after_solve().empty())
        state.SkipWithError("the drag has failed");
}

void first_step(benchmark::State &state, large_case drawn) {
    sketch drawing;
    geometry &pulled = draw_case(state, drawn, drawing);
    int step = 1;
    for (auto _ : state) {
        state.PauseTiming();
        drawing.engine().evaluate();
        state.ResumeTiming();
        // Takes the phases -0.1 and 0.1 in turn, so that no pull repeats the motion of the one
        // before.
        pull(drawing, pulled, step = -step);
    }
    expect_followed(state, drawing);
}

void further_step(benchmark::State &state, large_case drawn) {
    sketch drawing;
    geometry &pulled = draw_case(state, drawn, drawing);
    drawing.engine().evaluate();
    int step = 0;
    // Keeps the first step after the evaluation out of the time; the timed ones go on from step 2.
    pull(drawing, pulled, ++step);
    for (auto _ : state)
        pull(drawing, pulled, ++step);
    expect_followed(state, drawing);
}

void surplus_dimension(benchmark::State &state, large_case drawn) {
    sketch drawing;
    geometry &far = draw_case(state, drawn, drawing), &near = drawing.geometries()[1];
    // Asks for 0.1 percent more than the drawn distance, such as 50.05 for 50. A rigid sketch
    // cannot give way to it, while a flexible one might simply meet it.
    const dimension &surplus = drawing.distance(near, far, 1.001 * (far.position - near.position).length());
    for (auto _ : state)
        drawing.engine().evaluate();
    if (drawing.status(surplus) != D_OVER_DEFINED)
        state.SkipWithError("the surplus has not been found");
}

void add(const std::string &name, void (*run)(benchmark::State &, large_case), const large_case &drawn) {
    benchmark::RegisterBenchmark((name + "/" + drawn.name).c_str(), run, drawn)
        ->Arg(100)
        ->Arg(1000)
        ->Arg(5000)
        ->Unit(benchmark::kMillisecond);
}

// Registers as a side effect of its initialisation, before `main` runs. `cases` is a constant, so
// it is filled by then.
[[maybe_unused]] const bool is_registered = [] {
    for (const large_case &each : cases) {
        add("large_first_drag_step", first_step, each);
        add("large_drag_step", further_step, each);
        if (each.is_rigid)
            add("large_surplus_dimension", surplus_dimension, each);
    }
    return true;
}();

} // namespace
} // namespace sketch_solver::test
