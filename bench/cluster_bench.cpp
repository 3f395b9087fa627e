// Sketches that need numeric clusters: one of growing size, and growing numbers of small ones.

#include "tests/support/frameworks.h"
#include "tests/support/many_clusters.h"

#include <benchmark/benchmark.h>

#include <optional>
#include <utility>

namespace sketch_solver::test {
namespace {

void expect_solved(benchmark::State &state, const sketch &drawing) {
    if (!drawing.is_solved() || !drawing.breach_after_solve().empty())
        state.SkipWithError("the sketch is not solved");
}

template <class Draw>
void time_first_solve(benchmark::State &state, Draw draw) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        state.PauseTiming();
        draw(drawing.emplace());
        state.ResumeTiming();
        drawing->engine().evaluate();
    }
    expect_solved(state, *drawing);
}

template <class Draw>
void time_changed_value(benchmark::State &state, Draw draw) {
    sketch drawing;
    draw(drawing);
    drawing.engine().evaluate();
    dimension &driving = drawing.dimensions().front();
    double other_value = 1.001 * driving.value;
    for (auto _ : state) {
        drawing.set_value(driving, std::exchange(other_value, driving.value));
        drawing.engine().re_evaluate();
    }
    expect_solved(state, drawing);
}

/// Random distances across the whole framework, which is the worst case for a sparse elimination. The
/// argument is the number of unknowns: the coordinates of all but the two fixed points.
auto one_framework(const benchmark::State &state) {
    const framework made({.seed = 1, .points = static_cast<int>(state.range(0)) / 2 + 2, .anchored = true});
    return [made](sketch &drawing) { framework(made).draw(drawing, 0.01); };
}

void one_cluster_first_solve(benchmark::State &state) { time_first_solve(state, one_framework(state)); }
void one_cluster_changed_value(benchmark::State &state) { time_changed_value(state, one_framework(state)); }

auto small_frameworks(benchmark::State &state, cluster_ties ties) {
    const int count = static_cast<int>(state.range(0));
    state.counters["per_cluster"] = benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate |
                                                                  benchmark::Counter::kInvert);
    return [=](sketch &drawing) { draw_many_clusters(drawing, count, ties); };
}

void clusters_first_solve(benchmark::State &state, cluster_ties ties) {
    time_first_solve(state, small_frameworks(state, ties));
}

void clusters_changed_value(benchmark::State &state, cluster_ties ties) {
    time_changed_value(state, small_frameworks(state, ties));
}

void unknowns(benchmark::internal::Benchmark *runs) {
    runs->Arg(10)->Arg(50)->Arg(200)->Unit(benchmark::kMillisecond);
}

void counts(benchmark::internal::Benchmark *runs) {
    runs->Arg(10)->Arg(100)->Arg(400)->Unit(benchmark::kMillisecond);
}

BENCHMARK(one_cluster_first_solve)->Apply(unknowns);
BENCHMARK(one_cluster_changed_value)->Apply(unknowns);
BENCHMARK_CAPTURE(clusters_first_solve, loose, cluster_ties::none)->Apply(counts);
BENCHMARK_CAPTURE(clusters_first_solve, common_ground, cluster_ties::common_ground)->Apply(counts);
BENCHMARK_CAPTURE(clusters_first_solve, free_hub, cluster_ties::free_hub)->Apply(counts);
BENCHMARK_CAPTURE(clusters_first_solve, chain, cluster_ties::chain)->Apply(counts);
BENCHMARK_CAPTURE(clusters_first_solve, fixed_chain, cluster_ties::fixed_chain)->Apply(counts);
BENCHMARK_CAPTURE(clusters_changed_value, fixed_chain, cluster_ties::fixed_chain)->Apply(counts);

} // namespace
} // namespace sketch_solver::test
