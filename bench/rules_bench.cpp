// What the reduction rules cost: the time for each repeat of a figure must hardly grow with their number.

#include "tests/support/repeated_figures.h"

#include <benchmark/benchmark.h>

#include <optional>
#include <utility>

namespace sketch_solver::test {
namespace {

using row_drawer = dimension &(*)(sketch &, int);

void report_repeats(benchmark::State &state, sketch &drawing) {
    if (!drawing.is_solved() || !drawing.breach_after_solve().empty())
        state.SkipWithError("the sketch is not solved");
    state.counters["per_repeat"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void rules_first_solve(benchmark::State &state, row_drawer draw) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        state.PauseTiming();
        draw(drawing.emplace(), static_cast<int>(state.range(0)));
        state.ResumeTiming();
        drawing->engine().evaluate();
    }
    report_repeats(state, *drawing);
}

void rules_changed_value(benchmark::State &state, row_drawer draw) {
    sketch drawing;
    dimension &driving = draw(drawing, static_cast<int>(state.range(0)));
    drawing.engine().evaluate();
    double other_value = 1.01 * driving.value;
    for (auto _ : state) {
        drawing.set_value(driving, std::exchange(other_value, driving.value));
        drawing.engine().re_evaluate();
    }
    report_repeats(state, drawing);
}

void repeats(benchmark::internal::Benchmark *runs) {
    runs->Arg(100)->Arg(1600)->Unit(benchmark::kMillisecond);
}

#define ROW_BENCHMARKS(name, draw)                                                                           \
    BENCHMARK_CAPTURE(rules_first_solve, name, draw)->Apply(repeats);                                        \
    BENCHMARK_CAPTURE(rules_changed_value, name, draw)->Apply(repeats)

ROW_BENCHMARKS(rectangles, draw_row_of_rectangles);
ROW_BENCHMARKS(centred_rectangles, draw_row_of_centred_rectangles);
ROW_BENCHMARKS(nested_rectangles, draw_nested_rectangles);
ROW_BENCHMARKS(slots, draw_row_of_slots);
ROW_BENCHMARKS(mirrored_holes, draw_row_of_mirrored_holes);
ROW_BENCHMARKS(outline_with_midpoints, draw_outline_with_midpoints);
ROW_BENCHMARKS(mirrored_rectangles, draw_row_of_mirrored_rectangles);

} // namespace
} // namespace sketch_solver::test
