// Sketches that ruler and compass solve: the time per geometry must not grow with their size.

#include "tests/support/large_sketches.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <utility>

namespace sketch_solver::test {
namespace {

using drawer = dimension &(*)(sketch &, int);

int size_of(const benchmark::State &state) { return static_cast<int>(state.range(0)); }

void report_time_per_item(benchmark::State &state) {
    state.counters["per_item"] = benchmark::Counter(
        size_of(state), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void expect_solved(benchmark::State &state, const sketch &drawing) {
    if (!drawing.is_solved() || !drawing.breach_after_solve().empty())
        state.SkipWithError("the sketch is not solved");
}

void build(benchmark::State &state, drawer draw) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        draw(drawing.emplace(), size_of(state));
        state.PauseTiming();
        drawing.reset();
        state.ResumeTiming();
    }
    report_time_per_item(state);
}

void first_solve(benchmark::State &state, drawer draw) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        state.PauseTiming();
        draw(drawing.emplace(), size_of(state));
        state.ResumeTiming();
        drawing->engine().evaluate();
    }
    expect_solved(state, *drawing);
    report_time_per_item(state);
}

void changed_value(benchmark::State &state, drawer draw) {
    sketch drawing;
    dimension &driving = draw(drawing, size_of(state));
    drawing.engine().evaluate();
    double other_value = 1.01 * driving.value;
    for (auto _ : state) {
        drawing.set_value(driving, std::exchange(other_value, driving.value));
        drawing.engine().re_evaluate();
    }
    expect_solved(state, drawing);
    report_time_per_item(state);
}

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
    const int count = size_of(state);
    for (auto _ : state) {
        const double chain = bytes_held(count, false);
        const double per_dimension = (bytes_held(count, true) - chain) / count;
        state.counters["bytes_per_dimension"] = per_dimension;
        state.counters["bytes_per_geometry"] = chain / count - 2.0 * per_dimension;
    }
}

void sizes(benchmark::internal::Benchmark *runs) {
    runs->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(build, point_chain, draw_point_chain)->Apply(sizes);
BENCHMARK_CAPTURE(first_solve, point_chain, draw_point_chain)->Apply(sizes);
BENCHMARK_CAPTURE(changed_value, point_chain, draw_point_chain)->Apply(sizes);
BENCHMARK_CAPTURE(build, circle_strip, draw_circle_strip)->Apply(sizes);
BENCHMARK_CAPTURE(first_solve, circle_strip, draw_circle_strip)->Apply(sizes);
BENCHMARK_CAPTURE(changed_value, circle_strip, draw_circle_strip)->Apply(sizes);
BENCHMARK_CAPTURE(build, staircase, draw_staircase)->Apply(sizes);
BENCHMARK_CAPTURE(first_solve, staircase, draw_staircase)->Apply(sizes);
BENCHMARK_CAPTURE(changed_value, staircase, draw_staircase)->Apply(sizes);
BENCHMARK(memory)->Arg(10000)->Iterations(1);

} // namespace
} // namespace sketch_solver::test
