// Rows in which a rule fires for every repeat: the time per repeat must not grow with their number.

#include "tests/support/repeated_statements.h"

#include <benchmark/benchmark.h>

#include <optional>

namespace sketch_solver::test {
namespace {

void repeated_first_solve(benchmark::State &state, dimension &(*draw)(sketch &, int)) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        state.PauseTiming();
        draw(drawing.emplace(), static_cast<int>(state.range(0)));
        state.ResumeTiming();
        drawing->engine().evaluate();
    }
    if (!drawing->is_solved() || !drawing->breach_after_solve().empty())
        state.SkipWithError("the sketch is not solved");
    state.counters["per_repeat"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void repeats(benchmark::internal::Benchmark *runs) {
    runs->Arg(100)->Arg(1600)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(repeated_first_solve, holes_in_a_strip, draw_holes_in_a_strip)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, equal_slots, draw_equal_slots)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, equal_squares, draw_equal_squares)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, collinear_segments, draw_collinear_segments)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, equal_spokes, draw_equal_spokes)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, mirrored_holes, draw_mirrored_holes)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, points_about_two_axes, draw_points_about_two_axes)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, mirrored_ladder, draw_mirrored_ladder)->Apply(repeats);
BENCHMARK_CAPTURE(repeated_first_solve, mirrored_fan, draw_mirrored_fan)->Apply(repeats);

} // namespace
} // namespace sketch_solver::test
