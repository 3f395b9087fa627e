// Sketches that hang together by symmetries, patterns and equalities: the time per geometry must not grow
// with their size.

#include "tests/support/large_patterns.h"
#include "tests/support/large_relations.h"
#include "tests/support/mirrored_outline.h"

#include <benchmark/benchmark.h>

#include <optional>
#include <utility>

namespace sketch_solver::test {
namespace {

using drawer = dimension &(*)(sketch &, int);

dimension &circles_equal_to_previous(sketch &drawing, int count) {
    return draw_equal_circles(drawing, count, equal_to::previous);
}

dimension &circles_equal_to_first(sketch &drawing, int count) {
    return draw_equal_circles(drawing, count, equal_to::first);
}

dimension &equal_steps(sketch &drawing, int count) {
    return draw_equal_steps(drawing, count, equal_to::previous);
}

dimension &outline(sketch &drawing, int count) {
    constexpr int geometries_per_edge = 4;
    dice random(1);
    const outline_options options{.edges = count / geometries_per_edge, .square_edges = true};
    dimension &driving = *draw_mirrored_outline(drawing, options, random).dimensions[1];
    drawing.set_value(driving, 1.01 * driving.value);
    return driving;
}

void report(benchmark::State &state, sketch &drawing) {
    if (!drawing.is_solved() || !drawing.breach_after_solve().empty())
        state.SkipWithError("the sketch is not solved");
    state.counters["per_geometry"] =
        benchmark::Counter(static_cast<double>(drawing.geometries().size()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void relations_first_solve(benchmark::State &state, drawer draw) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        state.PauseTiming();
        draw(drawing.emplace(), static_cast<int>(state.range(0)));
        state.ResumeTiming();
        drawing->engine().evaluate();
    }
    report(state, *drawing);
}

void relations_changed_value(benchmark::State &state, drawer draw) {
    sketch drawing;
    dimension &driving = draw(drawing, static_cast<int>(state.range(0)));
    drawing.engine().evaluate();
    double other_value = 1.01 * driving.value;
    for (auto _ : state) {
        drawing.set_value(driving, std::exchange(other_value, driving.value));
        drawing.engine().re_evaluate();
    }
    report(state, drawing);
}

void sizes(benchmark::internal::Benchmark *runs) {
    runs->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(relations_first_solve, mirrored_points, draw_mirrored_points)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, mirrored_points, draw_mirrored_points)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, mirrored_outline, outline)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, mirrored_outline, outline)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, radii_equal_to_previous, circles_equal_to_previous)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, radii_equal_to_previous, circles_equal_to_previous)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, radii_equal_to_first, circles_equal_to_first)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, radii_equal_to_first, circles_equal_to_first)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, circles_in_a_wedge, draw_circles_in_a_wedge)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, equal_steps, equal_steps)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, equal_steps, equal_steps)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, pattern_row_of_holes, draw_patterned_row)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, pattern_row_of_holes, draw_patterned_row)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, pattern_ring_of_holes, draw_patterned_ring)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, pattern_ring_of_holes, draw_patterned_ring)->Apply(sizes);
BENCHMARK_CAPTURE(relations_first_solve, pattern_row_of_slots, draw_patterned_slots)->Apply(sizes);
BENCHMARK_CAPTURE(relations_changed_value, pattern_row_of_slots, draw_patterned_slots)->Apply(sizes);

} // namespace
} // namespace sketch_solver::test
