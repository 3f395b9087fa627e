// Sketches that ruler and compass solve: the time per geometry must not grow with their size.

#include "bench/solve_times.h"
#include "tests/support/large_sketches.h"

#include <malloc.h>

namespace sketch_solver::test {
namespace {

void build(benchmark::State &state, row_drawer draw) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        draw(drawing.emplace(), item_count(state));
        state.PauseTiming();
        drawing.reset();
        state.ResumeTiming();
    }
    report_time_per_item(state);
}

void first_solve(benchmark::State &state, row_drawer draw) { time_first_solve(state, draw); }
void changed_value(benchmark::State &state, row_drawer draw) { time_changed_value(state, draw); }

/// What the engine holds of a solved chain, with a further distance on each point if `braced`: all that it
/// gives back when it is destroyed. No other instance may be alive, or the pools of the nodes would stay.
double bytes_held(int count, bool braced) {
    sketch drawing;
    draw_point_chain(drawing, count);
    drawing.engine().evaluate();
    for (int i = 3; braced && i < count; ++i)
        drawing.distance(drawing.geometries()[i - 3], drawing.geometries()[i], 1.7);

    const auto allocated = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd); };
    const double before = allocated();
    drawing.close();
    return before - allocated();
}

void memory(benchmark::State &state) {
    const int count = item_count(state);
    for (auto _ : state) {
        const double chain = bytes_held(count, false);
        const double per_dimension = (bytes_held(count, true) - chain) / count;
        state.counters["bytes_per_dimension"] = per_dimension;
        state.counters["bytes_per_geometry"] = chain / count - 2.0 * per_dimension;
    }
}

BENCHMARK_CAPTURE(build, point_chain, draw_point_chain)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(first_solve, point_chain, draw_point_chain)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(changed_value, point_chain, draw_point_chain)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(build, circle_strip, draw_circle_strip)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(first_solve, circle_strip, draw_circle_strip)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(changed_value, circle_strip, draw_circle_strip)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(build, bends, draw_bends)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(first_solve, bends, draw_bends)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(changed_value, bends, draw_bends)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(build, staircase, draw_staircase)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(first_solve, staircase, draw_staircase)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(changed_value, staircase, draw_staircase)->Apply(from_100_to_10000);
BENCHMARK(memory)->Arg(10000)->Iterations(1);

} // namespace
} // namespace sketch_solver::test
