// Proposing dimensions and constraints for a row of loose figures: two corners, two sides and a hole each.

#include "tests/support/sketch.h"

#include <benchmark/benchmark.h>

namespace sketch_solver::test {
namespace {

void draw_figures(sketch &drawing, int geometries, bool is_joined) {
    for (int i = 0; i < geometries / 5; ++i) {
        const vector2 corner{31.0 * i, 7.3 * i + 0.11 * i * i};
        geometry &a = drawing.point(corner), &b = drawing.point(corner + vector2{20, 0});
        geometry &level = drawing.line(corner, {1, 0}), &upright = drawing.line(corner, {0, 1});
        drawing.circle(corner + vector2{9, 4}, 4);
        if (is_joined)
            for (const auto &[point, line] :
                 {std::pair(&a, &level), std::pair(&b, &level), std::pair(&a, &upright)})
                drawing.add(GRX_COINCIDENT, {point, line});
    }
    drawing.engine().evaluate();
}

void propose(benchmark::State &state, bool is_joined, void (*operation)(dimension_system &)) {
    for (auto _ : state) {
        state.PauseTiming();
        sketch drawing;
        draw_figures(drawing, static_cast<int>(state.range(0)), is_joined);
        state.ResumeTiming();
        operation(drawing.engine());
        state.counters["proposals"] = static_cast<double>(drawing.proposals.added.size());
    }
}

void autodimension(dimension_system &engine) { engine.autodimension(); }

void autoconstrain(dimension_system &engine) { engine.autoconstrain(1e-3, 1e-3, 1023); }

void deduce(dimension_system &engine) {
    for (const dimension_type_code type : {GRX_IDENTICAL, GRX_COINCIDENT, GRX_CONCENTRIC, GRX_PARALLEL,
                                           GRX_PERPENDICULAR, GRX_TANGENT, GRX_EQUAL_RADIUS})
        engine.deduce_constraints0(1e-3, 1e-3, type);
}

void sizes(benchmark::internal::Benchmark *runs) {
    runs->Arg(20)->Arg(100)->Arg(500)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(propose, autodimension, true, autodimension)->Apply(sizes);
BENCHMARK_CAPTURE(propose, autoconstrain, false, autoconstrain)->Apply(sizes);
BENCHMARK_CAPTURE(propose, deduce, false, deduce)->Apply(sizes);

} // namespace
} // namespace sketch_solver::test
