// What the model layer adds to the engine: one staircase of lines, through either interface.

#include "model/QEBQZAxis.h"
#include "model/QEBQZLink.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZSet.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"
#include "tests/support/large_sketches.h"

#include <benchmark/benchmark.h>

namespace sketch_solver::test {
namespace {

using enum QEB2DCstType;

int size_of(const benchmark::State &state) { return static_cast<int>(state.range(0)); }

/// The sketch of `draw_staircase`, as a host draws it, in an editor that has solved it.
class model_staircase {
public:
    explicit model_staircase(int count) {
        QEBQZCartesianPointH corner = QEBQZAxisH(model_->GetAbsoluteAxis())->GetOrigin();
        QEBQZLineBdH side = QEBQZAxisH(model_->GetAbsoluteAxis())->GetVertical();
        for (int i = 1; i <= count; ++i) {
            const vector2 drawn = staircase_corner(i);
            QEBQZCartesianPointH next_corner;
            next_corner.Create(model_);
            next_corner->PutPoint({drawn.x, drawn.y});
            QEBQZLineBdH next_side;
            next_side.Create(model_);
            next_side->SetEndPoints(corner->GetPoint(), next_corner->GetPoint());

            double length = 1.0;
            constrain(RelimitBegin, next_side, corner);
            constrain(RelimitEnd, next_side, next_corner);
            constrain(Perpendicularity, side, next_side);
            constrain(Distance, corner, next_corner, &length);
            corner = std::move(next_corner);
            side = std::move(next_side);
        }
        is_solved_ = editor_.Evaluate({}, 0, QEB2DSolvingMode::Standard) == S_OK &&
                     side->GetEnd().DistanceTo({1.0 * ((count + 1) / 2), 1.0 * (count / 2)}) < 1e-4;
    }
    ~model_staircase() { close_model(); }

    bool is_solved() const { return is_solved_; }
    void close_editor() { editor_ = QEBQZEditor(QEBQZModelH()); }
    void close_model() { QEBQZCloseModel(model_); }

private:
    void constrain(QEB2DCstType type, const QEBQZElementH &first, const QEBQZElementH &second,
                   double *value = nullptr) {
        QEBQZConstraintFactory::Create(model_, first, second, NULL_handler, type, value);
    }

    QEBQZModelH model_ = QEBQZOpenModel(1500, 1500, nullptr);
    QEBQZEditor editor_{model_};
    bool is_solved_ = false;
};

/// The editor runs its engine without the cache, since a host may move geometry without telling anyone.
void staircase_through_engine(benchmark::State &state, option_code cache) {
    for (auto _ : state) {
        // The resolution and the size that the editor gives its engine.
        std::optional<sketch> drawing(std::in_place, 1e-4, 1e5);
        drawing->engine().set_option(cache);
        draw_staircase(*drawing, size_of(state));
        drawing->engine().evaluate();

        state.PauseTiming();
        if (!drawing->is_solved())
            state.SkipWithError("the sketch is not solved");
        drawing.reset();
        state.ResumeTiming();
    }
}

void staircase_through_editor(benchmark::State &state) {
    for (auto _ : state) {
        std::optional<model_staircase> drawing(size_of(state));

        state.PauseTiming();
        if (!drawing->is_solved())
            state.SkipWithError("the sketch is not solved");
        drawing->close_editor();
        drawing.reset();
        state.ResumeTiming();
    }
}

/// Under an open editor the elements leave the engine one by one; otherwise the engine goes as a whole.
void close_staircase(benchmark::State &state, bool editor_first) {
    for (auto _ : state) {
        state.PauseTiming();
        model_staircase drawing(size_of(state));
        state.ResumeTiming();
        if (editor_first)
            drawing.close_editor();
    }
}

/// One element owns all links, as an axis may. The search must start from the other end.
void find_link_of_hub(benchmark::State &state) {
    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
    QEBQZCartesianPointH hub, spoke;
    hub.Create(model);
    for (int i = 0; i < size_of(state); ++i) {
        spoke.Create(model);
        QEBQZLink::AddLink(hub, spoke);
    }
    for (auto _ : state)
        benchmark::DoNotOptimize(QEBQZLink::FindLink(hub, spoke));
    QEBQZCloseModel(model);
}

/// Square pads in a grid, as a file brings them: nearly every pair of lines is parallel or at right angles.
/// As symbols, each is a rigid set.
void search_pads(benchmark::State &state, bool are_rigid) {
    for (auto _ : state) {
        state.PauseTiming();
        QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
        QEBQZEditor editor(model);
        QEBListValQEBQZGeometryH sides;
        QEBQZSetH pad;
        for (int i = 0; i < size_of(state); ++i) {
            const QEBQZMathPoint corner(2.54 * (i / 4 % 25), 2.54 * (i / 100));
            const QEBQZMathPoint corners[] = {corner, corner + QEBQZMathVector(1.5, 0),
                                              corner + QEBQZMathVector(1.5, 1.5),
                                              corner + QEBQZMathVector(0, 1.5)};
            QEBQZLineBdH side;
            side.Create(model);
            side->SetEndPoints(corners[i % 4], corners[(i + 1) % 4]);
            sides.Append(side);
            if (are_rigid && i % 4 == 0)
                pad.Create(model);
            if (are_rigid)
                pad->AddGeometry(side);
        }
        const double tolerance = 1e-3, angular_tolerance = 1e-4;
        state.ResumeTiming();
        if (editor.DeduceConstraints({}, {}, sides, &tolerance, &angular_tolerance,
                                     DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS) != S_OK)
            state.SkipWithError("the constraints do not hold");
        state.PauseTiming();
        QEBQZCloseModel(model);
        state.ResumeTiming();
    }
}

void sizes(benchmark::internal::Benchmark *runs) {
    runs->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(staircase_through_engine, cached, GRX_OP_CACHE_FRUSTUM_ON)->Apply(sizes);
BENCHMARK_CAPTURE(staircase_through_engine, uncached, GRX_OP_CACHE_FRUSTUM_OFF)->Apply(sizes);
BENCHMARK(find_link_of_hub)->Arg(1000)->Arg(100000);
BENCHMARK(staircase_through_editor)->Apply(sizes);
BENCHMARK_CAPTURE(search_pads, lines, false)->Arg(300)->Arg(1500)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(search_pads, sets, true)->Arg(300)->Arg(1500)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(close_staircase, editor_first, true)->Apply(sizes);
BENCHMARK_CAPTURE(close_staircase, model_first, false)->Apply(sizes);

} // namespace
} // namespace sketch_solver::test
