// Sketches that need numeric clusters: one of growing size, and growing numbers of small ones.

#include "bench/solve_times.h"
#include "tests/support/frameworks.h"
#include "tests/support/many_clusters.h"

namespace sketch_solver::test {
namespace {

dimension &draw_one_framework(sketch &drawing, int unknowns) {
    // Random distances across the whole framework are the worst case for a sparse elimination. All but the
    // two fixed points have two coordinates.
    framework({.seed = 1, .points = unknowns / 2 + 2, .anchored = true}).draw(drawing, 0.01);
    return drawing.dimensions().front();
}

auto small_frameworks(cluster_ties ties) {
    return [ties](sketch &drawing, int count) -> dimension & {
        draw_many_clusters(drawing, count, ties);
        return drawing.dimensions().front();
    };
}

void one_cluster_first_solve(benchmark::State &state) { time_first_solve(state, draw_one_framework); }
void one_cluster_changed_value(benchmark::State &state) { time_changed_value(state, draw_one_framework); }

void clusters_first_solve(benchmark::State &state, cluster_ties ties) {
    time_first_solve(state, small_frameworks(ties));
}

void clusters_changed_value(benchmark::State &state, cluster_ties ties) {
    time_changed_value(state, small_frameworks(ties));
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
