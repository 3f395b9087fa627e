#pragma once

// What the benchmarks of whole solves have in common. The argument of a run is the number of items drawn, and
// the counter `per_item` the time for each of them.

#include "tests/support/sketch.h"

#include <benchmark/benchmark.h>

#include <optional>
#include <utility>

namespace sketch_solver::test {

/// Draws so many items, and answers the dimension that drives them.
using row_drawer = dimension &(*)(sketch &, int);

inline int item_count(const benchmark::State &state) { return static_cast<int>(state.range(0)); }

inline void report_time_per_item(benchmark::State &state) {
    state.counters["per_item"] = benchmark::Counter(
        item_count(state), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

inline void expect_solved(benchmark::State &state, const sketch &drawing) {
    if (!drawing.is_solved() || !drawing.breach_after_solve().empty())
        state.SkipWithError("the sketch is not solved");
}

/// `draw` gets an empty sketch and the number of items.
template <class Draw>
void time_first_solve(benchmark::State &state, Draw draw, double model_size = 1e4) {
    std::optional<sketch> drawing;
    const auto draw_anew = [&] { draw(drawing.emplace(1e-6, model_size), item_count(state)); };
    // To touch memory fresh from the system can cost as much as the solve. A small sketch does so in one of
    // hundreds of runs, a large one would in its only one.
    draw_anew();
    drawing->engine().evaluate();
    for (auto _ : state) {
        state.PauseTiming();
        draw_anew();
        state.ResumeTiming();
        drawing->engine().evaluate();
    }
    expect_solved(state, *drawing);
    report_time_per_item(state);
}

template <class Draw>
void time_changed_value(benchmark::State &state, Draw draw, double model_size = 1e4) {
    sketch drawing(1e-6, model_size);
    dimension &driving = draw(drawing, item_count(state));
    drawing.engine().evaluate();
    double other_value = 1.01 * driving.value;
    for (auto _ : state) {
        drawing.set_value(driving, std::exchange(other_value, driving.value));
        drawing.engine().re_evaluate();
    }
    expect_solved(state, drawing);
    report_time_per_item(state);
}

inline void from_100_to_10000(benchmark::internal::Benchmark *runs) {
    runs->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
}

inline void from_100_to_1600(benchmark::internal::Benchmark *runs) {
    runs->Arg(100)->Arg(1600)->Unit(benchmark::kMillisecond);
}

} // namespace sketch_solver::test
