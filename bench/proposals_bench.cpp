// Proposing dimensions and constraints for loose geometry.

#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZEditor.h"
#include "tests/support/sketch.h"

#include <benchmark/benchmark.h>

#include <numbers>

namespace sketch_solver::test {
namespace {

/// A row of figures with two corners, two sides and a hole each.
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
}

void draw_joined_figures(sketch &drawing, int geometries) { draw_figures(drawing, geometries, true); }
void draw_loose_figures(sketch &drawing, int geometries) { draw_figures(drawing, geometries, false); }

/// The holes of a sheet, ten in a row. Most pairs of them are soon known to keep their distance.
void draw_holes(sketch &drawing, int geometries) {
    for (int i = 0; i < geometries; ++i)
        drawing.circle({10.0 * (i % 10), 10.0 * (i / 10)}, 3);
}

void propose(benchmark::State &state, void (*draw)(sketch &, int), void (*operation)(dimension_system &)) {
    for (auto _ : state) {
        state.PauseTiming();
        sketch drawing;
        draw(drawing, static_cast<int>(state.range(0)));
        drawing.engine().evaluate();
        state.ResumeTiming();
        operation(drawing.engine());
        state.counters["proposals"] = static_cast<double>(drawing.proposals.added.size());
    }
}

void autodimension(dimension_system &engine) { engine.autodimension(); }

void autoconstrain(dimension_system &engine) { engine.autoconstrain(1e-3, 1e-3, 1023); }

/// A pipe of lines and arcs that bends to the left and to the right in turn. What lies in one line seems
/// loose even when no freedom is left, and the candidates that cross it would all be tried in vain.
void dimension_bends(benchmark::State &state) {
    constexpr double quarter = std::numbers::pi / 2;
    for (auto _ : state) {
        state.PauseTiming();
        QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
        {
            QEBListValQEBQZGeometryH curves;
            QEBQZMathPoint corner(0, 0);
            for (int i = 0; i < state.range(0) / 2; ++i) {
                const bool is_level = i % 2 == 0;
                const QEBQZMathVector ahead(is_level, !is_level), aside(!is_level, is_level);
                QEBQZLineBdH line;
                line.Create(model);
                line->SetEndPoints(corner, corner + 6 * ahead);
                QEBQZCircleBdH bend;
                bend.Create(model);
                const double start = is_level ? -quarter : quarter;
                bend->Create(corner + 6 * ahead + 3 * aside, 3, start, start + quarter, {1, 0});
                curves.Append(line);
                curves.Append(bend);
                corner = corner + 9 * ahead + 3 * aside;
            }
            QEBQZEditor editor(model);
            state.ResumeTiming();
            editor.DeduceConstraints({}, {}, curves, nullptr, nullptr, DEDUCE_DIMENSIONS);
            state.PauseTiming();
        }
        QEBQZCloseModel(model);
        state.ResumeTiming();
    }
}

void deduce(dimension_system &engine) {
    for (const dimension_type_code type : {GRX_IDENTICAL, GRX_COINCIDENT, GRX_CONCENTRIC, GRX_PARALLEL,
                                           GRX_PERPENDICULAR, GRX_TANGENT, GRX_EQUAL_RADIUS})
        engine.deduce_constraints0(1e-3, 1e-3, type);
}

void sizes(benchmark::internal::Benchmark *runs) {
    runs->Arg(20)->Arg(100)->Arg(500)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(propose, autodimension, draw_joined_figures, autodimension)->Apply(sizes);
BENCHMARK_CAPTURE(propose, autodimension_of_holes, draw_holes, autodimension)
    ->Arg(20)
    ->Arg(100)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(dimension_bends)->Arg(20)->Arg(40)->Arg(80)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(propose, autoconstrain, draw_loose_figures, autoconstrain)->Apply(sizes);
BENCHMARK_CAPTURE(propose, deduce, draw_loose_figures, deduce)->Apply(sizes);

} // namespace
} // namespace sketch_solver::test
